/*
 * Collects what a conversion drops or alters and turns it into notes that a user can read. The
 * free functions describe the lost thing in a few words and hand it to the MsLosses of the module
 * state, which files it under the current path and the kind. There a record holds the count, the
 * first few different names and a mark for further ones. takeNotes empties the collection and
 * writes a note for each kind and path that has a count. The two scopes change this shared state
 * while they live, so they must end in the reverse order of their start.
 */
#include "core/session/losses.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <string_view>
#include <utility>

#include "core/session/module_state.h"
#include "core/session/placement_note.h"
#include "core/values/names.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_entity.h"
#include "platform/host/runtime/rx.h"
#include "platform/system/code_pages.h"
#include "platform/system/paths.h"

namespace {

// Counts different names per kind and path. A further one only sets a mark in its record, so the
// search in add stays short however many elements are lost.
constexpr std::size_t kNamesTold = 5;
// In characters. Texts are cut before they are compared, so two that differ only behind this
// length share one name in the note, while both are counted.
constexpr std::size_t kLongestTextTold = 40;
// Marks within kTexts. noteOf fills them in when it writes the note, since what they stand for is
// asked for at run time.
constexpr std::wstring_view kPage = L"%page", kSeed = L"%seed";

// A row of kTexts. The text has no full stop, as noteOf puts a colon, the number and the names
// behind it and ends the sentence itself; wayOut brings its own full stop.
struct LossText {
  // Read only by areInOrder; other code finds a row by its position.
  MsLoss kind;
  const wchar_t* text;    // followed by the count and the names
  const wchar_t* wayOut;  // a sentence of its own, or null
};

// Looked up by the value of MsLoss, so a new kind needs its row here at the same position as in
// the enum. The number comes behind the text, so the wording doesn't have to agree with it in
// singular or plural.
constexpr LossText kTexts[] = {
    {MsLoss::MissingReference, L"References are missing, as their files were not found", nullptr},
    {MsLoss::UnreadableReference, L"References are missing, as their files cannot be read", nullptr},
    {MsLoss::MissingModel, L"References are missing, as their files lack the model", nullptr},
    {MsLoss::HiddenNestedReference, L"References do not show on sheets or within other references in version 7",
     L"Those that are bound do."},
    {MsLoss::SkippedReference, L"References were left out", nullptr},
    {MsLoss::CutReferenceRing, L"Drawings that refer to each other were left out at deeper levels", nullptr},
    {MsLoss::MissingImage, L"Images are missing, as their files were not found or cannot be read", nullptr},
    {MsLoss::CutOffDesign, L"Drawings may be incomplete, as their design files break off", L"Copy these files anew."},
    {MsLoss::UnreadElement, L"Elements that cannot be read were left out", nullptr},
    {MsLoss::FailedElement, L"Elements that could not be converted were left out", nullptr},
    {MsLoss::SolidElement, L"Solids and surfaces were left out", nullptr},
    {MsLoss::ReplacedSolid, L"Designs lack the solids and surfaces of the files that they replace", nullptr},
    {MsLoss::FailedEntity, L"Entities that could not be converted were left out", nullptr},
    {MsLoss::NoCounterpart, L"Entities of a kind that design files lack were left out", nullptr},
    {MsLoss::OutsideDesignPlane, L"Entities outside the design plane were left out",
     L"A seed of a coarser resolution, such as %seed, has room for them."},
    {MsLoss::InvisibleEntity, L"Invisible entities were left out", nullptr},
    {MsLoss::LostInBlock, L"Entities that could not be converted were left out of their blocks", nullptr},
    {MsLoss::LostComponent, L"Components that could not be converted were left out of their cells", nullptr},
    {MsLoss::UndefinedCell, L"Cells that their file does not define were left out", nullptr},
    {MsLoss::DeepCell, L"Cells that nest more than 100 levels deep were left out", nullptr},
    {MsLoss::LongFill, L"Fills whose outlines have too many vertices for version 7 were left out", nullptr},
    {MsLoss::HatchLines, L"Lines of hatch patterns with more than 400 were left out", nullptr},
    {MsLoss::LostAttribute, L"Attributes that could not be converted were left out", nullptr},
    {MsLoss::NestedAttributes, L"Block references show too many attributes in nested blocks; some were left out",
     nullptr},
    {MsLoss::UnshownImage, L"Images of a kind that drawings cannot show were left out", nullptr},
    {MsLoss::EmbeddedImage, L"Images that lie in the design itself were left out", nullptr},
    {MsLoss::FlatImage, L"Images without width or height were left out", nullptr},
    {MsLoss::LongFileName, L"Images and references whose file names do not fit into version 7 were left out", nullptr},
    {MsLoss::NestedAttachments,
     L"Block references show too many images and references in nested blocks; some were left out", nullptr},
    {MsLoss::ShearedAttachment, L"Images and references that their blocks shear or flatten were left out", nullptr},
    {MsLoss::AttachedToLeader, L"Images and references in the blocks of leaders were left out",
     L"Outside of the leader they stay."},
    {MsLoss::UnsizedLayout, L"Layouts without a paper size were left out", nullptr},
    {MsLoss::EmptyViewport, L"Viewports without size or scale were left out", nullptr},
    {MsLoss::FurtherView, L"Views of model space beyond the fourth were left out", nullptr},
    {MsLoss::TiltedUcs, L"Tilted coordinate systems, which a flat design of version 7 cannot hold, were left out",
     nullptr},
    {MsLoss::FarUcs, L"Coordinate systems that begin outside the design plane were left out", nullptr},
    {MsLoss::SeedContents, L"The design also holds the elements of its seed", nullptr},
    {MsLoss::UnknownUnit, L"Designs whose unit is unknown were taken as metres", nullptr},
    {MsLoss::OtherSize, L"Designs of references in other units are too large or small when opened alone",
     L"In this design they are right: leave them as they are."},
    {MsLoss::ShrunkText, L"Texts too large for version 7 became smaller", nullptr},
    {MsLoss::MovedPlane, L"Designs with another origin, resolution or scale than the files that they replace",
     L"Designs that attach them show them elsewhere or in another size until these are exported again as well."},
    {MsLoss::MovedReference, L"References that no longer lie where they were, but at the edge of the design plane",
     L"A seed of a coarser resolution, such as %seed, has room for them."},
    {MsLoss::OtherReferenceFile,
     L"References that show the file of this name beside the plan, not the one in their path", nullptr},
    {MsLoss::CopiedDrawing, L"Copies are attached in place of your own drawings, which stay as they are",
     L"Attach your own again. Or, if others draw in it too and all plans that show it lie in one folder, put it away, "
     L"rename its copy, such as Plan--1.dwg, to Plan.dwg, and attach that. Then import before you draw, and export "
     L"before they do."},
    {MsLoss::ProtectedReference, L"Write-protected drawings of references were used as they are", nullptr},
    {MsLoss::TiltedImage,
     L"Images that slope lie flat, and upright ones were left out, since version 7 has only flat ones", nullptr},
    {MsLoss::LostClip,
     L"References whose clips reach sideways show whole, since those of version 7 reach straight up and down", nullptr},
    {MsLoss::UprightClip,
     L"References that slope are cut elsewhere, since clips of version 7 reach straight up and down", nullptr},
    {MsLoss::UnmeasuredClip, L"Clips of images whose files were not found or cannot be read were left out",
     L"They are kept when the files can be read during the import."},
    {MsLoss::ThinnedClip, L"Clips with too many points for version 7 lost some of them", nullptr},
    {MsLoss::ClipDepth, L"Clips in front of what shows and behind it were left out", nullptr},
    {MsLoss::SwitchedOffClip, L"Clips that were switched off were left out", nullptr},
    {MsLoss::ShownLayer, L"Hidden layers show, since they share a level with one that does", nullptr},
    {MsLoss::ShownLevel, L"Levels that references or views of sheets hide show again", nullptr},
    {MsLoss::ThawedLayer, L"Viewports show layers of references that they freeze",
     L"Those of bound references stay frozen."},
    {MsLoss::ThawedInBlock,
     L"Layers that a viewport or a reference freezes still show parts of their blocks that lie on others",
     L"Freeze those too."},
    {MsLoss::ThawedOnPaper, L"Layers that sheets freeze show there too once they are switched on", nullptr},
    {MsLoss::FlattenedOrder, L"References and images came to cover what lay above them, or to lie below it", nullptr},
    {MsLoss::NestedOrder,
     L"References and images that lay between other things of their block lie above or below all of it",
     L"Outside of the block they keep their place."},
    {MsLoss::Transparency, L"Transparent entities became opaque, and cover what lies below them", nullptr},
    {MsLoss::ReferenceLooks, L"References lost the colours, weights and linetypes that their layers have here",
     L"Those that are bound keep them."},
    {MsLoss::LineStyleDashes,
     L"Lines are solid in programs that do not know their linetype, as version 7 holds only its name", nullptr},
    {MsLoss::SolidLineStyle, L"Linetypes that could not be written, so that lines in them are solid", nullptr},
    {MsLoss::LineStyleSymbol, L"Line styles became linetypes without their texts and shapes", nullptr},
    {MsLoss::DashesOnPaper, L"Views of sheets show dashes in another length, since it follows their scale in version 7",
     nullptr},
    {MsLoss::DashWidth, L"Lines lost their width, since the standard dashes of version 8 have none", nullptr},
    {MsLoss::DashScale, L"Lines lost their linetype scale, since the standard dashes of version 8 have none", nullptr},
    {MsLoss::PatternAsSolid, L"Hatches whose pattern could not be written to a file were filled solid",
     L"The host's support folder must hold its pattern file and be writable."},
    {MsLoss::DenseHatch, L"Hatches of more than a million lines became outlines", nullptr},
    {MsLoss::GradientFill, L"Gradients became fills of one colour", nullptr},
    {MsLoss::NearColor, L"Colours became the nearest of the 256 that version 7 has", nullptr},
    {MsLoss::ImageFade, L"Images lost their fade, which version 7 does not have", nullptr},
    {MsLoss::Thickness, L"Entities lost their thickness, which version 7 does not have", nullptr},
    {MsLoss::TiltedThickness, L"Lines lost their thickness, which those of design files have only along Z", nullptr},
    {MsLoss::LostLetters, L"Letters that code page %page lacks became others or question marks", nullptr},
    {MsLoss::LostLook, L"Texts lost looks that version 7 lacks", nullptr},
    {MsLoss::LetterSpacing,
     L"Single lines of text lost the spacing of their letters, which drawings keep in paragraphs", nullptr},
    {MsLoss::TextMask, L"Single lines of text lost the mask behind them, which drawings keep in paragraphs", nullptr},
    {MsLoss::StruckOutWords, L"Struck-out words lost their line, which design files do not have", nullptr},
    {MsLoss::CutDimensionText, L"Texts beside the values of dimensions were cut to one character", nullptr},
    {MsLoss::DimensionStar, L"Texts of dimensions got another sign for *, which design files take for the value",
     nullptr},
    {MsLoss::UnwrittenTable, L"Tables that could not be written whole, so that elements lose some of their looks",
     nullptr},
    {MsLoss::DrawnOut, L"Dimensions became blocks, and pattern hatches lines", nullptr},
    {MsLoss::LongSpline, L"Splines with more poles than version 7 holds became blocks of lines", nullptr},
    {MsLoss::DimensionSetting,
     L"Dimensions will change when they are edited, as design files lack some of their settings", nullptr},
    {MsLoss::CutAffix, L"New dimensions will lack the prefix or suffix of their style",
     L"Those that are there keep it."},
    {MsLoss::HatchTie, L"Hatches no longer change with their outlines", nullptr},
    {MsLoss::FixedField, L"Fields became fixed text, since design files have none that show this", nullptr},
    {MsLoss::LoneDefinition, L"Attribute definitions outside of blocks became texts", nullptr},
    {MsLoss::Group, L"Groups were dissolved", nullptr},
    {MsLoss::LayerSetting, L"Layers are no longer locked or kept out of plots", nullptr},
    {MsLoss::SharedLevel, L"Layers share a level with another one, since version 7 has only 63", nullptr},
    {MsLoss::ReusedLevel, L"Layers took the levels of earlier ones, since version 7 has only 63",
     L"Designs that hide these levels hide them too."},
    {MsLoss::Hyperlink, L"Entities lost their hyperlinks, which version 7 does not have", nullptr},
    {MsLoss::DatabaseLink, L"Elements lost their links to the rows of databases", nullptr},
    {MsLoss::LongXData, L"Extended data that is too long for a design file was left out", nullptr},
    {MsLoss::StrayXData, L"Extended data that names objects outside of the drawing was left out", nullptr},
    {MsLoss::PlainXData, L"Extended data that version 7 cannot hold was left out", nullptr},
    {MsLoss::MapXData, L"Data of the mapping application that design files have no place for was left out", nullptr},
    {MsLoss::ViewCategory, L"Saved views lost their category, which design files do not have", nullptr},
    {MsLoss::ChangedLayer, L"Layers have other names in version 7", nullptr},
    {MsLoss::ChangedBlock, L"Blocks have other names in version 7", nullptr},
    {MsLoss::ChangedName, L"Attributes, linetypes or references have other names in version 7", nullptr},
    {MsLoss::AdaptedName, L"Names lost signs that the other format does not take", nullptr},
    {MsLoss::LostReferenceFolder, L"References whose path is too long for version 7 keep only the file's name",
     L"They are found when the files lie beside the design."},
    {MsLoss::LostFont, L"Texts have the one font of version 7 instead of their own", nullptr},
};

// Compares the position of each row with the value of its kind. If the rows of values 3 and 4
// changed places, the loop would find kind 4 at i = 3 and give false.
constexpr bool areInOrder() {
  for (std::size_t i = 0; i < std::size(kTexts); ++i)
    if (static_cast<std::size_t>(kTexts[i].kind) != i) return false;
  // Rows missing at the end would pass the loop, so their number must also equal Count, which
  // stands last in the enum.
  return std::size(kTexts) == static_cast<std::size_t>(MsLoss::Count);
}
// Breaks the build when a kind and its text drift apart. recordOf and noteOf rely on this, as they
// index by kind without a check.
static_assert(areInOrder());

// "KyDbRasterImage" -> "raster image"
KyString kindOf(const KyDbObject& object) {
  // Taken off only at the start; a class name without it is told whole.
  constexpr std::string_view kPrefix = "KyDb";
  std::string_view name = object.isA()->name();
  if (name.starts_with(kPrefix)) name.remove_prefix(kPrefix.size());
  std::wstring words;
  for (std::size_t i = 0; i < name.size(); ++i) {
    const bool isCapital = name[i] >= 'A' && name[i] <= 'Z';
    // A space goes only between a small letter and a capital, so capitals in a row stay one word:
    // "KyDbMText" gives "mtext", while "KyDb3dSolid" gives "3d solid".
    const bool isAfterSmall = i > 0 && name[i - 1] >= 'a' && name[i - 1] <= 'z';
    if (isCapital && isAfterSmall) words += L' ';
    // Only A to Z are made small, by arithmetic, so the result doesn't depend on the locale.
    // Digits and other signs pass as they are.
    words += static_cast<wchar_t>(isCapital ? name[i] - 'A' + 'a' : name[i]);
  }
  return words;
}

// Empty for what lies in no drawing.
KyString placeOf(const KyDbObject& object) {
  const auto* entity = KyDbEntity::cast(&object);
  const auto* block = kydbPeek<KyDbBlockTableRecord>(object.ownerId());
  // What is no entity, or has no block record as its owner, is told by its kind alone.
  if (!entity || !block) return {};
  // Entities of a block definition are told by the block, those of a layout by their layer. Both
  // texts begin with a space, because toldObject puts them straight behind the kind: "circle in
  // block Door".
  if (!block->isLayout()) return L" in block " + toldName(block->name());
  const auto* layer = kydbPeek<KyDbLayerTableRecord>(entity->layer());
  return layer ? L" on layer " + toldName(layer->name()) : KyString();
}

}  // namespace

