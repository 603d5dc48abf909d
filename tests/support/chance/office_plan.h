// An office's drawing, made by chance: a seed number repeats it, and each of its ingredients is a switch. What is
// switched off is missing, and everything else stays as it was, so that a drawing can be made smaller until only the
// cause of a fault is left.
#pragma once

#include <set>
#include <string>

#include "data/drawing.h"
#include "platform/host/entities/db_entity.h"
#include "tests/support/chance/chance.h"

using Switches = std::set<std::string, std::less<>>;  // those that are on

class OfficePlan {
 public:
  OfficePlan(std::uint64_t seed, const Switches& switches, const KyString& folder);
  OfficePlan(const OfficePlan& around, const Chance& chance);  // a small one that this refers to
  static Switches allSwitches(bool isV8);                      // of what that version keeps
  static bool isThing(std::string_view name);                  // and no way how things are
  void save(const KyString& name) const;                       // in the folder

  Drawing drawing;
  double unitsPerMetre() const { return m_unitsPerMetre; }
  bool isInSubUnits() const { return m_isInSubUnits; }

  // For the ingredients.
  bool has(std::string_view name) const { return m_switches.contains(name); }
  const KyString& folder() const { return m_folder; }
  const Switches& switches() const { return m_switches; }
  KyString newName(const KyString& stem) { return stem + std::to_wstring(++m_names); }
  const KyGeVector3d& corner() const { return m_corner; }
  std::vector<KyDbObjectId> layers, linetypes, dimensionStyles;
  struct Block {
    KyDbObjectId id;
    double unitsPerMetre;
  };
  std::vector<Block> blocks;

 private:
  void chooseUnits(Chance chance);
  void setUnits();
  void addTables(const Chance& chance);
  void addLinetypes(Chance chance);
  void addLayers(Chance chance);
  void addThings(const Chance& chance, int count);

  Switches m_switches;
  KyString m_folder;
  double m_unitsPerMetre = 1;
  bool m_isInSubUnits = false;
  KyGeVector3d m_corner;
  int m_names = 0;
};

// Where one thing stands: some ten metres each way, in model space or in a block.
class Spot {
 public:
  Spot(OfficePlan& office, const Chance& numbers, KyDbObjectId target, const KyGeMatrix3d& matrix, int level)
      : plan(office), chance(numbers), block(target), place(matrix), depth(level) {}
  void furnish();  // with one thing or another

  // Whether this happens here, when it is switched on.
  bool may(std::string_view name, double share = 0.5) { return chance.happens(share) && plan.has(name); }
  // Takes an entity drawn in metres from the corner of the spot to its place.
  template <class T>
  KyDbObjectId put(std::unique_ptr<T> entity) {
    dress(*entity);
    if (failed(entity->transformBy(place))) return {};
    return plan.drawing.add(std::move(entity), block);
  }
  void dress(KyDbEntity& entity);  // with layer, colour, linetype and weight
  double scale() const { return place.scale(); }

  OfficePlan& plan;
  Chance chance;
  KyDbObjectId block;
  KyGeMatrix3d place;
  int depth;
};
