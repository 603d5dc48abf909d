// Models: the root models of a file and its dictionary model. Attachments are models too, as far as they are asked.
#pragma once

#include "platform/dgn/base/record_table.h"
#include "platform/dgn/element/element.h"
#include "platform/dgn/file/model_info.h"

class DgnAttachment;
struct DgnDocumentMoniker;
struct IAuxCoordSys;
struct NamedGroup;

using DgnElementList = std::vector<ElementRefPtr>;
using DgnAttachmentList = std::vector<std::shared_ptr<DgnAttachment>>;

class DgnModelRef {
 public:
  virtual ~DgnModelRef() = default;
  DgnFile* GetDgnFileP() const { return m_file; }  // of an attachment: the file that holds it
  virtual DgnModel* GetDgnModelP() { return nullptr; }
  virtual bool Is3d() const = 0;
  // The file's levels; for an attachment those of the referenced file, none when that is missing or no version 8 file.
  virtual LevelCache& GetFileLevelCacheR();

  DgnLibraryStatus ReadAndLoadDgnAttachments() const { return DgnLibraryStatus::Ok; }  // they come with the file
  const DgnAttachmentList* GetDgnAttachmentsP() const { return m_attachments.empty() ? nullptr : &m_attachments; }
  DgnAttachment* FindDgnAttachmentByElementId(DgnElementId id) const;
  // It is in the model, and has its id, once it is written. The file that it names need not exist.
  [[nodiscard]] DgnLibraryStatus CreateDgnAttachment(std::shared_ptr<DgnAttachment>& out,
                                                     const DgnDocumentMoniker& moniker, const KyString& modelName);

 protected:
  friend DgnAttachment;
  explicit DgnModelRef(DgnFile* file) : m_file(file) {}

  DgnFile* m_file;
  DgnAttachmentList m_attachments;
  std::unordered_map<DgnElementId, DgnAttachment*> m_attachmentsById;
};

class DgnArchive;

class DgnModel : public DgnModelRef {
 public:
  DgnModel(DgnFile* file, DgnModelId id) : DgnModelRef(file), m_id(id) {}
  DgnModel* GetDgnModelP() override { return this; }
  bool Is3d() const override { return m_info.is3d; }
  DgnModelId GetModelId() const { return m_id; }

  const ModelInfo& GetModelInfo() const { return m_info; }
  DgnLibraryStatus SetModelInfo(const ModelInfo& info);
  DgnLibraryStatus SaveModelSettings() const { return DgnLibraryStatus::Ok; }  // they go with the file

  DgnLibraryStatus FillSections() const { return DgnLibraryStatus::Ok; }  // all is loaded with the file
  std::uint32_t GetElementCount() const { return static_cast<std::uint32_t>(m_graphics.size() + m_controls.size()); }
  const DgnElementList* GetGraphicElementsP() const { return &m_graphics; }
  const DgnElementList* GetControlElementsP() const { return &m_controls; }  // definitions, tag sets, non-graphic ones
  bool GetRange(KyGePoint3d& low, KyGePoint3d& high) const;                  // false without graphic elements

  // ---- For the library's own sources.
  void append(ElementRefPtr element);
  void archive(DgnArchive& io);
  DgnRecordTable<IAuxCoordSys>& coordinateSystems() { return m_coordinateSystems; }
  DgnRecordTable<NamedGroup>& namedGroups() { return m_namedGroups; }

 private:
  DgnModelId m_id;
  ModelInfo m_info;
  DgnElementList m_graphics;
  DgnElementList m_controls;
  DgnRecordTable<IAuxCoordSys> m_coordinateSystems;
  DgnRecordTable<NamedGroup> m_namedGroups;
};
