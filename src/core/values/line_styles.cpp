/*
 * Makes or finds the linetypes that line styles become in the current drawing, and compares a
 * linetype with the dashes known under its name. convertLineStyleDgn2Dwg serves named styles and
 * tries one source after the other: the translator, the built-in table, the host's linetype file
 * and last a marked solid line. generateStandardLinetype serves the numbered styles. Where the
 * translator takes part, a record is first added to the drawing's table and closed, because the
 * translator works on it by its id. New linetypes of named styles are counted with
 * addElementCount.
 */
#include "core/values/line_styles.h"

#include <algorithm>
#include <array>
#include <span>
#include <string>

#include "core/session/first_failure.h"
#include "core/session/posting.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "core/values/line_style_bridge.h"
#include "core/values/standard_linetypes.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"

namespace {

// A letter on one dash. Its scale and offset count in the same unit as the dashes.
struct Letter {
  // The place in the dashes of the same style, from 0. In kCable the letters sit at 1 and 4, each
  // time on the first of two gaps of 1.5, which together leave room for the letter.
  int dash;
  const wchar_t* text;
  double scale;
  KyGeVector2d offset;
};

struct BuiltInStyle {
  const wchar_t* name;
  const wchar_t* description;
  // Has to be the sum of the dashes without their signs, as nothing computes it from them: 0.5 +
  // 0.25 + 0.5 + 0.25 + 0 + 0.25 gives the 1.75 of kBorder.
  double patternLength = 0.0;  // 0: only the translator knows the pattern
  std::span<const double> dashes = {};
  std::span<const Letter> letters = {};
};

// Positive numbers are strokes, negative ones gaps, and 0 is a dot. Whoever changes an array has
// to change the pattern length in kStyles with it.
constexpr double kBorder[] = {0.5, -0.25, 0.5, -0.25, 0, -0.25};
constexpr double kCenter[] = {1.25, -0.25, 0.25, -0.25};
constexpr double kDashdot[] = {0.5, -0.25, 0, -0.25};
constexpr double kDashed[] = {0.5, -0.25};
constexpr double kDivide[] = {0.5, -0.25, 0, -0.25, 0, -0.25};
constexpr double kDot[] = {0, -0.25};
constexpr double kHidden[] = {0.25, -0.125};
constexpr double kPhantom[] = {1.25, -0.25, 0.25, -0.25, 0.25, -0.25};
constexpr double kLetterE[] = {4.0, -0.75, -0.75};
constexpr double kCable[] = {9.0, -1.5, -1.5, 2.0, -1.5, -1.5};
constexpr double kChain[] = {1.5, -0.25, 0.25, -0.25, 0.25, -0.25};
constexpr double kTripleDot[] = {1.5, -0.25, 0, -0.25, 0, -0.25, 0, -0.25};
constexpr double kGas[] = {1.0, -0.08, 0.08, -0.625, 0.08, -0.625, 0.08, -0.625, -0.08, 0.08};
constexpr double kOrigin[] = {3.0, -1.5, -1.5};
constexpr Letter kE[] = {{1, L"E", 0.15, {-0.05, -0.07}}};
constexpr Letter kCT[] = {{1, L"C", 1.0, {-0.4, -0.5}}, {4, L"T", 1.0, {-0.3, -0.5}}};

// Design files refer to these by name without defining them. The number of a style is its place, from 1.
constexpr BuiltInStyle kStyles[] = {
    {L"( Border )", L"Border stroke pattern", 1.75, kBorder},
    {L"( Center )", L"Center line stroke pattern", 2.0, kCenter},
    {L"( Dashdot )", L"Dash/dot stroke pattern", 1.0, kDashdot},
    {L"( Dashed )", L"Dashed line stroke pattern", 0.75, kDashed},
    {L"( Divide )", L"Divide line stroke pattern", 1.25, kDivide},
    {L"( Dot )", L"Dotted line stroke pattern", 0.25, kDot},
    {L"( Hidden )", L"Hidden line stroke pattern", 0.375, kHidden},
    {L"( Phantom )", L"Phantom line stroke pattern", 2.5, kPhantom},
    {L"{ -E- }", L"Dash triple-dot", 5.5, kLetterE, kE},
    {L"{ Arrow }", L"Continuous"},
    {L"{ Batten }", L"Batt Insulation - for architectual lesson"},
    {L"{ Cable / Tele }", L"Cable/Telephone - Compound", 17.0, kCable, kCT},
    {L"{ Chain Double-Dash }", L"Chain double-dash", 2.75, kChain},
    {L"{ Curtain }", L"kCurtain"},
    {L"{ Dashed Triple-Dot }", L"dash triple-dot", 2.5, kTripleDot},
    {L"{ Diamond }", L"kDiamond"},
    {L"{ Gas Line }", L"Gas Line - Stroke", 3.355, kGas},
    {L"{ Ground Line }", L"Ground Line - Point"},
    {L"{ Half Dash }", L"kHalfDash"},
    {L"{ Leader Line}", L"Leader Line - Compound"},
    {L"{ Offset Lines }", L"kOffset"},
    {L"{ Origin Line }", L"Origin Line - Compound", 6.0, kOrigin},
    {L"{ Rail Road }", L"kRailRoad"},
    {L"{ Tapered Dash }", L"kTaperredDash"},
    {L"{ Tree Line }", L"kTree"},
    {L"{ Wide Dash }", L"kWideDash"},
};

struct StandardStyle {
  double patternLength;
  std::span<const double> dashes;
};
// These count in the dash unit that generateStandardLinetype gets. With a unit of 100 the stroke
// of 0.008 in kStandard3 becomes 0.8 long and its gap 0.4.
constexpr double kStandard1[] = {0, -0.006};
constexpr double kStandard2[] = {0.004, -0.004};
constexpr double kStandard3[] = {0.008, -0.004};
constexpr double kStandard4[] = {0.008, -0.004, 0, -0.004};
constexpr double kStandard5[] = {0.002, -0.004};
constexpr double kStandard6[] = {0, -0.003, 0.006, -0.003, 0, -0.003};
constexpr double kStandard7[] = {0.008, -0.003, 0.002, -0.003};

constexpr std::uint32_t kStandardDescription = 105;  // resource string

// The dashed styles that every design file has, from number 1.
constexpr StandardStyle kStandardStyles[] = {
    {0.006, kStandard1}, {0.008, kStandard2}, {0.012, kStandard3}, {0.016, kStandard4},
    {0.006, kStandard5}, {0.015, kStandard6}, {0.016, kStandard7},
};

// The current design file when it is of that version.
MsDatabaseBase* currentFile(DgnFileKind kind) {
  return currentDgnDatabase(kind == DgnFileKind::V7 ? DgnFormat::V7 : DgnFormat::V8);
}

// The length in drawing units that the numbers of the table count in.
Status dashUnit(const MsModelSettingsBase* settings, double& unit) {
  int lunits = 2;
  if (Status status = computeLunitsForModel(settings, lunits); failed(status)) return status;
  unit = 1.0;
  // A drawing in inches needs the inches of a master unit: a ratio of 0.3048 against 0.0254 metres
  // per inch gives 12, and a dash of 0.5 becomes 6. A drawing that counts in sub units needs their
  // number in a master unit, for instance 1.0 / 0.001 = 1000. Otherwise the table's numbers are
  // master units already.
  if (countsInInches(lunits)) {
    unit = settings->getMasterUnitRatio() / kMetresPerInch;
  } else if (!usesMasterUnits()) {
    unit = settings->getMasterUnitRatio() / settings->getSubUnitRatio();
  }
  return Status::Ok;
}

Status setDashes(KyDbLinetypeTableRecord& record, std::span<const double> dashes, double patternLength, double unit) {
  FirstFailure result;
  // The number of dashes comes first, because the lengths are then set by their index.
  result.add(record.setNumDashes(static_cast<int>(dashes.size())));
  for (int i = 0; const double dash : dashes) result.add(record.setDashLengthAt(i++, dash * unit));
  // The pattern length takes the same unit as the dashes, or the two would no longer agree.
  record.setPatternLength(patternLength * unit);
  return result.status();
}

Status fillLinetype(KyDbLinetypeTableRecord& record, const BuiltInStyle& style, double unit,
                    const KyDbDatabase& drawing) {
  // Dashes go before letters, since a letter is attached to a dash by its index. A style without
  // dashes becomes a solid line here.
  if (Status status = setDashes(record, style.dashes, style.patternLength, unit); failed(status)) return status;
  record.setComments(style.description);
  if (style.letters.empty()) return Status::Ok;

  const KyDbOpened<KyDbTextStyleTable> styles(drawing.symbolTableId(SymbolTable::TextStyle), OpenMode::Read);
  if (!styles) return styles.status();
  KyDbObjectId standard;
  // Letters need the text style "Standard" of the drawing. Without it the whole fill fails,
  // although the dashes are set.
  if (Status status = styles->getAt(L"Standard", standard); failed(status)) return status;
  FirstFailure result;
  for (const Letter& letter : style.letters) {
    result.add(record.setShapeStyleAt(letter.dash, standard));
    result.add(record.setTextAt(letter.dash, letter.text));
    // Scale and offset grow with the unit like the dashes, so that a letter stays in its gap.
    result.add(record.setShapeScaleAt(letter.dash, letter.scale * unit));
    result.add(record.setShapeOffsetAt(letter.dash, letter.offset * unit));
  }
  return result.status();
}

// The record is open for write afterwards, the table is closed again.
Status addLinetype(KyDbDatabase& drawing, std::unique_ptr<KyDbLinetypeTableRecord> record,
                   KyDbOpened<KyDbLinetypeTableRecord>& added) {
  const KyDbOpened<KyDbLinetypeTable> table(drawing.symbolTableId(SymbolTable::Linetype), OpenMode::Write);
  if (!table) return table.status();
  // The record's ownership goes to the table here. If the table didn't open, the record is dropped
  // with the argument.
  added = table->add(std::move(record));
  return added.status();
}

std::vector<double> dashesOf(const KyDbLinetypeTableRecord& linetype) {
  std::vector<double> dashes;
  for (int i = 0; i < linetype.numDashes(); ++i) dashes.push_back(linetype.dashLengthAt(i));
  return dashes;
}

// Loads the linetype into a database of its own, so that the drawing isn't changed by a mere look.
// The lengths are copied out before that database goes. An empty result may mean that the file
// doesn't know the name or that the linetype is solid.
std::vector<double> dashesOfHost(const KyString& linetypeName, bool isMetric) {
  KyDbDatabase scratch;
  KyDbObjectId id;
  (void)scratch.loadLineTypeFile(linetypeName, findLinFile(isMetric));  // the table tells whether it worked
  if (failed(findLinetype(scratch, linetypeName, id))) return {};
  const KyDbOpened<KyDbLinetypeTableRecord> linetype(id, OpenMode::Read);
  return linetype ? dashesOf(*linetype) : std::vector<double>();
}

// The pattern length that a linetype says may be 0.
double lengthOf(std::span<const double> dashes) {
  double length = 0.0;
  for (const double dash : dashes) length += std::abs(dash);
  return length;
}

// KeyNotFound: neither the drawing nor the host's file knows it.
Status findOrLoadFromHost(KyDbDatabase& drawing, const KyString& name, KyDbObjectId& linetype) {
  // Both a find and a real error end the search. Only KeyNotFound leads on to the host's file.
  if (Status status = findLinetype(drawing, name, linetype); status != Status::KeyNotFound) return status;
  const KyString file = findLinFile(drawing.measurement() == 1);
  // A failed load is reported as KeyNotFound too, so that callers go on to their next source.
  if (file.isEmpty() || failed(drawing.loadLineTypeFile(name, file))) return Status::KeyNotFound;
  const Status status = findLinetype(drawing, name, linetype);
  // Only a linetype that was loaded now is counted, not one that the drawing had.
  if (succeeded(status)) addElementCount(1);
  return status;
}

// A solid line, by which an export finds the name again: whoever has the definition sees the line style as it was.
Status addUndefinedLinetype(KyDbDatabase& drawing, const KyString& dgnName, const KyString& linetypeName,
                            KyDbObjectId& linetype) {
  // The search goes by the name in the design, not by linetypeName, which may have been made
  // unique. A find with dashes is some other linetype, and a new record is made then.
  if (succeeded(findLinetype(drawing, dgnName, linetype))) {  // of an earlier import
    const KyDbOpened<KyDbLinetypeTableRecord> own(linetype, OpenMode::Read);
    if (own && own->numDashes() == 0) return Status::Ok;
  }
  auto record = std::make_unique<KyDbLinetypeTableRecord>();
  if (Status status = record->setName(linetypeName); failed(status)) return status;
  // The comment keeps the design's name where linetypeName differs from it.
  if (Status status = record->setComments(dgnName); failed(status)) return status;
  KyDbOpened<KyDbLinetypeTableRecord> added;
  if (Status status = addLinetype(drawing, std::move(record), added); failed(status)) return status;
  linetype = added->objectId();
  addElementCount(1);
  // The mark is an empty record in the linetype's extension dictionary, which is created if need
  // be. Its key alone says what the linetype is.
  const KyDbOpened<KyDbDictionary> extras(added->extensionDictionaryId(true), OpenMode::Write);
  return extras ? extras->setAt(kLineStyleMark, std::make_unique<KyDbXrecord>()).status() : extras.status();
}

// The host's file knows the linetype only by its own name, which one of the drawing holds. That one serves where it has
// the same dashes. None when the file doesn't know it.
Status findOrCopyHostLinetype(KyDbDatabase& drawing, const KyString& name, const KyString& newName,
                              KyDbObjectId& linetype) {
  // Ok with a null id means that nothing was found here, and the caller goes on. The id is
  // therefore cleared before anything can return.
  linetype = {};
  const std::vector<double> dashes = dashesOfHost(name, drawing.measurement() == 1);
  KyDbObjectId own;
  if (dashes.empty() || failed(findLinetype(drawing, name, own))) return Status::Ok;
  // The lengths are compared exactly. A linetype that was loaded from the same file and left alone
  // passes; a scaled one gets a copy under the new name beside it.
  if (const KyDbOpened<KyDbLinetypeTableRecord> record(own, OpenMode::Read); record && dashesOf(*record) == dashes) {
    linetype = own;
    return Status::Ok;
  }
  auto copy = std::make_unique<KyDbLinetypeTableRecord>();
  if (Status status = copy->setName(newName); failed(status)) return status;
  // The unit is 1.0 because the lengths come from a linetype as the host loaded it and need no
  // conversion.
  if (Status status = setDashes(*copy, dashes, lengthOf(dashes), 1.0); failed(status)) return status;
  KyDbOpened<KyDbLinetypeTableRecord> added;
  if (Status status = addLinetype(drawing, std::move(copy), added); failed(status)) return status;
  linetype = added->objectId();
  addElementCount(1);
  return Status::Ok;
}

}  // namespace

