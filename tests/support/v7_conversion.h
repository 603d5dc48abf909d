// Single elements of a V7 file against entities of a drawing, for tests of element classes:
//
//   useFile(true, {0, 0, 1000});                        // 3D, with a global origin
//   auto element = reread(*exported(KyDbLine(a, b)));   // entity -> element -> words -> element
//   auto line = imported<KyDbLine>(*element);           // -> entity, open for reading
#pragma once

#include "core/session/scopes.h"
#include "data/drawing.h"
#include "tests/support/host_fixture.h"
#include "tests/support/v7_words.h"
#include "v7/file/database.h"

class V7Conversion : public HostFixture {
 protected:
  V7Conversion() { useFile(false); }
  ~V7Conversion() override;

  void useFile(bool is3D, const KyGePoint3d& globalOrigin = {});  // new and empty, in metres of 1000 UORs
  MsV7Database& file() { return *m_file; }

  // Null when the export leaves the entity out.
  std::unique_ptr<MsV7Element> exported(const KyDbEntity& entity);
  bool keepsLines = true;  // the option of exports: else straight entities become line strings
  bool fill(MsV7Element& element, const KyDbEntity& entity);  // false: the element does not take it
  std::unique_ptr<MsV7Element> reread(MsV7Element& element);
  std::unique_ptr<MsV7Element> elementOf(const v7words::Words& words);

  // All that the element becomes, in drawing order. All imports of a test go into one drawing.
  const KyDbObjectIdArray& importAll(MsV7Element& element);
  // The one entity of that class; a failure of the test when there is another.
  template <class T>
  KyDbOpened<T> imported(MsV7Element& element) {
    const KyDbObjectIdArray& ids = importAll(element);
    EXPECT_EQ(ids.length(), 1);
    KyDbOpened<T> entity(ids.isEmpty() ? KyDbObjectId() : ids[0], OpenMode::Read);
    EXPECT_TRUE(entity) << "no " << T::desc()->name();
    return entity;
  }

 private:
  struct Export;
  std::unique_ptr<MsV7Database> m_file;
  std::unique_ptr<Drawing> m_drawing = std::make_unique<Drawing>();
  KyDbObjectIdArray m_ids;
};
