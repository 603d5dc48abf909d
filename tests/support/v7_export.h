// Exports the fixture's drawing through the functions that the module exports, and reads the design file again:
//
//   class Arcs : public V7Export {};
//   TEST_F(Arcs, ...) {
//     drawing.add(std::make_unique<KyDbArc>(...));
//     ASSERT_EQ(exportDrawing(), Status::Ok);
//     EXPECT_EQ(only<MsV7Arc2D>(v7::type::kArc).getWeight(), 4);
//   }
#pragma once

#include "tests/support/v7_import.h"
#include "v7/element/graphic_element.h"
#include "v7/file/database.h"

class V7Export : public V7Import {
 protected:
  Status exportDrawing(const MsDgnExportOptions& options = {}) {
    const Status status = DGNExport(target().c_str(), options, &drawing.database, nullptr, false);
    return failed(status) ? status : readDesign(target());
  }
  Status readDesign(const KyString& file) {
    design = std::make_unique<MsV7Database>();
    return design->readFile(file);
  }
  // Writes another drawing and imports the file into an empty one.
  Status takeOverTheRoad(Drawing& source, Drawing& returned, const MsDgnExportOptions& options = {}) {
    const Status status = DGNExport(target().c_str(), options, &source.database, nullptr, false);
    return failed(status) ? status : importFile(target(), returned);
  }

  std::vector<MsV7Element*> elements(std::uint8_t type) const {
    std::vector<MsV7Element*> found;
    for (std::size_t i = 0; i < design->model().getElementCount(); ++i) {
      MsV7Element* element = design->model().getElementAt(i);
      if (element->getType() == type) found.push_back(element);
    }
    return found;
  }
  template <class T>
  T& only(std::uint8_t type) const {  // the one element of the type; throws when there are none or more
    const std::vector<MsV7Element*> found = elements(type);
    if (found.size() != 1) throw std::runtime_error("not one element of this type");
    return static_cast<T&>(*found.front());
  }

  std::unique_ptr<MsV7Database> design;  // what the last export wrote
};
