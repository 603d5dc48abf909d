// The element that begins every V7 design file: dimension, units, the eight screen views, readout formats, design range
// and global origin. With it the sub-header, which holds the active coordinate system.
#pragma once

#include "v7/file/levels.h"

class KyGeMatrix3d;

// A unit is denominator / numerator metres long.
struct MsV7Unit {
  static constexpr std::uint32_t kMetric = 17;
  static constexpr std::uint32_t kEnglish = 9;
  double numerator = 1.0;
  double denominator = 1.0;
  std::uint32_t system = kMetric;
};

bool lookupV7Unit(const KyString& name, MsV7Unit& unit);  // without regard to case; false: not known

// One view of the screen, also the body of a saved view.
struct MsV7ViewBlock {
  enum Flag : std::uint16_t { kOn = 0x0080, kShowsConstructions = 0x1000 };

  std::uint16_t flags = 0xB25C;
  MsV7LevelMask levels;
  KyGePoint3d origin;
  KyGePoint3d extent{117715.0, 91206.0, 0.0};
  std::array<double, 9> rotation{1, 0, 0, 0, 1, 0, 0, 0, 1};  // by rows; in 2D files 2 x 2 in the first four
  double carried106 = 0.0;
  double activeDepth = 0.0;  // at which programs set points, counted from the back of the view

  bool isOn() const { return flags & kOn; }
  void setOn(bool on) { flags = static_cast<std::uint16_t>(on ? flags | kOn : flags & ~kOn); }

  // The header holds the integers high word first, a saved view low word first.
  enum class Place : std::uint8_t { Header, SavedView };
  template <class Io>
  void fields(Io& io, Place place);
};

// The rotation of a view, and with its origin the origin in host coordinates as translation.
enum class MsV7ViewPart : std::uint8_t { Rotation, RotationAndOrigin };
KyGeMatrix3d viewBlockToMatrix(const MsV7ViewBlock& view, bool is3D, MsV7ViewPart part);

class MsV7DgnFileHeader final : public MsV7Element {
 public:
  static constexpr std::uint32_t kWords = 768;
  static constexpr std::size_t kBytes = 2 * std::size_t{kWords};
  static constexpr unsigned kViewCount = 8;

  MsV7DgnFileHeader();
  static bool isAtStartOf(std::span<const std::uint8_t> image);

  bool is3D() const { return m_flags1214 & kIs3D; }
  void setDimension(bool is3D);  // resets the views' rotations
  void moveIntoSpace();          // the views of a flat design go on showing what they do, at any height

  const MsV7ViewBlock* getView(unsigned number) const { return number < kViewCount ? &m_views[number] : nullptr; }
  enum class Levels : std::uint8_t { Keep, Replace };  // the level display that the view has
  void setView(unsigned number, const MsV7ViewBlock& view, Levels levels);
  const MsV7ViewBlock* firstViewOn() const;
  bool isLevelOffInAllViews(unsigned level) const;  // in those that are on
  void setLevelDisplay(unsigned level, bool on);    // in all
  void renewViews();  // as the first that was on; only one is now, and shows all levels that any did
  bool firstViewShowsConstructions() const;
  static bool viewShowsConstructions(std::uint16_t viewFlags) { return viewFlags & MsV7ViewBlock::kShowsConstructions; }
  static void setViewRotation(MsV7ViewBlock& view, const KyGeMatrix3d& matrix, bool is3D);

  std::uint8_t getActiveLevel() const { return m_activeLevel; }
  void setActiveLevel(std::uint8_t level) { m_activeLevel = level; }
  std::uint8_t getAngleFormat() const { return m_angleFormat; }
  void setAngleFormat(std::uint8_t format) { m_angleFormat = format; }
  // 0 whole units; 129, 130, 132, 136, 144, 160: 1 to 6 decimals; 1, 2, 4, 8, 16, 32: fractions of 1/2 to 1/64.
  std::uint32_t getLinearReadout() const;
  void setLinearReadout(std::uint32_t code);
  bool isDecimalReadout() const { return !(m_linearReadout & kFractionalReadout); }

  double getGridUnit() const { return m_gridUnit; }  // UORs
  void setGridUnit(double unit) { m_gridUnit = unit; }
  std::uint16_t getGridPerReference() const { return m_gridPerReference; }
  void setGridPerReference(std::uint16_t count) { m_gridPerReference = count; }

