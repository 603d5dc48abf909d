// Imports a design that a test made in memory, through the functions that the module exports:
//
//   class Arcs : public V7Import {};
//   TEST_F(Arcs, ...) {
//     ASSERT_EQ(import(V7Design().add(v7words::line({.level = 5}, {0, 0, 0}, {1000000, 0, 0}))), Status::Ok);
//     EXPECT_EQ(only<KyDbLine>().endPoint().x, 1);
//   }
#pragma once

#include "data/v7_design.h"
#include "platform/host/runtime/services.h"
#include "tests/support/conversion_fixture.h"
#include "v7/file/database.h"

class V7Import : public ConversionFixture {
 protected:
  Status import(const V7Design& design) { return import(design, drawing); }
  Status import(const V7Design& design, Drawing& target, const MsDgnImportOptions& options = {}) {
    design.save(path(L"design.dgn"));
    return importFile(path(L"design.dgn"), target, options);
  }

  std::function<void(MsV7Database&)> prepare;  // called between reading and converting

 private:
  void opened(MsDatabaseBase& file) override {
    if (prepare) prepare(static_cast<MsV7Database&>(file));
  }
};
