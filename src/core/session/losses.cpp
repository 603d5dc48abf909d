#include "core/session/losses.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

#include "core/session/module_state.h"
#include "core/values/names.h"
#include "platform/host/database/db_object.h"
#include "platform/host/runtime/rx.h"
#include "platform/system/code_pages.h"

namespace {

constexpr std::size_t kNamesTold = 5;
constexpr std::size_t kLongestTextTold = 40;
constexpr std::wstring_view kPage = L"%page";

struct LossText {
  MsLoss kind;
  const wchar_t* text;    // followed by the count and the names
  const wchar_t* wayOut;  // a sentence of its own, or null
};

constexpr LossText kTexts[] = {
    {MsLoss::UnreadElement, L"Elements that cannot be read were left out", nullptr},
    {MsLoss::FailedElement, L"Elements that could not be converted were left out", nullptr},
    {MsLoss::FailedEntity, L"Entities that could not be converted were left out", nullptr},
    {MsLoss::NoCounterpart, L"Entities of a kind that design files lack were left out", nullptr},
    {MsLoss::OutsideDesignPlane, L"Entities outside the design plane were left out",
     L"Version 8, or a seed of a coarser resolution, has room for them."},
    {MsLoss::EmptyViewport, L"Viewports without size or scale were left out", nullptr},
    {MsLoss::FurtherView, L"Views of model space beyond the fourth were left out", nullptr},
    {MsLoss::LostInBlock, L"Entities that could not be converted were left out of their blocks", nullptr},
    {MsLoss::LostComponent, L"Components that could not be converted were left out of their cells", nullptr},
    {MsLoss::LostAttribute, L"Attributes that could not be converted were left out", nullptr},
    {MsLoss::NestedAttributes, L"Block references show too many attributes in nested blocks; some were left out",
     nullptr},
    {MsLoss::DeepCell, L"Cells that nest more than 100 levels deep were left out", nullptr},
    {MsLoss::InvisibleEntity, L"Invisible entities were left out", L"Version 8 keeps them."},
    {MsLoss::SolidElement, L"Solids and surfaces were left out", nullptr},
    {MsLoss::CutOffDesign, L"Design files that end too early were read as far as they go", nullptr},
    {MsLoss::UnsizedLayout, L"Layouts without a paper size were left out", L"Version 8 keeps them."},
    {MsLoss::TiltedUcs, L"Tilted coordinate systems, which a flat design of version 7 cannot hold, were left out",
     L"Version 8 keeps them."},
    {MsLoss::FarUcs, L"Coordinate systems that begin outside the design plane were left out", L"Version 8 keeps them."},
    {MsLoss::UndefinedCell, L"Cells that their file does not define were left out", nullptr},
    {MsLoss::UnshownImage, L"Images of a kind that drawings cannot show were left out", nullptr},
    {MsLoss::EmbeddedImage, L"Images that lie in the design itself were left out", nullptr},
    {MsLoss::FlatImage, L"Images without width or height were left out", nullptr},
    {MsLoss::LongFileName, L"Images and references whose file names do not fit into version 7 were left out",
     L"Version 8 has room for them."},
    {MsLoss::NestedAttachments,
     L"Block references show too many images and references in nested blocks; some were left out", nullptr},
    {MsLoss::ShearedAttachment, L"Images and references that their blocks shear or flatten were left out", nullptr},
    {MsLoss::AttachedToLeader, L"Images and references in the blocks of leaders were left out",
     L"Outside of the leader they stay."},
    {MsLoss::Group, L"Groups were dissolved", L"Version 8 keeps them."},
    {MsLoss::DatabaseLink, L"Elements lost their links to the rows of databases", nullptr},
    {MsLoss::Thickness, L"Entities lost their thickness, which version 7 does not have", L"Version 8 keeps it."},
    {MsLoss::Transparency, L"Transparent entities became opaque, and cover what lies below them", nullptr},
    {MsLoss::LongXData, L"Extended data that is too long for a design file was left out", nullptr},
    {MsLoss::StrayXData, L"Extended data that names objects outside of the drawing was left out", nullptr},
    {MsLoss::PlainXData, L"Extended data that version 7 cannot hold was left out", L"Version 8 keeps it."},
    {MsLoss::MapXData, L"Data of the mapping application that design files have no place for was left out", nullptr},
    {MsLoss::HatchLines, L"Lines of hatch patterns with more than 400 were left out", nullptr},
    {MsLoss::LongFill, L"Fills whose outlines have too many vertices for version 7 were left out",
     L"Version 8 keeps them."},
    {MsLoss::SwitchedOffClip, L"Clips that were switched off were left out", nullptr},
    {MsLoss::ThinnedClip, L"Clips with too many points for version 7 lost some of them", L"Version 8 keeps them."},
    {MsLoss::UnmeasuredClip, L"Clips of images whose files were not found were left out",
     L"They are kept when the files are there during the import."},
    {MsLoss::ClipDepth, L"Clips in front of what shows and behind it were left out", nullptr},
    {MsLoss::LostClip,
     L"References whose clips reach sideways show whole, since those of version 7 reach straight up and down",
     L"Version 8 keeps their clips."},
    {MsLoss::TiltedImage,
     L"Images that slope lie flat, and upright ones were left out, since version 7 has only flat ones",
     L"Version 8 keeps them."},
    {MsLoss::UprightClip,
     L"References that slope are cut elsewhere, since clips of version 7 reach straight up and down",
     L"Version 8 keeps their clips."},
    {MsLoss::ImageFade, L"Images lost their fade, which version 7 does not have", L"Version 8 keeps it."},
    {MsLoss::NearColor, L"Colours became the nearest of the 256 that version 7 has", L"Version 8 keeps them."},
    {MsLoss::ShrunkText, L"Texts too large for version 7 became smaller",
     L"Version 8, or a seed of a coarser resolution, has room for them."},
    {MsLoss::CutDimensionText, L"Texts beside the values of dimensions were cut to one character", nullptr},
    {MsLoss::DimensionSetting, L"Dimensions lose settings that design files lack once they are drawn anew", nullptr},
    {MsLoss::DimensionStar, L"Texts of dimensions got another sign for *, which design files take for the value",
     nullptr},
    {MsLoss::PatternAsSolid, L"Hatches whose pattern could not be written to a file were filled solid",
     L"The host's support folder must hold its pattern file and be writable."},
    {MsLoss::GradientFill, L"Gradients became fills of one colour", L"Version 8 keeps them."},
    {MsLoss::HatchTie, L"Hatches no longer follow their outlines", nullptr},
    {MsLoss::ChangedName, L"Names that version 7 cannot hold were changed", L"Version 8 keeps most names."},
    {MsLoss::AdaptedName, L"Names with signs that the other format has other uses for were changed", nullptr},
    {MsLoss::SharedLevel, L"Layers share a level with another one, since version 7 has only 63",
     L"Version 8 keeps them apart."},
    {MsLoss::LayerSetting, L"Layers that were locked or not plotted are so no more", L"Version 8 keeps that."},
    {MsLoss::LineStyleDashes, L"Entities have only the name of their linetype, since version 7 holds no dashes",
     L"Version 8 keeps them."},
    {MsLoss::LongSpline, L"Splines with more poles than version 7 holds became blocks of lines",
     L"Version 8 keeps them."},
    {MsLoss::ShownLayer, L"Hidden layers show, since they share a level with one that does",
     L"Version 8 keeps them apart."},
    {MsLoss::LostLetters,
     L"Texts got other letters or question marks for those that the code page of version 7 files lacks",
     L"These hold the letters of this machine's language, code page %page. Version 8 has room for all."},
    {MsLoss::LostFont, L"Fonts became the usual one of version 7", L"Version 8 keeps them."},
    {MsLoss::LostLook, L"Texts lost looks that version 7 lacks", L"Version 8 keeps them."},
    {MsLoss::LetterSpacing,
     L"Single lines of text lost the spacing of their letters, which drawings keep in paragraphs", nullptr},
    {MsLoss::TextMask, L"Single lines of text lost the mask behind them, which drawings keep in paragraphs", nullptr},
    {MsLoss::StruckOutWords, L"Struck-out words lost their line, which design files do not have", nullptr},
    {MsLoss::FixedField, L"Fields became fixed text, since design files have none that show this", nullptr},
    {MsLoss::LoneDefinition, L"Attribute definitions outside of blocks became texts", L"Version 8 keeps them."},
    {MsLoss::FlattenedOrder, L"References and images that lay between other things lie above or below all of them",
     L"Version 8 keeps their place."},
    {MsLoss::UnwrittenTable, L"Tables that could not be written whole, so that elements lose some of their looks",
     nullptr},
    {MsLoss::SolidLineStyle, L"Linetypes that could not be written, so that lines in them are solid", nullptr},
    {MsLoss::CutAffix, L"Prefixes and suffixes of dimension styles were cut to one character", nullptr},
    {MsLoss::DashWidth, L"Lines lost their width, since the standard dashes of version 8 have none", nullptr},
    {MsLoss::DashScale, L"Lines lost their linetype scale, since the standard dashes of version 8 have none", nullptr},
    {MsLoss::DashesOnPaper, L"Views of sheets show dashes in another length, since it follows their scale in version 7",
     L"Version 8 keeps it."},
    {MsLoss::ViewCategory, L"Saved views lost their category, which design files do not have", nullptr},
    {MsLoss::TiltedThickness, L"Lines lost their thickness, which those of design files have only along Z", nullptr},
    {MsLoss::LineStyleSymbol, L"Line styles became linetypes without their texts and shapes", nullptr},
    {MsLoss::SkippedReference, L"References were left out", nullptr},
    {MsLoss::MissingReference, L"Referenced files that were not found", nullptr},
    {MsLoss::UnreadableReference, L"Referenced files that cannot be read", nullptr},
    {MsLoss::MissingModel, L"Models that are missing in the files of their references", nullptr},
    {MsLoss::MovedReference, L"References that no longer lie where they were, but at the edge of the design plane",
     L"Version 8, or a seed of a coarser resolution, has room for them."},
    {MsLoss::MovedPlane, L"Designs with another origin, resolution or scale than the files that they replace",
     L"Designs that attach them show them elsewhere or in another size until these are exported again as well."},
    {MsLoss::NestedOrder,
     L"References and images that lay between other things of their block lie above or below all of it",
     L"Outside of the block they keep their place."},
    {MsLoss::ThawedInBlock,
     L"Parts of blocks on layers of their own show in viewports that freeze only the layer of the block",
     L"They hide there once their own layer is frozen too."},
    {MsLoss::HiddenNestedReference, L"References of references, which version 7 does not show",
     L"Version 8 shows them, and so do references that are bound."},
    {MsLoss::ReferenceLooks,
     L"References whose layers have other colours, weights or linetypes here show those of their own drawing",
     L"Those that are bound keep what they have here."},
    {MsLoss::LostReferenceFolder, L"References whose path is too long for version 7 keep only the file's name",
     L"They are found when the files lie beside the design."},
    {MsLoss::OtherReferenceFile,
     L"References that show the file of this name beside the design, not the one in their path", nullptr},
    {MsLoss::ProtectedReference, L"Write-protected drawings of references were used as they are", nullptr},
    {MsLoss::ThawedLayer, L"Layers of references that are frozen in a viewport only show there again",
     L"Those of references that are bound stay frozen."},
    {MsLoss::ThawedOnPaper, L"Layers that sheets freeze show there too once they are switched on", nullptr},
    {MsLoss::ShownLevel, L"Levels that references hide show again", nullptr},
    {MsLoss::CutReferenceRing, L"Drawings that refer to each other were left out at deeper levels", nullptr},
    {MsLoss::MissingImage, L"Images whose files were not found", nullptr},
};

constexpr bool areInOrder() {
  for (std::size_t i = 0; i < std::size(kTexts); ++i)
    if (static_cast<std::size_t>(kTexts[i].kind) != i) return false;
  return std::size(kTexts) == static_cast<std::size_t>(MsLoss::Count);
}
static_assert(areInOrder());

}  // namespace

