// Splines and multilines of a drawing through a design file on disk.
#include "core/values/byte_stream.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "tests/support/hatch_area.h"
#include "tests/support/splines.h"
#include "tests/support/v7_round_trip.h"
#include "v7/multilines/mline.h"

class V7SplineRoad : public V7RoundTrip {};

TEST_F(V7SplineRoad, UnclampedSplinesKeepTheirShape) {
  const std::vector<KyDbSpline> splines = unclampedSplines();
  // Copies go into the drawing; the list itself stays as the measure for both passes of the loop.
  for (const KyDbSpline& spline : splines) drawing.add(std::make_unique<KyDbSpline>(spline));
  for (Dimension dimension : {Dimension::In2D, Dimension::In3D}) {
    const auto all = comeBack(dimension);
    ASSERT_EQ(all.size(), splines.size());
    for (std::size_t i = 0; i < all.size(); ++i) {
      SCOPED_TRACE(i);
      expectSameSpline(all[i], splines[i], 1e-5);
    }
    // The same shape could also be had with more poles, so the count of the first spline is
    // checked separately.
    EXPECT_EQ(KyDbSpline::cast(all[0])->numControlPoints(), 8);
  }
}

TEST_F(V7SplineRoad, AFillWithinAPeriodicSplineStaysAndGainsNoLine) {
  for (const std::size_t kind : {0, 6}) {
    Drawing source;
    KyDbObjectIdArray boundary;
    // The spline has to be in the drawing first, since the hatch loop refers to its boundary by
    // id.
    boundary.append(source.add(std::make_unique<KyDbSpline>(unclampedSplines()[kind])));
    auto hatch = std::make_unique<KyDbHatch>();
    ASSERT_EQ(hatch->setPattern(HatchPatternType::PreDefined, L"SOLID"), Status::Ok);
    ASSERT_EQ(hatch->appendLoop(hatchloop::kExternal, boundary), Status::Ok);
    // The area must be taken now, because the hatch is moved into the drawing next.
    const double area = hatchArea(*hatch);
    source.add(std::move(hatch));

    double filled = 0.0;
    // A std::function, since the lambda calls itself for the contents of each block it meets. The
    // areas of fills at any depth add up in one sum, and a line at any depth is an error.
    const std::function<void(const std::vector<const KyDbEntity*>&)> look = [&](const auto& all) {
      for (const KyDbEntity* entity : all) {
        EXPECT_FALSE(KyDbLine::cast(entity));
        if (const auto* fill = KyDbHatch::cast(entity)) filled += hatchArea(*fill);
        if (const auto* reference = KyDbBlockReference::cast(entity)) look(entitiesOf(reference->block()));
      }
    };
    look(goAndComeBack(Version::V7, false, source));
    EXPECT_NEAR(filled, area, 0.05);
  }
}

TEST_F(V7SplineRoad, AMultilineCarriesItsIdInItsBody) {
  MsV7MLine mline;
  // The four bytes of the id differ, so bytes or words in the wrong order would show.
  mline.setLinkage7D2F(MsV7IdState::InMemory, 0x01020304);
  MsByteStream stream(MsByteStream::Write);
  ASSERT_EQ(mline.write(stream), Status::Ok);
  MsByteStream written(MsByteStream::Read, stream.bytes());
  MsV7MLine read;
  ASSERT_EQ(read.read(written), Status::Ok);
  std::uint32_t id = 0;
  // The state is not carried over as it was set: an id set as InMemory is reported as Stored once
  // it has been read from the stream.
  EXPECT_EQ(read.getLinkage7D2F(id), MsV7IdState::Stored);
  EXPECT_EQ(id, 0x01020304u);
}
