/*
 * Stores a multiline as a typed body of style, normal and vertices, each vertex with its own
 * breaks, and reads and edits it through handles. Queries go through read, which stands in an
 * empty body for other elements, or return null where the caller must tell the difference. Most
 * edits go through change, which refuses other elements. Edits leave the stored range as it was;
 * it is computed when the element is added to or replaced in a model.
 */
#include "platform/dgn/element/multiline.h"

#include "platform/dgn/base/archive.h"
#include "platform/dgn/element/bodies.h"

namespace {

struct MultilineBody final : DgnElementBody {
  static constexpr DgnBodyKind kKind = DgnBodyKind::Multiline;
  struct Vertex {
    KyGePoint3d point;
    std::vector<MultilineBreak> breaks;
    DGN_FIELDS(point, breaks)
  };
  MultilineStyle style;
  KyGeVector3d normal;
  std::vector<Vertex> vertices;
  bool closed = false;
  std::uint32_t offsetMode = 0;

  DgnBodyKind kind() const override { return kKind; }
  void archive(DgnArchive& io) override { io(style, normal, vertices, closed, offsetMode); }
  // Takes the vertices alone; the offsets of the profile lines don't widen the range.
  void addToRange(KyDbExtents& range) const override {
    for (const Vertex& vertex : vertices) range.addPoint(vertex.point);
  }
  KyGePoint3d transformOrigin() const override { return vertices.empty() ? KyGePoint3d() : vertices[0].point; }
  rotMatrix orientation() const override { return rotMatrix::FromMatrix(KyGeMatrix3d::planeToWorld(normal)); }
};

// An empty one for an element of another kind.
const MultilineBody& read(const ElementHandle& handle) {
  // Static because callers return pointers into what read gives them, such as a profile, and these
  // must outlive the call.
  static const MultilineBody none;
  const MultilineBody* body = bodyOf<MultilineBody>(handle);
  return body ? *body : none;
}

// The member pointer picks the cap, so the three queries share one null check.
const MultilineSymbology* capOf(const ElementHandle& handle, MultilineSymbology MultilineStyle::*cap) {
  const MultilineStyle* style = IMultilineQuery::GetMlineStyle(handle);
  return style ? &(style->*cap) : nullptr;
}

// apply runs only on a multiline body. For another element nothing is touched and the call is
// refused.
DgnLibraryStatus change(EditElementHandle& handle, const auto& apply) {
  MultilineBody* body = bodyOf<MultilineBody>(handle);
  if (body) apply(*body);
  return refusedUnless(body);
}

}  // namespace

std::unique_ptr<DgnElementBody> makeMultilineBody() { return std::make_unique<MultilineBody>(); }

bool IMultilineQuery::IsClosedMline(const ElementHandle& handle) { return read(handle).closed; }

// Points into the element itself, so later edits show through it. It must not be kept beyond the
// life of the body.
const MultilineStyle* IMultilineQuery::GetMlineStyle(const ElementHandle& handle) {
  const MultilineBody* body = bodyOf<MultilineBody>(handle);
  return body ? &body->style : nullptr;
}

const MultilineSymbology* IMultilineQuery::GetMlineOrgCap(const ElementHandle& handle) {
  return capOf(handle, &MultilineStyle::orgCap);
}
const MultilineSymbology* IMultilineQuery::GetMlineMidCap(const ElementHandle& handle) {
  return capOf(handle, &MultilineStyle::midCap);
}
const MultilineSymbology* IMultilineQuery::GetMlineEndCap(const ElementHandle& handle) {
  return capOf(handle, &MultilineStyle::endCap);
}

std::uint32_t IMultilineQuery::GetMlineProfileCount(const ElementHandle& handle) {
  return read(handle).style.GetProfileLineCount();
}

const MultilineProfile* IMultilineQuery::GetMlineProfile(const ElementHandle& handle, std::uint32_t index) {
  return read(handle).style.GetProfile(index);
}

std::uint32_t IMultilineQuery::GetMlinePointCount(const ElementHandle& handle) {
  return static_cast<std::uint32_t>(read(handle).vertices.size());
}

// The points are cleared first, so a refused call leaves an empty list and not the caller's former
// points.
DgnLibraryStatus IMultilineQuery::ExtractMlinePoints(const ElementHandle& handle, std::vector<KyGePoint3d>& points) {
  points.clear();
  for (const MultilineBody::Vertex& vertex : read(handle).vertices) points.push_back(vertex.point);
  return refusedUnless(bodyOf<MultilineBody>(handle));
}

std::uint32_t IMultilineQuery::GetOffsetMode(const ElementHandle& handle) { return read(handle).offsetMode; }