// Takes a copy and leaves the collection in place, so names that addOnce has counted are still
// known while the scope lives.
MsToldLossesScope::MsToldLossesScope() : m_told(moduleState().losses) {}
// Puts the copy back over the whole collection. Losses recorded in between vanish with it, and the
// current path is again that of the start.
MsToldLossesScope::~MsToldLossesScope() { moduleState().losses = std::move(m_told); }

// changeFile both switches to the new path and returns the one before, which the destructor needs.
MsReferenceLossesScope::MsReferenceLossesScope(const KyString& path)
    : m_previous(moduleState().losses.changeFile(path)) {}
// Goes back by path and not by position, since takeNotes may have emptied the list in the
// meantime. changeFile then enters the earlier path anew.
MsReferenceLossesScope::~MsReferenceLossesScope() { moduleState().losses.changeFile(m_previous); }

KyString toldObject(const KyDbObject& object) { return kindOf(object) + placeOf(object); }

KyString toldName(const KyString& name) {
  // noteOf puts a comma and a space between names, so a name that holds either could pass for two.
  // Plan stays bare, "Plan, old" gets quotes.
  return name.findAnyOf(L" ,") == KyString::npos ? name : L"\"" + name + L"\"";
}

// Takes the description as it stands, without quotes, so that phrases with spaces can be told. The
// recordLoss functions end here, while recordLossOnce goes to addOnce instead.
void recordLossOf(MsLoss kind, const KyString& description, std::uint32_t count) {
  moduleState().losses.add(kind, description, count);
}

