// The base of every element of a V7 design file, and the protocol by which files are read and written and drawings
// converted. Lengths are in resolution units (UORs); words are 16 bits.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "common/drawing/map_xdata.h"
#include "core/session/posting.h"
#include "core/values/colors.h"
#include "core/values/element_numbers.h"
#include "core/values/v7_numbers.h"
#include "platform/system/memory.h"

class MsByteStream;
class MsV7Database;
class MsV7Element;
class MsV7LineStyleSettings;
class MsV7LineStyleUse;

using MsV7Elements = PooledVector<std::unique_ptr<MsV7Element>>;

namespace v7 {

constexpr std::uint32_t kHeaderWords = 14;          // words 0 to 13 of every element
constexpr std::uint32_t kGraphicHeaderWords = 18;   // with the display header of graphic elements
constexpr std::uint32_t kCountWord = 18;            // of complex elements: the words behind it, components included
constexpr std::uint32_t kElementWordLimit = 61440;  // an element with its components stays below
constexpr std::uint16_t kEndOfDesign = 0xFFFF;

namespace type {  // beside those that both versions have
using namespace dgntype;
constexpr std::uint8_t kCellLibraryHeader = 1, kSettings = 5, kDigitizer = 8, kLevelSymbology = 10, kConic = 13,
                       kSurfaceBoundary = 25, kRasterHeader = 87, kNewerSolid = 105;
}  // namespace type

// Settings, application elements and file headers lie on no level: theirs tells what they are.
namespace settings {
constexpr std::uint8_t kColorTable = 1, kNamedSetting = 3, kReference = 9;
}
namespace application {
constexpr std::uint8_t kReference = 5, kNamedLevels = 6, kViewport = 7, kTcb = 9, kInfo = 20, kMLineStyle = 22,
                       kNameMaps = 23, kTagSet = 24, kExtendedTcb = 25;
}
namespace fileheader {
constexpr std::uint8_t kSubHeader = 1, kHeader = 8;
}

namespace linkage {  // ids of attribute linkages, beside those that both versions have
using namespace dgnlinkage;
constexpr std::uint16_t kShortDatabase = 0x0004, kWordList = 0x51A9, kElementId = 0x7D2F,
                        kOleObject = 0xB01E;  // the embedded object that an element shows
}  // namespace linkage

}  // namespace v7

// What the first words of an element tell before an object is made for it.
struct MsV7ElementHeaderPeek {
  std::uint8_t type = 0;
  std::uint8_t level = 0;
  bool complex = false;
  bool deleted = false;
  bool longEnough = false;  // for a display header; the two words below are read only then
  std::uint32_t wordsToFollow = v7::kHeaderWords;
  std::uint32_t totalWords = v7::kHeaderWords + 2;
  std::uint16_t graphicGroup = 0;
  std::uint16_t symbology = 0;

  void clear() { *this = {}; }
  void fromBytes(std::span<const std::uint8_t> element);  // at least the first two words
  bool isExtendedTcb() const { return type == v7::type::kApplication && level == v7::application::kExtendedTcb; }
};

struct MsV7DatabaseLinkage {
  std::uint16_t entityNumber = 0;
  std::uint64_t link = 0;
  bool operator==(const MsV7DatabaseLinkage&) const = default;
};

// The feature record of linkage 32: carried, and handed to the attribute queries of the filer.
struct MsV7IdRecord : MsFeatureRecord {
  template <class Io>
  void fields(Io& io) {
    io.plainInteger(featureId);
    io.word(stateNumber);
    io.word(componentNumber);
    io.word(componentCount);
    io.word(featureNumber);
  }
};

// Whether an element has an id, and whether that id belongs to the file or only to the running conversion.
enum class MsV7IdState : std::uint8_t { None = 0, Stored = 1, InMemory = 2 };

// What became of an element that was asked to split itself.
enum class MsV7Split : std::uint8_t {
  Kept = 0,
  Replaced = 1,  // by the replacements
  Preceded = 2,  // kept, behind the elements to put before it
  PrecededAndReplaced = 3,
};

// A list of 16-bit values in a linkage, read where it stands.
class MsV7WordList {
 public:
  MsV7WordList() = default;
  MsV7WordList(const std::uint8_t* bytes, std::size_t count, std::uint16_t check)
      : m_bytes(bytes), m_count(count), m_check(check) {}
  std::size_t size() const { return m_count; }
  std::uint16_t operator[](std::size_t i) const {
    return static_cast<std::uint16_t>(m_bytes[2 * i] | m_bytes[2 * i + 1] << 8);
  }
  std::uint16_t storedCheck() const { return m_check; }

