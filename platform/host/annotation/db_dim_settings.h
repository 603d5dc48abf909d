// The settings of dimensions: one table that accessors, styles, overrides, saving and loading walk.
#pragma once

#include <bitset>

#include "platform/host/entities/db_entity.h"

// type, reader, setter, default. Lengths are drawing units before dimscale; a null block is the filled arrow.
// clang-format off
#define KYDB_DIM_SETTINGS(SETTING, ARROW)                                                                             \
  SETTING(KyCmColor, dimclrd, setDimclrd, KyCmColor::fromIndex(0)) /* dimension line, by block */                     \
  SETTING(KyCmColor, dimclre, setDimclre, KyCmColor::fromIndex(0)) /* extension lines */                              \
  SETTING(KyCmColor, dimclrt, setDimclrt, KyCmColor::fromIndex(0)) /* text */                                         \
  SETTING(std::int16_t, dimlwd, setDimlwd, lineweight::kByBlock)                                                      \
  SETTING(std::int16_t, dimlwe, setDimlwe, lineweight::kByBlock)                                                      \
  SETTING(KyDbObjectId, dimltype, setDimltype, )  /* linetypes; null = by block */                                    \
  SETTING(KyDbObjectId, dimltex1, setDimltex1, )                                                                      \
  SETTING(KyDbObjectId, dimltex2, setDimltex2, )                                                                      \
  SETTING(bool, dimsd1, setDimsd1, false)         /* suppress the first half of the dimension line */                 \
  SETTING(bool, dimsd2, setDimsd2, false)                                                                             \
  SETTING(bool, dimse1, setDimse1, false)         /* suppress the first extension line */                             \
  SETTING(bool, dimse2, setDimse2, false)                                                                             \
  SETTING(bool, dimtofl, setDimtofl, false)       /* a line between the extension lines, whatever fits */             \
  SETTING(bool, dimtix, setDimtix, false)         /* text between the extension lines, whatever fits */               \
  SETTING(double, dimdli, setDimdli, 3.75)        /* spacing of stacked dimension lines */                            \
  SETTING(double, dimdle, setDimdle, 0.0)         /* dimension line beyond the extension lines */                     \
  SETTING(double, dimexe, setDimexe, 1.25)        /* extension lines beyond the dimension line */                     \
  SETTING(double, dimexo, setDimexo, 0.625)       /* extension lines off the measured points */                       \
  SETTING(bool, dimfxlenOn, setDimfxlenOn, false) /* extension lines of fixed length */                               \
  SETTING(double, dimfxlen, setDimfxlen, 1.0)                                                                         \
  SETTING(double, dimtxt, setDimtxt, 2.5)         /* text height */                                                   \
  SETTING(KyDbObjectId, dimtxsty, setDimtxsty, )                                                                      \
  SETTING(double, dimgap, setDimgap, 0.625)       /* around the text; negative = framed text */                       \
  SETTING(int, dimtad, setDimtad, 0)              /* 0 in the line, 1 above, 2 outside, 3 above by another rule */    \
  SETTING(int, dimjust, setDimjust, 0)            /* 0 centred, 1 and 3 at the first, 2 and 4 at the second line */   \
  SETTING(int, dimtmove, setDimtmove, 0)          /* 0 line moves along, 1 text gets a leader, 2 text moves freely */ \
  SETTING(int, fitOption, setFitOption, 3)                                                                            \
  SETTING(bool, dimtih, setDimtih, false)         /* text inside is horizontal */                                     \
  SETTING(bool, dimtoh, setDimtoh, false)         /* text outside is horizontal */                                    \
  SETTING(double, dimscale, setDimscale, 1.0)     /* factor on all sizes */                                           \
  SETTING(double, dimlfac, setDimlfac, 1.0)       /* factor on measured lengths */                                    \
  SETTING(int, dimlunit, setDimlunit, 2) /* 1 scientific, 2 decimal, 3 engineering, 4 architectural, 5 fractional */  \
  SETTING(int, dimdec, setDimdec, 2)              /* decimal places */                                                \
  SETTING(int, dimfrac, setDimfrac, 0)            /* fractions: 0 stacked, 1 with a slash over, 2 on the line */      \
  SETTING(wchar_t, dimdsep, setDimdsep, L'.')                                                                         \
  SETTING(int, dimzin, setDimzin, 0)              /* bits 0 and 1 feet and inches, 4 leading, 8 trailing zeros off */ \
  SETTING(int, dimaunit, setDimaunit, 0)          /* 0 degrees, 1 degrees minutes seconds, 2 gradians, 3 radians */   \
  SETTING(int, dimadec, setDimadec, 0)                                                                                \
  SETTING(int, dimazin, setDimazin, 0)            /* 1 leading, 2 trailing zeros off */                               \
  SETTING(KyString, dimpost, setDimpost, )        /* text around "<>"; "\X" splits above and below the line */        \
  SETTING(KyString, dimapost, setDimapost, )      /* alternate text around "[]" */                                    \
  SETTING(bool, dimalt, setDimalt, false)         /* alternate units */                                               \
  SETTING(int, dimaltu, setDimaltu, 2)                                                                                \
  SETTING(int, dimaltd, setDimaltd, 2)                                                                                \
  SETTING(double, dimaltf, setDimaltf, 25.4)                                                                          \
  SETTING(double, dimaltrnd, setDimaltrnd, 0.0)                                                                       \
  SETTING(int, dimalttd, setDimalttd, 2)                                                                              \
  SETTING(int, dimaltz, setDimaltz, 0)                                                                                \
  SETTING(int, dimalttz, setDimalttz, 0)                                                                              \
  SETTING(bool, dimtol, setDimtol, false)         /* tolerances behind the value */                                   \
  SETTING(bool, dimlim, setDimlim, false)         /* limits in place of the value */                                  \
  SETTING(double, dimtp, setDimtp, 0.0)                                                                               \
  SETTING(double, dimtm, setDimtm, 0.0)                                                                               \
  SETTING(int, dimtdec, setDimtdec, 2)                                                                                \
  SETTING(double, dimtfac, setDimtfac, 1.0)       /* tolerance text height over text height */                        \
  SETTING(int, dimtolj, setDimtolj, 1)            /* 0 bottom, 1 middle, 2 top */                                     \
  SETTING(int, dimtzin, setDimtzin, 0)                                                                                \
  SETTING(double, dimasz, setDimasz, 2.5)         /* arrow size */                                                    \
  SETTING(double, dimcen, setDimcen, 2.5)         /* centre mark; 0 none, negative = with centre lines */             \
  SETTING(bool, dimsah, setDimsah, false)         /* separate arrows: the next two in place of dimblk */              \
  ARROW(KyDbObjectId, dimblk, setDimblk, )                                                                            \
  ARROW(KyDbObjectId, dimblk1, setDimblk1, )                                                                          \
  ARROW(KyDbObjectId, dimblk2, setDimblk2, )                                                                          \
  ARROW(KyDbObjectId, dimldrblk, setDimldrblk, )