// An empty name passes toldName unchanged, and add then raises the count without storing a name.
void recordLoss(MsLoss kind, const KyString& name, std::uint32_t count) { recordLossOf(kind, toldName(name), count); }

// Goes past toldName, which would put the whole phrase in quotes for its spaces. Names of blocks
// and layers within it have been through toldName already.
void recordLoss(MsLoss kind, const KyDbObject& object) { recordLossOf(kind, toldObject(object)); }

// The bare name is the key for counting, the one from toldName is what the note shows.
void recordLossOnce(MsLoss kind, const KyString& name) { recordLossOnce(kind, name, toldName(name)); }

// The first description given for a name stays. Later calls with that name change nothing, even if
// they describe it otherwise.
void recordLossOnce(MsLoss kind, const KyString& name, const KyString& description) {
  moduleState().losses.addOnce(kind, name, description);
}

// Files of the same name in different folders share one name in the note, but each call adds to
// the count.
void recordFileLoss(MsLoss kind, const KyString& path) { recordLoss(kind, splitPath(path).fileName()); }

// The old name is the key, so a name used by many elements counts once. "Wall 1" that became WALL1
// is told as "Wall 1" is WALL1, with quotes only around the first.
void recordChangedName(MsLoss kind, const KyString& name, const KyString& given) {
  recordLossOnce(kind, name, toldName(name) + L" is " + toldName(given));
}

