// Multilines from a drawing.
#include <algorithm>
#include <span>

#include "common/curves/multilines.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/entities/db_mline.h"
#include "platform/host/geometry/ge.h"
#include "v7/geometry/coordinates.h"
#include "v7/multilines/mline.h"

namespace {

// Matches the limit in MsV7MLine::write, which refuses an element with more.
constexpr std::size_t kMostBreaks = 255;  // their count is a byte

// Clears the cap flags alone and leaves the rest of the symbology; without an angle given the end
// is cut square.
void endWithoutCap(MsV7MLineSymbology& cap, double& angle, double newAngle = kPi / 2) {
  for (auto flag : {MsV7MLineSymbology::kInnerArcs, MsV7MLineSymbology::kRoundCap, MsV7MLineSymbology::kSquareCap}) {
    cap.set(flag, false);
  }
  angle = newAngle;
}

// The ends of a closed run meet in a joint like the others.
void joinEnds(const KyDbMline& mline, MsV7MLineLook& look) {
  // Both ends use the same miter, each measured from its own segment. With the first axis along X,
  // the last along negative Y and the miter at 45 degrees, the angles are 45 and 135, whose equal
  // sines let getJointPoint bring the lines together.
  const KyGeVector3d joint = mline.miterAt(0), behind = mline.axisAt(mline.numVertices() - 1);
  endWithoutCap(look.startCap, look.startAngle, mline.axisAt(0).angleTo(joint, mline.normal()));
  endWithoutCap(look.endCap, look.endAngle, behind.angleTo(joint, mline.normal()));
  // The square cap stands in for the joint line, at the start only, so that it is there once. It
  // has to follow endWithoutCap, which clears it.
  look.startCap.set(MsV7MLineSymbology::kSquareCap, look.joints.has(MsV7MLineSymbology::kShowsJoints));
}

void justify(std::vector<MsV7MLineProfile>& profiles, MlineJustification justification) {
  if (profiles.empty() || justification == MlineJustification::Zero) return;
  // Taken before the loop changes the profiles. Offsets 10, 0, -10 become 0, -10, -20 for Top and
  // 20, 10, 0 when based on the last.
  const double base = justification == MlineJustification::Top ? profiles.front().offset : profiles.back().offset;
  for (MsV7MLineProfile& profile : profiles) profile.offset -= base;
}

// Calls visit for each stretch of a line that the host leaves out. Its distances tell by turns where the line starts
// and where it stops; behind the last start it runs to the end.
template <class Visit>
void visitGaps(std::span<const double> distances, double length, Visit visit) {
  // For a length of 10, the distances 0, 4, 6 give one gap from 4 to 6, and 2, 5 give 0 to 2 and 5
  // to 10. No distances at all make the whole line a gap.
  double stop = 0.0;
  for (std::size_t i = 0; i < distances.size(); i += 2) {
    if (distances[i] - stop > kTiny) visit(stop, distances[i]);
    stop = i + 1 < distances.size() ? distances[i + 1] : length;
  }
  if (length - stop > kTiny) visit(stop, length);
}

}  // namespace

Status MsV7MLine::fromDwgEntity(const KyDbObject* object, bool& handled) {
  if (Status status = MsV7GrElement::fromDwgEntity(object, handled); failed(status) || !handled) return status;
  const KyDbMline* mline = KyDbMline::cast(object);
  // Takes back the handled that the base class has set.
  if (!mline) return handled = false, Status::Ok;
  {
    const KyDbOpened<KyDbMlineStyle> style(mline->style(), OpenMode::Read);
    if (!style) return style.status();
    // Comes before the changes to caps, angles and offsets below, which work on the copied look.
    if (Status status = m_look.copyDwgStyle(*style, mline->scale(), mline); failed(status)) return status;
  }
  m_version = 2;
  if (mline->supressStartCaps()) endWithoutCap(m_look.startCap, m_look.startAngle);
  if (mline->supressEndCaps()) endWithoutCap(m_look.endCap, m_look.endAngle);
  if (mline->closedMline()) joinEnds(*mline, m_look);
  justify(m_look.profiles, mline->justification());
  const KyGeVector3d& normal = mline->normal();
  m_normal = {convertDoubleToV7Scaled(normal.x), convertDoubleToV7Scaled(normal.y), convertDoubleToV7Scaled(normal.z)};

  m_vertices.clear();
  for (int i = 0; i < mline->numVertices(); ++i) {
    m_vertices.push_back({toDgnPoint<KyGePoint3d>(mline->vertexAt(i)), {}, {}});
  }
  // The closing segment needs an end vertex of its own: a closed square gets five, and
  // breaksFromDwg then covers all four sides.
  if (mline->closedMline() && !m_vertices.empty()) m_vertices.push_back({m_vertices.front().point, {}, {}});
  if (Status status = breaksFromDwg(*mline); failed(status)) return status;
  // Needs the final offsets, angles, normal and vertices.
  computeRange();
  return Status::Ok;
}

Status MsV7MLine::breaksFromDwg(const KyDbMline& mline) {
  std::size_t count = 0;
  MsMLineSegment segment;
  for (std::size_t i = 0; i + 1 < m_vertices.size(); ++i) {
    if (Status status = segment.read(mline, static_cast<int>(i)); failed(status)) return status;
    // A gap names its line by a bit in a 16-bit word, so lines beyond the sixteenth get none.
    for (std::size_t line = 0; line < std::min<std::size_t>(segment.lineCount(), 16); ++line) {
      const double start = segment.lineStart(line);
      visitGaps(segment.distances(line), segment.lineEnd(line) - start, [&](double from, double to) {
        // Gaps over the limit are dropped and the rest of the multiline is kept.
        if (++count > kMostBreaks) return;
        MsV7MLineBreak& gap = m_vertices[i].breaks.emplace_back();
        gap.lines = static_cast<std::uint16_t>(1u << line);
        // The gap counts from the start of the line, the stored offset from the vertex: a start of
        // 1 and a gap from 4 to 6 give offset 5 and length 2 before conversion.
        gap.offset = convertLengthDwg2Dgn(start + from);
        gap.length = convertLengthDwg2Dgn(to - from);
      });
    }
  }
  return Status::Ok;
}
