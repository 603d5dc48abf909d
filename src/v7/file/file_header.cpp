/*
 * Holds the contents of the two file header elements and translates them to and from their stored
 * form. One fields template for each record lists its values in file order and serves both reader
 * and writer, so both directions follow the same layout. Values that are not interpreted pass
 * through the carried members and are written back. The dimension shows in several places at once,
 * in the element's bits, a flag and the layout of the view rotations, which is why setDimension
 * changes them together and read brings the flag in line with the first byte.
 */
#include "v7/file/file_header.h"

#include "core/values/units.h"
#include "v7/element/fields.h"
#include "v7/file/database.h"

namespace {

struct NamedUnit {
  const wchar_t* name;
  MsV7Unit unit;
};

constexpr std::uint32_t kMetric = MsV7Unit::kMetric;
constexpr std::uint32_t kEnglish = MsV7Unit::kEnglish;
// Numerator over denominator is how many of the unit make a metre: mm has 1000/1, km 1/1000, and
// ft 10000/3048, about 3.28. Keeping the two apart avoids rounding. Several spellings may share
// one unit.
constexpr NamedUnit kUnits[] = {
    {L"m", {1, 1, kMetric}},          {L"km", {1, 1000, kMetric}},          {L"dc", {10, 1, kMetric}},
    {L"cm", {100, 1, kMetric}},       {L"mm", {1000, 1, kMetric}},          {L"um", {1000000, 1, kMetric}},
    {L"yd", {10000, 9144, kEnglish}}, {L"ft", {10000, 3048, kEnglish}},     {L"'", {10000, 3048, kEnglish}},
    {L"'-", {10000, 3048, kEnglish}}, {L"in", {10000, 254, kEnglish}},      {L"\"", {10000, 254, kEnglish}},
    {L"''", {10000, 254, kEnglish}},  {L"tn", {100000, 3048, kEnglish}},    {L"ui", {10000000000, 254, kEnglish}},
    {L"ti", {100000, 254, kEnglish}}, {L"mi", {10000, 16093440, kEnglish}},
};

// How lengths are shown, as a code of the drawing's settings and as the header's byte with its fraction flag.
struct Readout {
  std::uint32_t code;
  bool fractional;
  std::uint8_t stored;
  std::uint8_t shift;  // the bits that tell the code start here
  std::uint8_t mask;
};
// Only the masked bits are compared when reading. A fractional byte of 27 gives 27 >> 3 = 3, as
// does the stored 24, so it means code 4; its lowest three bits do not matter. A decimal byte of
// 11 gives 11 & 7 = 3 and so code 130.
constexpr Readout kReadouts[] = {
    {0, false, 1, 0, 7},    {129, false, 2, 0, 7},  {130, false, 3, 0, 7}, {132, false, 4, 0, 7}, {144, false, 6, 0, 7},
    {160, false, 7, 0, 7},  {136, false, 0, 0, 7},  {1, true, 0, 3, 31},   {2, true, 8, 3, 31},   {4, true, 24, 3, 31},
    {16, true, 120, 3, 31}, {32, true, 248, 3, 31}, {8, true, 56, 3, 31},
};
constexpr std::uint32_t kFourDecimals = 136;
constexpr std::uint32_t kEighths = 8;

// A name shorter than two characters may be filled up with a zero or a space; both end it here.
KyString unitName(const std::array<std::uint8_t, 2>& stored) {
  KyString name;
  for (std::uint8_t character : stored) {
    if (!character || character == ' ') break;
    name += static_cast<wchar_t>(character);
  }
  return name;
}

// There is room for two bytes. Longer names are cut, and a shorter one is filled with zero, at
// which unitName stops.
std::array<std::uint8_t, 2> storedUnitName(const KyString& name) {
  const std::string bytes = name.toAnsi();
  return {static_cast<std::uint8_t>(bytes.size() > 0 ? bytes[0] : 0),
          static_cast<std::uint8_t>(bytes.size() > 1 ? bytes[1] : 0)};
}

}  // namespace