MsToldLossesScope::MsToldLossesScope() : m_told(moduleState().losses) {}
MsToldLossesScope::~MsToldLossesScope() { moduleState().losses = std::move(m_told); }

void recordLoss(MsLoss kind, const KyString& name, std::uint32_t count) {
  if (count != 0) moduleState().losses.add(kind, name, count);
}

void recordLoss(MsLoss kind, const KyDbObject& object) {
  const std::string_view name = object.isA()->name();
  recordLoss(kind, std::wstring(name.begin(), name.end()));
}

void recordLossOnce(MsLoss kind, const KyString& name) { moduleState().losses.addOnce(kind, name); }

void recordAdaptedName(const KyString& name, const MsNameRules& rules) {
  MsNameRegistry noOthers;
  const KyString wanted = name.trimmed();
  if (!wanted.isEmpty() && makeUniqueName(wanted, rules, noOthers) != wanted) recordLossOnce(MsLoss::AdaptedName, name);
}

void recordLostSpacing(const KyString& text, double factor) {
  constexpr double kVisible = 0.01;
  const bool isSpaced = text.length() > 1 && std::abs(factor - 1.0) > kVisible;
  if (isSpaced) recordTextLoss(MsLoss::LetterSpacing, text);
}

void recordTextLoss(MsLoss kind, const KyString& text) { recordLoss(kind, text.left(kLongestTextTold)); }