// Finds the one factor between the linetype's dashes and the known ones, and then whether all
// dashes follow it. With {1.0, -0.5} against {0.5, -0.25} the lengths are 1.5 and 0.75 and the
// factor is 2. Each dash may then be off by less than 0.0015, a thousandth of 1.5. The built-in
// table goes before the host's file.
MsKnownDashes compareWithKnownDashes(const KyDbLinetypeTableRecord& linetype, const KyString& name, bool isMetric,
                                     double unitsPerMaster) {
  constexpr double kVisible = 1e-3;  // of the whole pattern
  const int builtIn = getBuiltInIndex(name);
  const std::vector<double> own = dashesOf(linetype);
  std::vector<double> known;
  if (builtIn == 0) {
    known = dashesOfHost(name, isMetric);
  } else {
    known.assign(kStyles[builtIn - 1].dashes.begin(), kStyles[builtIn - 1].dashes.end());
  }
  const double length = lengthOf(own), knownLength = lengthOf(known);
  // Solid means no length worth counting, so this also keeps the division below from a known
  // length of 0.
  const bool isSolid = length <= kTiny, isKnown = knownLength > kTiny;
  // Of some built-in ones the translator has the dashes.
  if (isSolid || !isKnown) return {.hasOtherPattern = builtIn == 0 && isSolid == isKnown};
  const double scale = length / knownLength;
  const auto isAlike = [&](double dash, double ofHost) { return std::abs(dash - ofHost * scale) < kVisible * length; };
  // Lists with different numbers of dashes count as another pattern as well.
  return {scale / unitsPerMaster, builtIn == 0, !std::ranges::equal(own, known, isAlike)};
}

