/*
 * Copies single elements between lists of words and the byte streams of the V7 reader and writer,
 * with the bytes of a word in the machine's own order.
 */
#include "tests/support/v7_words.h"

#include <gtest/gtest.h>

#include <cstring>

#include "core/values/byte_stream.h"
#include "v7/file/element_reader.h"

std::vector<std::uint8_t> toBytes(const v7words::Words& words) {
  std::vector<std::uint8_t> bytes(2 * words.size());
  std::memcpy(bytes.data(), words.data(), bytes.size());
  return bytes;
}

v7words::Words writeWords(MsV7Element& element) {
  MsByteStream stream(MsByteStream::Write);
  EXPECT_EQ(MsV7Model::writeElement(stream, element), Status::Ok);
  v7words::Words words(stream.length() / 2);
  std::memcpy(words.data(), stream.bytes().data(), 2 * words.size());
  return words;
}

void readWords(const v7words::Words& words, MsV7Element& element) {
  const std::vector<std::uint8_t> bytes = toBytes(words);
  MsByteStream stream(MsByteStream::Read, bytes);
  // A failed read ends this function before the linkages are read, but it does not end the calling
  // test.
  ASSERT_EQ(element.read(stream), Status::Ok);
  MsV7ElementReader::readLinkages(element, bytes);
}