// The unit is left untouched when the name is unknown, so a caller can put its default there
// first. Case does not matter.
bool lookupV7Unit(const KyString& name, MsV7Unit& unit) {
  for (const NamedUnit& known : kUnits) {
    if (!name.equalsNoCase(known.name)) continue;
    unit = known.unit;
    return true;
  }
  return false;
}

template <class Io>
void MsV7ViewBlock::fields(Io& io, Place place) {
  // The same block is stored with differently coded coordinates depending on where it stands; the
  // place decides for origin and extent only, while the active depth has one form in both.
  auto coordinate = [&](double& value) { place == Place::Header ? io.coordinate(value) : io.plainCoordinate(value); };
  io.word(flags);
  io.bytes(levels.bytes);
  for (KyGePoint3d* point : {&origin, &extent}) {
    coordinate(point->x);
    coordinate(point->y);
    coordinate(point->z);
  }
  for (double& value : rotation) io.vax(value);
  io.vax(carried106);
  io.coordinate(activeDepth);
}

// The body of the template is known only in this file, so the two forms that others link to have
// to be made here.
template void MsV7ViewBlock::fields(MsV7FieldReader&, Place);
template void MsV7ViewBlock::fields(MsV7FieldWriter&, Place);

KyGeMatrix3d viewBlockToMatrix(const MsV7ViewBlock& view, bool is3D, MsV7ViewPart part) {
  KyGeMatrix3d matrix;
  const int size = is3D ? 3 : 2;
  for (int row = 0; row < size; ++row) {
    // A flat rotation is packed as 2 by 2 into the first four values: row 1, column 0 is at index
    // 2, but at index 3 in space. What is not filled keeps the identity.
    for (int column = 0; column < size; ++column) matrix(row, column) = view.rotation[size * row + column];
  }
  if (part == MsV7ViewPart::RotationAndOrigin) {
    matrix.setTranslationPart(convertPointDgn2Dwg(view.origin).toVector());
  }
  return matrix;
}

void MsV7DgnFileHeader::moveIntoSpace() {
  constexpr double kWholeDepth = 2147483647.0;
  // The copy is needed because setDimension resets all rotations. The loop then reads each one
  // back in the flat layout and stores it in the layout for space.
  const std::array flat = m_views;
  setDimension(true);
  for (std::size_t i = 0; i < flat.size(); ++i) {
    setViewRotation(m_views[i], viewBlockToMatrix(flat[i], false, MsV7ViewPart::Rotation), true);
    // The views reach through the whole depth of 32-bit coordinates around zero: from -1073741823
    // over 2147483647 up to 1073741824.
    m_views[i].origin.z = -std::floor(kWholeDepth / 2);
    m_views[i].extent.z = kWholeDepth;
  }
  m_globalOrigin.z = 0.0;
}

MsV7DgnFileHeader::MsV7DgnFileHeader() : MsV7Element(v7::type::kFileHeader, v7::fileheader::kHeader) {
  m_views[0].setOn(true);
}

bool MsV7DgnFileHeader::isAtStartOf(std::span<const std::uint8_t> image) {
  if (image.size() < kBytes) return false;
  MsV7ElementHeaderPeek peek;
  peek.fromBytes(image);
  return peek.type == v7::type::kFileHeader && peek.level == v7::fileheader::kHeader && peek.totalWords == kWords;
}

// Changing the dimension also sets the rotation of every view to the identity, because the old
// values would be misread in the other layout. Who wants to keep the rotations has to save them
// before.
void MsV7DgnFileHeader::setDimension(bool is3D) {
  setReservedBit(is3D);
  setComplex(is3D);
  m_flags1214 = static_cast<std::uint16_t>(is3D ? m_flags1214 | kIs3D : m_flags1214 & ~kIs3D);
  for (MsV7ViewBlock& view : m_views) setViewRotation(view, KyGeMatrix3d(), is3D);
}