Status findLinetype(const KyDbDatabase& drawing, const KyString& name, KyDbObjectId& linetype) {
  const KyDbOpened<KyDbLinetypeTable> table(drawing.symbolTableId(SymbolTable::Linetype), OpenMode::Read);
  return table ? table->getAt(name, linetype) : table.status();
}

Status findOrLoadLinetype(KyDbDatabase& drawing, const KyString& name, DgnFileKind kind, KyDbObjectId& linetype) {
  const Status status = findOrLoadFromHost(drawing, name, linetype);
  // The fallback to the design's continuous linetype needs a host file that doesn't know the name.
  // If there is no such file, KeyNotFound goes back to the caller.
  if (status != Status::KeyNotFound || findLinFile(drawing.measurement() == 1).isEmpty()) return status;
  MsDatabaseBase* design = currentFile(kind);
  if (!design) return Status::InvalidInput;
  linetype = design->getContinuousLinetypeId();
  return Status::Ok;
}

// The outcome is in two parts: the status tells of failures with the drawing, translated whether
// the definition became a linetype. Ok with translated false leaves linetype null, and the caller
// can try its next source.
Status translateDefinition(KyDbDatabase& drawing, const KyString& dgnName, const KyString& linetypeName,
                           const KyString& comments, KyDbObjectId& linetype, bool& translated) {
  translated = false;
  auto record = std::make_unique<KyDbLinetypeTableRecord>();
  record->setComments(comments);
  if (Status status = record->setName(linetypeName); failed(status)) return status;
  KyDbOpened<KyDbLinetypeTableRecord> added;
  if (Status status = addLinetype(drawing, std::move(record), added); failed(status)) return status;
  linetype = added->objectId();
  added.close();  // the translator opens it
  if (succeeded(lsTransExtractLSDef(dgnName, &drawing, linetype))) {
    addElementCount(1);
    translated = true;
    return Status::Ok;
  }
  // Left in the table, the empty record would still hold linetypeName when the next source wants
  // to add a linetype of that name.
  if (const KyDbOpened<KyDbLinetypeTableRecord> useless(linetype, OpenMode::Write); useless) useless->erase();
  linetype = KyDbObjectId();
  return Status::Ok;
}

