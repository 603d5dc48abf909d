// Shared cells: a definition holds the components once, instances place it by its name. They are the blocks and the
// block references of a drawing.
#pragma once

#include "common/blocks/block_nesting.h"
#include "common/blocks/shared_cells.h"
#include "util/maps.h"
#include "v7/element/graphic_element.h"

class KyDbBlockReference;
class KyDbPoint;
struct MsHatchPattern;
struct MsV7HandedLooks;
class MsV7PatternedHatch;

class MsV7SharedCellBase : public MsV7GrElement {
 public:
  bool is3D() const { return m_is3D; }
  const KyString& getDefinitionName() const { return m_name; }
  void setDefinitionName(KyString name) { m_name = std::move(name); }  // a file keeps 15 bytes
  const KyGePoint3d& getStoredOrigin() const { return m_origin; }      // UORs
  void setStoredOrigin(const KyGePoint3d& origin) { m_origin = origin; }
  const KyGeMatrix3d& getTransform() const { return m_transform; }  // turn, scale and mirror, no translation
  void setTransform(const KyGeMatrix3d& transform) { m_transform = transform; }
  KyGeMatrix3d getDwgTransform(const KyGePoint3d& origin) const;  // the same, placed at the origin, for the drawing
  // The extent of the definition's components, in its own coordinates.
  const KyGePoint3d& getLocalLow() const { return m_localLow; }
  const KyGePoint3d& getLocalHigh() const { return m_localHigh; }

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                   MsByteStream& stream) override;
  [[nodiscard]] Status writeLinkages(MsByteStream& stream) override;

 protected:
  MsV7SharedCellBase(std::uint8_t type, bool is3D) : MsV7GrElement(type), m_is3D(is3D) {}
  void setLocalRange(const KyGePoint3d& low, const KyGePoint3d& high) { m_localLow = low, m_localHigh = high; }
  void setClassMap(std::uint16_t map) { m_classMap = map; }
  // The two words that definitions and instances use differently.
  virtual std::uint16_t getFirstWord() const = 0;
  virtual void takeFirstWord(std::uint16_t word) = 0;
  static constexpr std::size_t kOriginBytes = 12;
  virtual void takeOrigin(std::span<const std::uint8_t, kOriginBytes> stored);

 private:
  template <class Io>
  void fields(Io& io);

  bool m_is3D;
  std::uint16_t m_check = 0;  // over the origin's words as last read or written
  std::uint16_t m_classMap = 1;
  std::array<std::uint16_t, 4> m_levelMap{1, 0, 0, 0};  // carried like the class map; nothing reads them
  KyString m_name;
  KyGePoint3d m_localLow;
  KyGePoint3d m_localHigh;
  KyGePoint3d m_origin;
  KyGeMatrix3d m_transform;
};

class MsV7SharedCellDef final : public MsV7SharedCellBase {
 public:
  explicit MsV7SharedCellDef(bool is3D) : MsV7SharedCellBase(v7::type::kSharedCellDef, is3D) {}

  void setSplitMarker(bool set) { m_isSplitPart = set; }  // made of what was too large for one element
  bool isSplitPart() const { return m_isSplitPart; }
  double getEnlargement() const { return m_enlargement; }  // against the block that an export made it from
  const MsNesting& nesting() const { return m_nesting; }
  bool holdsTags() const { return m_holdsTags; }  // or a definition within; known once it was converted

  void computeRange() override;
  [[nodiscard]] Status readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                   MsByteStream& stream) override;
  [[nodiscard]] Status writeLinkages(MsByteStream& stream) override;
  [[nodiscard]] Status fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                     std::uint32_t componentBytes) override;
  std::uint32_t estimateWords() const override;
  MsV7Split splitIfOversized(MsV7Database& database, MsV7Elements& replacements, MsV7Elements& before) override;
  bool isEmpty() const override { return allChildrenEmpty(); }
  [[nodiscard]] Status registerWith(MsV7Database& database) override;

  static constexpr const wchar_t* kPointName = L"POINT";
  static constexpr const wchar_t* kOtherPointName = L"POINT$";  // where a block has the first
  static bool isPointName(const KyString& name);
  // Fills the definition from a block record, or with the figure that marks points in the drawing.
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status buildPointDisplay(std::uint16_t mode, double size);
  bool isDot() const;  // that figure, where points have none: its instances are points again
  // Takes the definition over into the file, which finds it by its name.
  static MsV7SharedCellDef& addToFile(MsV7Database& file, std::unique_ptr<MsV7SharedCellDef> definition);

  // The block whose entities take from their reference what the flags say, made when it is first needed; null for an
  // empty definition.
  [[nodiscard]] Status findOrMakeBlock(MsV7Database& file, std::uint16_t flags, KyDbObjectId& block);
  // A further one, which the name tells to belong to this definition.
  [[nodiscard]] KyDbOpened<KyDbBlockTableRecord> addEmptyBlock(MsV7Database& file) const;
  [[nodiscard]] Status fillBlock(MsV7Database& file, KyDbBlockTableRecord& block);
  // NothingMade when the cell cannot be repeated as a pattern of lines.
  [[nodiscard]] Status toDwgHatchPattern(const MsV7PatternedHatch& fill, const KyDbHatch& hatch,
                                         MsHatchPattern& pattern) const;

 private:
  [[nodiscard]] Status addEntity(const KyDbEntity& entity, const KyGeMatrix3d& toOrigin, MsV7Database& file);
  [[nodiscard]] Status collectNestedAttributeTags(const KyDbBlockReference& reference, const MsV7HandedLooks& looks,
                                                  MsV7Database& file);
  void takeComponent(std::unique_ptr<MsV7Element> component, const KyDbEntity& entity, MsV7Database& file);

  std::uint16_t getFirstWord() const override { return 0; }
  void takeFirstWord(std::uint16_t wordsBehind) override;

  bool m_isSplitPart = false;
  double m_enlargement = 1.0;
  MsNesting m_nesting;
  bool m_holdsTags = false;
};

