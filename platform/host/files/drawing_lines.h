// The lines of one object in a drawing file, as a tree by their indentation.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

struct DrawingLine {
  std::string_view name;
  std::string_view value;
  std::uint32_t number = 0;  // in the file, from 1
  std::uint32_t indent = 0;
  std::uint32_t next = 0;  // the line behind this one and what stands indented below it
  bool isRead = false;
};

class DrawingLines {
 public:
  explicit DrawingLines(std::string_view text) : m_rest(text) {}

  // Goes on to the next object: the line without indentation and all indented ones below it. False at the end.
  bool nextObject();
  std::uint32_t number() const { return m_number; }  // of the line read last

  DrawingLine& operator[](std::size_t index) { return m_lines[index]; }
  std::uint32_t count() const { return static_cast<std::uint32_t>(m_lines.size()); }

  // An item's own line also holds its first field: makes it that field, and answers whether there is one.
  bool unwrapItem(std::uint32_t index);

 private:
  std::string_view takeLine();

  std::string_view m_rest;
  std::uint32_t m_number = 0;
  std::vector<DrawingLine> m_lines;  // the object's own line first
  std::vector<std::uint32_t> m_open;
};
