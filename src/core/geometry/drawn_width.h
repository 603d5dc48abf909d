// How wide a design is, without the few elements that lie far from all others, as a text that somebody left near 0,0.
#pragma once

#include <vector>

class MsDrawnWidth {
 public:
  void add(double low, double high) { m_elements.push_back({low, high}); }  // an element's range along x
  bool isEmpty() const { return m_elements.empty(); }
  double width() const;

 private:
  struct Range {
    double low, high;
  };
  Range withoutEnds() const;

  std::vector<Range> m_elements;
};
