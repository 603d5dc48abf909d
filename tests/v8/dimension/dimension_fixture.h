// Dimension elements made through the DGN library, in metres, and a plane in which a test's figure lies.
#pragma once

#include <functional>

#include "data/v8_design.h"
#include "platform/dgn/element/dimension.h"
#include "platform/dgn/file/model.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/geometry/ge.h"
#include "tests/support/geometry.h"
#include "tests/support/table_records.h"
#include "tests/support/v8_round_trip.h"

// Compares dimensions by what they show, and sends them through files in both directions for the
// tests. From a design, element() builds a dimension and arrive() saves and imports it; from a
// drawing, add() fills source and trip() exports it over a seed file and imports the result. Tests
// write flat coordinates, and at(), normal() and uors() carry them into the plane that the test
// parameter chooses. Both ways leave their result in back, which owns the returned entities, so
// these pointers last only until the next arrive() or trip().
constexpr double kMetre = 10000.0;  // UORs

enum class Drawn : bool { AsItIs, Anew };

// What a dimension shows, whatever the order and direction of the lines, with its colours; drawn anew, with linetypes
// and weights too.
inline ::testing::AssertionResult showSame(const KyDbDimension& one, const KyDbDimension& other, Drawn how,
                                           const KyGeVector3d& moved = {}) {
  struct Part {
    KyDbExtents box;
    KyCmColor color;
    KyString look;
  };
  const auto partsOf = [&](const KyDbDimension& dimension, const KyGeVector3d& by) {
    // Works on a copy, because drawAnew changes the dimension and both arguments are const.
    const auto copy = dimension.copy();
    if (how == Drawn::Anew) KyDbDimension::cast(copy.get())->drawAnew();
    std::vector<std::unique_ptr<KyDbObject>> parts;
    EXPECT_EQ(KyDbDimension::cast(copy.get())->explode(parts), Status::Ok);
    std::vector<Part> found;
    for (const auto& part : parts) {
      KyDbEntity* entity = KyDbEntity::cast(part.get());
      EXPECT_EQ(entity->transformBy(KyGeMatrix3d::translation(by)), Status::Ok);
      // In a picture the lines of a text can stand alone.
      const bool isText = how == Drawn::Anew && KyDbMText::cast(entity);
      // Other parts, such as solid arrows, are left out of the comparison; texts count only when
      // drawn anew.
      if (!isText && !KyDbCurve::cast(entity)) continue;
      KyString look;
      if (how == Drawn::Anew) look.format(L"%ls, %d", ::nameOf(entity->linetype()).c_str(), int{entity->lineWeight()});
      // "ByLayer, 25" and "ByBlock, 25" both become ", 25", which is also what an empty linetype
      // name gives. The weight is still compared.
      if (look.startsWith(L"By")) look.erase(0, look.find(L","));  // a null linetype is by block too
      (void)entity->getGeomExtents(found.emplace_back(KyDbExtents(), entity->color(), look).box);
    }
    return found;
  };
  // Only the first dimension is shifted, so moved is the way from one to other.
  const auto wanted = partsOf(one, moved), found = partsOf(other, {});
  const bool hasOutlines = how == Drawn::AsItIs && found.size() > wanted.size();  // which solid arrows have become
  if (wanted.size() != found.size() && !hasOutlines)
    return ::testing::AssertionFailure() << found.size() << " for " << wanted.size();
  // Looks for a partner for each wanted part in any position, as the order of the parts may
  // differ. Additional outlines among the found parts are not looked at.
  for (const Part& part : wanted) {
    const auto isSame = [&](const Part& same) {
      return static_cast<bool>(isNear(part.box, same.box, 1e-6)) && part.color == same.color &&
             part.look.equalsNoCase(same.look);
    };
    if (std::ranges::none_of(found, isSame)) {
      return ::testing::AssertionFailure() << "no part from " << part.box.minPoint().x << ", " << part.box.minPoint().y
                                           << " to " << part.box.maxPoint().x << ", " << part.box.maxPoint().y;
    }
  }
  return ::testing::AssertionSuccess();
}