  KyString getMasterUnitName() const;
  void setMasterUnitName(const KyString& name);
  KyString getSubUnitName() const;
  void setSubUnitName(const KyString& name);
  std::uint32_t getSubUnitsPerMaster() const { return m_subUnitsPerMaster; }
  void setSubUnitsPerMaster(std::uint32_t count) { m_subUnitsPerMaster = count; }
  std::uint32_t getUorPerSubUnit() const { return m_uorPerSubUnit; }
  void setUorPerSubUnit(std::uint32_t count) { m_uorPerSubUnit = count; }
  void getUnitDefinitions(MsV7Unit& master, MsV7Unit& sub) const;

  const KyGePoint3d& getDesignRangeLow() const { return m_designLow; }
  void setDesignRangeLow(const KyGePoint3d& low) { m_designLow = low; }
  const KyGePoint3d& getDesignRangeHigh() const { return m_designHigh; }
  void setDesignRangeHigh(const KyGePoint3d& high) { m_designHigh = high; }
  const KyGePoint3d& getGlobalOrigin() const { return m_globalOrigin; }  // UORs
  void setGlobalOrigin(const KyGePoint3d& origin) { m_globalOrigin = origin; }

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  std::uint32_t estimateWords() const override { return kWords; }
  [[nodiscard]] Status registerWith(MsV7Database& database) override;

 private:
  enum : std::uint16_t { kIs3D = 0x0040, kFractionalReadout = 0x0400 };

  template <class Io>
  void fields(Io& io);  // from byte 28 on

  std::array<MsV7ViewBlock, kViewCount> m_views;
  double m_gridUnit = 1000.0;
  std::uint16_t m_gridPerReference = 10;
  std::uint32_t m_subUnitsPerMaster = 10;
  std::uint32_t m_uorPerSubUnit = 1000;
  std::array<std::uint8_t, 2> m_masterUnitName{'m', 'u'};
  std::array<std::uint8_t, 2> m_subUnitName{'s', 'u'};
  std::uint8_t m_angleFormat = 0;
  std::uint8_t m_activeLevel = 1;
  std::uint16_t m_linearReadout = 0x38C1;
  std::uint16_t m_flags1214 = 0;
  KyGePoint3d m_designLow{-2147483648.0, -2147483648.0, -2147483648.0};
  KyGePoint3d m_designHigh{2147483647.0, 2147483647.0, 2147483647.0};
  KyGePoint3d m_globalOrigin;

  // What no one here looks at: kept as read, and named by its place in the file.
  struct Carried {
    std::uint16_t word28 = 0x0020;
    double value30 = 1000.0;
    MsV7ViewBlock ninthView;
    std::uint32_t value1108 = 429496;
    std::array<double, 6> values1124{0.0, 1.0, 1.0, 1.0, 1.0, 1.0};
    std::array<std::uint32_t, 3> values1172{10000, 10000, 5000};
    std::array<std::uint8_t, 3> bytes1184{0xFF, 0x07, 0x03};
    std::uint16_t word1188 = 1;
    std::array<std::uint8_t, 4> bytes1190{0x07, 0, 0, 0};
    double value1194 = 0.0;
    std::array<std::uint8_t, 4> bytes1202{0x88, 0x88, 0x00, 0xD8};
    std::uint8_t flags1207 = 0;
    std::array<std::uint8_t, 4> bytes1210{};
    std::array<std::uint8_t, 14> bytes1264{};
    std::array<std::uint16_t, 5> words1278{0, 0, 1, 0, 0};
    std::array<std::uint8_t, 14> bytes1288{};
    std::uint16_t word1302 = 1;
    std::array<std::uint8_t, 60> bytes1304{};
    std::array<std::uint8_t, 12> bytes1436{0, 0, 5, 0, 0x66, 0, 0x66, 0, 0x66, 0, 0x66, 0};
    std::array<std::uint8_t, 36> bytes1448{};
    std::array<std::uint8_t, 48> bytes1484{};
  } m_carried;
};

class MsV7DgnFileSubHeader final : public MsV7Element {
 public:
  explicit MsV7DgnFileSubHeader(bool is3D);

  const KyGePoint3d& getOrigin() const { return m_origin; }  // UORs
  void setOrigin(const KyGePoint3d& origin) { m_origin = origin; }
  void getAxes(KyGeVector3d& x, KyGeVector3d& y) const;  // x is the zero vector when they are no axes
  void setAxes(const KyGeVector3d& x, const KyGeVector3d& y);

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  std::uint32_t estimateWords() const override { return MsV7DgnFileHeader::kWords; }
  [[nodiscard]] Status registerWith(MsV7Database& database) override;

 private:
  template <class Io>
  void fields(Io& io);

  bool m_is3D;
  std::uint16_t m_carried28 = 1;
  KyGePoint3d m_origin;
  std::array<double, 9> m_axes{};  // x, y, z; in 2D files two values each for x and y
};
