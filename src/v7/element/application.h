// Elements in which the program that writes design files keeps data of its own: settings of the application, the
// windows on its screen, and blocks of data with a signature.
#pragma once

#include "core/geometry/geometry.h"
#include "v7/element/graphic_element.h"

struct MsV7TcbViewRecord {
  std::uint16_t flags = 0x0804;  // switches of the view with this number, see viewToSettings
  std::uint16_t carriedWord = 0;
  double carriedValue = 0.0;

  template <class Io>
  void fields(Io& io);
};

class MsV7ApplicationTcb final : public MsV7GrElement {
 public:
  static constexpr unsigned kViewCount = 8;

  MsV7ApplicationTcb();

  const MsV7TcbViewRecord* getViewRecord(unsigned view) const { return view < kViewCount ? &m_views[view] : nullptr; }
  void setViewRecord(unsigned view, const MsV7TcbViewRecord& record) {
    if (view < kViewCount) m_views[view] = record;
  }
  double getGridRatio() const { return m_gridRatio; }  // y spacing / x spacing
  void setGridRatio(double ratio) { m_gridRatio = ratio; }
  std::uint8_t getAnglePrecisionCode() const { return m_anglePrecision; }  // see formats.h
  void setAnglePrecisionCode(std::uint8_t code) { m_anglePrecision = code; }

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  std::uint32_t estimateWords() const override { return 600; }
  [[nodiscard]] Status registerWith(MsV7Database& database) override;

 private:
  template <class Io>
  void fields(Io& io);

  std::array<MsV7TcbViewRecord, kViewCount> m_views;
  std::uint8_t m_anglePrecision = 1;
  double m_gridRatio = 1.0;

  // What no one here looks at: kept as read, and named by its place in the file.
  struct Carried {
    double value36 = 90.0;
    double value44 = 0.0;
    std::array<std::uint8_t, 4> bytes1012{0x00, 0x18, 0x00, 0x00};
    KyString name1016;
    double value1020 = 1.0;
    KyString name1028;
    double value1032 = 0.0;
    std::array<double, 2> values1036{};
    double value1052 = 0.0;
    KyString name1056;
    double value1060 = 1.0;
    KyString name1068;
    std::array<std::uint8_t, 4> bytes1072{0x06, 0x00, 0x06, 0x00};
    std::array<std::uint16_t, 2> words1076{0, 2};
    KyString text1080;
    std::array<std::uint8_t, 4> bytes1130{0x08, 0x00, 0x08, 0x00};
    std::uint16_t word1138 = 2;
    std::array<std::uint16_t, 3> words1148{3, 7, 0};
    std::array<std::uint8_t, 18> bytes1154{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF,
                                           0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF};
    double value1172 = 0.5;
    std::array<double, 5> values1180{555024896.0, 2555960.0, 167863808.0, -4915191.0, 0.0};
  };
  Carried m_carried;
};

class MsV7ApplicationViewport final : public MsV7Element {
 public:
  static constexpr unsigned kViewCount = 8;

  MsV7ApplicationViewport() : MsV7Element(v7::type::kApplication, v7::application::kViewport) {}

  // Pixels, y downwards.
  const MsCornerRect& getScreenRect() const { return m_screen; }
  const MsCornerRect* getViewRect(unsigned view) const { return view < kViewCount ? &m_views[view] : nullptr; }
  void setViewRect(unsigned view, const MsCornerRect& rect) {
    if (view < kViewCount) m_views[view] = rect;
  }

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  std::uint32_t estimateWords() const override { return 302; }
  [[nodiscard]] Status registerWith(MsV7Database& database) override;

 private:
  MsCornerRect m_screen{{0.0, 0.0}, {1024.0, 768.0}};
  std::array<MsCornerRect, kViewCount> m_views;
};

// Data of one application, told by the signature. Those of others than these are only read.
class MsV7ApplicationInfo final : public MsV7GrElement {
 public:
  static constexpr std::uint16_t kStorage = v7::linkage::kOleObject;  // a piece of the file that holds these objects
  static constexpr std::uint16_t kSourceDrawing = 0x4453;             // a text in UTF-16, in one data part
  static constexpr std::uint16_t kDrawingScale = 0x5344;              // a number of 64 bits, in one data part
  static constexpr std::uint16_t kLinetypeScale = 0x534C;             // likewise
  static constexpr std::uint16_t kRasterApplication = 0x5642;         // names the settings file of a list of images
  static constexpr std::uint32_t kLargestPiece = 1468;                // bytes
  enum class Part : std::uint16_t { None = 0, Head = 1, Data = 2 };

  explicit MsV7ApplicationInfo(std::uint16_t signature = 0xFFFF, Part part = Part::None, std::uint32_t sequence = 0);

  static bool isAt(const MsV7ElementHeaderPeek& peek) {
    return peek.type == v7::type::kApplication && peek.level == v7::application::kInfo && !peek.deleted;
  }
  bool isRasterApplication() const { return m_signature == kRasterApplication; }
  const KyString& getSettingsFileName() const { return m_settingsFile; }
  bool isDataOf(std::uint16_t signature) const { return m_signature == signature && m_part == Part::Data; }
  const std::vector<std::uint8_t>& getData() const { return m_data; }
  void setData(std::span<const std::uint8_t> data) { m_data.assign(data.begin(), data.end()); }

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;  // MissingObject: a data part without data
  std::uint32_t estimateWords() const override { return 766; }
  [[nodiscard]] Status registerWith(MsV7Database& database) override;
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;

 private:
  bool hasParts() const {
    return m_signature == kStorage || m_signature == kSourceDrawing || m_signature == kDrawingScale ||
           m_signature == kLinetypeScale;
  }

  std::uint16_t m_signature;
  Part m_part;
  std::uint32_t m_sequence;
  std::vector<std::uint8_t> m_data;
  KyString m_settingsFile;
};
