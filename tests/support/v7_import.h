// Imports a design that a test made in memory, through the functions that the module exports:
//
//   class Arcs : public V7Import {};
//   TEST_F(Arcs, ...) {
//     ASSERT_EQ(import(V7Design().add(v7words::line({.level = 5}, {0, 0, 0}, {1000000, 0, 0}))), Status::Ok);
//     EXPECT_EQ(only<KyDbLine>().endPoint().x, 1);
//   }
#pragma once

#include "api/dgnio.h"
#include "platform/host/runtime/services.h"
#include "tests/support/drawing.h"
#include "tests/support/host_fixture.h"
#include "tests/support/v7_design.h"
#include "v7/file/database.h"

class V7Import : public HostFixture {
 protected:
  V7Import() { hostServices().setSystemVariable(L"DGNMAPPINGPATH", path(KyString())); }

  Status import(const V7Design& design) { return import(design, drawing); }
  Status import(const V7Design& design, Drawing& target, const MsDgnImportOptions& options = {}) {
    design.save(path(L"design.dgn"));
    return importFile(path(L"design.dgn"), target, options);
  }
  Status importFile(const KyString& design, Drawing& target, const MsDgnImportOptions& options = {}) {
    DgnFileHandle file = DGNLoadFile(design, KyString(), 0x80000000, 1);
    if (!file || file == kInvalidDgnHandle) return Status::NotADesignFile;
    if (prepare) prepare(static_cast<MsV7Database&>(*static_cast<MsDatabaseBase*>(file)));
    DgnItemHandle item = DGNGetItem(file, 0);
    const Status status = DGNConvertItemEx(item, &options, &target.database);
    EXPECT_EQ(DGNCloseItem(item), Status::Ok);
    EXPECT_EQ(DGNCloseFile(file), Status::Ok);
    return status;
  }

  // What lies in model space, in order. The objects are the drawing's; nothing needs to be opened.
  std::vector<const KyDbEntity*> entities() const { return entitiesOf(drawing.database.modelSpaceId()); }
  std::vector<const KyDbEntity*> entitiesOf(KyDbObjectId block) const {
    std::vector<const KyDbEntity*> found;
    for (KyDbObjectId id : kydbPeek<KyDbBlockTableRecord>(block)->entityIds()) {
      if (const auto* entity = kydbPeek<KyDbEntity>(id)) found.push_back(entity);
    }
    return found;
  }
  template <class T>
  const T& only() const {  // the one entity in model space; throws when there is another
    const std::vector<const KyDbEntity*> all = entities();
    const T* entity = all.size() == 1 ? T::cast(all.front()) : nullptr;
    if (!entity) throw std::runtime_error("model space holds something else than the one entity");
    return *entity;
  }
  // A record of a symbol table by its name; null without one.
  template <class T>
  const T* record(SymbolTable table, const KyString& name) const {
    KyDbObjectId id;
    (void)kydbPeek<KyDbSymbolTable>(drawing.database.symbolTableId(table))->getAt(name, id);
    return kydbPeek<T>(id);
  }

  Drawing drawing;
  std::function<void(MsV7Database&)> prepare;  // called between reading and converting
};