 private:
  const std::uint8_t* m_bytes = nullptr;
  std::size_t m_count = 0;
  std::uint16_t m_check = 0;
};

class MsV7Element : public MsPostedElement, public Pooled {
 public:
  ~MsV7Element() override;
  MsV7Element(const MsV7Element&) = delete;
  MsV7Element& operator=(const MsV7Element&) = delete;

  // The factories. None makes an element of a kind without a class: the pointer is null then.
  static std::unique_ptr<MsV7Element> createFromHeader(const MsV7ElementHeaderPeek& peek, bool is3D);
  [[nodiscard]] static Status createFromStream(MsByteStream& stream, bool is3D, std::unique_ptr<MsV7Element>& element);
  static std::unique_ptr<MsV7Element> createFromDwgEntity(const KyDbObject* object, bool is3D);
  // Reads ahead; the caller returns the stream to the element's start.
  [[nodiscard]] static Status peekHeader(MsByteStream& stream, MsV7ElementHeaderPeek& peek);

  std::uint8_t getType() const { return m_type; }
  std::uint8_t getLevel() const { return m_level; }
  void setLevel(std::uint8_t level) { m_level = level & 0x3F; }
  bool isDeleted() const { return m_deleted; }
  void setDeleted(bool deleted) { m_deleted = deleted; }
  bool isComplex() const { return m_complex; }  // a component of another element
  void setComplex(bool complex) { m_complex = complex; }
  bool isGraphic() const { return m_graphic; }
  bool isDrawn() const;  // no setting and no definition
  bool isExtendedTcb() const { return m_type == v7::type::kApplication && m_level == v7::application::kExtendedTcb; }

  // Words to follow and word count tell the reader where the element and where its components end.
  std::uint32_t getWordsToFollow() const { return m_wordsToFollow; }
  std::uint32_t getWordCount() const { return m_wordCount; }
  void setWordCount(std::uint32_t words) { m_wordCount = words; }
  std::uint32_t getTotalWords() const;  // components included

  // Kept in whole UORs, as the file has it.
  KyGePoint3d getRangeLow() const { return m_rangeLow.point(); }
  KyGePoint3d getRangeHigh() const { return m_rangeHigh.point(); }
  void getRange(KyGePoint3d& low, KyGePoint3d& high) const { low = getRangeLow(), high = getRangeHigh(); }
  void setRange(const KyGePoint3d& low, const KyGePoint3d& high) {
    m_rangeLow = RangeCorner::at(low);
    m_rangeHigh = RangeCorner::at(high);
  }
  virtual void computeRange();                          // around the components; without any it stays
  virtual bool countsForRange() const { return true; }  // in the range of the element that holds this one

  // The element id: what tags, dimensions and the drawing's extended data name the element by.
  virtual MsV7IdState getLinkage7D2F(std::uint32_t& id) const;
  virtual void setLinkage7D2F(MsV7IdState state, std::uint32_t id);
  virtual void setLinkage7D2FFlag(MsV7IdState state);
  std::span<const MsV7DatabaseLinkage> getDatabaseLinkages() const;
  void addDatabaseLinkage(const MsV7DatabaseLinkage& linkage);
  const MsV7IdRecord* getIdRecord() const;  // null when the element has none
  void setIdRecord(const MsV7IdRecord& record);

  virtual std::size_t getChildCount() const { return children().size(); }
  virtual std::size_t getComponentCount() const;  // all descendants
  virtual MsV7Element* getChild(std::size_t index) const;
  enum class Place : std::uint8_t { Last, First };
  void addChild(std::unique_ptr<MsV7Element> child, Place place = Place::Last);  // null is ignored
  MsV7Elements detachChildren();
  bool allChildrenEmpty() const;

