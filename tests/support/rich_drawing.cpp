/*
 * Fills a drawing with entities of many kinds and tells which kind lies where. fillWithEveryKind
 * passes one Filler through the add functions, here and in the annotation helpers, and returns the
 * labels that it gathered; richKindAt turns a point back into one of them. The order of the calls
 * therefore decides the order of the labels. Views and coordinate systems go directly into their
 * symbol tables, past the Filler.
 */
#include "tests/support/rich_drawing.h"

#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_mline.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "platform/host/geometry/ge.h"
#include "tests/support/rich_filler.h"

namespace {

const KyGeVector3d kUp{0, 0, 1};

void addCurves(Filler& filler) {
  filler.add(std::make_unique<KyDbLine>(KyGePoint3d{1, 2, 0}, KyGePoint3d{15, 9, 0}));
  filler.add(std::make_unique<KyDbPoint>(KyGePoint3d{5, 5, 0}));
  filler.add(std::make_unique<KyDbCircle>(KyGePoint3d{8, 8, 0}, kUp, 6.5));
  // The start angle is larger than the end, so the arc passes through zero and spans 2.0 + 2 pi -
  // 5.5, about 2.78.
  filler.add(std::make_unique<KyDbArc>(KyGePoint3d{8, 8, 0}, kUp, 6.5, 5.5, 2.0));
  // The long half axis (3, 4) has length 5, and the ratio makes the short one 2.5.
  filler.add(std::make_unique<KyDbEllipse>(KyGePoint3d{8, 8, 0}, kUp, KyGeVector3d{3, 4, 0}, 0.5));
  filler.add(std::make_unique<KyDbEllipse>(KyGePoint3d{8, 8, 0}, kUp, KyGeVector3d{3, 4, 0}, 0.5, 1.0, 4.0));
  const std::vector<KyGePoint3d> poles{{0, 0, 0}, {2, 5, 0}, {4, 3, 0}, {7, 1, 0}, {9, 6, 0}, {12, 2, 0}, {13, 7, 0}};
  // A cubic curve with 7 poles needs 7 + 3 + 1 = 11 knots. The fourfold 0 and 8 make it start and
  // end on its outer poles.
  const std::vector<double> knots{0, 0, 0, 0, 2, 4, 6, 8, 8, 8, 8};
  filler.add(std::make_unique<KyDbSpline>(3, false, false, false, poles, knots));
  // One weight for each pole. Poles and knots stay the same, so only the weights set this curve
  // apart from the one before.
  const std::vector<double> weights{1, 2, 4, 1, 3, 2, 1};
  filler.add(std::make_unique<KyDbSpline>(3, true, false, false, poles, knots, weights));
  filler.add(std::make_unique<KyDbSpline>(poles));
  auto construction = std::make_unique<KyDbXline>();
  (void)construction->setUnitDir({3, 1, 0});
  construction->setBasePoint({8, 8, 0});
  filler.add(std::move(construction));
  auto ray = std::make_unique<KyDbRay>();
  (void)ray->setUnitDir({1, 2, 0});
  ray->setBasePoint({4, 4, 0});
  filler.add(std::move(ray));
}

// Starts with eight polylines, from few or many vertices, open or closed, straight or with arcs.
void addPolylines(Filler& filler) {
  for (const int vertices : {5, 300}) {
    for (const bool isClosed : {false, true}) {
      for (const double bulge : {0.0, 0.3}) {
        auto polyline = std::make_unique<KyDbPolyline>();
        for (int i = 0; i < vertices; ++i) {
          // The angles stop short of 6.0 and so of a full turn, which leaves a gap that only the
          // closed ones bridge. Bulges go to even vertices, so arcs and straight sides alternate;
          // 0.3 is an arc of 4 atan(0.3), about 67 degrees.
          const double angle = 6.0 * i / vertices;
          (void)polyline->addVertexAt(i, {8 + 7 * std::cos(angle), 8 + 7 * std::sin(angle)}, i % 2 ? 0.0 : bulge);
        }
        polyline->setClosed(isClosed);
        filler.add(std::move(polyline));
      }
    }
  }
  // Each side begins 0.5 wide. With an end width of 1.5 it widens along its way, and the next one
  // starts narrow again.
  const auto makeWide = [](double endWidth) {
    auto wide = std::make_unique<KyDbPolyline>();
    for (const KyGePoint2d& point : {KyGePoint2d{1, 1}, {12, 1}, {12, 9}})
      (void)wide->addVertexAt(wide->numVerts(), point, 0, 0.5, endWidth);
    return wide;
  };
  filler.beginCell("a wide dashed polyline");
  filler.add(makeWide(0.5));
  filler.beginCell("a wide polyline");
  // Layer and linetype are replaced after the add, when the polyline is in a drawing and
  // database() can give the linetype's id.
  const auto plain = Drawing::write<KyDbPolyline>(filler.add(makeWide(0.5)));
  (void)plain->setLayer(filler.layer(0));
  (void)plain->setLinetype(plain->database()->byLayerLinetypeId());
  filler.beginCell("a tapered polyline");
  filler.add(makeWide(1.5));
  filler.endCell();
  const std::vector<KyGePoint3d> points{{0, 0, 0}, {10, 1, 0}, {12, 9, 0}, {3, 12, 0}};
  filler.add(std::make_unique<KyDb3dPolyline>(Polyline3dType::Simple, points, false));
  auto flat = std::make_unique<KyDb2dPolyline>();
  for (const KyGePoint3d& point : points) {
    auto vertex = std::make_unique<KyDb2dVertex>(point, 0.2);
    (void)flat->appendVertex(vertex);
  }
  filler.add(std::move(flat));
}

// An unknown pattern throws, so that a fill can't go missing quietly. The outline gets no bulges,
// so its sides are straight.
std::unique_ptr<KyDbHatch> makeHatch(const KyString& pattern, const std::vector<KyGePoint2d>& outline) {
  auto hatch = std::make_unique<KyDbHatch>();
  if (failed(hatch->setPattern(HatchPatternType::PreDefined, pattern))) throw std::runtime_error("no such pattern");
  (void)hatch->appendLoop(hatchloop::kExternal, outline, {});
  return hatch;
}

void addAreas(Filler& filler) {
  // Traces and solids take their corners crosswise, the third opposite the first, while a face
  // takes them in order around its edge. The same order for both would give a bow tie.
  filler.add(std::make_unique<KyDbTrace>(KyGePoint3d{0, 0, 0}, KyGePoint3d{9, 0, 0}, KyGePoint3d{2, 3, 0},
                                         KyGePoint3d{9, 3, 0}));
  filler.add(std::make_unique<KyDbFace>(KyGePoint3d{0, 0, 0}, KyGePoint3d{9, 0, 0}, KyGePoint3d{9, 8, 0},
                                        KyGePoint3d{0, 8, 0}));
  auto gradient = makeHatch(L"SOLID", {{0, 0}, {10, 0}, {10, 10}, {0, 10}});
  gradient->setGradientName(L"LINEAR");
  (void)gradient->setGradientColors({KyCmColor::fromIndex(1), KyCmColor::fromIndex(2)}, {0.0f, 1.0f});
  filler.beginCell("a gradient");
  filler.add(std::move(gradient));
  filler.endCell();
  filler.add(std::make_unique<KyDbSolid>(KyGePoint3d{0, 0, 0}, KyGePoint3d{9, 0, 0}, KyGePoint3d{0, 8, 0},
                                         KyGePoint3d{9, 8, 0}));
  // The second side of the outline bulges outwards by 0.4 * 4.5 = 1.8, to x = 13.8. The triangle
  // is an inner loop, which makes an island.
  for (const bool isSolid : {true, false}) {
    auto hatch = std::make_unique<KyDbHatch>();
    (void)hatch->setPatternSpace(0.95);  // no line lies on the edge
    (void)hatch->setPattern(isSolid ? HatchPatternType::PreDefined : HatchPatternType::UserDefined,
                            isSolid ? L"SOLID" : L"_USER");
    (void)hatch->appendLoop(hatchloop::kExternal, {{0, 0}, {12, 0}, {12, 9}, {0, 9}}, {0, 0.4, 0, 0});
    (void)hatch->appendLoop(hatchloop::kDefault, {{3, 3}, {7, 3}, {5, 6}}, {});
    filler.add(std::move(hatch));
  }
}

// Returns the id because an associative hatch needs the object that it is tied to.
KyDbObjectId addSquare(Filler& filler) {
  auto square = std::make_unique<KyDbPolyline>();
  for (const KyGePoint2d& corner : {KyGePoint2d{0, 0}, {10, 0}, {10, 10}, {0, 10}})
    (void)square->addVertexAt(square->numVerts(), corner);
  square->setClosed(true);
  return filler.add(std::move(square));
}

// What lies on what: outlines, fills and texts in both orders.
void addOverlaps(Filler& filler) {
  // Makes a new hatch at each call, as the Filler takes over what it is given.
  const auto fill = [] { return makeHatch(L"SOLID", {{0, 0}, {10, 0}, {10, 10}, {0, 10}}); };
  const auto label = [] { return std::make_unique<KyDbText>(KyGePoint3d{2, 4, 0}, L"Hall", KyDbObjectId(), 1.5); };
  filler.beginCell("a fill below its outline and a text");
  filler.add(fill());
  addSquare(filler);
  filler.add(label());
  filler.beginCell("a fill above its outline, below a text");
  addSquare(filler);
  filler.add(fill());
  filler.add(label());
  filler.beginCell("an associative fill between an outline and a text");
  // Added first, since the hatch takes its loop from this object and not from a list of points.
  const KyDbObjectId outline = addSquare(filler);
  auto tied = std::make_unique<KyDbHatch>();
  tied->setAssociative(true);
  // The outline already lies in its place, so the hatch must be built there too: its plane is
  // transformed by hand, and addPlaced is used in place of add, which would move it again.
  const KyGeVector3d normal = KyGeVector3d(kUp).transformBy(filler.place());
  tied->setNormal(normal);
  // The elevation is how far the plane lies from the origin along its normal. A place that only
  // moves by (0, 0, 5) gives 5.
  tied->setElevation(KyGePoint3d().transformBy(filler.place()).toVector().dotProduct(normal));
  (void)tied->setPattern(HatchPatternType::PreDefined, L"SOLID");
  KyDbObjectIdArray ids;
  ids.append(outline);
  if (failed(tied->appendLoop(hatchloop::kExternal, ids))) throw std::runtime_error("no loop from an outline");
  filler.addPlaced(std::move(tied));
  filler.add(label());
  filler.add(std::make_unique<KyDbCircle>(KyGePoint3d{5, 5, 0}, kUp, 3));
  // Without the image module there is no such cell, so the list of labels depends on what is
  // loaded when the drawing is filled.
  if (kyismIsImageModulePresent()) {
    filler.beginCell("a mask between a line and a circle");
    filler.add(std::make_unique<KyDbLine>(KyGePoint3d{0, 5, 0}, KyGePoint3d{15, 5, 0}));
    // The mask covers x from 3 to 9 and y from 2 to 8. It hides the middle of the line that was
    // added before it, while the circle added after it stays on top.
    auto mask = std::make_unique<KyDbWipeout>();
    (void)mask->setOrientation({3, 2, 0}, {6, 0, 0}, {0, 6, 0});
    filler.add(std::move(mask));
    filler.add(std::make_unique<KyDbCircle>(KyGePoint3d{6, 5, 0}, kUp, 2));
  }
  filler.endCell();
}

void addMultiline(Drawing& drawing, Filler& filler) {
  KyDbObjectId id;
  {
    // The dictionary is open for writing only within these braces. Just the id of the style leaves
    // them, and the multiline refers to the style by it.
    const KyDbOpened<KyDbDictionary> styles(drawing.database.mlineStyleDictionaryId(), OpenMode::Write);
    auto style = std::make_unique<KyDbMlineStyle>();
    style->setName(L"Wall");
    // Two lines at half a unit on either side of the path make a wall 1 wide: along y = 1 they run
    // at 1.5 and 0.5.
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

// The file need not be there.
void addImage(Drawing& drawing, Filler& filler) {
  // The dictionary has to exist before the definition can get an id, and the image refers to the
  // definition by that id. If it can't be made, the drawing gets no image and the filling goes on.
  KyDbObjectId dictionary;
  if (failed(KyDbRasterImageDef::createImageDictionary(&drawing.database, dictionary))) return;
  auto definition = std::make_unique<KyDbRasterImageDef>();
  (void)definition->setSourceFileName(L"D:\\scans\\plan.tif");
  const KyDbOpened<KyDbDictionary> images(dictionary, OpenMode::Write);
  auto image = std::make_unique<KyDbRasterImage>();
  image->setDefinition(images->setAt(L"plan", std::move(definition))->objectId());
  (void)image->setOrientation({2, 2, 0}, {12, 0, 0}, {0, 9, 0});
  filler.add(std::move(image));
}

// The name is set before the table takes the record over, since a symbol table finds its records
// by name. The table is open only for the one statement.
template <class Record>
void addRecord(Drawing& drawing, SymbolTable table, std::unique_ptr<Record> record, const KyString& name) {
  (void)record->setName(name);
  (void)Drawing::write<KyDbSymbolTable>(drawing.database.symbolTableId(table))->add(std::move(record));
}

void addTables(Drawing& drawing) {
  auto view = std::make_unique<KyDbViewTableRecord>();
  view->setCenterPoint({100, 50});
  view->setWidth(80);
  view->setHeight(60);
  addRecord(drawing, SymbolTable::View, std::move(view), L"Entrance");
  auto system = std::make_unique<KyDbUCSTableRecord>();
  system->setOrigin({10, 20, 0});
  // Both axes have length 1, as 0.36 + 0.64 = 1, and are square to each other, as -0.48 + 0.48 =
  // 0.
  system->setXAxis({0.6, 0.8, 0});
  system->setYAxis({-0.8, 0.6, 0});
  addRecord(drawing, SymbolTable::Ucs, std::move(system), L"Site");
}

}  // namespace

// The list fits only the drawing filled by the same call. A pattern that can't be set, or an
// outline that gives no loop, throws and leaves the drawing partly filled.
std::vector<std::string> fillWithEveryKind(Drawing& drawing, const KyGeMatrix3d& place, KyDbObjectId block) {
  Filler filler(drawing, place, block);
  addCurves(filler);
  addPolylines(filler);
  addAreas(filler);
  addOverlaps(filler);
  addMultiline(drawing, filler);
  addTexts(drawing, filler);
  addBlocks(drawing, filler);
  addDimensions(filler);
  addLeaders(drawing, filler);
  addImage(drawing, filler);
  addTables(drawing);
  return filler.kinds();
}

std::string richKindAt(const std::vector<std::string>& kinds, const KyGePoint3d& point) {
  // floor and not a plain cast, which would round -0.5 to 0 and take a point left of the cells for
  // one in the first column.
  const int column = static_cast<int>(std::floor(point.x / kRichCell));
  const int row = static_cast<int>(std::floor(point.y / kRichCell));
  const std::size_t cell = static_cast<std::size_t>(row * 10 + column);
  // The column has its own limits because column 12 of row 0 would otherwise give cell 12, which
  // lies in the next row. Everything is tested before the list is indexed, also the row, whose
  // negative values turn huge in the cast.
  return column < 0 || column > 9 || row < 0 || cell >= kinds.size() ? "elsewhere" : kinds[cell];
}