void recordLostLetters(const KyString& text) {
  if (!fitsCodePage(text)) recordTextLoss(MsLoss::LostLetters, text);
}

void MsLosses::add(MsLoss kind, const KyString& name, std::uint32_t count) {
  m_records.resize(std::size(kTexts));
  Record& record = m_records[static_cast<std::size_t>(kind)];
  record.count += count;
  if (name.isEmpty() || std::find(record.names.begin(), record.names.end(), name) != record.names.end()) return;
  if (record.names.size() < kNamesTold) {
    record.names.push_back(name);
  } else {
    record.hasMoreNames = true;
  }
}

void MsLosses::addOnce(MsLoss kind, const KyString& name) {
  m_records.resize(std::size(kTexts));
  if (m_records[static_cast<std::size_t>(kind)].counted.insert(name.toLower()).second) add(kind, name, 1);
}

std::vector<KyString> MsLosses::takeNotes() {
  std::vector<KyString> notes;
  m_records.resize(std::size(kTexts));
  for (const LossText& row : kTexts) {
    const Record record = std::exchange(m_records[static_cast<std::size_t>(row.kind)], {});
    if (record.count == 0) continue;
    KyString note = KyString(row.text) + L": " + KyString(std::to_wstring(record.count));
    const wchar_t* separator = L" (";
    for (const KyString& name : record.names) note += std::exchange(separator, L", ") + name;
    if (!record.names.empty())
      note += record.hasMoreNames ? L", ...)." : L").";
    else
      note += L".";
    if (row.wayOut) note += KyString(L" ") + row.wayOut;
    note.replace(kPage, std::to_wstring(ansiPage()));
    notes.push_back(note);
  }
  return notes;
}
