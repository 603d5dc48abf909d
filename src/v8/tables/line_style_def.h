// The definition of a line style as a tree: a pattern of strokes, symbols on the strokes of a pattern, or a compound of
// those. A linetype can show one pattern with texts on it; what is more than that becomes a solid line. Lengths are
// UORs.
#pragma once

#include "v8/file/table.h"

class KyDbLinetypeTableRecord;
class KyDbTextStyleTableRecord;
struct LsDefinition;

struct MsLineStroke {
  double length = 0.0;
  bool isDash = false;  // else a gap
  // Of a linetype: negative is a gap, 0 a dot. A dot is known by its length, which no dash gets.
  static MsLineStroke fromDash(double length);
};

struct MsLineSymbolText {
  KyString text;
  std::uint64_t textStyleId = 0;  // a translator id; 0: the font counts
  std::uint32_t font = 0;
  double height = 0.0;
  KyGePoint2d origin;
  double rotation = 0.0;  // radians
};

struct MsLineSymbol {
  enum class Place : std::uint16_t { End = 1, Start = 2, Centre = 3 };  // on its stroke
  std::uint16_t stroke = 0;
  Place place = Place::Start;
  bool isSkipped = false;
  KyGeVector2d offset;
  double rotation = 0.0;  // degrees
  double symbolScale = 1.0;
  std::vector<MsLineSymbolText> texts;  // what its cell draws
};

class MsLineStyleDef final : public MsTableEntry {  // its host-side name is its description
 public:
  enum class Type : std::uint16_t { None = 0, Compound = 2, Strokes = 3, Points = 4 };

  explicit MsLineStyleDef(Type type = Type::None)
      : MsTableEntry(dgntype::kTableEntry, dgntable::kLineStyleDefs), componentType(type) {}
  static MsLineStyleDef* cast(MsElement* element) { return dynamic_cast<MsLineStyleDef*>(element); }

  // A linetype without a name; none when the definition is not convertible.
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& linetype) override;

  bool convertible = true;
  Type componentType;
  std::vector<MsLineStroke> strokes;           // of a pattern
  const MsLineStyleDef* baseStroke = nullptr;  // of points: the pattern that they sit on, a part of the same tree
  std::vector<MsLineSymbol> symbols;           // of points
  std::vector<std::unique_ptr<MsLineStyleDef>> parts;  // of a compound: its components

  // ---- No conversion calls these. Exports write styles as line_style_export.cpp does.
  [[nodiscard]] Status fromDwgLinetype(const KyDbObject* linetype, std::uint64_t translatorId, bool& handled);
};

// What both ways from a linetype into a design file do alike.
KyString makeDgnLineStyleName(const KyString& wanted, MsDatabase& file);  // legal and unique
bool hasSymbols(const KyDbLinetypeTableRecord& linetype);
bool definesSymbols(const LsDefinition& definition);           // the same for a line style of the file
double symbolTextSize(const KyDbTextStyleTableRecord& style);  // drawing units; 1 for a style without a size
double symbolUnitScale(const KyDbLinetypeTableRecord& linetype, int dash);
