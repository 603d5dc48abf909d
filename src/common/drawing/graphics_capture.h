// What an entity draws, caught as new entities. So everything is exported that has no counterpart in a design file: the
// entity draws itself into a capture, and what it drew is converted in its place.
//
//   MsGiWorldDraw capture;
//   capture.seedTraitsFromEntity(entity);
//   entity->worldDraw(&capture);
//   for (auto& drawn : capture.takeCapturedEntities()) ...
#pragma once

#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "platform/host/database/db_object.h"
#include "platform/host/runtime/gi.h"

// Only declared here. Deleting through unique_ptr needs the whole class, which is why the
// destructor of MsGiWorldGeometry is defined in the source file; code that destroys captured
// entities needs the full definition too.
class KyDbEntity;

using MsCapturedEntities = std::vector<std::unique_ptr<KyDbEntity>>;  // in the order of drawing, in no database

// How the next primitives look.
class MsGiSubEntityTraits final : public KyGiSubEntityTraits {
 public:
  void setColorIndex(std::uint16_t index) override { m_colorIndex = index; }
  void setTrueColor(const KyCmEntityColor& color) override { m_trueColor = color; }
  void setLayer(const KyDbObjectId& id) override { m_layer = id; }
  void setLinetype(const KyDbObjectId& id) override { m_linetype = id; }
  void setLineWeight(std::int16_t weight) override { m_lineWeight = weight; }
  void setLinetypeScale(double scale) override { m_linetypeScale = scale; }
  void setThickness(double thickness) override { m_thickness = thickness; }
  std::uint16_t colorIndex() const override { return m_colorIndex; }
  KyCmEntityColor trueColor() const override { return m_trueColor; }
  KyDbObjectId layerId() const override { return m_layer; }
  KyDbObjectId linetypeId() const override { return m_linetype; }
  std::int16_t lineWeight() const override { return m_lineWeight; }
  double linetypeScale() const override { return m_linetypeScale; }
  double thickness() const override { return m_thickness; }
  int fillType() const override { return 2; }

  // Writes the current traits to a new entity. The colour index is looked at first: the true
  // colour counts only while the index is 257 or more.
  void applyTo(KyDbEntity& entity) const;

 private:
  static constexpr std::uint16_t kUseTrueColor = 257;

  // Starts at the true colour, so until an index is set entities come out in m_trueColor, black at
  // first.
  std::uint16_t m_colorIndex = kUseTrueColor;
  KyCmEntityColor m_trueColor{0xC2000000u};  // black
  KyDbObjectId m_layer;
  KyDbObjectId m_linetype;
  std::int16_t m_lineWeight = 0;
  // Zero or less leaves the scale of the new entity alone.
  double m_linetypeScale = 0.0;
  double m_thickness = 0.0;
};

// Receives the primitives and owns the entities made from them until MsGiWorldDraw hands them out.
// Primitives that are degenerate, such as an arc through three points on one line, are left out
// without a word.
class MsGiWorldGeometry final : public KyGiWorldGeometry {
 public:
  // Keeps a reference to the traits, which must outlive this object.
  explicit MsGiWorldGeometry(const MsGiSubEntityTraits& traits) : m_traits(traits) {}
  ~MsGiWorldGeometry() override;

  bool circle3Points(const KyGePoint3d& a, const KyGePoint3d& b, const KyGePoint3d& c) override;
  bool circle(const KyGePoint3d& center, double radius, const KyGeVector3d& normal) override;
  bool arc3Points(const KyGePoint3d& start, const KyGePoint3d& middle, const KyGePoint3d& end, GiArcType type) override;
  bool arc(const KyGePoint3d& center, double radius, const KyGeVector3d& normal, const KyGeVector3d& startVector,
           double sweep, GiArcType type) override;
  bool polyline(int count, const KyGePoint3d* points) override;
  bool polygon(int count, const KyGePoint3d* points) override;
  bool styledText(const KyGePoint3d& position, const KyGeVector3d& normal, const KyGeVector3d& direction,
                  const KyString& text, int length, bool raw, const KyGiTextStyle& style) override;
  bool plainText(const KyGePoint3d& position, const KyGeVector3d& normal, const KyGeVector3d& direction, double height,
                 double width, double oblique, const KyString& text) override;
  bool constructionLine(const KyGePoint3d& a, const KyGePoint3d& b) override;
  bool ray(const KyGePoint3d& a, const KyGePoint3d& b) override;
  bool lightPolyline(const KyDbPolyline& polyline) override;
  bool nested(const KyGiDrawable& drawable) override;
  // Expects two points in a row; null draws nothing.
  bool line(const KyGePoint3d* twoPoints) override;
  bool points(int count, const KyGePoint3d* points, const KyGeVector3d* normals, const std::int64_t* markers) override;

 private:
  // MsGiWorldDraw takes the captured list and looks up text styles directly, as the class has no
  // public access to either.
  friend class MsGiWorldDraw;

  KyDbEntity& add(std::unique_ptr<KyDbEntity> entity);  // with the traits
  // Makes a KyDbPolyline if the corners share a plane and a KyDb3dPolyline if they do not.
  void addOutline(const std::vector<KyGePoint3d>& corners, bool isClosed);

  // A reference and not a copy, so that a trait changed between two primitives applies to the
  // second one.
  const MsGiSubEntityTraits& m_traits;
  MsCapturedEntities m_captured;
  // Holds styles by value under the address of the captured text. Only texts from styledText are
  // entered. The keys are compared and not dereferenced here, so an entry may outlast its entity.
  std::unordered_map<const KyDbEntity*, KyGiTextStyle> m_textStyles;
};

class MsGiContext final : public KyGiContext {
 public:
  KyDbDatabase* database() const override;  // of the running conversion
};

// The object to pass to worldDraw. It ties one set of traits to one geometry: the entity changes
// the traits through traits(), and the geometry reads them whenever it adds an entity.
class MsGiWorldDraw final : public KyGiWorldDraw {
 public:
  MsGiWorldDraw() : m_geometry(m_traits) {}

  // Call it before the entity draws, otherwise the primitives get the initial traits. Null changes
  // nothing.
  void seedTraitsFromEntity(const KyDbEntity* entity);  // layer, colour, linetype with its scale, weight
  // Hands over ownership and leaves the list empty, so a second call returns only what was drawn
  // in between.
  MsCapturedEntities takeCapturedEntities();
  // The style that a captured text was drawn with, also after the text was taken; null when it had none.
  const KyGiTextStyle* getCapturedTextStyle(const KyDbEntity& text) const;

  std::uint32_t regenerationType() const override { return 2; }
  bool isAborted() const override { return false; }
  KyGiSubEntityTraits& traits() override { return m_traits; }
  KyGiWorldGeometry& geometry() override { return m_geometry; }
  bool isDragging() const override { return false; }
  double deviation() const override { return 0.0; }
  // Taken from the current drawing; 0 when there is none.
  std::uint32_t isolineCount() const override;
  KyGiContext& context() override { return m_context; }

 private:
  // Declared before m_geometry, which refers to it, and so destroyed after it.
  MsGiSubEntityTraits m_traits;
  MsGiWorldGeometry m_geometry;
  MsGiContext m_context;
};
