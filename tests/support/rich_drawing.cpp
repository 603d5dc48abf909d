#include "tests/support/rich_drawing.h"

#include "platform/host/annotation/db_attribute.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_mline.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "platform/host/geometry/ge.h"

namespace {

const KyGeVector3d kUp{0, 0, 1};

// Puts one entity after the other into cells of 20 x 20, with looks that change from one to the next.
class Filler {
 public:
  Filler(Drawing& drawing, const KyGeMatrix3d& place) : m_drawing(drawing), m_place(place) {
    for (const wchar_t* name : {L"Walls", L"Doors", L"Notes"}) m_layers.push_back(addLayer(name));
    const auto linetypes = Drawing::write<KyDbLinetypeTable>(drawing.database.symbolTableId(SymbolTable::Linetype));
    auto fence = std::make_unique<KyDbLinetypeTableRecord>();
    (void)fence->setName(L"Fence");
    (void)fence->setPatternLength(1.5);
    (void)fence->setNumDashes(2);
    (void)fence->setDashLengthAt(0, 1.0);
    (void)fence->setDashLengthAt(1, -0.5);
    m_linetypes = {drawing.database.byLayerLinetypeId(), linetypes->add(std::move(fence))->objectId(),
                   drawing.database.continuousLinetypeId()};
  }

  template <class T>
  KyDbObjectId add(std::unique_ptr<T> entity, KyDbObjectId block = {}) {
    const int n = m_count++;
    (void)entity->setLayer(m_layers[n % 3]);
    if (n % 4) (void)entity->setColorIndex(static_cast<std::uint16_t>(1 + n % 7));
    if (n % 3) (void)entity->setLineWeight(n % 2 ? 30 : 53);
    (void)entity->setLinetype(m_linetypes[n % 3]);
    if (block.isNull()) {
      const KyGeMatrix3d cell = KyGeMatrix3d::translation({20.0 * (m_cell % 10), 20.0 * (m_cell / 10), 0});
      ++m_cell;
      if (failed(entity->transformBy(m_place * cell))) throw std::runtime_error("an entity does not take its place");
    }
    return m_drawing.add(std::move(entity), block);
  }

 private:
  KyDbObjectId addLayer(const KyString& name) {
    const auto table = Drawing::write<KyDbLayerTable>(m_drawing.database.symbolTableId(SymbolTable::Layer));
    auto layer = std::make_unique<KyDbLayerTableRecord>();
    (void)layer->setName(name);
    (void)layer->setColor(KyCmColor::fromIndex(static_cast<std::uint16_t>(2 + m_layers.size())));
    return table->add(std::move(layer))->objectId();
  }

