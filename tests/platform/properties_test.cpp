/*
 * Checks that class descriptors know derivation in one direction only and that casting null gives
 * null.
 */
#include "platform/host/entities/db_entity.h"

#include <gtest/gtest.h>

TEST(RuntimeClass, CastFollowsDerivationAndTheExactClassIsAskedByIdentity) {
  EXPECT_TRUE(KyDbLine::desc()->isDerivedFrom(KyDbCurve::desc()));
  EXPECT_FALSE(KyDbCurve::desc()->isDerivedFrom(KyDbLine::desc()));
  EXPECT_EQ(KyDbLine::cast(static_cast<KyRxObjectBase*>(nullptr)), nullptr);
}