void recordAdaptedName(const KyString& name, const KyString& given, const MsNameRules& rules) {
  // With an empty registry there is no name to clash with, so makeUniqueName changes the wanted
  // name only where the rules ask for it. Comparing name with given would not do, as given may
  // also differ because of a clash.
  MsNameRegistry noOthers;
  // Blanks at the ends are no loss worth telling, and a name of nothing but blanks is passed over.
  const KyString wanted = name.trimmed();
  if (!wanted.isEmpty() && makeUniqueName(wanted, rules, noOthers) != wanted)
    recordChangedName(MsLoss::AdaptedName, name, given);
}

void recordLostSpacing(const KyString& text, double factor) {
  // How far the factor may lie from 1, to either side, before it counts: 1.005 is passed over,
  // 1.02 and 0.9 are recorded.
  constexpr double kVisible = 0.01;
  // A single letter has no neighbour to stand apart from, so its factor shows nowhere.
  const bool isSpaced = text.length() > 1 && std::abs(factor - 1.0) > kVisible;
  if (isSpaced) recordTextLoss(MsLoss::LetterSpacing, text);
}

// Cuts first and quotes afterwards, in recordLoss, so that the closing quote is never cut off.
void recordTextLoss(MsLoss kind, const KyString& text) { recordLoss(kind, text.left(kLongestTextTold)); }