  Drawing& m_drawing;
  KyGeMatrix3d m_place;
  std::vector<KyDbObjectId> m_layers, m_linetypes;
  int m_count = 0, m_cell = 0;
};

void addCurves(Filler& filler) {
  filler.add(std::make_unique<KyDbLine>(KyGePoint3d{1, 2, 0}, KyGePoint3d{15, 9, 0}));
  filler.add(std::make_unique<KyDbPoint>(KyGePoint3d{5, 5, 0}));
  filler.add(std::make_unique<KyDbCircle>(KyGePoint3d{8, 8, 0}, kUp, 6.5));
  filler.add(std::make_unique<KyDbArc>(KyGePoint3d{8, 8, 0}, kUp, 6.5, 5.5, 2.0));
  filler.add(std::make_unique<KyDbEllipse>(KyGePoint3d{8, 8, 0}, kUp, KyGeVector3d{3, 4, 0}, 0.5));
  filler.add(std::make_unique<KyDbEllipse>(KyGePoint3d{8, 8, 0}, kUp, KyGeVector3d{3, 4, 0}, 0.5, 1.0, 4.0));
  const std::vector<KyGePoint3d> poles{{0, 0, 0}, {2, 5, 0}, {4, 3, 0}, {7, 1, 0}, {9, 6, 0}, {12, 2, 0}, {13, 7, 0}};
  const std::vector<double> knots{0, 0, 0, 0, 2, 4, 6, 8, 8, 8, 8};
  filler.add(std::make_unique<KyDbSpline>(3, false, false, false, poles, knots));
  const std::vector<double> weights{1, 2, 4, 1, 3, 2, 1};
  filler.add(std::make_unique<KyDbSpline>(3, true, false, false, poles, knots, weights));
  filler.add(std::make_unique<KyDbSpline>(poles));
}

void addPolylines(Filler& filler) {
  for (const int vertices : {5, 300}) {
    for (const bool isClosed : {false, true}) {
      for (const double bulge : {0.0, 0.3}) {
        auto polyline = std::make_unique<KyDbPolyline>();
        for (int i = 0; i < vertices; ++i) {
          const double angle = 6.0 * i / vertices;
          (void)polyline->addVertexAt(i, {8 + 7 * std::cos(angle), 8 + 7 * std::sin(angle)}, i % 2 ? 0.0 : bulge);
        }
        (void)polyline->setClosed(isClosed);
        filler.add(std::move(polyline));
      }
    }
  }
  auto wide = std::make_unique<KyDbPolyline>();
  for (const KyGePoint2d& point : {KyGePoint2d{1, 1}, {12, 1}, {12, 9}}) {
    (void)wide->addVertexAt(wide->numVerts(), point, 0, 0.5, 0.5);
  }
  filler.add(std::move(wide));
  const std::vector<KyGePoint3d> points{{0, 0, 0}, {10, 1, 0}, {12, 9, 0}, {3, 12, 0}};
  filler.add(std::make_unique<KyDb3dPolyline>(Polyline3dType::Simple, points, false));
  auto flat = std::make_unique<KyDb2dPolyline>();
  for (const KyGePoint3d& point : points) {
    auto vertex = std::make_unique<KyDb2dVertex>(point, 0.2);
    (void)flat->appendVertex(vertex);
  }
  filler.add(std::move(flat));
}

void addAreas(Filler& filler) {
  filler.add(std::make_unique<KyDbSolid>(KyGePoint3d{0, 0, 0}, KyGePoint3d{9, 0, 0}, KyGePoint3d{0, 8, 0},
                                         KyGePoint3d{9, 8, 0}));
  for (const bool isSolid : {true, false}) {
    auto hatch = std::make_unique<KyDbHatch>();
    (void)hatch->setPatternSpace(1.0);
    (void)hatch->setPattern(isSolid ? HatchPatternType::PreDefined : HatchPatternType::UserDefined,
                            isSolid ? L"SOLID" : L"_USER");
    (void)hatch->appendLoop(hatchloop::kExternal, {{0, 0}, {12, 0}, {12, 9}, {0, 9}}, {0, 0.4, 0, 0});
    (void)hatch->appendLoop(hatchloop::kDefault, {{3, 3}, {7, 3}, {5, 6}}, {});
    filler.add(std::move(hatch));
  }
}

void addMultiline(Drawing& drawing, Filler& filler) {
  KyDbObjectId id;
  {
    const KyDbOpened<KyDbDictionary> styles(drawing.database.mlineStyleDictionaryId(), OpenMode::Write);
    auto style = std::make_unique<KyDbMlineStyle>();
    style->setName(L"Wall");
    for (const double offset : {0.5, -0.5}) {
      (void)style->addElement(offset, KyCmColor::fromIndex(2), drawing.database.continuousLinetypeId());
    }
    style->setStartSquareCap(true);
    id = styles->setAt(L"Wall", std::move(style))->objectId();
  }
  auto mline = std::make_unique<KyDbMline>();
  mline->setStyle(id);
  mline->setJustification(MlineJustification::Zero);
  for (const KyGePoint3d& point : {KyGePoint3d{1, 1, 0}, {12, 1, 0}, {12, 9, 0}}) (void)mline->appendSeg(point);
  filler.add(std::move(mline));
}

void addTexts(Drawing& drawing, Filler& filler) {
  for (int horizontal = 0; horizontal < 6; ++horizontal) {
    for (int vertical = 0; vertical < (horizontal < 3 ? 4 : 1); ++vertical) {
      auto text = std::make_unique<KyDbText>(KyGePoint3d{2, 2, 0}, L"Door 7", KyDbObjectId(), 1.5, 0.4);
      text->setAlignmentPoint({9, 6, 0});
      text->setHorizontalMode(static_cast<TextHorizontalMode>(horizontal));
      text->setVerticalMode(static_cast<TextVerticalMode>(vertical));
      text->setWidthFactor(0.8);
      (void)text->updateAlignment(&drawing.database);
      filler.add(std::move(text));
    }
  }
  for (int attachment = 1; attachment <= 9; ++attachment) {
    auto text = std::make_unique<KyDbMText>();
    (void)text->setContents(L"Door \\{7\\}\\Pnot wide");
    (void)text->setTextHeight(1.25);
    (void)text->setLocation({8, 8, 0});
    (void)text->setRotation(0.3);
    (void)text->setAttachment(static_cast<TextAttachment>(attachment));
    filler.add(std::move(text));
  }
}

void addBlocks(Drawing& drawing, Filler& filler) {
  const KyDbObjectId handle = drawing.addBlock(L"Handle", {1, 1, 0});
  filler.add(std::make_unique<KyDbCircle>(KyGePoint3d{1, 1, 0}, kUp, 0.3), handle);
  const KyDbObjectId door = drawing.addBlock(L"Door");
  filler.add(std::make_unique<KyDbLine>(KyGePoint3d{0, 0, 0}, KyGePoint3d{4, 0, 0}), door);
  filler.add(std::make_unique<KyDbArc>(KyGePoint3d{0, 0, 0}, kUp, 4, 0, kPi / 2), door);
  filler.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{3.5, 0.5, 0}, handle), door);
  const KyGeMatrix3d turn = KyGeMatrix3d::translation({6, 6, 0}) * KyGeMatrix3d::rotation(0.6, kUp);
  KyGeMatrix3d mirror, narrow;
  mirror(0, 0) = -1;
  narrow(1, 1) = 0.5;
  const KyGeMatrix3d wide = KyGeMatrix3d::scaling(2);
  for (const KyGeMatrix3d& place : {KyGeMatrix3d(), turn, turn * mirror, turn * narrow, turn * wide}) {
    auto reference = std::make_unique<KyDbBlockReference>(KyGePoint3d{}, door);
    (void)reference->setBlockTransform(place);
    filler.add(std::move(reference));
  }
  auto rows = std::make_unique<KyDbMInsertBlock>();
  (void)rows->setBlock(door);
  (void)rows->setRows(2);
  (void)rows->setColumns(2);
  (void)rows->setRowSpacing(5);
  (void)rows->setColumnSpacing(6);
  filler.add(std::move(rows));
}

