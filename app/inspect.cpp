// The commands that look into a design file.
#include <cstdio>

#include "commands.h"
#include "host.h"

namespace {

// A design in feet and inches answers in inches, whichever unit is asked for.
void printRange(const Item& item) {
  // The range is asked for in both units, and the comparison shows which one the answer is in. If
  // either corner differs, the first answer really is in master units. If both are equal, the
  // module has ignored the question and the range is labelled with the sub unit; a range with both
  // corners at the origin takes this path too.
  KyDbExtents extents, inSubUnits;
  std::uint32_t unit = 0;
  require(DGN(DGNGetItemExtents)(item.handle(), true, extents), "range");
  require(DGN(DGNGetItemExtents)(item.handle(), false, inSubUnits), "range");
  const KyGePoint3d &low = extents.minPoint(), &high = extents.maxPoint();
  const bool isMaster = !low.isEqualTo(inSubUnits.minPoint()) || !high.isEqualTo(inSubUnits.maxPoint());
  require(DGN(DGNGetItemUnits)(item.handle(), isMaster, unit), "range");
  // A unit of 0 has no name to show, so the blank before it is left out as well.
  std::printf("  range %.10g %.10g %.10g to %.10g %.10g %.10g%s%s\n", low.x, low.y, low.z, high.x, high.y, high.z,
              unit ? " " : "", unitName(unit).c_str());
}

void printItem(const Item& item) {
  const MsDgnItemInfo& info = item.info();
  std::printf("model %s, %s\n", info.name.toUtf8().c_str(), info.is3d ? "3D" : "2D");
  for (bool master : {true, false}) {
    std::uint32_t unit = 0;
    require(DGN(DGNGetItemUnits)(item.handle(), master, unit), info.name.toUtf8());
    std::printf("  %s unit %.10g m%s%s\n", master ? "master" : "sub", master ? info.masterRatio : info.subRatio,
                unit ? ", " : "", unitName(unit).c_str());
  }
  // The step is the storage unit divided by the count: with 1000 and 0.001 the line reads
  // "resolution 1/1000 of 0.001 m", a micrometre.
  std::printf("  resolution 1/%u of %.10g m\n", info.uorPerStorage, info.storageRatio);
  printRange(item);
}

void printReferences(const DesignFile& file) {
  KyArray<MsDgnReferenceRecord*> records;
  DGN(DGNGetReferenceFiles)(file.handle(), records);
  for (MsDgnReferenceRecord* listed : records) {
    // The array holds plain pointers that are the caller's to free; each turn takes one over and
    // deletes it at its end.
    std::unique_ptr<MsDgnReferenceRecord> record(listed);
    // The kind serves as the index, so the order has to follow the enum, and a further kind needs
    // an entry here.
    static constexpr const char* kKinds[] = {"", "design", "drawing", "raster", "other"};
    std::printf("reference %s %s%s\n", kKinds[static_cast<int>(record->kind)], record->name.toUtf8().c_str(),
                record->path.isEmpty() ? " (not found)" : "");
  }
}

void printColors(const DesignFile& file) {
  std::uint32_t count = DGN(DGNGetColorTableSize)(file.handle());
  for (std::uint32_t i = 0; i < count; ++i) {
    // Sixteen colours go on a row, headed by the index of its first: the row break comes before
    // 16, 32 and so on, but not before 0.
    if (i % 16 == 0) std::printf("%scolours %3u", i ? "\n" : "", i);
    std::uint32_t color = DGN(DGNGetColorTableItem)(file.handle(), i);
    // The lowest byte is printed first: 0x00FF8010 comes out as 1080ff.
    std::printf(" %02x%02x%02x", color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
  }
  std::printf("\n");
}

}  // namespace

void printInfo(const Arguments& arguments) {
  DesignFile file(arguments.files[0]);
  std::printf("version %d\n", DGN(DGNGetVersion)(file.handle()) == DgnVersion::V7 ? 7 : 8);
  auto count = static_cast<std::int32_t>(DGN(DGNGetItemCount)(file.handle()));
  // Each Item lives for one turn only, so it is closed while the file is still open.
  for (std::int32_t i = 0; i < count; ++i) printItem(Item(file, i));
  for (std::uint32_t i = 0; i < DGN(DGNGetLevelCount)(file.handle()); ++i) {
    KyString name;
    require(DGN(DGNGetLevelName)(DGN(DGNGetLevel)(file.handle(), i), name), file.path());
    std::printf("level %s\n", name.toUtf8().c_str());
  }
  KyArray<KyString> lineStyles;
  DGN(DGNGetLineStyleNames)(file.handle(), lineStyles);
  for (const KyString& name : lineStyles) std::printf("line style %s\n", name.toUtf8().c_str());
  printReferences(file);
  printColors(file);
}

void scanDesign(const Arguments& arguments) {
  const std::string& design = arguments.files[0];
  // Without a name the module looks for a model "Default", which a V8 file need not have.
  const KyString first = Item(DesignFile(design), 0).info().name;
  // The first model was read through a file that is closed again by now, as both objects were
  // temporary. Opening it also reports a missing file or a design without models before the scan
  // starts, even when --model is given.
  const KyString model = arguments.model.isEmpty() ? first : arguments.model;
  std::uint32_t findings = 0;
  require(DGN(DGNScanDgn)(windowsPath(design), nullptr, model, 1, findings), design);
  // The mask is compared as a whole, as it may have several bits: were it 6 and the findings 2, a
  // plain test for non-zero would wrongly report the model missing.
  if ((findings & dgnscan::kModelMissing) == dgnscan::kModelMissing)
    throw Failure(arguments.files[0] + ": there is no model " + arguments.model.toUtf8());
  std::printf("elements to convert: %s\n", findings & dgnscan::kConvertible ? "yes" : "no");
  std::printf("solids or surfaces: %s\n", findings & dgnscan::kSolids ? "yes" : "no");
  if ((findings & dgnscan::kUnreadable) == dgnscan::kUnreadable) std::printf("a reference cannot be read\n");
}