// clang-format on

// A set of these settings: a dimension style or the drawing's own, or the overrides of one dimension. What was never
// set answers the style's value, without a style the default.
class KyDbDimSettings {
 public:
  virtual ~KyDbDimSettings() = default;
#define KYDB_DIM_NAME(Type, name, setter, ...) name,
  enum class Setting : std::uint8_t { KYDB_DIM_SETTINGS(KYDB_DIM_NAME, KYDB_DIM_NAME) Count };
#undef KYDB_DIM_NAME

#define KYDB_DIM_ACCESSORS(Type, name, setter, ...)           \
  Type name() const { return valuesFor(Setting::name).name; } \
  Status setter(const Type& value) {                          \
    m_values.name = value;                                    \
    m_set.set(static_cast<std::size_t>(Setting::name));       \
    return Status::Ok;                                        \
  }
// An arrow can be set by name too: "", "_NONE", "_OPEN30", "_CLOSED", "_OBLIQUE", "ORIGIN", "_DOTSMALL", "_SMALL" or
// the name of a block. The owner must be in a drawing, where the arrow's block is made on first use.
#define KYDB_DIM_ARROW(Type, name, setter, ...)       \
  KYDB_DIM_ACCESSORS(Type, name, setter, __VA_ARGS__) \
  Status setter(const wchar_t* arrow) {               \
    KyDbObjectId block;                               \
    Status status = findArrowBlock(arrow, block);     \
    return failed(status) ? status : setter(block);   \
  }
  KYDB_DIM_SETTINGS(KYDB_DIM_ACCESSORS, KYDB_DIM_ARROW)
#undef KYDB_DIM_ARROW
#undef KYDB_DIM_ACCESSORS

  Status getDimpost(KyString& text) const { return text = dimpost(), Status::Ok; }
  Status getDimapost(KyString& text) const { return text = dimapost(), Status::Ok; }
  bool isSet(Setting setting) const { return m_set[static_cast<std::size_t>(setting)]; }
  KyDbDimSettings effectiveSettings() const;  // every value as it holds, all of them set
  void visitSettings(KyDbFields& fields);     // only those that were set

 protected:
  KyDbObjectId m_style;  // null for styles and the drawing's own settings
  virtual KyDbDatabase* settingsDatabase() const { return nullptr; }

 private:
#define KYDB_DIM_MEMBER(Type, name, setter, ...) Type name{__VA_ARGS__};
  struct Values {
    KYDB_DIM_SETTINGS(KYDB_DIM_MEMBER, KYDB_DIM_MEMBER)
  };
#undef KYDB_DIM_MEMBER
  const Values& valuesFor(Setting setting) const {
    return isSet(setting) || m_style.isNull() ? m_values : styleValues(setting);
  }
  const Values& styleValues(Setting setting) const;
  Status findArrowBlock(const wchar_t* name, KyDbObjectId& block) const;

  Values m_values;
  std::bitset<static_cast<std::size_t>(Setting::Count)> m_set;
};
