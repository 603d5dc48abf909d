// Reference attachments: a model of this or another file, shown in a model.
//   master point = master origin + scale x rotation x (reference point - reference origin)
#pragma once

#include "platform/dgn/base/geometry.h"
#include "platform/dgn/file/model.h"
#include "platform/dgn/tables/levels.h"

struct DgnDocumentMoniker {
  static std::optional<DgnDocumentMoniker> CreateFromFileName(const KyString& path);  // none for an empty one
  KyString fullFileSpec;
  KyString attachFileName;  // the last part of the path
};

struct DgnAttachmentSettings {
  KyString fullFileSpec;  // both empty: the file that holds the attachment
  KyString attachFileName;
  KyString modelName;  // empty: the default model
  KyString logicalName;
  KyString description;
  DgnLevelId level = 64;
  KyGePoint3d masterOrigin;  // each in the resolution units of its own model
  KyGePoint3d referenceOrigin;
  rotMatrix rotation;
  double scale = 1.0;
  std::uint32_t scaleMode = 0;
  bool locateLock = true;
  bool snapLock = true;
  bool displayed = true;
  bool doNotDisplayAsNested = false;
  std::int32_t nestDepth = 0;
  DgnElementId clipElementId = 0;
  std::vector<KyGePoint2d> clipPoints;  // one with the largest finite x parts the boundary and the masks
  bool rotateClipping = false;
  rotMatrix clipRotation;
  double frontClipDepth = 0.0;
  double backClipDepth = 0.0;
  DGN_FIELDS(fullFileSpec, attachFileName, modelName, logicalName, description, level, masterOrigin, referenceOrigin,
             rotation, scale, scaleMode, locateLock, snapLock, displayed, doNotDisplayAsNested, nestDepth,
             clipElementId, clipPoints, rotateClipping, clipRotation, frontClipDepth, backClipDepth)
};

class DgnAttachment : public DgnModelRef,
                      public DgnAttachmentSettings,
                      public std::enable_shared_from_this<DgnAttachment> {
 public:
  explicit DgnAttachment(DgnModelRef& parent) : DgnModelRef(parent.GetDgnFileP()), m_parent(parent) {}
  DgnElementId GetElementId() const { return m_id; }
  bool Is3d() const override { return m_parent.Is3d(); }
  bool IsClipped() const { return clipElementId != 0 || !clipPoints.empty(); }
  [[nodiscard]] DgnLibraryStatus Write();

  // The referenced file is looked for under its full name, then beside the file that attaches it. What is changed in
  // the cache and written stays with the attachment.
  LevelCache& GetFileLevelCacheR() override;

  void archive(DgnArchive& io);  // for the library's own sources

 private:
  DgnModelRef& m_parent;
  DgnElementId m_id = 0;
  LevelCache m_levels;
  bool m_levelsFilled = false;
};
