/*
 * Stores the multiline settings of a design and exchanges them with the drawing. One fields
 * template serves reading and writing, so both keep the same order, after the base element has
 * handled its own part. toDwgStyle puts the look into the drawing's Standard style, and
 * fromCurrentDwgStyle takes it from the current one.
 */
#include "v7/multilines/mline_style.h"

#include <algorithm>
#include <cmath>

#include "core/session/trans_context.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/geometry/ge.h"
#include "v7/element/fields.h"
#include "v7/file/database.h"

namespace {

// The record has room for this many lines, used or not.
constexpr std::size_t kProfileSlots = 16;

template <class Io>
void degrees(Io& io, double& radians) {
  // Matters for writing only: a reader overwrites the value before it is turned back into radians.
  double value = std::round(radians / kDegree * 1e9) / 1e9;  // 120 comes back as 120
  io.vax(value);
  if constexpr (Io::kReads) radians = value * kDegree;
}

}  // namespace

template <class Io>
void MsV7MLineStyle::fields(Io& io) {
  // Constant words when written; what a reader finds in them is dropped.
  std::array<std::uint16_t, 5> head{0, 0x00B8, 0x0400, 0, 0};
  for (std::uint16_t& word : head) io.word(word);
  degrees(io, m_look.startAngle);
  degrees(io, m_look.endAngle);
  // Taken before the list is padded to 16 slots, which gives the record its fixed layout. With 3
  // lines, 13 empty slots follow, and the resize below goes back to 3. A count of 200 in a file is
  // cut to 16.
  auto count = static_cast<std::uint8_t>(m_look.profiles.size());
  m_look.profiles.resize(kProfileSlots);
  for (MsV7MLineProfile& profile : m_look.profiles) profile.fields(io);
  m_look.startCap.fields(io);
  m_look.endCap.fields(io);
  m_look.joints.fields(io);
  io.zeros(12);
  io.byte(count);
  m_look.profiles.resize(std::min<std::size_t>(count, kProfileSlots));
  io.byte(m_look.fillColor);
  std::uint8_t flags = m_look.isFilled ? MsV7MLineLook::kFilled : 0;
  io.byte(flags);
  m_look.isFilled = flags & MsV7MLineLook::kFilled;
  // A reader needs nothing after the flags and leaves the rest unread.
  if constexpr (!Io::kReads) io.zeros(191);
}

Status MsV7MLineStyle::read(MsByteStream& stream) {
  if (Status status = MsV7Element::read(stream); failed(status)) return status;
  MsV7FieldReader reader(stream);
  fields(reader);
  return reader.status();
}

Status MsV7MLineStyle::write(MsByteStream& stream) {
  if (Status status = MsV7Element::write(stream); failed(status)) return status;
  MsV7FieldWriter writer(stream);
  fields(writer);
  return writer.status();
}

Status MsV7MLineStyle::registerWith(MsV7Database& database) { return database.registerElement(*this); }

Status MsV7MLineStyle::toDwgStyle() const {
  MsV7Database* file = currentV7Database();
  const KyDbDatabase* drawing = currentDwgDatabase();
  if (!file || !drawing) return Status::InvalidInput;
  // Built apart from the drawing, so that a look that cannot be converted leaves Standard as it
  // was.
  KyDbMlineStyle style;
  if (Status status = m_look.createDwgStyle(KyCmColor::fromIndex(7), 0, style); failed(status)) return status;
  const KyDbOpened<KyDbDictionary> styles(drawing->mlineStyleDictionaryId(), OpenMode::Read);
  if (!styles) return styles.status();
  KyDbObjectId id;
  if (Status status = styles->getAt(L"Standard", id); failed(status)) return status;
  const KyDbOpened<KyDbMlineStyle> standard(id, OpenMode::Write);
  if (!standard) return standard.status();
  // No multiline of the file uses it: Standard looks otherwise in every drawing that one can be pasted into.
  return standard->copyFrom(style);
}

Status MsV7MLineStyle::fromCurrentDwgStyle() {
  const KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return Status::InvalidInput;
  const KyDbOpened<KyDbMlineStyle> style(drawing->cmlstyleID(), OpenMode::Read);
  if (!style) return style.status();
  // No entity is given, so colours by layer or by block become lines without a colour of their
  // own.
  const Status status = m_look.copyDwgStyle(*style, 1.0);
  if (m_look.profiles.size() > kProfileSlots) m_look.profiles.resize(kProfileSlots);  // the outermost on one side
  return status;
}