// The blocks that an import made of definitions: one for each way in which their entities take their looks from a
// reference (celloverride).
class MsV7SharedCellBlocks {
 public:
  void setSharedCellBlockId(const KyString& name, std::uint16_t flags, KyDbObjectId block) {
    m_blocks[name][flags] = block;
  }
  bool getSharedCellBlockId(const KyString& name, std::uint16_t flags, KyDbObjectId& block) const {
    const auto variants = m_blocks.find(name);
    return variants != m_blocks.end() && lookUp(variants->second, flags, block);
  }
  bool hasSharedCellBlock(const KyString& name) const { return m_blocks.contains(name); }

 private:
  std::unordered_map<KyString, std::unordered_map<std::uint16_t, KyDbObjectId>> m_blocks;
};

class MsV7SharedCell final : public MsV7SharedCellBase {
 public:
  explicit MsV7SharedCell(bool is3D) : MsV7SharedCellBase(v7::type::kSharedCell, is3D) {}
  static constexpr std::size_t kMostClipPoints = 24;  // the last repeats the first

  // In UORs. False when the instance is tied to a point of another element that cannot be found.
  bool getOrigin(KyGePoint3d& origin) const;
  std::uint16_t getFlags() const { return m_flags; }  // of celloverride
  const MsCellClip* getClip() const { return m_clip.get(); }
  void setDefinition(MsV7Database* file) override { m_file = file; }
  MsV7SharedCellDef* findDefinition() const;  // null when the file has none of that name

  void computeRange() override;
  [[nodiscard]] Status readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                   MsByteStream& stream) override;
  [[nodiscard]] Status writeLinkages(MsByteStream& stream) override;
  std::uint32_t estimateWords() const override;
  bool appendVertices(std::vector<KyGePoint3d>& points) const override { return collectComponentVertices(points); }

  // From a block reference or a point.
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& reference) override;
  [[nodiscard]] Status finishDwgObject(KyDbObject& reference) override;

 private:
  static constexpr std::uint16_t kAssociated = 0x40;  // of the flags: another element gives the origin

  [[nodiscard]] Status fromPoint(const KyDbPoint& point, MsV7Database& file, bool& handled);
  [[nodiscard]] Status takeLooksOf(const KyDbBlockReference& reference, MsV7Database& file, bool& handled);
  [[nodiscard]] Status fromBlockReference(const KyDbBlockReference& reference, MsV7Database& file, bool& handled);

  std::uint16_t getFirstWord() const override { return m_flags; }
  void takeFirstWord(std::uint16_t flags) override { m_flags = flags; }
  void takeOrigin(std::span<const std::uint8_t, kOriginBytes> stored) override;
  [[nodiscard]] Status readClip(std::uint32_t size, MsByteStream& stream);
  [[nodiscard]] Status writeClip(MsByteStream& stream) const;

  std::uint16_t m_flags = 0;
  MsV7Database* m_file = nullptr;                          // where the definition is found
  std::array<std::uint8_t, kOriginBytes> m_association{};  // the association point as the file holds it
  std::unique_ptr<MsCellClip> m_clip;                      // null: all of it shows
};

// A model holds the images and references that a block shows. Nothing for an owner that is a block itself.
[[nodiscard]] Status exportNestedAttachmentsToV7(const KyDbBlockReference& reference, KyDbObjectId owner,
                                                 MsV7Database& file);
void exportAttachmentsAboveToV7(MsV7Database& file);  // those above a fill of the block, once its instance is there