// Gives the row of kStyles from 1, and 0 for other names. createBuiltInLinetype hands the same
// number to the translator, so a row put in between would shift the numbers of those after it.
int getBuiltInIndex(const KyString& dgnName) {
  // The table has one spelling of this style, and the one without the slash is led to it.
  const KyString name = dgnName == L"{ Cable Tele }" ? KyString(L"{ Cable / Tele }") : dgnName;
  for (int number = 1; const BuiltInStyle& style : kStyles) {
    if (name == style.name) return number;
    ++number;
  }
  return 0;
}

Status fillBuiltInLinetype(KyDbLinetypeTableRecord& record, int number, DgnFileKind kind, double& unit) {
  const KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return Status::MissingObject;
  MsDatabaseBase* file = currentFile(kind);
  MsModelBase* model = file ? file->getActiveModel() : nullptr;
  // The upper bound is the last row itself because the numbers start from 1. 0 is allowed and
  // gives a plain solid line.
  if (!model || number < 0 || number > std::ssize(kStyles)) return Status::InvalidInput;
  // The unit is also a result: createBuiltInLinetype passes it on to the translator.
  if (Status status = dashUnit(model->getSettings(), unit); failed(status)) return status;
  record.setIsScaledToFit(false);
  return fillLinetype(record, number ? kStyles[number - 1] : BuiltInStyle{L"", L"Continuous"}, unit, *drawing);
}

