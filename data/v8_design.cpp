/*
 * Makes and reads designs through the DGN library and turns its failed answers into exceptions.
 * The makers of elements return handles made for the current model; add and addDefinition then put
 * them into a model and return the id. A V8Design keeps its file and the model it works on, which
 * is the default one until addModel replaces it. Components are built first and passed to the
 * maker of the chain, cell or definition that holds them.
 */
#include "data/v8_design.h"

#include <numbers>
#include <stdexcept>

#include "platform/dgn/element/cells.h"
#include "platform/dgn/tables/levels.h"
#include "platform/dgn/text/text_element.h"

namespace {

void check(DgnLibraryStatus status) {
  if (failed(status)) throw std::runtime_error("the DGN library answered " + std::to_string(unsigned(status)));
}

// Takes a call that fills an empty handle, then hangs the components below it in the order of the
// list. Either step throws when it fails, so a caller does not get an element that is half built.
EditElementHandle made(const auto& create, std::initializer_list<EditElementHandle> components = {}) {
  EditElementHandle element;
  check(create(element));
  // Copied one by one, since the elements of an initializer_list are const.
  for (EditElementHandle component : components) check(Handler::AddChildElement(element, component));
  return element;
}

}  // namespace

V8Design::V8Design(bool is3d) : V8Design(DgnFile::CreateNew(std::make_shared<DgnDocument>(), is3d)) {}

V8Design::V8Design(std::shared_ptr<DgnFile> file)
    : m_file(std::move(file)), m_model(m_file->FindLoadedModelById(m_file->GetDefaultModelId())) {}

V8Design V8Design::open(const KyString& path) {
  auto file = DgnFile::Create(DgnDocument::CreateForLocalFile(path), DgnOpenMode::Read, nullptr);
  // A file that could not be created at all is treated like one that cannot be read.
  check(file ? file->LoadDgnFile() : DgnLibraryStatus::CannotRead);
  return V8Design(std::move(file));
}

DgnModel& V8Design::addModel(const KyString& name, DgnModelType type) {
  // The new model takes the place of the old one, so elements made from here on belong to it.
  m_model = m_file->CreateNewModel(name, type, is3d(), m_model);
  check(refusedUnless(m_model));
  return *m_model;
}

void V8Design::setGlobalOrigin(const KyGePoint3d& origin) {
  // The whole info is read, changed in one field and written back, so the other settings of the
  // model keep their values.
  ModelInfo info = m_model->GetModelInfo();
  info.globalOrigin = origin;
  check(m_model->SetModelInfo(info));
}

LevelDefinition& V8Design::addLevel(DgnLevelId id, const KyString& name) {
  LevelDefinition* level = m_file->GetLevelCacheR().CreateLevel(name, id, id);
  check(refusedUnless(level));
  return *level;
}

EditElementHandle V8Design::line(const KyGePoint3d& start, const KyGePoint3d& end) const {
  return made([&](auto& out) { return LineHandler::CreateLineElement(out, start, end, is3d(), m_model); });
}

EditElementHandle V8Design::lineString(const std::vector<KyGePoint3d>& points) const {
  return made([&](auto& out) { return LineStringHandler::CreateLineStringElement(out, points, is3d(), m_model); });
}

EditElementHandle V8Design::shape(std::vector<KyGePoint3d> corners) const {
  // Repeats the first corner without a test, unlike v7words::shape, so callers pass an open
  // outline with at least one corner.
  corners.push_back(corners.front());
  return made([&](auto& out) { return ShapeHandler::CreateShapeElement(out, corners, is3d(), m_model); });
}

EditElementHandle V8Design::arc(const KyGePoint3d& centre, double radius, double start, double sweep) const {
  return made([&](auto& out) {
    // The same radius for both axes makes the arc circular.
    return ArcHandler::CreateArcElement(out, centre, radius, radius, {}, start, sweep, is3d(), m_model);
  });
}

EditElementHandle V8Design::ellipse(const KyGePoint3d& centre, double primary, double secondary,
                                    const rotMatrix& rotation) const {
  _dEllipse3d whole;
  // A sweep of two pi from 0 closes the ellipse; rotation and both half axes are in the curve
  // before it becomes an element.
  whole.InitFromScaledRotMatrix(centre, rotation, primary, secondary, 0.0, 2.0 * std::numbers::pi);
  GPArray array;
  array.Add(whole);
  return made([&](auto& out) { return array.ToElement(out, is3d(), m_model); });
}

EditElementHandle V8Design::chain(bool closed, std::initializer_list<EditElementHandle> components) const {
  return made([&](auto& out) { return ChainHeaderHandler::CreateChainHeaderElement(out, closed, is3d(), m_model); },
              components);
}

EditElementHandle V8Design::text(const KyString& words, const KyGePoint3d& origin, double height) const {
  const std::shared_ptr<TextBlock> block = TextBlock::Create(*DgnTextStyle::GetSettings(*m_file), m_model);
  block->SetUserOrigin(origin);
  // Set before the text is appended, so that the size is in place when AppendText runs.
  block->runForAdd.SetFontSize({height, height});
  block->AppendText(words);
  return made([&](auto& out) { return TextHandlerBase::CreateElement(out, *block); });
}

EditElementHandle V8Design::cell(const KyString& name, const KyGePoint3d& origin,
                                 std::initializer_list<EditElementHandle> components, const rotMatrix& matrix) const {
  return made(
      [&](auto& out) { return MstnCellHeaderHandler::CreateCellElement(out, name, origin, matrix, is3d(), m_model); },
      components);
}

EditElementHandle V8Design::sharedCell(const KyString& name, const KyGePoint3d& origin, const rotMatrix& matrix) const {
  return made([&](auto& out) {
    return SharedCellHandler::CreateSharedCellElement(out, name, origin, matrix, is3d(), m_model);
  });
}

DgnElementId V8Design::add(EditElementHandle element, DgnLevelId level) {
  // The next line writes through the element's data, so an invalid handle has to be stopped here.
  check(refusedUnless(element.IsValid()));
  // Written before AddToModel, so that the element enters the model with its level. The id is
  // asked for only after that.
  element.GetElementDataP()->level = level;
  check(element.AddToModel());
  return element.GetElementId();
}

DgnElementId V8Design::addDefinition(const KyString& name, std::initializer_list<EditElementHandle> components) {
  // The definition is made for the dictionary model and not for m_model, and sharedCell refers to
  // it by name alone.
  DgnModel* dictionary = &m_file->GetDictionaryModel();
  return add(
      made([&](auto& out) { return SharedCellDefHandler::CreateSharedCellDefElement(out, name, is3d(), dictionary); },
           components));
}

std::vector<ElementHandle> V8Design::elements() const {
  std::vector<ElementHandle> all;
  // Covers the graphic elements of the current model; after addModel those of the earlier one are
  // not listed.
  for (const ElementRefPtr& element : *m_model->GetGraphicElementsP()) all.emplace_back(element, m_model);
  return all;
}

void V8Design::save(const KyString& path) const {
  const std::shared_ptr<DgnDocument> target = DgnDocument::CreateForLocalFile(path);
  // A path that gives no document counts as a failed write, so the caller gets an exception in
  // both cases.
  check(target ? m_file->DoSaveAs(*target) : DgnLibraryStatus::CannotWrite);
}