void recordLostLetters(const KyString& text) {
  // Counts texts, not letters: one that loses several letters adds one.
  if (!fitsCodePage(text)) recordTextLoss(MsLoss::LostLetters, text);
}

// Makes the given path the one that losses are filed under, entering it if it is new, and returns
// the path before. There must be a current file already, which is why takeNotes leaves one behind.
KyString MsLosses::changeFile(const KyString& path) {
  // A copy, since push_back below may move the files elsewhere in memory.
  KyString previous = m_files[m_current].path;
  const auto known = std::ranges::find(m_files, path, &File::path);
  // For a new path the search ends behind the last file, so with two files this gives 2, the very
  // place that push_back fills next. It has to be worked out before, as push_back makes the
  // iterator invalid.
  m_current = static_cast<std::size_t>(known - m_files.begin());
  // Its records stay empty until the first loss, so a reference without losses costs little.
  // takeNotes has to allow for that.
  if (known == m_files.end()) m_files.push_back({path, {}});
  return previous;
}

MsLosses::Record& MsLosses::recordOf(MsLoss kind) {
  std::vector<Record>& records = m_files[m_current].records;
  // Makes room for all kinds at the first loss of a file. Later calls find the size right and
  // change nothing.
  records.resize(std::size(kTexts));
  return records[static_cast<std::size_t>(kind)];
}