// A number out of range is ignored. With Levels::Keep the view takes everything from the new block
// but its level display.
void MsV7DgnFileHeader::setView(unsigned number, const MsV7ViewBlock& view, Levels levels) {
  if (number >= kViewCount) return;
  const auto kept = m_views[number].levels;
  m_views[number] = view;
  if (levels == Levels::Keep) m_views[number].levels = kept;
}

const MsV7ViewBlock* MsV7DgnFileHeader::firstViewOn() const {
  auto view = std::find_if(m_views.begin(), m_views.end(), [](const MsV7ViewBlock& view) { return view.isOn(); });
  return view == m_views.end() ? nullptr : &*view;
}

// Views that are off have no say: a level counts as hidden only if each view that is on hides it.
// Numbers outside 1 to 63 are never hidden.
bool MsV7DgnFileHeader::isLevelOffInAllViews(unsigned level) const {
  if (level < 1 || level > 63 || !firstViewOn()) return false;  // without a view that is on, nobody has hidden it
  return std::none_of(m_views.begin(), m_views.end(),
                      [level](const MsV7ViewBlock& view) { return view.isOn() && view.levels.has(level); });
}

void MsV7DgnFileHeader::setLevelDisplay(unsigned level, bool on) {
  for (MsV7ViewBlock& view : m_views) view.levels.set(level, on);
}

void MsV7DgnFileHeader::renewViews() {
  // This must be a copy, since the fill below overwrites the view it comes from.
  MsV7ViewBlock renewed = firstViewOn() ? *firstViewOn() : MsV7ViewBlock();
  renewed.setOn(false);
  // The levels are judged by the old views, so this has to happen before the fill. If no view was
  // on, no level counts as hidden and all are switched on.
  for (unsigned level = 1; level <= 63; ++level) renewed.levels.set(level, !isLevelOffInAllViews(level));
  setViewRotation(renewed, KyGeMatrix3d(), is3D());
  m_views.fill(renewed);
  m_views[0].setOn(true);
}

bool MsV7DgnFileHeader::firstViewShowsConstructions() const {
  const MsV7ViewBlock* view = firstViewOn();
  return view && viewShowsConstructions(view->flags);
}

void MsV7DgnFileHeader::setViewRotation(MsV7ViewBlock& view, const KyGeMatrix3d& matrix, bool is3D) {
  // In the flat layout only the first four values are set below; the others must not keep what an
  // earlier rotation in space left there.
  view.rotation.fill(0.0);
  const int size = is3D ? 3 : 2;
  for (int row = 0; row < size; ++row) {
    for (int column = 0; column < size; ++column) view.rotation[size * row + column] = matrix(row, column);
  }
}

std::uint32_t MsV7DgnFileHeader::getLinearReadout() const {
  const bool fractional = !isDecimalReadout();
  const std::uint8_t stored = m_linearReadout & 0xFF;
  for (const Readout& readout : kReadouts) {
    if (readout.fractional == fractional &&
        (stored >> readout.shift & readout.mask) == readout.stored >> readout.shift) {
      return readout.code;
    }
  }
  // A byte that matches no entry still gives a code of the right kind. The decimal value 5 is in
  // no entry and is read as 136.
  return fractional ? kEighths : kFourDecimals;
}

void MsV7DgnFileHeader::setLinearReadout(std::uint32_t code) {
  auto readout = std::find_if(std::begin(kReadouts), std::end(kReadouts),
                              [code](const Readout& readout) { return readout.code == code; });
  const bool known = readout != std::end(kReadouts);
  // Only the low byte and the fraction flag are replaced; the other bits of the word stay. An
  // unknown code stores zero without the flag, which getLinearReadout gives back as 136.
  m_linearReadout =
      static_cast<std::uint16_t>((m_linearReadout & ~(0xFF | kFractionalReadout)) | (known ? readout->stored : 0) |
                                 (known && readout->fractional ? kFractionalReadout : 0));
}

