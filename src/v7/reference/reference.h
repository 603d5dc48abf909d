// A reference attachment: another design file, or this one, shown in the design. On the way into a drawing it becomes
// an external reference or an underlay; on the way out these two and the viewports of a layout become one.
//   master point = master origin + scale x matrix x (reference point - reference origin), each in its file's UORs
#pragma once

#include <functional>

#include "v7/element/graphic_element.h"
#include "v7/file/levels.h"

class KyDbBlockReference;
class KyDbDgnReference;
class KyDbViewport;
class MsDatabaseBase;
struct MsClippedSpace;
struct MsReferenceClip;
struct MsReferencePlacement;
struct MsReferenceUnits;

class MsV7Reference final : public MsV7GrElement {
 public:
  static constexpr double kPlaneEdge = 2147483647.0;
  static constexpr double kSeparator = -2147483648.0;  // in both coordinates: a mask follows

  explicit MsV7Reference(bool is3D)
      : MsV7GrElement(v7::type::kApplication, v7::application::kReference), m_is3D(is3D) {}
  static MsV7Reference* cast(MsV7Element* element) { return dynamic_cast<MsV7Reference*>(element); }

  const KyString& getFileName() const { return m_fileName; }
  void setFileName(const KyString& name) { m_fileName = name; }
  const KyString& getLogicalName() const { return m_logicalName; }
  bool isDisplayed() const { return m_displayFlags & kDisplayed; }
  bool isLevelOn(std::uint32_t level) const { return m_levelsOn.has(level); }  // of the attached file
  static constexpr std::uint8_t kLastNumber = 255;                             // shared by all further ones
  bool getReferenceNumber(std::uint32_t& number) const override { return number = m_number, true; }

  // The clip: UORs of the master, from the master origin along the axes of the first view. The boundary comes first.
  const std::vector<KyGePoint2d>& getClipPoints() const { return m_clipPoints; }
  void setFullPlaneClip();
  void convertClipToMask();
  void setClipFromHostPoints(const std::vector<KyGePoint3d>& polygon, bool isMask);  // world points, once it is placed

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  std::uint32_t estimateWords() const override;

  KyString findFile(const MsV7Database& file) const;  // where it lies or would lie
  static bool isOtherFile(const KyString& path);      // than the design that is being converted
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& owner, KyDbObjectIdArray& ids) override;
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;

 private:
  static constexpr std::uint16_t kFlatInSpace = 0x8000;  // of the file flags: a 2D file in a 3D one
  static constexpr std::uint16_t kDisplayed = 0x0002;

  template <class Io>
  void fields(Io& io);
  static KyGeMatrix3d clipToMaster(const MsV7Database& file);

  [[nodiscard]] Status importAsXref(KyDbBlockTableRecord& owner, const KyString& path, MsV7Database& file,
                                    KyDbObjectIdArray& ids);
  [[nodiscard]] Status importAsUnderlay(KyDbBlockTableRecord& owner, const KyString& path, MsV7Database& file,
                                        KyDbObjectIdArray& ids);
  KyGeMatrix3d getMatrix() const;  // without the scale
  MsReferencePlacement computeTransform(const MsReferenceUnits& attached) const;
  std::optional<MsReferenceClip> computeClipBoundary(const MsV7Database& file) const;
  [[nodiscard]] Status finishImport(KyDbObjectId id, MsV7Database& file, KyDbObjectIdArray& ids);

  [[nodiscard]] Status fromXrefBlockReference(const KyDbBlockReference& reference, MsV7Database& file, bool& handled);
  [[nodiscard]] Status fromDgnUnderlay(const KyDbDgnReference& underlay, MsV7Database& file, bool& handled);
  [[nodiscard]] Status fromViewport(const KyDbViewport& viewport, MsV7Database& file, bool& handled);
  bool takeNames(const KyString& path, const KyString& logicalName, MsV7Database& file);
  void setDisplay(bool isDisplayed, bool isFlat);
  void place(const KyGeMatrix3d& transform, const KyGePoint3d& anchor, const MsReferenceUnits& attached,
             const KyGeMatrix3d& attachedPlacement, const std::function<KyGePoint3d()>& findMiddleOfShown);
  bool moveOrigins(const KyGePoint3d& master);
  bool hasOriginsInPlane() const;
  void takeHiddenLevels(const KyString& drawingPath, const KyString& blockName, KyDbObjectId ownLayer,
                        const KyDbObjectIdArray& frozenHere = {});
  [[nodiscard]] Status takeClipOf(const KyDbEntity& reference, const std::function<MsClippedSpace()>& measure);
  [[nodiscard]] Status setClipFromViewport(const KyDbViewport& viewport);

  bool m_is3D;
  std::uint8_t m_number = 1;
  std::uint16_t m_fileFlags = 0x006E;
  std::uint16_t m_displayFlags = kDisplayed;
  MsV7LevelMask m_levelsOn;
  KyGePoint3d m_referenceOrigin;
  KyGePoint3d m_masterOrigin;
  std::array<double, 9> m_matrix{};  // row by row; in 2D files two rows of two
  double m_scale = 1.0;
  std::int32_t m_trailingValue = 2147483647;
  KyString m_fileName;
  KyString m_logicalName;
  KyString m_description;
  std::vector<KyGePoint2d> m_clipPoints;
};

namespace v7 {
// Whether it is the attachment of a design, which is stored in one of two ways.
bool isReference(const MsV7ElementHeaderPeek& peek);
bool isReference(const MsV7Element& element);
}  // namespace v7

constexpr std::size_t kReferenceNameBytes = 65;  // that the element holds
// As fitFileName, for that many bytes.
bool fitReferenceFileName(KyString& path);