Status createBuiltInLinetype(const KyString& dgnName, const KyString& linetypeName, KyDbObjectId& linetype,
                             DgnFileKind kind) {
  const int number = getBuiltInIndex(dgnName);
  if (number == 0) return Status::InvalidInput;
  // Checked before anything is made, so that the drawing stays as it was at the limit.
  if (isElementLimitReached()) return Status::LimitReached;
  auto record = std::make_unique<KyDbLinetypeTableRecord>();
  if (Status status = record->setName(linetypeName); failed(status)) return status;
  double unit = 1.0;
  if (Status status = fillBuiltInLinetype(*record, number, kind, unit); failed(status)) return status;
  // Needs no check for null, since fillBuiltInLinetype has failed already without a current
  // drawing.
  KyDbDatabase* drawing = currentDwgDatabase();
  KyDbOpened<KyDbLinetypeTableRecord> added;
  if (Status status = addLinetype(*drawing, std::move(record), added); failed(status)) return status;
  linetype = added->objectId();
  added.close();  // the translator opens it
  addElementCount(1);
  // It replaces the dashes by the real pattern; without it they stay.
  (void)lsTransExtractPredefLS(number, linetypeName, drawing, linetype, unit, 0);
  return Status::Ok;
}

double standardDashUnit(double modelWidth) {
  const double width = convertLengthDgn2Dwg(modelWidth);
  // All dashes are multiplied by this width. One near 0 would shrink the pattern to nothing, so
  // 1.0 takes its place.
  return width < kTiny ? 1.0 : width;
}

