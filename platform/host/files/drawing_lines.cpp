/*
 * Cuts a text into objects and links the lines of each into a tree. nextObject() takes line after
 * line, keeps a stack of those still open and fills in where the subtree of each ends;
 * unwrapItem() later reshapes a single list item in place. Names and values are views into the
 * text, which must outlive them.
 */
#include "platform/host/files/drawing_lines.h"

#include <algorithm>

namespace {

void split(std::string_view content, DrawingLine& line) {
  const std::size_t blank = content.find(' ');
  line.name = content.substr(0, blank);
  line.value = blank == std::string_view::npos ? std::string_view() : content.substr(blank + 1);
}

bool isIndentedOrEmpty(char first) { return first == ' ' || first == '\r' || first == '\n'; }

}  // namespace

std::string_view DrawingLines::takeLine() {
  const std::size_t end = std::min(m_rest.find('\n'), m_rest.size());
  std::string_view line = m_rest.substr(0, end);
  m_rest.remove_prefix(std::min(end + 1, m_rest.size()));
  ++m_number;
  if (line.ends_with('\r')) line.remove_suffix(1);
  return line;
}

bool DrawingLines::nextObject() {
  m_lines.clear();
  m_open.clear();
  while (!m_rest.empty() && (m_lines.empty() || isIndentedOrEmpty(m_rest.front()))) {
    const std::string_view content = takeLine();
    const std::size_t indent = content.find_first_not_of(' ');
    if (indent == std::string_view::npos) continue;  // an empty line
    const std::uint32_t index = count();
    // A line indented no deeper than an open one ends that one's subtree. With indents 0, 2, 4, 2
    // the fourth line closes the third and the second, and both get next = 3.
    while (!m_open.empty() && m_lines[m_open.back()].indent >= indent) {
      m_lines[m_open.back()].next = index;
      m_open.pop_back();
    }
    DrawingLine& line = m_lines.emplace_back();
    split(content.substr(indent), line);
    line.number = m_number;
    line.indent = static_cast<std::uint32_t>(indent);
    m_open.push_back(index);
  }
  for (std::uint32_t index : m_open) m_lines[index].next = count();
  return !m_lines.empty();
}

// Turns "- type 1" at indent 4 into "type 1" at 6. Lines below it at 6 become its neighbours and
// deeper ones stay its children, so next is worked out anew.
bool DrawingLines::unwrapItem(std::uint32_t index) {
  DrawingLine& line = m_lines[index];
  if (line.value.empty()) return false;
  split(line.value, line);
  line.indent += 2;  // as if the field had a line of its own below the dash
  line.isRead = false;
  const std::uint32_t end = line.next;
  line.next = index + 1;
  while (line.next < end && m_lines[line.next].indent > line.indent) line.next = m_lines[line.next].next;
  return true;
}
