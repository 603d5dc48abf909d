// Line styles: a file's map from numbers to names and definitions, and the resource files in which definitions are
// made. Lengths of a definition are master units. The numbers 0 to 7 are built in and stand in no map.
#pragma once

#include <variant>

#include "platform/dgn/base/record_table.h"
#include "platform/dgn/text/text_element.h"

struct LsStroke {
  double length = 0.0;
  double startWidth = 0.0;
  double endWidth = 0.0;
  std::uint32_t widthMode = 0;
  std::uint32_t capMode = 0;
  DGN_PROPERTY(bool, IsDash, SetIsDash, dash)
  DGN_PROPERTY(bool, IsStretchable, SetIsStretchable, stretchable)
  DGN_PROPERTY(bool, IsRigid, SetIsRigid, rigid)
  DGN_PROPERTY(bool, IsDashFirst, SetIsDashFirst, dashFirst)
  DGN_PROPERTY(bool, IsDashLast, SetIsDashLast, dashLast)
  DGN_FIELDS(length, startWidth, endWidth, widthMode, capMode, dash, stretchable, rigid, dashFirst, dashLast)
};

struct LsStrokePatternComponent {
  KyString name;
  bool centerPhase = false;
  void SetCenterPhaseMode() { centerPhase = true; }
  DGN_PROPERTY(std::uint32_t, GetIterationMode, SetIterationMode, iterationMode)
  std::vector<LsStroke> strokes;
  // Behind the others; valid until the next one comes. Null for a negative length.
  LsStroke* InsertStroke(double length, double startWidth, double endWidth, std::uint32_t widthMode,
                         std::uint32_t capMode);
  DGN_FIELDS(name, centerPhase, iterationMode, strokes)
};

struct LsSymbolGraphicsCreator {
  std::vector<TextString>& texts;
  DgnLibraryStatus ProcessTextString(const TextString& text);
};

struct LsSymbolComponent {
  KyString name;
  DGN_PROPERTY(double, GetStoredUnitScale, SetStoredUnitScale, unitScale, 1.0)
  std::vector<TextString> texts;
  LsSymbolGraphicsCreator GetGraphicsCreator() { return {texts}; }
  DGN_FIELDS(name, unitScale, texts)
};

struct LsSymbolReference {
  std::shared_ptr<LsSymbolComponent> symbol;
  std::uint32_t stroke = 0;
  double x = 0.0;
  double y = 0.0;
  double rotation = 0.0;
  DGN_PROPERTY(std::uint32_t, GetJustification, SetJustification, justification)  // 1 end, 2 start, 3 centre
  DGN_PROPERTY(bool, IsStretchable, SetStretchable, stretchable)
  LsSymbolComponent* GetSymbolComponentP() const { return symbol.get(); }
  DGN_FIELDS(symbol, stroke, x, y, rotation, justification, stretchable)
};

struct LsPointComponent {
  KyString name;
  DGN_PROPERTY(std::shared_ptr<LsStrokePatternComponent>, GetStrokeComponent, SetStrokeComponent, strokes,
               std::make_shared<LsStrokePatternComponent>())
  std::vector<LsSymbolReference> symbols;
  // Valid until the next one comes. Null for a null symbol.
  LsSymbolReference* AppendSymbolForStroke(std::shared_ptr<LsSymbolComponent> symbol, std::uint32_t stroke, double x,
                                           double y, double rotation);
  DGN_FIELDS(name, strokes, symbols)
};

struct LsCompoundComponent {
  using Component = std::variant<std::shared_ptr<LsStrokePatternComponent>, std::shared_ptr<LsPointComponent>>;
  struct Part {
    Component component;
    double offset = 0.0;
    DGN_FIELDS(component, offset)
  };
  KyString name;
  std::vector<Part> parts;
  DgnLibraryStatus AppendComponent(Component component, double offset);
  DGN_FIELDS(name, parts)
};

struct LsDefinition {
  using Component = std::variant<std::monostate, std::shared_ptr<LsStrokePatternComponent>,
                                 std::shared_ptr<LsPointComponent>, std::shared_ptr<LsCompoundComponent>>;
  KyString name;
  DGN_PROPERTY(double, GetUnitsDefinition, SetUnitsDefinition, unitsDefinition, 1.0)
  DGN_PROPERTY(std::uint32_t, GetUnitsType, SetUnitsType, unitsType)
  DGN_PROPERTY(bool, IsPhysical, SetIsPhysical, physical)
  DGN_PROPERTY(bool, IsSnappable, SetIsSnappable, snappable)
  DGN_PROPERTY(bool, IsSCScaleIndependent, SetIsSCScaleIndependent, scaleIndependent)
  DGN_PROPERTY(bool, IsContinuous, SetIsContinuous, continuous)
  DGN_PROPERTY(Component, GetComponent, SetComponent, component)
  DGN_FIELDS(name, unitsDefinition, unitsType, physical, snappable, scaleIndependent, continuous, component)
};

class LsResourceFileMap {
 public:
  [[nodiscard]] static DgnLibraryStatus CreateNewFile(const KyString& path);
  static std::shared_ptr<LsResourceFileMap> OpenFile(const KyString& path);  // null: missing or damaged
  [[nodiscard]] DgnLibraryStatus Commit();                                   // appends the new definitions to the file

  std::shared_ptr<LsDefinition> CreateLineStyleDefinition(const KyString& name);  // hides an earlier one of the name
  std::shared_ptr<LsDefinition> FindDefinition(const KyString& name) const;
  static std::shared_ptr<LsStrokePatternComponent> CreateStrokePatternComponent(const KyString& name);
  static std::shared_ptr<LsCompoundComponent> CreateCompoundComponent(const KyString& name);
  static std::shared_ptr<LsPointComponent> CreatePointComponent(const KyString& name);
  static std::shared_ptr<LsSymbolComponent> CreateSymbolComponent(const KyString& name);

 private:
  KyString m_path;
  std::unordered_map<KyString, std::shared_ptr<LsDefinition>> m_definitions;
  std::vector<std::shared_ptr<LsDefinition>> m_uncommitted;
};

struct LsMapEntry {
  std::int32_t id = 0;
  KyString name;
  std::optional<LsDefinition> definition;  // none: the file only uses the name
  std::int32_t GetStyleNumber() const { return id; }
  DGN_FIELDS(id, name, definition)
};

class LsMap {
 public:
  auto begin() const { return m_entries.all().begin(); }  // shared pointers to the entries
  auto end() const { return m_entries.all().end(); }
  const LsMapEntry* Find(std::int32_t number) const { return m_entries.find(static_cast<std::uint64_t>(number)); }
  const LsMapEntry* Find(const KyString& name) const { return m_entries.find(name); }
  [[nodiscard]] DgnLibraryStatus AddEntry(LsMapEntry entry);  // refuses a taken number
  // Copies the definition over one of its name; a new name gets the first free number from 8.
  [[nodiscard]] DgnLibraryStatus ImportFromResourceFile(const KyString& name, const LsResourceFileMap& resources);
  DGN_FIELDS(m_entries)

 private:
  DgnRecordTable<LsMapEntry> m_entries;
  std::int32_t m_firstFree = 8;  // no number below it is free
};

struct LineStyleManager {
  static constexpr std::int32_t kUnknownStyle = 0x7FFFFF00;
  static LsMap* GetLineStyleMapP(DgnFile& file);  // never null
  static std::int32_t GetNumberFromName(const KyString& name, DgnFile& file);
};