Status generateStandardLinetype(double dashUnit, std::uint32_t lineStyle, KyDbObjectId& linetype) {
  return generateStandardLinetype(dashUnit, lineStyle, linetypeOfStandardStyle(lineStyle), linetype);
}

Status generateStandardLinetype(double dashUnit, std::uint32_t lineStyle, const KyString& name,
                                KyDbObjectId& linetype) {
  linetype = {};
  KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return Status::Busy;
  // Number 0 and those above 7 have no row in the table and get the drawing's solid linetype.
  if (lineStyle == 0 || lineStyle > std::size(kStandardStyles)) return findLinetype(*drawing, L"Continuous", linetype);
  // A linetype of that name serves as it is, without a look at its dashes. The dash unit thus
  // counts only when the linetype is made.
  if (Status status = findLinetype(*drawing, name, linetype); status != Status::KeyNotFound) return status;

  auto record = std::make_unique<KyDbLinetypeTableRecord>();
  KyString description;
  if (loadResourceString(description, kStandardDescription)) record->setComments(description);
  const StandardStyle& style = kStandardStyles[lineStyle - 1];
  if (Status status = setDashes(*record, style.dashes, style.patternLength, dashUnit); failed(status)) return status;
  if (Status status = record->setName(name); failed(status)) return status;
  KyDbOpened<KyDbLinetypeTableRecord> added;
  if (Status status = addLinetype(*drawing, std::move(record), added); failed(status)) return status;
  linetype = added->objectId();
  // The translator's call differs from the one for built-in styles in its last argument, 1 instead
  // of 0. Both kinds of style count from 1, so the number alone wouldn't tell them apart.
  added.close();  // the translator opens it
  (void)lsTransExtractPredefLS(static_cast<int>(lineStyle), name, drawing, linetype, dashUnit, 1);  // as above
  return Status::Ok;
}

Status convertLineStyleDgn2Dwg(const KyString& dgnName, const KyString& linetypeName, KyDbObjectId& linetype,
                               DgnFileKind kind, const KyString* definition, LinetypeSearch search) {
  if (isElementLimitReached()) return Status::LimitReached;
  KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return Status::MissingObject;
  if (search == LinetypeSearch::CreateWhenMissing) {
    const MsDatabaseBase* file = currentFile(kind);
    if (kind == DgnFileKind::V7) {
      const bool defined = file && succeeded(lsTransLSDefExists(dgnName, file->getFileName()));
      // For version 7 the caller's definition is replaced by what the translator says about the
      // file. The style's name then serves as the comment of the linetype.
      definition = defined ? &dgnName : nullptr;
    }
    if (definition) {
      bool translated = false;
      const Status status = translateDefinition(*drawing, dgnName, linetypeName, *definition, linetype, translated);
      // A failure ends the search here, but a definition that the translator can't turn into a
      // linetype doesn't.
      if (failed(status) || translated) return status;
    }
    // Any failure leads on to the host's file, also the one for a name that isn't built in.
    if (succeeded(createBuiltInLinetype(dgnName, linetypeName, linetype, kind))) return Status::Ok;
    // Only a changed name needs this step. With equal names the search below finds or loads the
    // linetype directly.
    if (!dgnName.equalsNoCase(linetypeName)) {
      const Status status = findOrCopyHostLinetype(*drawing, dgnName, linetypeName, linetype);
      if (failed(status) || !linetype.isNull()) return status;
    }
    const Status status = findOrLoadFromHost(*drawing, linetypeName, linetype);
    return status == Status::KeyNotFound ? addUndefinedLinetype(*drawing, dgnName, linetypeName, linetype) : status;
  }
  // The other kinds of search make nothing from a definition or the built-in table; they only find
  // or load.
  return findOrLoadLinetype(*drawing, linetypeName, kind, linetype);
}