// The parameter tells whether the figure lies in a tilted plane of a 3D design.
class V8Dimensions : public V8RoundTrip, public ::testing::WithParamInterface<bool> {
 protected:
  bool isTilted() const { return GetParam(); }
  KyGeMatrix3d plane() const {
    if (!isTilted()) return {};
    // The right factor acts first: the figure is tilted about the origin, then moved. The vector
    // (1, -2, 2) has length 3, so the normal is (1/3, -2/3, 2/3), and at(0, 0) gives (3, -2, 7).
    return KyGeMatrix3d::translation({3, -2, 7}) * KyGeMatrix3d::planeToWorld(KyGeVector3d{1, -2, 2}.normal());
  }
  KyGePoint3d at(double x, double y) const { return KyGePoint3d{x, y, 0}.transformBy(plane()); }
  KyGeVector3d normal() const { return KyGeVector3d(KyGeVector3d::kUnitZ).transformBy(plane()); }
  // Scales after the plane has been applied, so its shift is scaled too: the tilted uors(0, 0) is
  // (30000, -20000, 70000).
  KyGePoint3d uors(double x, double y) const { return KyGePoint3d() + at(x, y).toVector() * kMetre; }

  // A text of a design begins with codes for its font and colour.
  static KyString letters(KyString text) {
    // Codes may follow one another in any order, so it strips until none is left in front:
    // "\C1;\fArial;2.50" becomes "2.50". Codes further inside stay.
    while (text.startsWith(L"\\f") || text.startsWith(L"\\F") || text.startsWith(L"\\C"))
      text.erase(0, text.find(L";") + 1);
    return text;
  }
  // What its graphics show beside the lines.
  static KyString shown(const KyDbDimension& dimension) {
    // Takes the first paragraph text in the dimension's block and gives an empty string if there
    // is none.
    for (const KyDbEntity* part : entitiesOf(dimension.block())) {
      if (const auto* text = KyDbMText::cast(part)) return letters(text->contentsText());
    }
    return {};
  }
  // What its settings say.
  static KyString value(const KyDbDimension& dimension) {
    KyString text;
    EXPECT_EQ(dimension.formatMeasurement(text, dimension.textOverride()), Status::Ok);
    return letters(text);
  }
  static KyString nameOf(KyDbObjectId block) {
    const auto* record = kydbPeek<KyDbBlockTableRecord>(block);
    return record ? record->name() : KyString();
  }

  // ---- From a design. The style is the element's own; it has arrows and shows two decimals.
  using StyleChange = std::function<void(DimensionStyle&)>;
  // The result is not yet in the model; the caller adds it or replaces another element with it.
  // The change runs after the defaults, so it can override each of them or assign a whole style.
  EditElementHandle element(std::uint8_t kind, const std::vector<KyGePoint2d>& points, const StyleChange& change = {}) {
    struct Data : IDimCreateData {
      std::shared_ptr<DimensionStyle> style;
      const DimensionStyle& GetDimStyle() const override { return *style; }
      const DgnTextStyle* GetTextStyle() const override { return nullptr; }
    } data;
    data.style = DimensionStyle::Create(L"Own", design.file());
    data.style->SetAccuracyProp(0x82, 1001);
    data.style->SetBooleanProp(true, 813);
    data.style->SetIntegerProp(2, 301);
    data.style->SetDoubleProp(0.3, 711);
    for (DimStyleProp end : {713, 728}) data.style->SetTemplateFlagProp(1, kind, end);
    if (change) change(*data.style);
    EditElementHandle made;
    DimensionHandler::CreateDimensionElement(made, data, kind, design.is3d(), design.model());
    for (const KyGePoint2d& point : points) IDimensionEdit::InsertPoint(made, uors(point.x, point.y));
    IDimensionEdit::SetRotationMatrix(made, rotMatrix::FromMatrix(plane()));
    IDimensionEdit::SetHeight(made, kMetre);
    return made;
  }
  // As other programs do it: the cell moves along, and the linkages stay as they are.
  void moveBy(const KyGeMatrix3d& matrix, const ElementHandle& old) {
    const auto style = IDimensionQuery::GetDimensionStyle(old);
    const auto kind = static_cast<std::uint8_t>(IDimensionQuery::GetDimensionType(old));
    EditElementHandle made = element(kind, {}, [&](DimensionStyle& own) { own = *style; });
    // Starts from an element without points. Each point has to be inserted before its witness line
    // settings, which are addressed by the same index.
    for (int i = 0; i < IDimensionQuery::GetNumPoints(old); ++i) {
      KyGePoint3d point;
      bool hasWitness = false, isOther = false;
      ASSERT_FALSE(failed(IDimensionQuery::ExtractPoint(old, point, i)));
      ASSERT_FALSE(failed(IDimensionEdit::InsertPoint(made, point.transformBy(matrix))));
      ASSERT_FALSE(failed(IDimensionQuery::GetWitnessVisibility(old, hasWitness, i)));
      ASSERT_FALSE(failed(IDimensionEdit::SetWitnessVisibility(made, i, hasWitness)));
      ASSERT_FALSE(failed(IDimensionQuery::GetWitnessUseAltSymbology(old, isOther, i)));
      ASSERT_FALSE(failed(IDimensionEdit::SetWitnessUseAltSymbology(made, i, isOther)));
    }
    rotMatrix rotation, ofCell;
    double height = 0.0;
    DgnElementId cell = 0;
    KyGePoint3d origin;
    // The old dimension must have a proxy cell; without one the move stops here, before anything
    // in the model has changed.
    ASSERT_TRUE(IDimensionQuery::GetProxyCell(old, cell, origin, ofCell));
    ASSERT_FALSE(failed(IDimensionQuery::GetRotationMatrix(old, rotation)));
    ASSERT_FALSE(failed(IDimensionQuery::GetHeight(old, height)));
    // The old rotation acts first and the move after it, for the dimension and for its cell alike.
    const auto turned = [&](const rotMatrix& of) { return rotMatrix::FromMatrix(matrix * of.ToMatrix()); };
    ASSERT_FALSE(failed(IDimensionEdit::SetRotationMatrix(made, turned(rotation))));
    ASSERT_FALSE(failed(IDimensionEdit::SetHeight(made, height)));
    ASSERT_FALSE(failed(IDimensionEdit::SetProxyCell(made, cell, origin.transformBy(matrix), turned(ofCell))));
    KyGePoint2d textOffset;
    std::uint32_t justification = 0;
    ASSERT_FALSE(failed(IDimensionQuery::GetJustification(old, 0, justification)));
    ASSERT_FALSE(failed(IDimensionEdit::SetJustification(made, 0, justification)));
    ASSERT_FALSE(failed(IDimensionQuery::GetTextOffset(old, 0, textOffset)));
    ASSERT_FALSE(failed(IDimensionEdit::SetTextOffset(made, 0, textOffset)));
    made.SetDisplayHeader(old.GetElementData()->display);
    for (const DgnLinkage& linkage : old.BeginElementLinkages())
      ASSERT_FALSE(failed(made.AppendElementLinkage(linkage.head, linkage.id, linkage.body)));
    // Comes last, as everything above still reads from the old element, whose place the new one
    // now takes.
    ASSERT_FALSE(failed(made.ReplaceInModel(old.GetDescriptor())));
  }
  std::vector<const KyDbEntity*> arrive() {
    design.save(path(L"design.dgn"));
    // A fresh design, so that a second arrive() in the same test does not bring the earlier
    // elements again.
    design = V8Design(isTilted());
    back = std::make_unique<Drawing>();
    EXPECT_EQ(importFile(path(L"design.dgn"), *back), Status::Ok);
    return entitiesOf(back->database.modelSpaceId());
  }
  std::vector<const KyDbEntity*> arrive(const EditElementHandle& one) { return design.add(one), arrive(); }

