/*
 * Checks which element type the factories of MsElement choose for a host entity, for a bare type
 * number, and for a table type with its kind. No file is written: the tests look at the wrapper
 * alone. A refusal is a null wrapper, which typeFor() turns into type 0 so that it can be compared
 * like the other results.
 */
#include <numbers>

#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_polyline.h"
#include "tests/support/host_fixture.h"
#include "v8/element/element.h"

namespace {

using namespace dgntype;

class Factories : public HostFixture {
 protected:
  static std::uint32_t typeFor(const KyDbObject& object) {
    const auto element = MsElement::createForEntity(&object, false);
    return element ? element->getType() : 0;
  }
};

TEST_F(Factories, PolylinesThatNoSingleElementHoldsBecomeComplex) {
  // An open line string holds up to 5000 points. A closed one of 5000 vertices is already too
  // long, since its first point is repeated at the end. Bulges and a width that changes also need
  // a complex element, while an even width does not.
  const struct {
    int vertices;
    bool closed;
    double bulge, firstWidth, width;
    std::uint32_t type;
  } cases[] = {
      {5000, false, 0, 0, 0, kLineString}, {5001, false, 0, 0, 0, kComplexChain}, {3, false, 0.5, 0, 0, kComplexChain},
      {3, false, 0, 1, 2, kComplexChain},  {4999, true, 0, 0, 0, kShape},         {5000, true, 0, 2, 2, kComplexShape},
      {4, true, 0, 2, 2, kShape},          {4, true, 0, 1, 2, kComplexShape},     {4, true, 0.5, 0, 0, kComplexShape},
  };
  for (const auto& one : cases) {
    KyDbPolyline polyline;
    std::vector<KyGePoint3d> points;
    for (int i = 0; i < one.vertices; ++i) {
      const double width = i == 0 ? one.firstWidth : one.width;
      polyline.addVertexAt(i, {1.0 * i, 1.0 * (i % 2)}, one.bulge, width, width);
      points.emplace_back(i, i % 2, 0);
    }
    polyline.setClosed(one.closed);
    EXPECT_EQ(typeFor(polyline), one.type) << one.vertices;
    // A 3D polyline takes only points here, with no bulge or width, so just the long cases,
    // decided by their number of points, apply to it.
    if (one.vertices > 100) {
      EXPECT_EQ(typeFor(KyDb3dPolyline(Polyline3dType::Simple, points, one.closed)), one.type) << one.vertices;
    }
  }
}

TEST_F(Factories, AnEllipseIsFullWithinAHundredThousandth) {
  const auto ellipse = [](double missing) {
    return KyDbEllipse({}, KyGeVector3d::kUnitZ, {2, 0, 0}, 0.5, 0, 2 * std::numbers::pi - missing);
  };
  // The gap of 5e-6 radians lies below the limit of 1e-5 and counts as closed, while 2e-5 lies
  // above it and stays an arc.
  EXPECT_EQ(typeFor(ellipse(5e-6)), kEllipse);
  EXPECT_EQ(typeFor(ellipse(2e-5)), kArc);
}

TEST_F(Factories, WhatHasNoCounterpartGetsNoWrapper) {
  EXPECT_EQ(typeFor(KyDbFace()), 0u);
  for (std::uint32_t type : {0, 8, 111}) EXPECT_FALSE(MsElement::createForType(type, false)) << type;
  for (std::uint32_t kind : {0, 4, 9, 11}) EXPECT_FALSE(MsElement::createForTableType(kTableEntry, kind)) << kind;
}

TEST_F(Factories, WhatBelongsToNoModelKnowsItsTypeAndTable) {
  EXPECT_EQ(MsElement::createForType(kView, false)->getType(), kView);
  const std::pair<std::uint32_t, std::vector<std::uint32_t>> tables[] = {
      {kGroupData, {1, 3}}, {kTableEntry, {1, 2, 3, 5, 6, 7, 8, 10}}, {kTableHeader, {1, 2, 3, 5, 6, 10}}};
  for (const auto& [type, kinds] : tables) {
    for (const std::uint32_t kind : kinds) {
      const auto made = MsElement::createForTableType(type, kind);
      ASSERT_TRUE(made) << type << " " << kind;
      // The qualified call uses getLevelId() of the base class, whatever a derived class makes of
      // it. For these elements it gives the kind of table.
      EXPECT_TRUE(made->getType() == type && made->MsElement::getLevelId() == kind) << type << " " << kind;
    }
  }
}

}  // namespace
