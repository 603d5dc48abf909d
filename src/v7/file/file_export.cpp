// A new design file for the layout of a drawing.
#include "core/session/losses.h"
#include "core/session/module_state.h"
#include "core/session/report.h"
#include "core/session/session.h"
#include "core/session/trans_context.h"
#include "core/values/placement.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "v7/file/database.h"
#include "v7/file/known_design.h"

namespace {

constexpr std::uint32_t kLargestResolution = 1000000000;  // UORs in a sub unit
constexpr double kCoarse = 3e-3;                          // metres in one; our coarse seed has finer ones

KyString ourSeed(const KyString& folder, bool is3D) { return folder + (is3D ? L"\\seed3d.dgn" : L"\\seed2d.dgn"); }

// Whether the drawing counts as that design does, and fits into its plane.
bool isContinued(const MsV7ModelSettings& design, const KyDbDatabase& drawing, KyDbObjectId layoutId) {
  // The unit to compare is the master or the sub unit of the design, as the user's setting has it.
  // A placement scale below 1 means that the layout would have to shrink to fit the plane, and
  // then the old design is not continued.
  const KyDbOpened<KyDbLayout> layout(layoutId, OpenMode::Read);
  const auto* block = layout ? kydbPeek<KyDbBlockTableRecord>(layout->blockRecord()) : nullptr;
  if (!block) return false;
  const bool masterUnits = usesMasterUnits();
  const double unit = masterUnits ? design.getMasterUnitRatio() : design.getSubUnitRatio();
  return countsInUnit(drawing, unit, masterUnits ? 1.0 : 1e-3) &&
         !(findPlaceInPlane(*block, masterUnits, design).placement.scale() < 1.0);
}

void tellSteps(double metres) {
  reportMessageOnce(moduleState().losses.prefix() +
                    KyString().format(L"The design goes on in steps of %g m, as the file that it replaces: other "
                                      L"programs round points to these. A --seed of a finer resolution keeps them.",
                                      metres));
}

// Its views hide what it has on a level, not what comes to lie there.
void addSeed(const KyString& path, MsV7KnownDesign& known, MsV7DgnFileHeader& views) {
  Bytes seed;
  if (!readWholeFile(path, seed)) return;
  // The seed is read twice: alone, to know its own level names, and into what is known already. A
  // level whose name differs between the two has a meaning that did not come from the seed, so it
  // is switched on in all views; where the names agree, the seed's views keep what they hide.
  MsV7KnownDesign ofSeed;
  ofSeed.add(seed);
  known.add(seed);
  for (unsigned level = 1; level <= 63; ++level)
    if (known.getLevels()[level].name != ofSeed.getLevels()[level].name) views.setLevelDisplay(level, true);
}

}  // namespace

// Others attach the design that is there, by its plane, and know its levels by number: a drawing that goes on with it
// begins with its settings, unless the user has named a seed.
Status MsV7Database::createForExport(KyDbDatabase* drawing, const KyString& path, const KyString& seedFolder,
                                     KyDbObjectId layout, bool is3D) {
  auto& known = conversionData<MsV7KnownDesign>();
  // The old file is read here, before anything of the new one is made: its bytes may be loaded
  // below as the seed, and its settings stay reachable through known.
  const Bytes replaced = known.addReplaced(path);
  if (known.getSolidCount() > 0) recordLoss(MsLoss::ReplacedSolid, splitPath(path).fileName(), known.getSolidCount());
  const MsDgnExportOrigin* origin = getExportOriginOption();
  const bool ownUnits = origin && origin->automaticFit;
  const KyString usersSeed = findUsersSeed(seedFolder);
  const MsV7ModelSettings* old = known.getSettings();
  const bool isSeed = old && !ownUnits && usersSeed.isEmpty() && drawing && isContinued(*old, *drawing, layout);
  // There are three sources for the header: units worked out here when automatic fit is asked for,
  // the replaced design when the drawing can go on with it, and otherwise a seed file. A seed
  // named by the user rules out the replaced design.
  const Status status = ownUnits ? makeHeaderFromUnits(drawing, is3D)
                        : isSeed ? loadElements(replaced, Load::Settings)
                                 : readSeed(usersSeed, seedFolder, is3D);
  if (failed(status)) return status;
  if (isSeed && old->getUorRatio() > kCoarse) tellSteps(old->getUorRatio());
  // This concerns a flat design that is being replaced: readSeed refuses a flat seed for an export
  // in space, and makeHeaderFromUnits sets the dimension itself.
  if (is3D && !m_header->is3D()) m_header->moveIntoSpace();
  if (!m_header->firstViewOn()) m_header->renewViews();
  m_path = path;
  MsV7ModelSettings& settings = *model().getSettings();
  // The settings are bound only now, after the header has got its dimension and its views.
  if (Status bound = settings.initFromHeader(m_header); failed(bound)) return bound;
  if (!usersSeed.isEmpty()) addSeed(usersSeed, known, *m_header);
  // An origin less than 1 away from zero counts as none. The known one is taken over only at equal
  // resolution, since the same numbers would otherwise stand for another distance.
  const bool hasOrigin = settings.getGlobalOrigin().distanceTo({}) >= 1.0;
  if (!hasOrigin && known.hasResolutionOf(model())) settings.setGlobalOrigin(old->getGlobalOrigin());
  // Within another conversion the resolution comes from that file and must stay as it is, so only
  // an export on its own is fitted.
  return ownUnits && !MsTransContext::root() ? fitResolutionToLayout(drawing, layout) : Status::Ok;
}