  // ---- From a drawing. The entity is given as it lies in the plane.
  template <class T>
  KyDbObjectId add(T entity, KyDbObjectId block = {}) {
    // Only an entity in model space is put into the plane. Inside a block it keeps the block's own
    // coordinates.
    if (block.isNull()) {
      EXPECT_EQ(entity.transformBy(plane()), Status::Ok);
    }
    return source->add(std::make_unique<T>(std::move(entity)), block);
  }
  // Through a file that counts its points from elsewhere. -> what lies in model space
  std::vector<const KyDbEntity*> trip(const std::function<void(ModelInfo&)>& change = {}) {
    V8Design seed(isTilted());
    if (change) {
      ModelInfo info = seed.model()->GetModelInfo();
      change(info);
      EXPECT_FALSE(failed(seed.model()->SetModelInfo(info)));
    }
    // The origin lies far from zero, so an export or import that forgot it would shift the figure
    // by 70 and 20 metres. Height is given only to the 3D seed.
    seed.setGlobalOrigin({70 * kMetre, -20 * kMetre, isTilted() ? 9 * kMetre : 0});
    seed.save(path(L"seed.dgn"));
    EXPECT_EQ(DGNExport(target().c_str(), {}, &source->database, path(L"seed.dgn").c_str(), true), Status::Ok);
    auto fresh = std::make_unique<Drawing>();
    EXPECT_EQ(importFile(target(), *fresh), Status::Ok);
    back = std::move(fresh);
    return entitiesOf(back->database.modelSpaceId());
  }
  void startOver() {
    source = std::make_unique<Drawing>();
    (void)source->database.setInsunits(6);  // metres, as the seed has them
  }
  void SetUp() override {
    V8RoundTrip::SetUp();
    startOver();
  }

  // GoogleTest sets the parameter before it constructs the fixture, so isTilted() can already be
  // asked here.
  V8Design design{isTilted()};
  std::unique_ptr<Drawing> source;
};
