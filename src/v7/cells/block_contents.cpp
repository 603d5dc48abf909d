/*
 * Reduces a block to 32 hexadecimal digits by feeding the class name and the visited fields of its
 * entities, in order, into two running 64-bit halves. The hash is itself a field visitor that
 * takes values in and changes none. Floating-point numbers are rounded first, and ids of the
 * block's own entities are replaced by their places, so that copies of a block can come out alike.
 * Equal texts are strong evidence of equal contents, not proof.
 */
#include "v7/cells/block_contents.h"

#include <bit>

#include "core/values/units.h"
#include "platform/host/entities/db_entity.h"

namespace {

// Takes in everything that saving an entity keeps.
class ContentsHash final : public KyDbFields {
 public:
  explicit ContentsHash(const KyDbBlockTableRecord& block) {
    for (const KyDbObjectId id : block.entityIds()) m_places.emplace(id, m_places.size());
  }
  void add(KyDbObject& object) {
    takeText(std::string_view(object.isA()->name()));
    object.visitFields(*this);
  }
  KyString text() const {
    KyString text;
    for (const std::uint64_t half : m_halves) {
      for (int shift = 60; shift >= 0; shift -= 4) text += L"0123456789abcdef"[half >> shift & 0xF];
    }
    return text;
  }

  using KyDbFields::field;
  bool isReading() const override { return false; }
  void field(const char*, bool& value) override { take(value); }
  void field(const char*, std::int64_t& value) override { take(static_cast<std::uint64_t>(value)); }
  void field(const char*, double& value) override { takeRounded(value, 1e-8); }
  void field(const char*, KyString& value) override { takeText(value.view()); }
  void field(const char*, std::vector<std::uint8_t>& value) override { takeText(value); }
  void field(const char*, KyGePoint2d& value) override {
    takeRounded(value.x, m_step);
    takeRounded(value.y, m_step);
  }
  void field(const char*, KyGePoint3d& value) override {
    takeRounded(value.x, m_step);
    takeRounded(value.y, m_step);
    takeRounded(value.z, m_step);
  }
  void field(const char*, KyDbObjectId& value) override {  // entities of the block itself count by their place
    const auto place = m_places.find(value);
    // A reference to the third entity of the block takes in 2 in each copy, whatever the ids are;
    // ids from outside count by their value.
    take(place == m_places.end() ? value.asU64() : place->second);
  }
  void field(const char*, KyCmColor& value) override {
    take(value.color());
    if (const KyString* name = value.colorName()) takeText(name->view());
  }
  void field(const char*, KyDbPart& part) override {
    if (KyDbObject* object = part.get()) add(*object);
  }
  bool present(const char*, bool isPresent) override { return take(isPresent), isPresent; }
  const char* groupCode(std::int16_t& code) override { return take(static_cast<std::uint64_t>(code)), ""; }
  void refuse(const char*) override {}

 protected:
  bool beginList(const char*, std::size_t& count) override { return take(count), true; }
  void beginItem() override {}
  void endItem() override {}
  void endList() override {}

 private:
  void take(std::uint64_t value) {
    // Each step works on the result of the one before, so the same values in another order
    // generally give another hash.
    m_halves[0] = (m_halves[0] ^ value) * 0x9E3779B97F4A7C15u;
    m_halves[0] ^= m_halves[0] >> 32;
    m_halves[1] = std::rotl(m_halves[1] + value, 23) * 0xC2B2AE3D27D4EB4Fu;
  }
  template <class Text>
  void takeText(const Text& text) {
    for (const auto character : text) take(static_cast<std::uint64_t>(character));
    // The length closes each text: "ab", "c" takes in a, b, 2, c, 1, while "a", "bc" takes in a,
    // 1, b, c, 2. Without it both would be the same.
    take(text.size());
  }
  void takeRounded(double value, double step) {
    // A value of -0.4 steps rounds to -0.0, whose bits differ from those of 0.0; adding 0.0 makes
    // them equal.
    take(std::bit_cast<std::uint64_t>(std::round(value / step) + 0.0));  // no negative zero
  }

  // Coordinates with fractions lose their last bits on the way from the origin of the design to that of the cell.
  const double m_step = std::min(1e-6, std::abs(convertLengthDgn2Dwg(0.01)));
  std::unordered_map<KyDbObjectId, std::uint64_t> m_places;
  std::array<std::uint64_t, 2> m_halves{1, 2};
};

}  // namespace

KyString describeBlockContents(const KyDbBlockTableRecord& block) {
  ContentsHash hash(block);
  for (const KyDbObjectId id : block.entityIds()) {
    if (const KyDbOpened<KyDbObject> entity(id, OpenMode::Read); entity) hash.add(*entity);
  }
  return hash.text();
}