void MsLosses::add(MsLoss kind, const KyString& what, std::uint32_t count) {
  Record& record = recordOf(kind);
  // Comes before the test of the name, so repeated and nameless losses count too: seven lines on
  // one layer give a count of 7 and one name.
  record.count += count;
  // Names are compared as they are told, so the same thing must be described in the same words to
  // appear once.
  if (what.isEmpty() || std::ranges::find(record.names, what) != record.names.end()) return;
  if (record.names.size() < kNamesTold) {
    record.names.push_back(what);
  } else {
    // Reached only by a new name when the list is full, as repeated ones have returned above. The
    // name itself isn't kept.
    record.hasMoreNames = true;
  }
}

void MsLosses::addOnce(MsLoss kind, const KyString& name, const KyString& what) {
  // insert reports true only for a key that wasn't there, so "WALLS" after "Walls" adds nothing.
  // The set keeps every key, unlike the list of names, so the count stays right beyond the names
  // shown. It belongs to one kind and path: under another path the same name counts again.
  if (recordOf(kind).counted.insert(name.toLower()).second) add(kind, what, 1);
}

// An empty path gives no prefix, any other one its file's name, as in "Plan.dwg: ".
KyString MsLosses::prefixOf(const File& file) {
  return file.path.isEmpty() ? KyString() : splitPath(file.path).fileName() + L": ";
}

// Builds one note. Seven lost groups with six different names, under the path of Plan.dwg, give
// "Plan.dwg: Groups were dissolved: 7 (A, B, C, D, E, ...)." The record must exist, which
// takeNotes checks before.
KyString MsLosses::noteOf(std::size_t kind, const File& file) {
  const Record& record = file.records[kind];
  KyString note = prefixOf(file) + KyString(kTexts[kind].text) + L": " + KyString(std::to_wstring(record.count));
  // Serves as the opening bracket for the first name; exchange then makes it a comma, so without
  // names no bracket opens.
  const wchar_t* separator = L" (";
  for (const KyString& what : record.names) note += std::exchange(separator, L", ") + what;
  if (record.hasMoreNames) note += L", ...";
  // Closes the bracket only if a name has opened it. The dots above always lie inside, as
  // hasMoreNames is set only when the list is full.
  note += record.names.empty() ? L"." : L").";
  if (kTexts[kind].wayOut) note += KyString(L" ") + kTexts[kind].wayOut;
  // Comes after the way out has been added, because marks stand there too. If ansiPage gives 1252,
  // the note speaks of code page 1252.
  note.replace(kPage, std::to_wstring(ansiPage()));
  note.replace(kSeed, coarseSeed().view());
  return note;
}

// Returns the notes and begins a new collection. Names counted before are forgotten with it, so
// addOnce counts them afresh.
std::vector<KyString> MsLosses::takeNotes() {
  std::vector<KyString> notes;
  // Leaves one file with the current path and no records. A reference scope that is still alive
  // thus goes on under its own path, and m_files is never empty.
  const std::vector<File> files = std::exchange(m_files, {{m_files[m_current].path, {}}});
  // The file left behind is the first. This must follow the exchange, which still needs the old
  // position.
  m_current = 0;
  // Kinds outside, files inside: the notes of one kind stand together, whichever file they come
  // from, and follow the order of the texts.
  for (std::size_t kind = 0; kind < std::size(kTexts); ++kind) {
    // A file without any loss has no records at all, so that is tested before one is read by its
    // position.
    for (const File& file : files)
      if (!file.records.empty() && file.records[kind].count != 0) notes.push_back(noteOf(kind, file));
  }
  return notes;
}