std::uint32_t IMultilineQuery::GetMlineBreakCount(const ElementHandle& handle) {
  std::size_t count = 0;
  for (const MultilineBody::Vertex& vertex : read(handle).vertices) count += vertex.breaks.size();
  return static_cast<std::uint32_t>(count);
}

const MultilineBreak* IMultilineQuery::GetMlineBreak(const ElementHandle& handle, std::uint32_t vertex,
                                                     std::uint32_t index) {
  const auto& vertices = read(handle).vertices;
  // The vertex is checked first, because the second test already reads its breaks.
  return vertex < vertices.size() && index < vertices[vertex].breaks.size() ? &vertices[vertex].breaks[index] : nullptr;
}

// Closing repeats the first point at the end unless it is there already: (0,0), (4,0), (4,3) gains
// a fourth vertex at (0,0), and a second call adds nothing. Opening only clears the flag, so the
// repeated vertex stays and still counts in GetMlinePointCount.
DgnLibraryStatus IMultilineEdit::SetMlineClosed(EditElementHandle& handle, bool closed) {
  return change(handle, [&](MultilineBody& body) {
    body.closed = closed;
    if (closed && !body.vertices.empty() && body.vertices.back().point != body.vertices.front().point) {
      // The new vertex is built with its own copy of the point before the vector grows, so moving
      // the vertices does no harm.
      body.vertices.push_back({body.vertices.front().point, {}});
    }
  });
}

DgnLibraryStatus IMultilineEdit::SetMlineOrgCap(EditElementHandle& handle, const MultilineSymbology& cap) {
  return change(handle, [&](MultilineBody& body) { body.style.orgCap = cap; });
}
DgnLibraryStatus IMultilineEdit::SetMlineMidCap(EditElementHandle& handle, const MultilineSymbology& cap) {
  return change(handle, [&](MultilineBody& body) { body.style.midCap = cap; });
}
DgnLibraryStatus IMultilineEdit::SetMlineEndCap(EditElementHandle& handle, const MultilineSymbology& cap) {
  return change(handle, [&](MultilineBody& body) { body.style.endCap = cap; });
}

DgnLibraryStatus IMultilineEdit::SetMlineProfile(EditElementHandle& handle, std::uint32_t index,
                                                 const MultilineProfile& profile) {
  MultilineBody* body = bodyOf<MultilineBody>(handle);
  // With three profiles, index 0 to 2 replaces one, 3 adds one through InsertProfile and returns
  // its status, and 4 is refused, so no gap can arise.
  if (!body || index > body->style.profiles.size()) return DgnLibraryStatus::Refused;
  if (index == body->style.profiles.size()) return body->style.InsertProfile(profile);
  body->style.profiles[index] = profile;
  return DgnLibraryStatus::Ok;
}

DgnLibraryStatus IMultilineEdit::SetOffsetMode(EditElementHandle& handle, std::uint32_t mode) {
  return change(handle, [&](MultilineBody& body) { body.offsetMode = mode; });
}

DgnLibraryStatus IMultilineEdit::InsertMlineBreak(EditElementHandle& handle, const MultilineBreak& gap,
                                                  std::uint32_t segment) {
  // The segment is an index into the vertices, and the break is stored with that vertex, behind
  // its earlier ones. An element of another kind has a point count of 0, so it is refused here
  // before change is reached.
  if (segment >= GetMlinePointCount(handle)) return DgnLibraryStatus::Refused;
  return change(handle, [&](MultilineBody& body) { body.vertices[segment].breaks.push_back(gap); });
}

DgnLibraryStatus MultilineHandler::CreateMultilineElement(EditElementHandle& out, const MultilineStyle& style,
                                                          const KyGeVector3d& normal,
                                                          std::span<const KyGePoint3d> points, bool is3d,
                                                          DgnModelRef* model) {
  out = {};
  if (points.size() < 2) return DgnLibraryStatus::Refused;
  auto body = std::make_unique<MultilineBody>();
  body->style = style;
  // A vector of no length can't be normalised, so it falls back to the Z axis; orientation needs a
  // direction to build its matrix from.
  body->normal = normal.isZeroLength() ? KyGeVector3d::kUnitZ : normal.normal();
  // A 2D multiline drops the heights: (1, 2, 5) is stored as (1, 2, 0).
  for (const KyGePoint3d& point : points) body->vertices.push_back({{point.x, point.y, is3d ? point.z : 0.0}, {}});
  // The result is still free-standing: model goes into the handle, and the caller has to call
  // AddToModel.
  return createDgnElement(out, dgnelement::kMultiline, std::move(body), is3d, model);
}
