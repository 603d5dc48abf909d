// How a multiline looks: its lines, its caps, its joints and its fill. Every multiline has one of its own, and a file
// has one for the next multiline that is drawn. In a drawing they are multiline styles.
#pragma once

#include "core/values/colors.h"
#include "core/values/v7_numbers.h"
#include "util/maps.h"
#include "v7/element/element.h"

class KyDbMlineStyle;

struct MsV7MLineSymbology {
  enum Flag : std::uint16_t {  // the other bits are only carried
    kLineStyle = 0x01,         // the record's line style counts
    kColor = 0x04,             // of a line: the record's colour counts, else it has the element's
    kInnerArcs = 0x08,         // of a cap
    kRoundCap = 0x10,
    kSquareCap = 0x20,
    kShowsJoints = 0x20,  // of the joints
    kCustomLineStyle = 0x80,
  };
  std::uint8_t lineStyle = 0;
  std::uint8_t weight = 0;
  std::uint8_t color = 0;
  std::uint16_t flags = 0;

  bool has(Flag flag) const { return flags & flag; }
  void set(Flag flag, bool on) { flags = static_cast<std::uint16_t>(on ? flags | flag : flags & ~flag); }

  template <class Io>
  void fields(Io& io) {
    std::uint16_t looks = packBits16(3, lineStyle, 5, weight, 8, color);
    io.word(looks);
    io.word(flags);
    if constexpr (Io::kReads) unpackBits16(looks, 3, &lineStyle, 5, &weight, 8, &color);
  }
};

struct MsV7MLineProfile {  // one of the parallel lines
  double offset = 0.0;     // UORs, to the left of the vertices
  MsV7MLineSymbology symbology;

  template <class Io>
  void fields(Io& io) {
    io.plainCoordinate(offset);
    symbology.fields(io);
  }
};

struct MsV7MLineLook {
  static constexpr std::uint8_t kFilled = 0x02;  // in the flags of a multiline and of the file's next one

  double startAngle = 1.5707963267948966;  // radians, between a cap and the line
  double endAngle = 1.5707963267948966;
  bool isFilled = false;
  std::uint8_t fillColor = 0;
  MsV7MLineSymbology startCap;
  MsV7MLineSymbology endCap;
  MsV7MLineSymbology joints;
  std::vector<MsV7MLineProfile> profiles;

  // Everything but the name. Lines without a colour of their own get the given one, and all of them those looks by
  // block that a reference repaints (celloverride).
  [[nodiscard]] Status createDwgStyle(const KyCmColor& ownColor, std::uint16_t inherited, KyDbMlineStyle& style) const;
  // Offsets grow by the scale. The entity and its blocks tell what colours by layer and by block are.
  [[nodiscard]] Status copyDwgStyle(const KyDbMlineStyle& style, double scale, const KyDbEntity* entity = nullptr);
  std::vector<double> getDwgOffsets() const;
  KyString buildStyleKey() const;  // the description of the host style
  // The settings give the custom line styles one after the other. Without them the standard ones in their place count.
  void collectLineStyles(MsV7LineStyleUse& used, MsV7LineStyleSettings* settings) const;
};

// The styles that an import made, by what they look like.
class MsV7ImportedMLineStyles {
 public:
  void setMLineStyle(const KyString& look, KyDbObjectId style) { m_styles[look] = style; }
  KyDbObjectId findMLineStyle(const KyString& look) const {  // null when there is none
    return findValue(m_styles, look).value_or(KyDbObjectId());
  }

 private:
  std::unordered_map<KyString, KyDbObjectId> m_styles;
};

KyString describeDwgLook(const KyDbMlineStyle& style);  // the same text for styles that differ in their names only
