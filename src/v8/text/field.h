// Fields in text blocks: runs that show a property of the file.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/host/runtime/ky_string.h"

class TextBlock;
struct DgnTextRun;
struct MsFieldRecord;

// Tells the model that the text node of that translator id has fields. Kept for callers, no conversion reads it.
class MsFieldLink {
 public:
  explicit MsFieldLink(std::uint64_t elementId) : m_elementId(elementId) {}
  std::uint64_t getElementId() const { return m_elementId; }

 private:
  std::uint64_t m_elementId;
};

std::shared_ptr<const MsFieldRecord> readDgnFieldRun(const DgnTextRun& run);  // null: none that a drawing knows

// False, and nothing is appended, when the code is that of another field, or has no format or one that a file lacks.
bool appendDgnField(TextBlock& block, const KyString& dwgFieldCode, const KyString& value);
