// A design as other programs leave it: the same elements, with nothing that only this project writes or relies on.
#include <algorithm>
#include <stdexcept>
#include <utility>

#include "data/v7_design.h"
#include "platform/system/files.h"

using v7words::Words;

namespace {

constexpr std::uint16_t kEndOfDesign = 0xFFFF, kLooksOfLevel = 0x3F, kHasLinkages = 0x0800;
constexpr std::uint16_t kElementId = 0x7D2F, kFractions = 0x51A9, kHostLineKind = 0x56E9;
enum Type { kCell = 2, kTextNode = 7, kChain = 12, kShape = 14, kSpline = 27, kDefinition = 34, kTag = 37 };

// The mask drops the mark of deleted elements, which shares the upper byte with the type.
int typeOf(const Words& element) { return element[0] >> 8 & 0x7F; }

bool isDrawn(int type) {  // of the kinds whose linkages stand where the display header says
  return (type >= 2 && type <= 17 && type != 5 && type != 8 && type != 9 && type != 10) || type == kSpline ||
         (type >= 33 && type <= kTag);
}
bool hasComponents(int type) {
  return type == kCell || type == kTextNode || type == kChain || type == kShape || type == kSpline ||
         type == kDefinition;
}

// Opens gaps between ids and keeps different ones apart: 1 becomes 17 and 2 becomes 27. The ids of
// elements and those that tags point to both go through here, so the references still match.
std::uint32_t spreadId(std::uint32_t id) { return 10 * id + 7; }

void spreadIdAt(Words& words, std::size_t at) {
  const Words spread = v7words::plainInteger(spreadId(words[at] | std::uint32_t{words[at + 1]} << 16));
  std::copy(spread.begin(), spread.end(), words.begin() + static_cast<std::ptrdiff_t>(at));
}

std::size_t linkageWords(std::uint16_t head) {
  const int kind = head >> 8, count = head & 0xFF;
  // A head with a count of 0 stands for the block of four zero words. Kinds 0x51 to 0x5F scale
  // their count by a power of two, so 0x5103 takes 6 words; the others add one for the head, so
  // 0x1003 takes 4.
  if (count == 0) return 4;
  return kind > 0x50 && kind < 0x60 ? std::size_t(count) << (kind - 0x50) : std::size_t(count) + 1;
}

// Walks a design once from front to back and hands out its elements, each rewritten together with
// its components. Positions and lengths are read from the untouched design, which is held by
// reference and has to outlive the writer.
class ForeignWriter {
 public:
  explicit ForeignWriter(const Words& design) : m_design(design) {}

  // The next element with its components, as it becomes a component of a chain with these looks.
  Words takeElement(const Words* chain = nullptr) {
    const std::size_t length = m_design.at(m_at + 1) + std::size_t{2};
    if (m_at + length > m_design.size()) throw std::runtime_error("an element reaches beyond its design");
    const auto start = m_design.begin() + static_cast<std::ptrdiff_t>(m_at);
    const Words element(start, start + static_cast<std::ptrdiff_t>(length));
    // Has to be asked before m_at moves on, because it counts from the start of this element.
    const std::size_t end = endOfComponents(element);
    m_at += length;
    Words own = isDrawn(typeOf(element)) ? withForeignLinkages(element) : element;
    // A component with the looks and the level of its chain gives both up, so that they stand on
    // the chain's header alone; one that differs in either keeps its own.
    if (chain && own[17] == (*chain)[17] && (own[0] & kLooksOfLevel) == ((*chain)[0] & kLooksOfLevel))
      own[0] &= static_cast<std::uint16_t>(~kLooksOfLevel), own[17] = 0;
    if (!hasComponents(typeOf(element))) return own;

    const bool isChain = typeOf(element) == kChain || typeOf(element) == kShape;
    // The recursion moves m_at through the components, nested ones too, up to the end worked out
    // from the old lengths.
    Words components;
    while (m_at < end) components = v7words::join({components, takeElement(isChain ? &element : nullptr)});
    const std::size_t first = typeOf(element) == kSpline ? 19 : 18;  // the low word of the length behind it
    // New and dropped linkages have changed the sizes, so the length is counted afresh from the
    // word behind its own.
    own[first] = static_cast<std::uint16_t>(own.size() + components.size() - first - 1);
    return v7words::join({own, components});
  }
  bool isAtEnd() const { return m_at >= m_design.size() || m_design[m_at] == kEndOfDesign; }

 private:
  std::size_t endOfComponents(const Words& element) const {
    if (!hasComponents(typeOf(element))) return m_at;
    // A spline keeps this length in two words, the high one first, so its components are counted
    // from word 20 instead of 19.
    if (typeOf(element) == kSpline) return m_at + 20 + (std::size_t{element[18]} << 16 | element[19]);
    return m_at + 19 + element[18];
  }

