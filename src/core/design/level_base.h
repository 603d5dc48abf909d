// A level of an open design file.
#pragma once

#include <cstdint>

#include "platform/host/runtime/ky_string.h"

class MsDatabaseBase;

class MsLevelbase {
 public:
  virtual ~MsLevelbase() = default;
  virtual MsDatabaseBase* getDatabase() const = 0;
  virtual const KyString& getLevelName() const = 0;
  virtual std::uint32_t getLevelCode() const = 0;  // the level's number
  virtual std::uint32_t getLevelId() const { return getLevelCode(); }
  virtual std::uint32_t getLineStyle() const { return 0; }  // by level; V7 levels have none
};
