// Takes the entities of a drawing apart into what they show.
#pragma once

#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "tests/support/shown_drawing.h"

class ShownShapes {
 public:
  // The block is the one of the drawing around through which this one shows.
  ShownShapes(const KyDbDatabase& database, ShownDrawing& drawing, int depth,
              const KyDbBlockTableRecord* attached = nullptr)
      : m_database(database), m_drawing(drawing), m_depth(depth), m_attached(attached) {}

  struct Looks {
    KyString layer = L"0";
    const KyDbLayerTableRecord* layerRecord = nullptr;
    KyCmColor color = KyCmColor::fromIndex(7);
    std::int16_t lineWeight = lineweight::kDefault;
    bool isDashed = false;
    double dashes = 0;  // how long they are together, where the linetype says it
  };
  struct Scope {  // what an entity takes from the references that it stands in
    KyGeMatrix3d toWorld;
    Looks looks;
    std::vector<std::size_t> clips;
    std::vector<KyDbObjectId> frozen{};  // layers, in the viewport that it shows in
  };
  void addSpace(KyDbObjectId block, double scale);  // on paper without what the sheet itself freezes
  void addBlock(KyDbObjectId block, const Scope& scope);

 private:
  void add(const KyDbEntity& entity, const Scope& scope);
  bool addSpecial(const KyDbEntity& entity, const Scope& scope, const Looks& looks);
  void addReference(const KyDbBlockReference& reference, Scope scope);
  void addClip(const KyDbBlockReference& reference, Scope& scope);
  void addViewport(const KyDbViewport& viewport, const Scope& scope, const Looks& looks);
  void addCurve(const KyDbCurve& curve, const Scope& scope, const Looks& looks);
  void addPolyline(const KyDbPolyline& polyline, const Scope& scope, const Looks& looks);
  void addText(const KyDbText& text, const Scope& scope, const Looks& looks);
  void addHatch(const KyDbHatch& hatch, const Scope& scope, const Looks& looks);
  Looks resolve(const KyDbEntity& entity, const Looks& owner) const;
  void measure(ShownDrawing::Shape& shape, const KyDbEntity& entity, const Scope& scope, const Looks& looks);
  const KyDbLayerTableRecord* layerOf(const KyDbEntity& entity) const;
  ShownDrawing::Shape& addShape(ShownDrawing::Kind kind, const std::string& what, const std::string& paint,
                                const Scope& scope);
  ShownDrawing::Shape& addPoints(const std::vector<KyGePoint3d>& points, const std::string& what,
                                 const std::string& paint, const Scope& scope);
  ShownDrawing::Shape& addArea(std::vector<std::vector<KyGePoint3d>> rings, const std::string& what,
                               const std::string& paint, const Scope& scope);

  const KyDbDatabase& m_database;
  ShownDrawing& m_drawing;
  int m_depth;
  const KyDbBlockTableRecord* m_attached;
};