  Words withForeignLinkages(Words element) {
    // Without the bit, or with 0 in word 15, the element has no linkages and the loop below has
    // nothing to walk.
    std::size_t start = element[15] && element[16] & kHasLinkages ? element[15] + std::size_t{16} : element.size();
    const bool isChain = typeOf(element) == kChain || typeOf(element) == kShape;
    const std::size_t body = isChain ? 20 : start;
    // The skipped words are not copied either, because the element is later cut back to word 20.
    if (isChain && start == 20) start += 4;  // the zero words, which only some programs write
    // One of another application, in any of the kinds that programs use.
    constexpr std::uint16_t kKinds[] = {0x3000, 0x5000, 0x7000, 0x1200, 0x1800, 0xD000, 0x1000};
    // The kinds take turns through m_next. None lies between 0x51 and 0x5F, so the count of 3
    // means four words in all: head, id and two of data.
    Words linkages{static_cast<std::uint16_t>(kKinds[m_next++ % std::size(kKinds)] | 3), 0x0ABC, 17, 4711};
    for (std::size_t at = start; at < element.size();) {
      // Held to the end of the element, so a count that reaches too far still ends the loop.
      const std::size_t next = std::min(element.size(), at + linkageWords(element[at]));
      const std::uint16_t id = element[at] & 0xFF ? element.at(at + 1) : 0;
      // Changed in place before the linkage is copied, so the copy carries the new id.
      if (id == kElementId) spreadIdAt(element, at + 2);
      // Without the fractions, coordinates are left in whole units.
      if (id != kFractions && id != kHostLineKind)
        linkages.insert(linkages.end(), element.begin() + static_cast<std::ptrdiff_t>(at),
                        element.begin() + static_cast<std::ptrdiff_t>(next));
      at = next;
    }
    if (typeOf(element) == kTag && element[21] & 1) spreadIdAt(element, 22);  // that of its target
    element.resize(body);
    // The old linkages are cut off and word 15 points to where the new ones begin; word 1 can be
    // counted only after they are joined on.
    element[15] = static_cast<std::uint16_t>(body - 16);
    element[16] |= kHasLinkages;
    element = v7words::join({element, linkages});
    element[1] = static_cast<std::uint16_t>(element.size() - 2);
    return element;
  }

  const Words& m_design;
  std::size_t m_at = 0;
  std::size_t m_next = 0;
};

}  // namespace

V7Design V7Design::read(const KyString& path) {
  std::vector<std::uint8_t> bytes;
  if (!readWholeFile(path, bytes)) throw std::runtime_error("cannot read a design for a test");
  V7Design design;
  design.m_words.clear();
  for (std::size_t i = 0; i + 1 < bytes.size(); i += 2)
    design.m_words.push_back(static_cast<std::uint16_t>(bytes[i] | bytes[i + 1] << 8));
  // bytes adds an end mark of its own, and elements added later would otherwise land behind this
  // one.
  if (!design.m_words.empty() && design.m_words.back() == kEndOfDesign) design.m_words.pop_back();
  return design;
}

V7Design& V7Design::likeOtherPrograms() {
  const Words before = std::exchange(m_words, {});
  ForeignWriter writer(before);
  Words settings, tags, drawn;
  while (!writer.isAtEnd()) {
    const Words element = writer.takeElement();
    const int type = typeOf(element);
    // The file header has type 9, which is not drawn, so it goes to the settings and stays in
    // front. Tags are collected apart and come before the elements they point to.
    Words& part = type == kTag ? tags : isDrawn(type) && type != kDefinition ? drawn : settings;
    if (&part == &drawn && !hasComponents(type)) {  // what it was before somebody changed it
      // The deleted twin stands right before the live element and differs in the lowest bit of its
      // colour, so 3 becomes 2. Elements with components are left out because the mark would reach
      // their header alone.
      Words old = v7words::deleted(element);
      old[17] ^= 0x0100;
      part = v7words::join({part, old});
    }
    part.insert(part.end(), element.begin(), element.end());
  }
  m_words = v7words::join({settings, tags, drawn});

  constexpr std::size_t kViews = 46, kUnitNames = 1120, kViewWords = 59;
  // Eight views of 59 words are the 118 bytes each that the constructor steps by.
  setHeaderWords(kViews, Words(8 * kViewWords, 0));
  setWholeRange();
  // A unit name of one letter has 0 in its upper byte, which becomes a blank: 0x006D for "m" turns
  // into 0x206D.
  for (const std::size_t name : {kUnitNames, kUnitNames + 2})
    if (std::uint16_t& letters = m_words[name / 2]; letters < 0x100) letters |= ' ' << 8;
  return *this;
}
