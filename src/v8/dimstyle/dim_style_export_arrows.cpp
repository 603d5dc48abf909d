// The arrowheads of an exported style: those that an import has left for it where the drawing still shows them, else
// its blocks as cells.
#include "platform/host/annotation/db_dim_settings.h"
#include "platform/host/database/db_tables.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/dimstyle/arrowhead_cells.h"
#include "v8/dimstyle/dim_style_export.h"

namespace {
constexpr std::size_t kUntouchedTemplate = 7;  // an index
}

// A null block leaves the name empty, which stands for the filled arrow in all the comparisons
// that follow.
Status MsDimStyleExport::readArrowhead(KyDbObjectId id, KyString& name) {
  if (id.isNull()) return Status::Ok;
  MsArrowheadCell cell;
  if (Status status = exportArrowhead(id, m_file, cell); failed(status)) return status;
  // Replaces the width that readTerminators has derived from dimasz alone. The height stays, and
  // with several fitted arrowheads the last one read decides.
  if (cell.fittedWidth && hasTextHeight()) m_style.terminatorWidth = relative(m_host.dimasz() * *cell.fittedWidth);
  const KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Read);
  if (!block) return block.status();
  // A host arrowhead keeps its host name, because isImportedAs compares with the names from
  // arrowheadName; the cell's name might differ and never match.
  const bool isOfHost = findArrowheadName(block->name());  // whatever its cell had to be called
  name = isOfHost          ? block->name()
         : cell.definition ? cell.definition->getName()
                           : KyString(arrowheadName(terminator::kNone, terminator::kOpen));  // an empty block
  return Status::Ok;
}

// Whether an import gives the arrowhead of that name for the terminator.
bool MsDimStyleExport::isImportedAs(std::uint8_t terminator, std::uint8_t form, const KyString& name) const {
  const DimSymbol* symbol = m_style.findTerminator(terminator);
  return name.equalsNoCase(symbol && symbol->isCell() ? symbol->cellName : KyString(arrowheadName(terminator, form)));
}

// False when the drawing shows other arrowheads than those of the import.
bool MsDimStyleExport::keepRestoredTerminators(const ArrowNames& names) {
  if (!m_style.restoreRecordLoaded) return false;
  const DimStyleTemplate linear = m_style.getTemplate(0);
  for (std::uint8_t form : {terminator::kFilled, terminator::kOpen, terminator::kClosed}) {
    if (isImportedAs(linear.firstTerminator, form, names.first) &&
        isImportedAs(linear.secondTerminator, form, names.second)) {
      m_style.arrowheadForm = form;
      return true;
    }
  }
  return false;
}

// The first end's block goes into the stroke symbol and the second's into the origin symbol, and
// the templates are pointed at them. With an empty first name and a second one "Dot", the first
// end uses the arrow and the second the origin symbol with cell "Dot".
void MsDimStyleExport::useBlocksAsCells(const ArrowNames& names) {
  const auto use = [](DimSymbol& symbol, const KyString& cell) {
    symbol.type = dimterminator::kKindCell;
    symbol.cellName = cell;
  };
  if (!names.first.isEmpty()) use(m_style.stroke, names.first);
  if (!names.second.isEmpty()) use(m_style.origin, names.second);
  // An end with an empty name falls back on the arrow symbol, so that must not keep a restored
  // cell. It becomes a cell only when neither end needs it.
  m_style.arrow.type = 0;
  if (!names.first.isEmpty() && !names.second.isEmpty()) use(m_style.arrow, names.second);

  for (std::size_t index = 0; index < kDimTemplateCount; ++index) {
    DimStyleTemplate flags = m_style.getTemplate(index);
    if (flags.usesLayoutB || index == kUntouchedTemplate) continue;
    flags.firstTerminator = names.first.isEmpty() ? terminator::kArrow : terminator::kStroke;
    flags.secondTerminator = names.second.isEmpty() ? terminator::kArrow : terminator::kOrigin;
    m_style.templates[index] = flags;
    // The flags are held twice, unpacked and as a packed word, so both are written together.
    m_style.templateWords[index] = packDimTemplate(flags);
  }
}

// A cell without a name is the filled arrow, where the usual one is another.
void MsDimStyleExport::readLeaderArrow(const KyString& name, bool isRestored) {
  const std::uint8_t first = isRestored ? terminator::kNone : terminator::kArrow;
  const std::uint8_t last = isRestored ? terminator::kDot : terminator::kArrow;
  for (std::uint8_t known = first; known <= last; ++known) {
    m_notes.noteTerminator = known;
    if (isImportedAs(known, m_style.arrowheadForm, name)) return;
  }
  m_notes.noteTerminator = dimterminator::kNoteCell;
  m_notes.noteTerminatorMode = dimterminator::kKindCell;
  m_style.noteTerminatorCellName = name;
}

// Runs only for a style without a restore record. Outside layout B it also clears an
// outerTerminator that readScale has set.
void MsDimStyleExport::refreshTemplates() {
  for (DimStyleTemplate& flags : m_style.templates) {
    if (&flags == &m_style.templates[kUntouchedTemplate]) continue;
    flags.flag316 = flags.flag801 = 0;
    if (flags.usesLayoutB) {
      flags.centerMark = std::abs(m_host.dimcen()) >= kTiny;
    } else {
      flags.outerTerminator = flags.jointTerminator = flags.flag213 = 0;
    }
  }
}

void MsDimStyleExport::readExtensionFlags() {
  const std::pair<bool, bool> areHidden(m_host.dimse1(), m_host.dimse2());
  // When the import already hides the same lines, the templates keep any differences between them.
  // Otherwise all but the untouched one get the same pair: dimse1 alone turns the left line off
  // and the right one on.
  if (m_style.restoreRecordLoaded && m_style.areExtensionLinesHidden() == areHidden) return;
  for (std::size_t index = 0; index < kDimTemplateCount; ++index) {
    if (index == kUntouchedTemplate) continue;
    DimStyleTemplate flags = m_style.getTemplate(index);
    flags.leftExtensionLine = !areHidden.first;
    flags.rightExtensionLine = !areHidden.second;
    m_style.templates[index] = flags;
    m_style.templateWords[index] = packDimTemplate(flags);
  }
}

Status MsDimStyleExport::readTerminators() {
  if (hasTextHeight()) {
    // With dimasz equal to the text height the width is 1 and the height a third.
    m_style.terminatorWidth = relative(m_host.dimasz());
    m_style.terminatorHeight = m_style.terminatorWidth / 3.0;
  }
  m_style.terminatorFlag741 = true;
  m_style.centerSize = std::abs(m_host.dimcen()) >= kTiny ? convertLengthDwg2Dgn(m_host.dimcen()) : 0.0;

  ArrowNames names;
  // Without dimsah, dimblk serves both ends and the two separate blocks are not read.
  const bool areSeparate = m_host.dimsah();
  for (const auto& [block, name] : {std::pair{areSeparate ? m_host.dimblk1() : m_host.dimblk(), &names.first},
                                    {areSeparate ? m_host.dimblk2() : m_host.dimblk(), &names.second},
                                    {m_host.dimldrblk(), &names.leader}}) {
    if (Status status = readArrowhead(block, *name); failed(status)) return status;
  }
  // The comparison has to come before useBlocksAsCells, which overwrites the symbols and templates
  // it looks at.
  const bool isRestored = keepRestoredTerminators(names);
  if (!isRestored) useBlocksAsCells(names);
  readLeaderArrow(names.leader, isRestored);
  if (!m_style.restoreRecordLoaded) refreshTemplates();
  readExtensionFlags();
  return Status::Ok;
}
