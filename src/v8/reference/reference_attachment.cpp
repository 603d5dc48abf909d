// The wrapper and the library's attachment.
#include "v8/reference/reference_attachment.h"

#include <limits>

#include "platform/dgn/file/attachment.h"
#include "platform/system/paths.h"
#include "v8/element/application.h"
#include "v8/file/database.h"
#include "v8/reference/attachment_places.h"
#include "v8/tables/level.h"

namespace {

// Matched exactly, in x alone. It is itself a finite number, so readAttachment has to test for it
// before isfinite.
constexpr double kSeparator = std::numeric_limits<double>::max();  // between the boundary and each mask

// The levels that a viewport freezes are frozen in the attachment's own copy of the file's levels. One that the file
// freezes is so in every copy; that the viewport does too is told by its display, which then isn't that of the file.
void freezeLevels(const std::vector<std::uint64_t>& translatorIds, const MsDatabase& file, DgnAttachment& attachment) {
  if (translatorIds.empty()) return;
  LevelCache& cache = attachment.GetFileLevelCacheR();
  for (std::uint64_t id : translatorIds) {
    // The ids are the translator's own, while the cache goes by level id, so the file's level is
    // looked up in between. A level missing on either side is skipped.
    const MsLevel* level = file.getLevelHeader()->findByEntryId(id);
    LevelDefinition* own = level ? cache.GetLevel(level->getLevelId()) : nullptr;
    if (!own) continue;
    if (level->isFrozen()) own->SetDisplay(!level->isDisplayed());
    own->SetFrozen(true);
  }
  // Saved once, after all levels have been changed.
  cache.Write();
}

}  // namespace

KyString MsReferenceAttachment::getAttachName(Prefix prefix) const {
  // Splits at the last colon: "refs:plan" gives "plan" with the extension of the full path added,
  // and "refs:" gives an empty name without one. A name without a colon comes back unchanged, as
  // does any when the prefix is kept.
  const std::size_t colon = m_attachName.findLast(L":");
  if (prefix == Prefix::Kept || colon == KyString::npos) return m_attachName;
  const KyString name = m_attachName.mid(colon + 1);
  return name.isEmpty() ? name : name + splitPath(m_fullFileSpec).extension;
}

MsReferenceNames MsReferenceAttachment::getNames() const {
  return {m_fullFileSpec, m_attachName, m_modelName, namesNoFile()};
}

Status MsReferenceAttachment::readAttachment(const DgnAttachment* attachment) {
  if (!attachment) return Status::MissingObject;
  setDgnElementId(attachment->GetElementId());
  setLevelId(attachment->level);
  m_fullFileSpec = attachment->fullFileSpec;
  m_attachName = attachment->attachFileName;
  m_modelName = attachment->modelName;
  m_logicalName = attachment->logicalName;
  m_description = attachment->description;
  m_masterOrigin = attachment->masterOrigin;
  m_referenceOrigin = attachment->referenceOrigin;
  m_rotation = attachment->rotation;
  m_scale = attachment->scale;
  m_locateLock = attachment->locateLock;
  m_snapLock = attachment->snapLock;
  m_flags.displayed = attachment->displayed;
  m_flags.doNotDisplayAsNested = attachment->doNotDisplayAsNested;
  m_flags.rotateClipping = attachment->rotateClipping;
  using Scale = MsReferenceFlags::Scale;
  // The number comes from the file. Casting 2 or more could give a value that no case handles, so
  // it is read as Uors.
  m_flags.scale = attachment->scaleMode < 2 ? static_cast<Scale>(attachment->scaleMode) : Scale::Uors;
  m_nestDepth = static_cast<std::uint16_t>(attachment->nestDepth);
  m_clipRotation = attachment->clipRotation;
  m_frontClipDepth = attachment->frontClipDepth;
  m_backClipDepth = attachment->backClipDepth;
  m_clipElementId = attachment->clipElementId;

  // Clearing first lets the same wrapper be read again without doubling its points.
  m_clipPoints.clear();
  m_clipMasks.clear();
  // Points go to the boundary until a separator comes; the next usable point then opens a mask.
  // With S as separator, a b c S d e S S f gives the boundary a b c and the masks d e and f:
  // separators in a row make no empty mask, and a leading one means that there is no boundary. A
  // point that isn't finite is dropped by itself.
  Points* run = &m_clipPoints;
  for (const KyGePoint2d& point : attachment->clipPoints) {
    if (point.x == kSeparator) {
      run = nullptr;
    } else if (std::isfinite(point.x) && std::isfinite(point.y)) {
      if (!run) run = &m_clipMasks.emplace_back();
      run->push_back(point);
    }
  }
  return Status::Ok;
}

