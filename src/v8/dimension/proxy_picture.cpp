/*
 * Turns what the picture of a dimension depends on into a flat list of numbers and compares two
 * such lists. DrawnValues collects the list from the element, noteDrawnValues stores it in a
 * linkage with its length in front, and isPictureOutdated collects it anew and reads the stored
 * one beside it. A number is known by its place in the list alone, so both sides have to use the
 * same collecting code. Another order or another kind of value makes the linkages that files
 * already have look outdated.
 */
#include "v8/dimension/proxy_picture.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/dgn/element/dimension.h"
#include "v8/element/element.h"
#include "v8/element/linkage_fields.h"

namespace {

constexpr double kSlack = 0.1;     // UORs: a move rounds
// Against kSlack, a part of the matrix can differ by 0.1 / 1e5 = 1e-6 and still count as the same.
constexpr double kUnitAxis = 1e5;  // so that turns show in it

// Lengths count from the cell, which moves with the dimension.
class DrawnValues {
 public:
  explicit DrawnValues(const ElementHandle& dimension) : m_dimension(dimension) {
    addPoints();
    addPlane();
    for (int segment = 0; segment < IDimensionQuery::GetNumSegments(dimension); ++segment) addTextPlace(segment);
    for (const DgnTextPartId id : ITextQuery::GetTextPartIds(dimension)) addText(id);
    // Last, because addText only carries m_letters on: the number is complete when all text parts
    // are through.
    add(m_letters);
  }
  const std::vector<double>& all() const { return m_values; }

 private:
  template <class... Value>
  void add(Value... values) {
    (m_values.push_back(static_cast<double>(values)), ...);
  }

  void addPoints() {
    DgnElementId cell = 0;
    KyGePoint3d origin;
    rotMatrix ofCell;
    (void)IDimensionQuery::GetProxyCell(m_dimension, cell, origin, ofCell);
    for (int index = 0; index < IDimensionQuery::GetNumPoints(m_dimension); ++index) {
      KyGePoint3d point;
      bool hasWitness = true;
      (void)IDimensionQuery::ExtractPoint(m_dimension, point, index);
      (void)IDimensionQuery::GetWitnessVisibility(m_dimension, hasWitness, index);
      // The flag becomes 0 or 1, so a switched witness line differs by more than kSlack.
      add(point.x - origin.x, point.y - origin.y, point.z - origin.z, hasWitness);
    }
  }

  void addPlane() {
    double height = 0.0;
    rotMatrix rotation;
    (void)IDimensionQuery::GetHeight(m_dimension, height);
    (void)IDimensionQuery::GetRotationMatrix(m_dimension, rotation);
    add(height);
    for (const double part : rotation.form) add(part * kUnitAxis);
  }

  void addTextPlace(int segment) {
    KyGePoint2d offset;
    std::uint32_t justification = 0;
    (void)IDimensionQuery::GetTextOffset(m_dimension, segment, offset);
    (void)IDimensionQuery::GetJustification(m_dimension, segment, justification);
    add(offset.x, offset.y, justification);
  }

  void addText(DgnTextPartId id) {
    const std::shared_ptr<TextBlock> block = ITextQuery::GetTextPart(m_dimension, id);
    if (!block) return;
    for (const DgnTextParagraph& paragraph : ParagraphRange(*block)) {
      for (const DgnTextRun& run : paragraph.runs) addRun(run);
    }
  }

  void addRun(const DgnTextRun& run) {
    addLetter(static_cast<std::uint32_t>(run.content.index()));
    if (const auto* letters = run.as<CharStream>()) addLetters(*letters);
    if (const auto* fraction = run.as<Fraction>()) {
      addLetters(fraction->numerator);
      addLetters(fraction->denominator);
    }
  }
  void addLetters(const CharStream& letters) {
    for (const wchar_t letter : letters.text.view()) addLetter(static_cast<std::uint32_t>(letter));
  }
  // The order of the letters counts: from 0, "AB" gives 31 * 65 + 66 = 2081 and "BA" 31 * 66 + 65
  // = 2111. It wraps at 32 bits, which a double still holds exactly, so two different sums are at
  // least 1 apart.
  void addLetter(std::uint32_t letter) { m_letters = 31 * m_letters + letter; }

  const ElementHandle& m_dimension;
  std::vector<double> m_values;
  std::uint32_t m_letters = 0;  // a sum, as a text can be long
};

}  // namespace

Status noteDrawnValues(EditElementHandle& dimension) {
  // A copy, since all() refers into an object that is gone after this statement.
  const std::vector<double> values = DrawnValues(dimension).all();
  MsByteStream body(MsByteStream::Write);
  MsLinkageWriter writer(body);
  writer(static_cast<std::uint32_t>(values.size()));  // a linkage can end in zeros
  for (const double value : values) writer(value);
  if (failed(writer.status())) return writer.status();
  return MsElement::appendUserDataLinkage(dimension, dgnlinkage::kDrawnValues, body);
}

bool isPictureOutdated(const ElementHandle& dimension) {
  for (const DgnLinkage& linkage : dimension.BeginElementLinkages()) {
    if (linkage.id != dgnlinkage::kDrawnValues) continue;
    const std::vector<double> values = DrawnValues(dimension).all();
    MsByteStream body(MsByteStream::Read, linkage.body);
    // Each call takes the next number from the body, so it has to run once per value and in their
    // order. A failed read or a NaN counts as a difference.
    const auto isSame = [&](double value) {
      double drawn = 0.0;
      return succeeded(body.readDouble(drawn)) && std::abs(drawn - value) <= kSlack;
    };
    std::uint32_t count = 0;
    // The count has to be read first, as it stands before the numbers; the order of the conditions
    // sees to that.
    return failed(body.readUInt32(count)) || count != values.size() || !std::ranges::all_of(values, isSame);
  }
  return false;
}