void addTaggedBlock(Drawing& drawing, Filler& filler) {
  const KyDbObjectId lamp = drawing.addBlock(L"Lamp");
  filler.add(std::make_unique<KyDbCircle>(KyGePoint3d{0, 0, 0}, kUp, 1), lamp);
  const KyDbObjectId definition = filler.add(
      std::make_unique<KyDbAttributeDefinition>(KyGePoint3d{1, 1, 0}, L"60 W", L"POWER", L"How strong"), lamp);
  const KyDbObjectId id = filler.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{5, 5, 0}, lamp));
  const auto reference = Drawing::write<KyDbBlockReference>(id);
  auto attribute = std::make_unique<KyDbAttribute>();
  (void)attribute->setAttributeFromBlock(Drawing::read<KyDbAttributeDefinition>(definition).get(),
                                         reference->blockTransform());
  (void)attribute->setTextString(L"75 W");
  KyDbObjectId added;
  if (succeeded(reference->appendAttribute(attribute.get(), added))) (void)attribute.release()->close();
}

void addDimensions(Filler& filler) {
  filler.add(std::make_unique<KyDbRotatedDimension>(0.0, KyGePoint3d{}, KyGePoint3d{10, 0, 0}, KyGePoint3d{5, 4, 0}));
  filler.add(std::make_unique<KyDbRadialDimension>(KyGePoint3d{}, KyGePoint3d{3, 4, 0}, 2.0));
  auto leader = std::make_unique<KyDbLeader>();
  for (const KyGePoint3d& point : {KyGePoint3d{0, 0, 0}, {3, 4, 0}, {8, 4, 0}}) leader->appendVertex(point);
  filler.add(std::move(leader));
}

// The file need not be there.
void addImage(Drawing& drawing, Filler& filler) {
  KyDbObjectId dictionary;
  if (failed(KyDbRasterImageDef::createImageDictionary(&drawing.database, dictionary))) return;
  auto definition = std::make_unique<KyDbRasterImageDef>();
  (void)definition->setSourceFileName(L"D:\\scans\\plan.tif");
  const KyDbOpened<KyDbDictionary> images(dictionary, OpenMode::Write);
  auto image = std::make_unique<KyDbRasterImage>();
  (void)image->setDefinition(images->setAt(L"plan", std::move(definition))->objectId());
  (void)image->setOrientation({2, 2, 0}, {12, 0, 0}, {0, 9, 0});
  filler.add(std::move(image));
}

template <class Record>
void addRecord(Drawing& drawing, SymbolTable table, std::unique_ptr<Record> record, const KyString& name) {
  (void)record->setName(name);
  (void)Drawing::write<KyDbSymbolTable>(drawing.database.symbolTableId(table))->add(std::move(record));
}

void addTables(Drawing& drawing) {
  auto view = std::make_unique<KyDbViewTableRecord>();
  (void)view->setCenterPoint({100, 50});
  (void)view->setWidth(80);
  (void)view->setHeight(60);
  addRecord(drawing, SymbolTable::View, std::move(view), L"Entrance");
  auto system = std::make_unique<KyDbUCSTableRecord>();
  (void)system->setOrigin({10, 20, 0});
  (void)system->setXAxis({0.6, 0.8, 0});
  (void)system->setYAxis({-0.8, 0.6, 0});
  addRecord(drawing, SymbolTable::Ucs, std::move(system), L"Site");
}

}  // namespace

void fillWithEveryKind(Drawing& drawing, const KyGeMatrix3d& place) {
  Filler filler(drawing, place);
  addCurves(filler);
  addPolylines(filler);
  addAreas(filler);
  addMultiline(drawing, filler);
  addTexts(drawing, filler);
  addBlocks(drawing, filler);
  addTaggedBlock(drawing, filler);
  addDimensions(filler);
  addImage(drawing, filler);
  addTables(drawing);
}
