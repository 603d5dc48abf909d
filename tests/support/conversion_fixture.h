// Base of the tests that go through the functions which the module exports, whatever the version of the file: a
// drawing, a way from a design file into one, and looks into the result.
#pragma once

#include <functional>

#include "api/dgnio.h"
#include "data/drawing.h"
#include "tests/support/host_fixture.h"

class KyDbEntity;
class MsDatabaseBase;

class ConversionFixture : public HostFixture {
 protected:
  ConversionFixture();

  // Without a name the first model.
  Status importFile(const KyString& design, Drawing& target, const MsDgnImportOptions& options = {},
                    const KyString& modelName = {});
  KyString target() const { return path(L"out.dgn"); }  // of exports

  // Writes the drawing into a design file of that version and dimension, and imports this into `back`. -> what lies
  // in its model space, in order. Failures fail the test.
  enum class Version : bool { V7, V8 };
  std::vector<const KyDbEntity*> goAndComeBack(Version version, bool is3d, Drawing& from);

  // The objects are the drawing's; nothing needs to be opened.
  std::vector<const KyDbEntity*> entities() const { return entitiesOf(drawing.database.modelSpaceId()); }
  static std::vector<const KyDbEntity*> entitiesOf(KyDbObjectId block);   // in the order of appending
  static std::vector<const KyDbEntity*> drawOrderOf(KyDbObjectId block);  // the lowest first
  template <class T>
  static const T& onlyOf(const std::vector<const KyDbEntity*>& all) {  // throws when there is another
    const T* entity = all.size() == 1 ? T::cast(all.front()) : nullptr;
    if (!entity) throw std::runtime_error("model space holds something else than the one entity");
    return *entity;
  }
  template <class T>
  const T& only() const {  // the one entity in model space
    return onlyOf<T>(entities());
  }
  // A record of a symbol table by its name; null without one.
  template <class T>
  static const T* recordOf(const Drawing& in, SymbolTable table, const KyString& name) {
    KyDbObjectId id;
    (void)kydbPeek<KyDbSymbolTable>(in.database.symbolTableId(table))->getAt(name, id);
    return kydbPeek<T>(id);
  }
  template <class T>
  const T* record(SymbolTable table, const KyString& name) const {
    return recordOf<T>(drawing, table, name);
  }

  virtual void opened(MsDatabaseBase&) {}  // between reading a file and converting it

  Drawing drawing;
  std::unique_ptr<Drawing> back;
};