// Makes a header without any seed. The resolution is set here only within another conversion;
// otherwise it keeps the header's initial value until fitResolutionToLayout scales it.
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
  // The pointer is taken before the model becomes the owner; the header itself stays where it is
  // in memory, so m_header remains valid after the move.
  m_header = header.get();
  model().appendElement(std::move(header), MsV7Model::Ids::Keep);
  return Status::Ok;
}

// Empty: none. An export in space has named ours for all that follow.
KyString MsV7Database::findUsersSeed(const KyString& seedFolder) {
  const MsTransSetupBase* setup = currentTransSetup();
  const KyString chosen = setup ? setup->getSeedFileName() : KyString();
  return chosen.equalsNoCase(ourSeed(seedFolder, true)) ? KyString() : chosen;
}

Status MsV7Database::readSeed(const KyString& chosen, const KyString& seedFolder, bool is3D) {
  // One in space serves all that follow. A flat one would not serve the references of a flat plan that need space.
  MsTransSetupBase* setup = currentTransSetup();
  const bool isOurs = chosen.isEmpty();
  const KyString ofAll = setup && isOurs ? setup->getSeedFileName() : KyString();
  // The user's seed comes first, then the one that an earlier export has left in the setup, then
  // ours for the dimension. After an export in space has stored seed3d.dgn, a flat one that
  // follows takes that file too and not seed2d.dgn.
  const KyString seed = !isOurs ? chosen : ofAll.isEmpty() ? ourSeed(seedFolder, is3D) : ofAll;
  if (!fileExists(seed)) return Status::NotADesignFile;
  if (setup && isOurs && is3D) setup->setSeedFileName(seed);
  // Whatever made the reading fail, the caller gets InvalidInput, and the DGN error tells that it
  // was the seed.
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
  const KyGeMatrix3d placement = findPlaceInPlane(*block, true, *model().getSettings()).placement;
  MsV7ModelSettings& settings = *model().getSettings();
  const double fitted = settings.getUorsPerSubUnit() * placement.scale();
  // With 1000 UORs in a sub unit and a placement scale of 0.25, the design gets 250. The limits
  // apply before the cast, because a double outside the range of the integer has no defined result
  // there, and at least 1 UOR must remain.
  settings.setUorsPerSubUnit(static_cast<std::uint32_t>(std::clamp<double>(fitted, 1, kLargestResolution)));
  return Status::Ok;
}

// False also means that the element was there already, not only that making it failed.
bool MsV7Database::createApplicationTcb() { return !m_applicationTcb && appendSettingsElement(v7::application::kTcb); }
bool MsV7Database::createApplicationViewport() {
  return !m_applicationViewport && appendSettingsElement(v7::application::kViewport);
}

bool MsV7Database::appendSettingsElement(std::uint8_t level) {
  MsV7ElementHeaderPeek peek;
  peek.type = v7::type::kApplication;
  peek.level = level;
  // The element is made from a header with just type and level, the two values that tell the
  // settings elements apart. It belongs to the model before it is registered, so the database
  // never refers to an element without an owner.
  MsV7Element* element = model().appendElement(MsV7Element::createFromHeader(peek, is3D()), MsV7Model::Ids::Keep);
  return element && !failed(element->registerWith(*this));
}

void MsV7Database::createUpdateSequence() {
  if (!m_updateSequence) addElement(std::make_unique<MsV7UpdateSequence>());
}
