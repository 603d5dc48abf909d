// Walks the elements of a V7 design file in memory and makes the objects for them. What cannot be read costs itself:
// as long as its length leads to a next element, the walk goes on there.
#pragma once

#include <span>

#include "v7/file/database.h"

class MsV7ElementReader {
 public:
  MsV7ElementReader(std::span<const std::uint8_t> image, MsV7Database& database, MsV7Database::Load load)
      : m_image(image), m_database(database), m_load(load) {}

  // The next top-level element with its components; null at the end of the design.
  std::unique_ptr<MsV7Element> readNextElement();
  // The attribute linkages of an element that has been read from these bytes.
  static void readLinkages(MsV7Element& element, std::span<const std::uint8_t> bytes);

 private:
  // A complex element whose components are being read.
  struct Frame {
    MsV7Element* parent;
    std::size_t start;
    std::size_t end() const { return start + 2 * std::size_t{parent->getWordCount()}; }
  };

  enum class Next : std::uint8_t { Element, EndOfDesign, EndOfImage };
  Next peek();
  bool isWanted() const;
  bool isTopLevel(std::size_t start);
  void passOver(std::size_t start, std::span<const std::uint8_t> bytes);
  void noteLoss();  // of the element at hand
  std::span<const std::uint8_t> ownBytes() const;
  std::size_t ownLength() const { return 2 * std::size_t{m_peek.totalWords}; }
  std::unique_ptr<MsV7Element> create(std::span<const std::uint8_t> bytes) const;
  bool readComponents(MsV7Element& top, std::size_t start);  // false: the image ended within
  void finishElement(MsV7Element& element, std::span<const std::uint8_t> bytes);

  std::span<const std::uint8_t> m_image;
  MsV7Database& m_database;
  MsV7Database::Load m_load;
  std::size_t m_position = 0;
  std::size_t m_passedOverEnd = 0;  // of the components of a complex element that was not read
  MsV7ElementHeaderPeek m_peek;     // of the element at the position
  std::vector<Frame> m_frames;
};