KyString MsV7DgnFileHeader::getMasterUnitName() const { return unitName(m_masterUnitName); }
void MsV7DgnFileHeader::setMasterUnitName(const KyString& name) { m_masterUnitName = storedUnitName(name); }
KyString MsV7DgnFileHeader::getSubUnitName() const { return unitName(m_subUnitName); }
void MsV7DgnFileHeader::setSubUnitName(const KyString& name) { m_subUnitName = storedUnitName(name); }

void MsV7DgnFileHeader::getUnitDefinitions(MsV7Unit& master, MsV7Unit& sub) const {
  master = {};
  lookupV7Unit(getMasterUnitName(), master);  // an unknown name counts as one metre
  // More sub units make a metre than master units, so the numerator grows: ft with 12 sub units
  // gives 120000/3048, about 39.37, which is the ratio of in.
  sub = {m_subUnitsPerMaster * master.numerator, master.denominator, master.system};
}

// The order of the calls is the layout of the record; adding, dropping or resizing one shifts all
// that follow. The numbers in the carried names help to check it, as they agree with byte offsets:
// from 1108 three integers of 4 bytes and two names of 2 lead to 1124.
template <class Io>
void MsV7DgnFileHeader::fields(Io& io) {
  io.word(m_carried.word28);
  io.vax(m_carried.value30);
  io.coordinate(m_gridUnit);
  io.word(m_gridPerReference);
  io.zeros(2);
  for (MsV7ViewBlock& view : m_views) view.fields(io, MsV7ViewBlock::Place::Header);
  m_carried.ninthView.fields(io, MsV7ViewBlock::Place::Header);
  io.integer(m_carried.value1108);
  io.integer(m_subUnitsPerMaster);
  io.integer(m_uorPerSubUnit);
  io.bytes(m_masterUnitName);
  io.bytes(m_subUnitName);
  for (double& value : m_carried.values1124) io.vax(value);
  for (std::uint32_t& value : m_carried.values1172) io.integer(value);
  io.bytes(m_carried.bytes1184);
  io.byte(m_angleFormat);
  io.word(m_carried.word1188);
  io.bytes(m_carried.bytes1190);
  io.vax(m_carried.value1194);
  io.bytes(m_carried.bytes1202);
  io.byte(m_activeLevel);
  io.byte(m_carried.flags1207);
  io.word(m_linearReadout);
  io.bytes(m_carried.bytes1210);
  io.word(m_flags1214);
  for (KyGePoint3d* point : {&m_designLow, &m_designHigh}) {
    io.coordinate(point->x);
    io.coordinate(point->y);
    io.coordinate(point->z);
  }
  io.vax(m_globalOrigin.x);
  io.vax(m_globalOrigin.y);
  io.vax(m_globalOrigin.z);
  io.bytes(m_carried.bytes1264);
  for (std::uint16_t& word : m_carried.words1278) io.word(word);
  io.bytes(m_carried.bytes1288);
  io.word(m_carried.word1302);
  io.bytes(m_carried.bytes1304);
  io.zeros(72);
  io.bytes(m_carried.bytes1436);
  io.bytes(m_carried.bytes1448);
  io.bytes(m_carried.bytes1484);
}

Status MsV7DgnFileHeader::read(MsByteStream& stream) {
  // The first byte tells the dimension, whatever the flag further on says.
  constexpr std::uint8_t k2DFile = 0x08;
  constexpr std::uint8_t k3DFile = 0xC8;
  std::uint8_t first;
  if (Status status = stream.readByte(first); failed(status)) return status;
  // The byte was only looked at: the base class reads the element from its start and needs it
  // again.
  stream.skip(-1);
  if (first != k2DFile && first != k3DFile) return Status::NothingMade;
  if (Status status = MsV7Element::read(stream); failed(status)) return status;
  MsV7FieldReader reader(stream);
  fields(reader);
  // The level takes six bits, so a byte of 0x45 gives level 5.
  m_activeLevel &= 0x3F;
  m_carried.flags1207 &= 0x7F;
  m_flags1214 = static_cast<std::uint16_t>(first == k3DFile ? m_flags1214 | kIs3D : m_flags1214 & ~kIs3D);
  return reader.status();
}

