// The shared cell definitions that an export makes of blocks. An instance can repaint all of its definition or nothing:
// what all parts of a block take from their reference is left to the flags of the instance, while a block whose parts
// have a look from several places gets a definition for each set of looks that references hand down to it, and a dashed
// one for each length of its dashes.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <unordered_map>

#include "platform/host/database/db_object.h"
#include "platform/host/geometry/ge.h"
#include "v7/element/dash_scales.h"

class KyDbBlockReference;
class MsV7Database;
class MsV7SharedCellDef;

// What a reference hands down to the parts of its block.
struct MsV7HandedLooks {
  struct Values {
    // Only what the parts mix: colour, weight and line style by block, each followed by that of the layer; the level.
    std::array<std::optional<std::uint32_t>, 7> mixed;
    MsV7DashLength dashes;  // of the line style that all parts take: the instance has that, but not their length
    auto operator<=>(const Values&) const = default;
  };
  Values values;
  std::uint16_t flags = 0;  // of celloverride: what all parts take from the instance

  static MsV7HandedLooks of(const KyDbBlockReference& reference, MsV7Database& file);  // tells of parts that show again
};

class MsV7ExportedBlocks {
 public:
  // Made when it is first asked for. Null, with Ok, when the block holds nothing for a design file or is being
  // converted right now.
  [[nodiscard]] static Status findOrMake(const KyDbBlockReference& reference, const MsV7HandedLooks& looks,
                                         MsV7Database& file, MsV7SharedCellDef*& definition);
  // The definition that serves all references, unless the block has one already. At first, blocks wait for references
  // that they take dashes or several looks from. At the end they get it when there was none.
  enum class Dependent : std::uint8_t { Wait, Make };
  [[nodiscard]] static Status makeForAll(KyDbObjectId block, Dependent dependent, MsV7Database& file);
  void setLossesTold() { m_areLossesTold = true; }  // by the file of the model, which has all blocks
  bool areLossesTold() const { return m_areLossesTold; }

  // Where the contents of the block lie in its definitions.
  void setBlockMatrix(KyDbObjectId block, const KyGeMatrix3d& matrix) { m_blocks[block].matrix = matrix; }
  bool getBlockMatrix(KyDbObjectId block, KyGeMatrix3d& matrix) const;

 private:
  struct Block {
    std::optional<KyGeMatrix3d> matrix;
    std::map<MsV7HandedLooks::Values, MsV7SharedCellDef*> definitions;  // null while one is being filled
    int lastNumber = 0;                                                 // behind the names of further ones
  };
  // False when nobody has asked for it. Without dashes any length serves.
  bool findDefinition(KyDbObjectId block, const MsV7HandedLooks::Values& looks, MsV7SharedCellDef*& found) const;
  [[nodiscard]] static Status make(KyDbObjectId block, const MsV7HandedLooks::Values& looks, MsV7Database& file,
                                   MsV7SharedCellDef*& definition);

  std::unordered_map<KyDbObjectId, Block> m_blocks;
  bool m_areLossesTold = false;
};
