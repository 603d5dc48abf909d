// A reference attachment: a model of this or another file, shown in a model. On the way into a drawing it becomes an
// external reference, an underlay or a viewport of a layout; on the way out each of these becomes one.
//   master point = master origin + scale x rotation x (reference point - reference origin)
#pragma once

#include <optional>

#include "platform/dgn/base/geometry.h"
#include "v8/element/element.h"

class DgnAttachment;
class DgnModel;
class KyDbBlockReference;
class KyDbViewport;
class MsDatabase;
enum class ScaleMode : bool;
struct MsReferenceClip;
struct MsReferenceNames;
struct MsReferencePlacement;
struct MsReferenceUnits;

struct MsReferenceFlags {
  // Whether the models meet by their true size or a UOR for a UOR, as the file has it. Other is carried, and placed
  // like Uors.
  enum class Scale : std::uint8_t { True = 0, Other = 1, Uors = 2 };

  bool displayed = true;
  bool rotateClipping = true;
  Scale scale = Scale::Uors;
  bool clipFrameShown = false;
  bool showRasterReferences = true;
  bool doNotDisplayAsNested = false;
};

class MsReferenceAttachment final : public MsElement {
 public:
  using Points = std::vector<KyGePoint2d>;

  MsReferenceAttachment() : MsElement(dgntype::kReference) {}
  static MsReferenceAttachment* cast(MsElement* element) {
    return element && element->getType() == dgntype::kReference ? dynamic_cast<MsReferenceAttachment*>(element)
                                                                : nullptr;
  }
  static const MsReferenceAttachment* cast(const MsElement* element) { return cast(const_cast<MsElement*>(element)); }

  // ---- Names. Without both file names it shows a model of its own file; without a model name the default one.
  void setFullFileSpec(const KyString& path) { m_fullFileSpec = path; }
  enum class Prefix : bool { Kept, Stripped };  // what stands before a colon
  KyString getAttachName(Prefix prefix = Prefix::Kept) const;
  void setAttachName(const KyString& name) { m_attachName = name; }
  void setModelName(const KyString& name) { m_modelName = name; }
  const KyString& getLogicalName() const { return m_logicalName; }
  void setLogicalName(const KyString& name) { m_logicalName = name; }
  bool namesNoFile() const { return m_fullFileSpec.isEmpty() && m_attachName.isEmpty(); }
  MsReferenceNames getNames() const;

  // ---- Place. Each origin is in the UORs of its own model.
  void setMasterOrigin(const KyGePoint3d& origin) { m_masterOrigin = origin; }
  void setReferenceOrigin(const KyGePoint3d& origin) { m_referenceOrigin = origin; }
  void setRotation(const KyGeMatrix3d& matrix) { m_rotation = rotMatrix::FromMatrix(matrix); }
  void setScale(double scale) { m_scale = scale; }
  void setNestDepth(std::uint16_t depth) { m_nestDepth = depth; }

  // ---- Clip. The points are UORs of the master, counted from the master origin along the axes of the clip rotation.
  const Points& getClipPoints() const { return m_clipPoints; }
  void addClipPoint(const KyGePoint2d& point) { m_clipPoints.push_back(point); }
  // Nothing shows above the front and below the back, counted like the points along the z axis; kNoClipDistance for one
  // that there isn't. Both are 0 without either.
  void setClipDepths(double front, double back) { m_frontClipDepth = front, m_backClipDepth = back; }
  void setClipRotation(const KyGeMatrix3d& matrix) { m_clipRotation = rotMatrix::FromMatrix(matrix); }
  // Read from a file it is a DGN id; an export gives the translator's, which is exchanged when it is written.
  void setClipElementId(std::uint64_t id) { m_clipElementId = id; }
  void setClipFromWorldPolygon(const std::vector<KyGePoint3d>& polygon, bool isMask);  // export, once it is placed

  // ---- Look.
  MsReferenceFlags getFlags() const { return m_flags; }
  void setFlags(const MsReferenceFlags& flags) { m_flags = flags; }
  void setSymbology(std::uint32_t lineStyle, std::uint32_t levelId, std::uint32_t weight, std::uint32_t color) {
    m_lineStyle = lineStyle, m_weight = weight, m_color = color;
    setLevelId(levelId);
  }
  void addFrozenLevel(std::uint64_t id) { m_frozenLevels.push_back(id); }

  // ---- Place among the elements of its model. An export counts them when it adds the attachment.
  std::optional<std::uint64_t> getElementsBelow() const { return m_elementsBelow; }
  void setElementsBelow(std::uint64_t count) { m_elementsBelow = count; }
  // The place in the draw order of an element that the model lists apart from the graphic ones, behind that many others
  // in the walk. An attachment shares the place of the element above it, and is converted first.
  static std::uint64_t placeOfListed(const MsElement& element, std::uint64_t place, std::uint64_t listed) {
    const MsReferenceAttachment* attachment = cast(&element);
    return attachment && attachment->m_elementsBelow ? listed + *attachment->m_elementsBelow : place;
  }
  // The higher one lies above. For callers, no file has it.
  std::int32_t getAttachmentOrdinal() const { return m_ordinal; }
  void setAttachmentOrdinal(std::int32_t ordinal) { m_ordinal = ordinal; }