MsElements MsReferenceAttachment::readAttachments(const DgnModel& model) {
  MsElements wrappers;
  if (!model.GetDgnAttachmentsP()) return wrappers;
  const auto places = readAttachmentPlaces(model);
  for (const auto& attachment : *model.GetDgnAttachmentsP()) {
    auto wrapper = std::make_unique<MsReferenceAttachment>();
    if (failed(wrapper->readAttachment(attachment.get()))) continue;
    // An attachment without a stored place keeps the default of its wrapper.
    if (const auto place = places.find(wrapper->getDgnElementId()); place != places.end())
      wrapper->setElementsBelow(place->second);
    wrappers.push_back(std::move(wrapper));
  }
  return wrappers;
}

Status MsReferenceAttachment::writeAttachment(DgnModelRef* model) {
  if (!model) return Status::MissingObject;
  if (m_viewport) {  // now, as the attachment's own pass comes when it is in the file
    if (Status status = m_viewport->resolveDependencies(); failed(status)) return status;
  }
  // An empty path means that the model's own file is attached. The library needs a name to create
  // the attachment, so it gets that of the file, and both names are emptied again below.
  const auto moniker = DgnDocumentMoniker::CreateFromFileName(
      m_fullFileSpec.isEmpty() ? model->GetDgnFileP()->GetFileName() : m_fullFileSpec);
  std::shared_ptr<DgnAttachment> attachment;
  if (!moniker) return Status::DgnLibraryFailed;
  const DgnLibraryStatus made = model->CreateDgnAttachment(attachment, *moniker, m_modelName);
  // The library has declined this one, which isn't a failure. The wrapper then gets no element id
  // and nothing more is written.
  if (made == DgnLibraryStatus::NotAttached) return Status::Ok;
  if (failed(made)) return Status::DgnLibraryFailed;
  // Without a name it stays one of its own file when that is renamed or copied.
  if (m_fullFileSpec.isEmpty()) attachment->fullFileSpec = attachment->attachFileName = {};
  if (!m_fullFileSpec.isEmpty() && !m_attachName.isEmpty()) attachment->attachFileName = m_attachName;

  attachment->level = getLevelId();
  attachment->logicalName = m_logicalName;
  attachment->description = m_description;
  attachment->masterOrigin = m_masterOrigin;
  attachment->referenceOrigin = m_referenceOrigin;
  attachment->rotation = m_rotation;
  attachment->scale = m_scale;
  attachment->locateLock = m_locateLock;
  attachment->snapLock = m_snapLock;
  attachment->displayed = m_flags.displayed;
  attachment->doNotDisplayAsNested = m_flags.doNotDisplayAsNested;
  attachment->scaleMode = static_cast<std::uint32_t>(m_flags.scale);
  attachment->nestDepth = m_nestDepth;
  const MsDatabase* file = currentV8Database();
  // The id is the translator's and has to become that of the element in the file. 0 means no clip
  // element and is not looked up.
  attachment->clipElementId = file && m_clipElementId ? file->findMappedId(m_clipElementId) : m_clipElementId;

  // The reverse of the loop in readAttachment: the boundary first, then each mask behind a
  // separator. Masks without a boundary thus begin with a separator, which reading understands.
  attachment->clipPoints = m_clipPoints;
  for (const Points& mask : m_clipMasks) {
    attachment->clipPoints.push_back({kSeparator, kSeparator});
    attachment->clipPoints.insert(attachment->clipPoints.end(), mask.begin(), mask.end());
  }
  // Follows from whether there are points, not from the flag that was read, so an attachment
  // without a clip gets no clip rotation either.
  attachment->rotateClipping = !attachment->clipPoints.empty();
  if (attachment->rotateClipping) attachment->clipRotation = m_clipRotation;
  attachment->frontClipDepth = m_frontClipDepth;
  attachment->backClipDepth = m_backClipDepth;

  // All fields have to be set by now. The id is taken and the levels are frozen only once the
  // attachment has been written, so a refusal leaves both undone.
  if (failed(attachment->Write())) return Status::LinkageRefused;
  setDgnElementId(attachment->GetElementId());
  if (file) freezeLevels(m_frozenLevels, *file, *attachment);
  return Status::Ok;
}

// The attachment takes its place in the order in which the model and its references are drawn.
Status MsReferenceAttachment::resolveDependencies() {
  constexpr std::uint32_t kLevelOfDrawOrder = 33;
  MsDatabase* file = currentV8Database();
  const MsModel* model = file ? file->getActiveModel() : nullptr;
  // Without an active model there is no order to take a place in, and that is no failure.
  if (!model) return Status::Ok;
  const auto key = static_cast<std::uint32_t>(model->getIndex());
  // Each model has one element for the draw order, found by the model's index. The first
  // attachment that needs it makes it, and later ones add themselves to the same one.
  MsApplication* order = file->findReferenceAppElement(key, MsApplication::kDrawOrder);
  if (!order) order = file->addReferenceAppElement(key, MsApplication::kDrawOrder);
  // Records the translator's id of the attachment, not the id in the file, so this works before
  // the attachment has been written.
  order->recordReferenceOrder(getElementId());
  order->setLevelId(kLevelOfDrawOrder);
  return Status::Ok;
}
