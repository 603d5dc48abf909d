// What cells and shared cell definitions do alike with their components, in both directions.
#pragma once

#include <functional>

#include "v8/element/graphic_element.h"

class MsDatabase;
class MsSharedCellDef;

// A new block in the table, which is closed again. The name is made legal. When the drawing holds it all the same, the
// next one is tried; or, for a caller that offers a place for its id, that block is the answer and none is added. What
// an export named by itself becomes an anonymous block.
[[nodiscard]] KyDbOpened<KyDbBlockTableRecord> addBlock(const KyString& name, const KyString& description,
                                                        MsDatabase& file, KyDbObjectId* existing = nullptr);
// The same for a block that is there and has no name yet. Cells without a name become anonymous blocks too.
[[nodiscard]] Status nameBlock(KyDbBlockTableRecord& block, const KyString& name, const KyString& description,
                               MsDatabase& file);

// Converts components into a block that is open for write, and moves them by a matrix.
class MsComponentImport {
 public:
  // Components of a definition that lie on the default level show on the layer of the reference.
  enum class Owner : bool { Cell, Definition };
  MsComponentImport(Owner owner, KyDbBlockTableRecord& block, const KyGeMatrix3d& matrix, MsDatabase& file)
      : m_owner(owner), m_block(block), m_matrix(matrix), m_file(file) {}

  // Any but a tag. Whether it is by block counts for the reference to a definition that stands among the components.
  [[nodiscard]] Status convert(MsElement& component, bool isByBlock);
  [[nodiscard]] Status post(MsElement& component, std::unique_ptr<KyDbEntity> entity);
  void applyDrawOrder();  // behind the last component: fills go below their outlines

 private:
  [[nodiscard]] Status convertDefinition(MsSharedCellDef& definition, bool isByBlock);
  [[nodiscard]] Status take(const MsElement& component, const KyDbObjectIdArray& made);

  Owner m_owner;
  KyDbBlockTableRecord& m_block;
  KyGeMatrix3d m_matrix;
  MsDatabase& m_file;
  KyDbObjectIdArray m_drawn;  // the lowest first
};

// While this lives, a component takes from the instance what the word says.
class MsOverrideScope {
 public:
  MsOverrideScope(MsGrElement& component, std::uint16_t word)
      : m_component(component), m_saved(component.setSharedCellOverrides(word)) {}
  ~MsOverrideScope() { m_component.setSharedCellOverrides(m_saved); }
  MsOverrideScope(const MsOverrideScope&) = delete;
  MsOverrideScope& operator=(const MsOverrideScope&) = delete;

 private:
  MsGrElement& m_component;
  std::uint16_t m_saved;
};

// A component that cannot be converted costs only itself, and the user hears of it. Ok unless the import must end.
[[nodiscard]] Status goOnAfterComponent(Status status);

// Fills the wrapper of an entity, from a copy that the matrix has moved when there is one. The wrapper is dropped when
// it fails or does not take the entity.
[[nodiscard]] Status fillComponent(std::unique_ptr<MsElement>& component, const KyDbEntity& entity,
                                   const KyGeMatrix3d* matrix = nullptr);

bool isAttachment(const MsElement& element);  // only a model can hold it
