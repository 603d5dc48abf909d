// V8 files on disk, opened as the module opens them.
#pragma once

#include "core/session/trans_context.h"
#include "data/v8_design.h"
#include "tests/support/conversion_fixture.h"
#include "v8/element/element.h"
#include "v8/file/database.h"

struct Wrapper : MsElement {  // stands for no element
  explicit Wrapper(std::uint32_t type = dgntype::kLine, std::uint64_t dgnId = 0) : MsElement(type) {
    setDgnElementId(dgnId);
  }
};

class V8FileFixture : public ConversionFixture {
 protected:
  // Designs saved under the same name share one path, so a test with two files has to name them
  // apart.
  KyString saved(const V8Design& design, const KyString& name = L"design.dgn") const {
    design.save(path(name));
    return path(name);
  }
  std::unique_ptr<MsDatabase> open(const V8Design& design, const KyString& name = L"design.dgn") const {
    return open(saved(design, name));
  }
  static std::unique_ptr<MsDatabase> open(const KyString& design) {
    auto file = std::make_unique<MsDatabase>();
    // Throws because the framework's fatal assertions cannot be used in a function that returns a
    // value.
    if (failed(file->open(design))) throw std::runtime_error("the design file does not open");
    return file;
  }
  std::unique_ptr<MsDatabase> create(const V8Design& seed = V8Design()) const {  // as target()
    // The seed must be on disk before createFromSeed runs, since that call gets the folder and not
    // the design.
    saved(seed, L"seed2d.dgn");
    auto file = std::make_unique<MsDatabase>();
    if (failed(file->createFromSeed(target(), path(L""), false))) throw std::runtime_error("the seed is refused");
    return file;
  }
  template <class Change>
  static void changeInfo(DgnModel& model, Change change) {
    // The change is made on a copy and takes effect when SetModelInfo hands it back.
    ModelInfo info = model.GetModelInfo();
    change(info);
    model.SetModelInfo(info);
  }
};
