// Takes the fixture's drawing through a V8 file on disk into another drawing, or imports a file that the test made:
//
//   class Arcs : public V8RoundTrip {};
//   TEST_F(Arcs, ...) {
//     drawing.add(std::make_unique<KyDbArc>(...));
//     EXPECT_EQ(onlyOf<KyDbArc>(comeBack(Dimension::In2D)).radius(), 2);  // the other drawing is `back`
//   }
//   TEST_F(Arcs, ...) {
//     ASSERT_EQ(import(design), Status::Ok);  // a V8Design; or importFile(path(L"made.dgn"), drawing)
//     EXPECT_EQ(only<KyDbArc>().radius(), 2);
//   }
#pragma once

#include "platform/host/entities/db_entity.h"
#include "tests/support/conversion_fixture.h"

class V8RoundTrip : public ConversionFixture {
 protected:
  enum class Dimension : bool { In2D, In3D };

  Status exportDrawing(const MsDgnExportOptions& options = {}) {  // into target()
    return DGNExport(target().c_str(), options, &drawing.database, nullptr, true);
  }

  // What lies in the other drawing's model space, in order.
  std::vector<const KyDbEntity*> comeBack(Dimension dimension = Dimension::In2D) {
    return comeBack(dimension, drawing);
  }
  std::vector<const KyDbEntity*> comeBack(Dimension dimension, Drawing& from) {
    return goAndComeBack(Version::V8, dimension == Dimension::In3D, from);
  }

  // Anything that can save itself under a path, into `drawing`.
  template <class Design>
  Status import(Design&& design, const MsDgnImportOptions& options = {}, const KyString& modelName = {}) {
    (void)design.save(path(L"design.dgn"));  // what was not saved is not found
    return importFile(path(L"design.dgn"), drawing, options, modelName);
  }
};
