// Makes V7 design files in memory, word by word as the format has them and without help from the module's own writer.
//
//   V7Design design;                                        // a 2D file in metres, 1000 mm of 1000 UORs each
//   design.add(v7words::line({.level = 5, .color = 3}, {0, 0, 0}, {1000000, 0, 0}));
//   design.add(v7words::element(15, {.level = 2}, v7words::join({v7words::integer(500), v7words::vax(1.0)})));
//   design.save(path);
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <vector>

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/ky_string.h"

namespace v7words {

using Words = std::vector<std::uint16_t>;
Words join(std::initializer_list<Words> parts);

Words integer(std::int64_t value);       // 32 bits, high word first; anything that fits signed or unsigned
Words plainInteger(std::int64_t value);  // low word first
Words vax(double value);
Words ansi(const std::string& text, std::size_t bytes);  // filled with zeros
Words radix50(const std::string& text);

struct Header {  // what every element says about itself
  int level = 1;
  int color = 0;
  int weight = 0;
  int style = 0;
  int elementClass = 0;
  int group = 0;
  int properties = 0x6200;  // the upper bits of word 16: new, planar, snappable
  KyGePoint3d low{};
  KyGePoint3d high{};
};

// A user-data linkage with its head; the data follow the id.
Words linkage(std::uint16_t id, const Words& data);
// A graphic element: words 0 to 17, the body, the linkages.
Words element(int type, const Header& header, const Words& body, const std::vector<Words>& linkages = {});
// The same element, of a kind without components, with these linkages too.
Words withLinkages(Words element, const std::vector<Words>& linkages);
// An element without a display header: words 0 to 13, then all that follows.
Words plainElement(int type, int level, const Words& body);
// The same element as a component of the one before it, or marked as deleted.
Words component(Words element);
Words deleted(Words element);

enum class Fractions { None, Written };  // the linkage that keeps what the integers of the coordinates lose
Words line(Header header, const KyGePoint3d& start, const KyGePoint3d& end, Fractions fractions = Fractions::None,
           bool is3D = false);
Words lineString(Header header, const std::vector<KyGePoint3d>& points, bool is3D = false);
Words shape(Header header, std::vector<KyGePoint3d> points, bool is3D = false);  // closes itself
// Flat elements of 2D files; angles in degrees, sizes in UORs.
Words arc(Header header, const KyGePoint3d& center, double radius, double startAngle, double sweepAngle);
Words ellipse(Header header, const KyGePoint3d& center, double primary, double secondary, double rotation = 0.0);
Words text(Header header, const KyGePoint3d& lowerLeft, double height, const std::string& characters,
           double rotation = 0.0, const std::vector<Words>& linkages = {});
// A cell of a 2D file around its components; their range is its range.
Words cell(Header header, const std::string& name, const KyGePoint3d& origin, const std::vector<Words>& components,
           const std::vector<Words>& linkages = {});
Words levelNames(const std::vector<std::pair<int, std::string>>& names);
// A complex chain (12) or shape (14) with its components behind it.
Words complex(int type, const Header& header, const std::vector<Words>& components,
              const std::vector<Words>& linkages = {});

}  // namespace v7words

class V7Design {
 public:
  struct Units {
    std::string master = "m";
    std::string sub = "mm";
    int subPerMaster = 1000;
    int uorPerSub = 1000;
  };
  explicit V7Design(bool is3D = false) : V7Design(is3D, Units()) {}
  V7Design(bool is3D, const Units& units);

  V7Design& add(const v7words::Words& element);
  V7Design& setHeaderWords(std::size_t byteOffset, const v7words::Words& words);  // what the constructor left at 0
  V7Design& setRange(const KyGePoint3d& low, const KyGePoint3d& high);  // of all elements; the whole design plane
  V7Design& withoutEnd() { return m_hasEnd = false, *this; }            // no end mark

  static V7Design read(const KyString& path);  // also one that the module wrote
  // Rewrites all that is there as programs do that know nothing of this project: whole units of resolution, linkages of
  // other applications first, looks on the headers of chains alone, tags before their targets, gaps between ids,
  // deleted elements in between, and a header whose range and views nobody has set.
  V7Design& likeOtherPrograms();

  std::vector<std::uint8_t> bytes() const;
  void save(const KyString& path) const;

 private:
  V7Design& setWholeRange();

  v7words::Words m_words;
  bool m_hasEnd = true;
};