  // ---- The library's attachment.
  [[nodiscard]] Status readAttachment(const DgnAttachment* attachment);
  static MsElements readAttachments(const DgnModel& model);
  [[nodiscard]] Status writeAttachment(DgnModelRef* model);

  // ---- To a drawing. The clip is applied when the space is complete, because it can be another element.
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& owner, KyDbObjectIdArray& ids) override;
  bool dependenciesResolvable() override;
  [[nodiscard]] Status postProcessDependencies() override;
  enum class Probe : bool { No, Yes };              // whether the disk is asked
  KyString findFile(const MsDatabase& file) const;  // where it lies or would lie
  std::uint16_t getNestDepth() const { return m_nestDepth; }
  bool isDgnFile(Probe probe) const;
  bool isOtherFile(Probe probe) const;

  // ---- From a drawing.
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status resolveDependencies() override;
  void setFile(const KyString& path);
  // Place, level and clip of the entity that the attachment is made from.
  [[nodiscard]] Status placeLike(const KyDbEntity& entity, const KyGeMatrix3d& transform, double scale,
                                 const MsReferenceUnits& attached, const MsDatabase& file);

 private:
  bool isClipped() const { return m_clipElementId != 0 || !m_clipPoints.empty() || !m_clipMasks.empty(); }

  bool isTooDeep(MsDatabase& file) const;
  void tellOtherFile(const MsDatabase& file) const;
  KyDbObjectId findLayer(MsDatabase& file) const;
  enum class LayerHides : bool { WhenFrozen, WhenFrozenOrOff };  // an external reference; an underlay
  bool isHiddenByLayer(MsDatabase& file, LayerHides when) const;
  MsReferencePlacement computePlacement(const MsReferenceUnits& attached, double unitFactor) const;
  ScaleMode getScaleMode() const;
  [[nodiscard]] Status importAsXref(KyDbBlockTableRecord& owner, MsDatabase& file, KyDbObjectIdArray& ids);
  [[nodiscard]] Status importAsUnderlay(KyDbBlockTableRecord& owner, MsDatabase& file, KyDbObjectIdArray& ids);
  void recordHostObject(KyDbObjectId id, MsDatabase& file, KyDbObjectIdArray& ids) const;

  [[nodiscard]] Status toSheetViewport(KyDbBlockTableRecord& owner, MsDatabase& file, KyDbObjectIdArray& ids);
  [[nodiscard]] Status computeSheetViewportView(KyDbViewport& viewport) const;
  void clipDepthOfViewport(KyDbViewport& viewport, const MsReferencePlacement& placement) const;
  [[nodiscard]] Status clipViewport(KyDbViewport& viewport, KyDbBlockTableRecord* owner, MsDatabase& file) const;
  [[nodiscard]] Status applyReferenceClip(KyDbEntity& reference, MsDatabase& file) const;
  [[nodiscard]] Status clipFromElement(const MsDatabase& file, MsReferenceClip& clip) const;
  MsReferenceClip clipFromPoints() const;
  KyDbObjectId findClipEntity(const MsDatabase& file) const;

  [[nodiscard]] Status exportXrefAttachment(const KyDbBlockReference& reference, MsDatabase& file, bool& handled);

  KyString m_fullFileSpec;
  KyString m_attachName;  // as the user typed it
  KyString m_modelName;
  KyString m_logicalName;
  KyString m_description;

  KyGePoint3d m_referenceOrigin;
  KyGePoint3d m_masterOrigin;
  rotMatrix m_rotation;
  double m_scale = 1.0;
  std::uint16_t m_nestDepth = 99;
  std::optional<std::uint64_t> m_elementsBelow;
  std::int32_t m_ordinal = 0;

  Points m_clipPoints;
  std::vector<Points> m_clipMasks;
  std::uint64_t m_clipElementId = 0;
  rotMatrix m_clipRotation;
  double m_frontClipDepth = 0.0;
  double m_backClipDepth = 0.0;

  MsReferenceFlags m_flags;
  bool m_snapLock = true;
  bool m_locateLock = true;
  std::uint32_t m_lineStyle = v8::kStyleByLevel;
  std::uint32_t m_weight = ~0u;
  std::uint32_t m_color = ~0u;
  std::vector<std::uint64_t> m_frozenLevels;
  std::unique_ptr<MsElement> m_viewport;  // an export's, which fills this one from a viewport
};
