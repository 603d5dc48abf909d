// Dimension elements of V7 files, word by word:
//
//   v7words::Dimension length{.kind = 1, .points = {{{0, 0, 0}}, {{5000000, 0, 0}}}};
//   length.points[0].offset = 1000000;
//   design.add(length.words());
#pragma once

#include "data/v7_design.h"

namespace v7words {

struct Dimension {
  struct Point {
    KyGePoint3d position;
    int offset = 0;
    int flags = 0x0800;  // has a text
    int textOffset = -1;
    Words association{};  // 6 words in place of the position
  };
  int kind = 1;
  std::vector<Point> points;
  bool is3D = false;
  double scale = 1.0;
  std::vector<double> rotation{};  // unturned when empty
  std::uint16_t label = 0;         // word 27
  std::uint16_t textColor = 0;     // word 32
  std::uint16_t textOptions = 0;   // word 33, and so on
  std::uint16_t accuracy = 0x0482;
  std::uint16_t format = 0x0000;
  std::vector<int> sizes{100, 100, 100, 100, 100, 100, 100, 0, 100};  // the nine lengths
  std::uint16_t look = 0x0000;                                        // word 54
  std::uint16_t arrows = 0x0000;
  std::uint16_t terminators = 0x0048;
  std::uint16_t symbols = 0x0000;
  std::vector<Words> blocks{};
  std::string texts{};  // with their 0 bytes

  Words words(const Header& header = {}, const std::vector<Words>& linkages = {}) const;
};

}  // namespace v7words
