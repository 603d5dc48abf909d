// Makes V8 files through the DGN library alone, without the module:
//
//   V8Design design(false);                       // 2D, in metres of 10000 UORs
//   design.addLevel(1, L"Walls");
//   design.add(design.line({0, 0, 0}, {10000, 0, 0}), 1);
//   design.save(path);
//
// What has no short form here is made by the library's creators with model() and is3d(), and then added.
#pragma once

#include <initializer_list>

#include "platform/dgn/element/curves.h"
#include "platform/dgn/file/model.h"

struct LevelDefinition;

class V8Design {
 public:
  explicit V8Design(bool is3d = false);
  static V8Design open(const KyString& path);  // to look at what an export wrote

  DgnFile& file() const { return *m_file; }
  DgnModel* model() const { return m_model; }  // the one that elements go to
  bool is3d() const { return m_model->Is3d(); }
  DgnModel& addModel(const KyString& name, DgnModelType type = DgnModelType::Design);  // it becomes that one
  void useModel(DgnModel& model) { m_model = &model; }
  void setGlobalOrigin(const KyGePoint3d& origin);
  LevelDefinition& addLevel(DgnLevelId id, const KyString& name);

  // Free-standing elements, in UORs.
  EditElementHandle line(const KyGePoint3d& start, const KyGePoint3d& end) const;
  EditElementHandle lineString(const std::vector<KyGePoint3d>& points) const;
  EditElementHandle shape(std::vector<KyGePoint3d> corners) const;  // the first is repeated at the end
  EditElementHandle arc(const KyGePoint3d& centre, double radius, double start, double sweep) const;
  EditElementHandle ellipse(const KyGePoint3d& centre, double primary, double secondary,
                            const rotMatrix& rotation = {}) const;
  EditElementHandle chain(bool closed, std::initializer_list<EditElementHandle> components) const;
  EditElementHandle text(const KyString& words, const KyGePoint3d& origin, double height) const;
  EditElementHandle cell(const KyString& name, const KyGePoint3d& origin,
                         std::initializer_list<EditElementHandle> components, const rotMatrix& matrix = {}) const;
  EditElementHandle sharedCell(const KyString& name, const KyGePoint3d& origin, const rotMatrix& matrix = {}) const;

  DgnElementId add(EditElementHandle element, DgnLevelId level = 64);
  DgnElementId addDefinition(const KyString& name, std::initializer_list<EditElementHandle> components);
  std::vector<ElementHandle> elements() const;  // the graphic ones of the model
  void save(const KyString& path) const;

  // Every failure of the library throws std::runtime_error.
 private:
  explicit V8Design(std::shared_ptr<DgnFile> file);
  std::shared_ptr<DgnFile> m_file;
  DgnModel* m_model;
};