  // Reading and writing. The stream stands on word 0; linkages are read and written behind the body.
  [[nodiscard]] virtual Status read(MsByteStream& stream);
  // Reads the next element as a component. A kind without a class gives Ok and no child.
  [[nodiscard]] virtual Status readChild(MsByteStream& stream, bool is3D, MsV7Element*& child);
  [[nodiscard]] virtual Status write(MsByteStream& stream);
  virtual std::uint32_t getLinkageStart() const { return m_wordsToFollow; }  // in words from word 0
  // The stream stands behind the linkage id, size bytes before the linkage's end. What is not read is passed over.
  [[nodiscard]] virtual Status readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                           MsByteStream& stream);
  [[nodiscard]] virtual Status writeLinkages(MsByteStream& stream);
  // Called with the stream on word 0 when the element and its components are written; the counts are in bytes.
  [[nodiscard]] virtual Status fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                             std::uint32_t componentBytes);

  // Called for every top-level element that is read. Elements that the file is asked for (settings, definitions, views,
  // tags) enter themselves there.
  [[nodiscard]] virtual Status registerWith(MsV7Database&) { return Status::Ok; }
  virtual void setDefinition(MsV7Database*) {}  // where a shared cell finds its definition
  // The line styles that the element uses itself; the settings hold those that multiline styles refer to.
  virtual void collectLineStyles(MsV7LineStyleUse&, MsV7LineStyleSettings*) const {}

  // The size in words, components included, before it is written. It decides about splitting.
  virtual std::uint32_t estimateWords() const;
  virtual MsV7Split splitIfOversized(MsV7Database&, MsV7Elements& /*replacements*/, MsV7Elements& /*before*/) {
    return MsV7Split::Kept;
  }
  virtual bool isEmpty() const { return false; }
  virtual bool getReferenceNumber(std::uint32_t&) const { return false; }  // false: no place in the update sequence

  // From a drawing: fills the element from a host object. It was taken when handled is set.
  [[nodiscard]] virtual Status fromDwgEntity(const KyDbObject* object, bool& handled);

  // Packs the components of an element that is too large into new shared cell definitions, which go to the list, and
  // puts an instance of each in their place.
  void splitOversized(MsV7Database& database, MsV7Elements& definitions);
  // Gives every graphic component the chance to split itself.
  void splitChildren(MsV7Database& database, MsV7Elements& before);
  // The same for any list of elements. Without a list of their own, the elements to put before one stay in the result.
  static MsV7Elements splitEach(MsV7Elements elements, MsV7Database& database, MsV7Elements* before);

  // The word-list linkage keeps the fractions of stored coordinates. The check word (seed XOR every value) ties them
  // to the coordinates that they were written with; the seed is the XOR of the stored coordinate words.
  static constexpr std::uint32_t wordsForPoints(std::uint32_t count, bool is3D) { return count * (is3D ? 6 : 4); }
  static constexpr std::uint32_t wordListLinkageWords(std::uint32_t points, bool is3D) {
    return 4 + points * (is3D ? 3 : 2);
  }
  [[nodiscard]] static Status readWordList(std::uint32_t size, MsByteStream& stream, MsV7WordList& list);
  [[nodiscard]] static Status writeWordListLinkage(MsByteStream& stream, std::span<const std::uint16_t> values,
                                                   std::uint16_t seed);

 protected:
  explicit MsV7Element(std::uint8_t type, std::uint8_t level = 0);
  void setReservedBit(bool set) { m_reserved = set; }
  void setGraphic(bool graphic) { m_graphic = graphic; }  // some elements have a display header but draw nothing

 private:
  friend class MsV7GrElement;

  struct Extras;  // what few elements have
  Extras& extras();
  std::span<const std::unique_ptr<MsV7Element>> children() const {
    if (!m_children) return {};
    return *m_children;
  }

  struct RangeCorner {
    std::int32_t x = 0, y = 0, z = 0;
    static RangeCorner at(const KyGePoint3d& point) {
      return {roundToInt(point.x), roundToInt(point.y), roundToInt(point.z)};
    }
    KyGePoint3d point() const { return {1.0 * x, 1.0 * y, 1.0 * z}; }
  };

  std::uint8_t m_type;
  std::uint8_t m_level;
  bool m_deleted : 1 = false;
  bool m_reserved : 1 = false;
  bool m_complex : 1 = false;
  bool m_graphic : 1 = false;
  MsV7IdState m_idState = MsV7IdState::None;
  std::uint32_t m_id = 0;
  std::uint32_t m_wordsToFollow = v7::kHeaderWords;
  std::uint32_t m_wordCount = v7::kHeaderWords + 2;
  RangeCorner m_rangeLow;
  RangeCorner m_rangeHigh;
  std::unique_ptr<MsV7Elements> m_children;  // null for the many that have none
  std::unique_ptr<Extras> m_extras;
};
