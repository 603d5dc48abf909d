// A walk through the fields of an object and of its parts, for whoever wants to see only some of them: it overrides
// these.
#pragma once

#include "platform/host/database/db_object.h"

class KyDbFieldWalk : public KyDbFields {
 public:
  using KyDbFields::field;
  bool isReading() const override { return false; }
  void field(const char*, bool&) override {}
  void field(const char*, std::int64_t&) override {}
  void field(const char*, double&) override {}
  void field(const char*, KyString&) override {}
  void field(const char*, std::vector<std::uint8_t>&) override {}
  void field(const char*, KyGePoint2d&) override {}
  void field(const char*, KyGePoint3d&) override {}
  void field(const char*, KyDbObjectId&) override {}
  void field(const char*, KyCmColor&) override {}
  void field(const char*, KyDbPart& part) override {
    if (KyDbObject* object = part.get()) object->visitFields(*this);
  }
  bool present(const char*, bool isPresent) override { return isPresent; }
  const char* groupCode(std::int16_t&) override { return ""; }
  void refuse(const char*) override {}

 protected:
  bool beginList(const char*, std::size_t&) override { return true; }
  void beginItem() override {}
  void endItem() override {}
  void endList() override {}
};
