// Compares what two drawings show, whatever entities stand for it.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>

#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_database.h"

// What shows of a drawing: points on all curves and the frames of all lines of text, with their looks.
class Picture {
 public:
  // The scale is applied to each mark as it is added, so drawings in different units can be
  // compared. The marks have to be complete and sorted by x before `shows` may search them.
  explicit Picture(const KyDbDatabase& drawing, double scale = 1.0) : m_scale(scale) {
    for (const KyDbObjectId id : kydbPeek<KyDbBlockTableRecord>(drawing.modelSpaceId())->entityIds()) {
      // An entity directly in model space passes its own layer as that of the reference, so layer
      // "0" stays "0" at this level.
      if (const auto* entity = kydbPeek<KyDbEntity>(id)) add(*entity, entity->layerName());
    }
    std::sort(m_marks.begin(), m_marks.end(), [](const Mark& a, const Mark& b) { return a.point.x < b.point.x; });
  }
  // The first thing that the other picture lacks.
  ::testing::AssertionResult isPartOf(const Picture& other, double tolerance) const {
    // Tests one direction only: marks that just the other picture has go unnoticed. For equal
    // pictures, ask both ways. A picture without marks is part of any other.
    int missing = 0;
    const Mark* first = nullptr;
    for (const Mark& mark : m_marks) {
      if (other.shows(mark, tolerance)) continue;
      ++missing;
      if (!first) first = &mark;
    }
    if (!first) return ::testing::AssertionSuccess();
    const auto& [point, looks] = *first;
    return ::testing::AssertionFailure() << missing << " of " << m_marks.size() << " marks, such as " << looks << " at "
                                         << point.x << " " << point.y << " " << point.z;
  }
  bool isEmpty() const { return m_marks.empty(); }

 private:
  struct Mark {
    KyGePoint3d point;
    std::string looks;
  };

  // Two points within the tolerance can't differ by more than that in x, so only a slice of the
  // sorted marks needs a look. For x = 5 and a tolerance of 0.1 the search starts at the first
  // mark from 4.9 on and stops behind 5.1.
  bool shows(const Mark& mark, double tolerance) const {
    const auto isLeft = [](const Mark& other, double x) { return other.point.x < x; };
    auto at = std::lower_bound(m_marks.begin(), m_marks.end(), mark.point.x - tolerance, isLeft);
    for (; at != m_marks.end() && at->point.x <= mark.point.x + tolerance; ++at) {
      if (at->point.distanceTo(mark.point) <= tolerance && at->looks == mark.looks) return true;
    }
    return false;
  }
  // What lies on layer "0" of a block shows on the layer of its reference.
  void add(const KyDbEntity& entity, const KyString& referenceLayer) {
    const KyString layer = entity.layerName() == L"0" ? referenceLayer : entity.layerName();
    const KyDbCurve* curve = KyDbCurve::cast(&entity);
    std::vector<std::unique_ptr<KyDbObject>> parts;
    // The order of the cases matters. Text is measured as a whole and never exploded. Anything
    // else but a line is taken apart if it can be, so that a compound curve and its separate
    // pieces give the same marks. Only a curve without parts is sampled itself; what is neither
    // text nor curve and has no parts leaves no mark.
    if (const KyDbText* text = KyDbText::cast(&entity)) {
      addText(*text, looksOf(entity, layer));
    } else if (!KyDbLine::cast(curve) && succeeded(entity.explode(parts)) && !parts.empty()) {
      // The layer already resolved goes down with the parts, so a part on layer "0" in a nested
      // block gets the layer of the nearest reference that isn't on "0".
      for (const auto& part : parts) add(static_cast<const KyDbEntity&>(*part), layer);
    } else if (curve) {
      addCurve(*curve, looksOf(entity, layer));
    }
  }
  static std::string looksOf(const KyDbEntity& entity, const KyString& layer) {
    const auto* own = kydbPeek<KyDbLayerTableRecord>(entity.layer());
    // A colour taken from the layer is resolved to its number. An entity with colour 3 of its own
    // then looks like one that gets 3 from its layer.
    const std::uint16_t color = entity.color().isByLayer() && own ? own->color().colorIndex() : entity.colorIndex();
    return " of colour " + std::to_string(color) + " on " + layer.toUtf8();
  }
  void addCurve(const KyDbCurve& curve, const std::string& looks) {
    constexpr int kParts = 4;
    double start, end;
    if (failed(curve.startParam(start)) || failed(curve.endParam(end))) return;
    // Both ends count, so four parts give five points: parameters from 0 to 8 are sampled at 0, 2,
    // 4, 6 and 8.
    for (int i = 0; i <= kParts; ++i) {
      KyGePoint3d point;
      if (succeeded(curve.getPointAtParam(start + (end - start) * i / kParts, point))) add(point, "a curve" + looks);
    }
  }
  void addText(const KyDbText& text, const std::string& looks) {
    // The rotation is measured in the plane of the text; the matrix turns the direction into world
    // coordinates, for texts whose normal isn't the z axis.
    const KyGeVector3d along = KyGeVector3d{std::cos(text.rotation()), std::sin(text.rotation()), 0}.transformBy(
        KyGeMatrix3d::planeToWorld(text.normal()));
    // The words are part of the looks, so a text with other words at the same place counts as
    // missing.
    add(text.position(), text.textString().toUtf8() + looks);
    add(text.position() + along * text.actualWidth(), "the end of a text" + looks);
    // Normal times direction points up the letters: (0, 0, 1) x (1, 0, 0) gives (0, 1, 0) for a
    // level text.
    add(text.position() + text.normal().crossProduct(along) * text.height(), "the top of a text" + looks);
  }
  void add(const KyGePoint3d& point, const std::string& what) {
    m_marks.push_back({KyGePoint3d() + point.toVector() * m_scale, what});
  }

  double m_scale;
  std::vector<Mark> m_marks;
};
