// A new design file for the layout of a drawing.
#include "core/session/session.h"
#include "core/session/trans_context.h"
#include "core/values/placement.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"
#include "platform/system/files.h"
#include "v7/file/element_reader.h"
#include "v7/file/source_drawing.h"

namespace {

constexpr std::uint32_t kLargestResolution = 1000000000;  // UORs in a sub unit

MsReplacedDesign readReplacedDesign(const KyString& path) {
  FileIdentity identity;
  if (!fileIdentity(path, identity) || identity.size > UINT32_MAX) return {};
  Bytes design;
  if (!readWholeFile(path, design)) return {.isUnread = true};
  if (!MsV7DgnFileHeader::isAtStartOf(design)) return {};
  MsV7Database file;
  MsV7Element* header = file.model().appendElement(
      MsV7ElementReader(design, file, MsV7Database::Load::Settings).readNextElement(), MsV7Model::Ids::Keep);
  if (!header || failed(header->registerWith(file))) return {};
  const MsV7ModelSettings& settings = *file.model().getSettings();
  return {settings.getUorRatio(), settings.getGlobalOrigin(), drawingScaleOf(design)};
}

}  // namespace

Status MsV7Database::createForExport(KyDbDatabase* drawing, const KyString& path, const KyString& seedFolder,
                                     KyDbObjectId layout, bool is3D) {
  const MsDgnExportOrigin* origin = getExportOriginOption();
  const bool ownUnits = origin && origin->automaticFit;
  const Status status = ownUnits ? makeHeaderFromUnits(drawing, is3D) : readSeed(seedFolder, is3D);
  if (failed(status)) return status;
  m_path = path;
  if (Status bound = model().getSettings()->initFromHeader(m_header); failed(bound)) return bound;
  conversionData<MsReplacedDesign>() = readReplacedDesign(path);
  return ownUnits && !MsTransContext::root() ? fitResolutionToLayout(drawing, layout) : Status::Ok;
}

Status MsV7Database::makeHeaderFromUnits(KyDbDatabase* drawing, bool is3D) {
  auto header = std::make_unique<MsV7DgnFileHeader>();
  if (const MsTransContext* context = MsTransContext::root()) {
    // Inside another conversion the file that it works on gives the units.
    MsDatabaseBase* file = context->dgnDatabase();
    MsModelBase* fileModel = file ? file->getActiveModel() : nullptr;
    const MsModelSettingsBase* settings = fileModel ? fileModel->getSettings() : nullptr;
    if (!settings) return Status::MissingObject;
    header->setMasterUnitName(settings->getMasterUnitLabel());
    header->setSubUnitName(settings->getSubUnitLabel());
    header->setUorPerSubUnit(static_cast<std::uint32_t>(settings->getUorsPerSubUnit()));
    header->setSubUnitsPerMaster(static_cast<std::uint32_t>(settings->getSubUnitsPerMaster()));
  } else {
    if (!drawing) return Status::MissingObject;
    const bool inFeet = countsInInches(drawing->lunits());
    header->setMasterUnitName(inFeet ? L"ft" : L"m");
    header->setSubUnitName(inFeet ? L"in" : L"mm");
    header->setSubUnitsPerMaster(inFeet ? 12 : 1000);
  }
  header->setDimension(is3D);
  m_header = header.get();
  model().appendElement(std::move(header), MsV7Model::Ids::Keep);
  return Status::Ok;
}

Status MsV7Database::readSeed(const KyString& seedFolder, bool is3D) {
  MsTransSetupBase* setup = currentTransSetup();
  const KyString chosen = setup ? setup->getSeedFileName() : KyString();
  const KyString seed = chosen.isEmpty() ? seedFolder + (is3D ? L"\\seed3d.dgn" : L"\\seed2d.dgn") : chosen;
  if (!fileExists(seed)) return Status::NotADesignFile;
  // One in space serves all that follow. A flat one would not serve the references of a flat plan that need space.
  if (setup && chosen.isEmpty() && is3D) setup->setSeedFileName(seed);
  if (failed(readFile(seed, Load::Settings))) {
    setDgnError(DgnError::SeedUnreadable);
    return Status::InvalidInput;
  }
  if (is3D && !m_header->is3D()) {
    setDgnError(DgnError::UnsupportedForm);
    return Status::InvalidInput;
  }
  return Status::Ok;
}

Status MsV7Database::fitResolutionToLayout(KyDbDatabase* drawing, KyDbObjectId layoutId) {
  if (!drawing) return Status::MissingObject;
  if (layoutId.isNull()) return Status::NullObjectId;
  KyDbOpened<KyDbLayout> layout(layoutId, OpenMode::Read);
  if (!layout) return layout.status();
  KyDbOpened<KyDbBlockTableRecord> block(layout->blockRecord(), OpenMode::Read);
  if (!block) return block.status();
  const KyGeMatrix3d placement = findPlaceInPlane(*block, true, model()).placement;
  MsV7ModelSettings& settings = *model().getSettings();
  const double fitted = settings.getUorsPerSubUnit() * placement.scale();
  settings.setUorsPerSubUnit(static_cast<std::uint32_t>(std::clamp<double>(fitted, 1, kLargestResolution)));
  return Status::Ok;
}

bool MsV7Database::createApplicationTcb() { return !m_applicationTcb && appendSettingsElement(v7::application::kTcb); }
bool MsV7Database::createApplicationViewport() {
  return !m_applicationViewport && appendSettingsElement(v7::application::kViewport);
}

bool MsV7Database::appendSettingsElement(std::uint8_t level) {
  MsV7ElementHeaderPeek peek;
  peek.type = v7::type::kApplication;
  peek.level = level;
  MsV7Element* element = model().appendElement(MsV7Element::createFromHeader(peek, is3D()), MsV7Model::Ids::Keep);
  return element && !failed(element->registerWith(*this));
}

void MsV7Database::createUpdateSequence() {
  if (!m_updateSequence) addElement(std::make_unique<MsV7UpdateSequence>());
}
