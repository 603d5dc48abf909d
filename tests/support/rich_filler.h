// Puts the entities of the rich drawing into cells of their own.
#pragma once

#include <stdexcept>

#include "platform/host/entities/db_entity.h"
#include "tests/support/rich_drawing.h"

constexpr double kRichCell = 30;  // its side

// With looks that change from one to the next.
class Filler {
 public:
  // The linetypes have to be in place before the layers, because Doors takes the dashed one from
  // m_linetypes. Later style counts on three entries in both lists.
  Filler(Drawing& drawing, const KyGeMatrix3d& place, KyDbObjectId target)
      : m_drawing(drawing), m_place(place), m_target(target) {
    auto dashed = std::make_unique<KyDbLinetypeTableRecord>();  // as an import names a standard style
    (void)dashed->setName(L"DGN3");
    dashed->setPatternLength(1.5);
    (void)dashed->setNumDashes(2);
    (void)dashed->setDashLengthAt(0, 1.0);
    (void)dashed->setDashLengthAt(1, -0.5);
    const auto linetypes = Drawing::write<KyDbLinetypeTable>(drawing.database.symbolTableId(SymbolTable::Linetype));
    const KyDbObjectId continuous = drawing.database.continuousLinetypeId();
    m_linetypes = {drawing.database.byLayerLinetypeId(), linetypes->add(std::move(dashed))->objectId(), continuous};
    addLayer(L"Walls", 30, continuous);
    addLayer(L"Doors", 53, m_linetypes[1]);
    addLayer(L"Notes", 18, continuous);
  }

  const std::vector<std::string>& kinds() const { return m_kinds; }
  // The next entities stand in one cell.
  void beginCell(const std::string& kind) {
    // While the cell is open, add pushes no kind of its own, so what it places until endCell
    // shares this cell.
    m_kinds.push_back(kind);
    m_isOpen = true;
  }
  void endCell() { m_isOpen = false; }

  // Into the last cell, from entities that stand there already.
  template <class T>
  KyDbObjectId addPlaced(std::unique_ptr<T> entity) {
    style(*entity);
    return m_drawing.add(std::move(entity), m_target);
  }
  // With a block given, the entity goes in with the block's own coordinates and takes no cell.
  // Without one, its class name is pushed before place() runs, as place() finds the last cell from
  // the length of m_kinds.
  template <class T>
  KyDbObjectId add(std::unique_ptr<T> entity, KyDbObjectId block = {}) {
    style(*entity);
    if (block.isNull()) {
      if (!m_isOpen) m_kinds.emplace_back(entity->isA()->name());
      if (failed(entity->transformBy(place()))) throw std::runtime_error("an entity does not take its place");
      block = m_target;
    }
    return m_drawing.add(std::move(entity), block);
  }

  KyGeMatrix3d place() const {  // of the last cell
    // Needs at least one kind. The twelfth has cell 11, so column 1 and row 1, and lands at 30 + 7
    // = 37 both ways before m_place moves it.
    const int cell = static_cast<int>(m_kinds.size()) - 1;
    const double size = kRichCell, margin = 7;
    return m_place * KyGeMatrix3d::translation({size * (cell % 10) + margin, size * (cell / 10) + margin, 0});
  }

  KyDbObjectId layer(int index) const { return m_layers[index]; }
  void style(KyDbEntity& entity) {
    // Entity 5 gets layer 2, colour 1 + 5 = 6, weight 30 and linetype 1. Multiples of 4 keep the
    // colour they came with, multiples of 3 their line weight. The linetype moves on after three
    // entities, so nine in a row meet each pair of layer and linetype once.
    const int n = m_count++;
    (void)entity.setLayer(m_layers[n % 3]);
    if (n % 4) (void)entity.setColorIndex(static_cast<std::uint16_t>(1 + n % 7));
    if (n % 3) (void)entity.setLineWeight(n % 2 ? 30 : 53);
    (void)entity.setLinetype(m_linetypes[n / 3 % 3]);
  }

 private:
  void addLayer(const KyString& name, std::int16_t lineWeight, KyDbObjectId linetype) {
    const auto table = Drawing::write<KyDbLayerTable>(m_drawing.database.symbolTableId(SymbolTable::Layer));
    auto layer = std::make_unique<KyDbLayerTableRecord>();
    (void)layer->setName(name);
    // Counted before the layer joins m_layers, so the three get the colours 2, 3 and 4.
    layer->setColor(KyCmColor::fromIndex(static_cast<std::uint16_t>(2 + m_layers.size())));
    layer->setLineWeight(lineWeight);
    (void)layer->setLinetype(linetype);
    m_layers.push_back(table->add(std::move(layer))->objectId());
  }

  Drawing& m_drawing;
  KyGeMatrix3d m_place;
  KyDbObjectId m_target;
  std::vector<std::string> m_kinds;
  bool m_isOpen = false;
  std::vector<KyDbObjectId> m_layers, m_linetypes;
  int m_count = 0;
};

void addTexts(Drawing& drawing, Filler& filler);
void addBlocks(Drawing& drawing, Filler& filler);
void addDimensions(Filler& filler);
void addLeaders(Drawing& drawing, Filler& filler);