Status MsV7DgnFileHeader::write(MsByteStream& stream) {
  if (Status status = MsV7Element::write(stream); failed(status)) return status;
  MsV7FieldWriter writer(stream);
  fields(writer);
  // These two words follow what fields describes; read stops before them.
  writer.word(is3D() ? 70 : 4);
  writer.word(0);
  return writer.status();
}

Status MsV7DgnFileHeader::registerWith(MsV7Database& database) { return database.registerElement(*this); }

// The dimension has to be set before setAxes is called, as it decides how the axes are laid out.
MsV7DgnFileSubHeader::MsV7DgnFileSubHeader(bool is3D)
    : MsV7Element(v7::type::kFileHeader, v7::fileheader::kSubHeader), m_is3D(is3D) {
  setAxes(KyGeVector3d::kUnitX, KyGeVector3d::kUnitY);
}

void MsV7DgnFileSubHeader::getAxes(KyGeVector3d& x, KyGeVector3d& y) const {
  // Two axes fit together if they are perpendicular; an axis without length passes too. The test
  // tells which layout the values are in: 1, 0, 0, 1 followed by zeros would give x and y both as
  // (1, 0, 0) in space, which fails, but (1, 0) and (0, 1) in the flat form.
  auto isPair = [&] { return x.isZeroLength() || y.isZeroLength() || x.isPerpendicularTo(y); };
  if (m_is3D) {
    x = {m_axes[0], m_axes[1], m_axes[2]};
    y = {m_axes[3], m_axes[4], m_axes[5]};
    if (isPair()) return;
  }
  // 3D files too may hold the axes in their 2D form.
  x = {m_axes[0], m_axes[1], 0.0};
  y = {m_axes[2], m_axes[3], 0.0};
  // An x of zero length tells the caller that neither layout gave usable axes.
  if (!isPair()) x = {};
}

void MsV7DgnFileSubHeader::setAxes(const KyGeVector3d& x, const KyGeVector3d& y) {
  const KyGeVector3d xAxis = x.normal();
  const KyGeVector3d yAxis = y.normal();
  // The third axis follows from the other two, so callers cannot pass one that contradicts them.
  // Only the layout for space stores it.
  const KyGeVector3d zAxis = xAxis.crossProduct(yAxis).normal();
  if (m_is3D) {
    m_axes = {xAxis.x, xAxis.y, xAxis.z, yAxis.x, yAxis.y, yAxis.z, zAxis.x, zAxis.y, zAxis.z};
  } else {
    m_axes = {xAxis.x, xAxis.y, yAxis.x, yAxis.y};
  }
}

template <class Io>
void MsV7DgnFileSubHeader::fields(Io& io) {
  io.word(m_carried28);
  io.plainCoordinate(m_origin.x);
  io.plainCoordinate(m_origin.y);
  io.plainCoordinate(m_origin.z);
  // All values of m_axes are read and written whatever the dimension, so the record has the same
  // length in both; getAxes sorts out what they mean.
  for (double& value : m_axes) io.vax(value);
}

Status MsV7DgnFileSubHeader::read(MsByteStream& stream) {
  if (Status status = MsV7Element::read(stream); failed(status)) return status;
  MsV7FieldReader reader(stream);
  fields(reader);
  return reader.status();
}

Status MsV7DgnFileSubHeader::write(MsByteStream& stream) {
  if (Status status = MsV7Element::write(stream); failed(status)) return status;
  MsV7FieldWriter writer(stream);
  fields(writer);
  // Zeros fill the element up behind the described fields: 711 words, hence twice as many bytes.
  writer.zeros(2 * 711);
  return writer.status();
}

Status MsV7DgnFileSubHeader::registerWith(MsV7Database& database) { return database.registerElement(*this); }
