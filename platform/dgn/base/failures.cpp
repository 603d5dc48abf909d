/*
 * Keeps one plan for each kind of call: a new plan replaces the old, and each question uses up one
 * of its times until the answer is Ok.
 */
#include "platform/dgn/base/failures.h"

#include <array>

namespace {

struct Plan {
  DgnLibraryStatus status = DgnLibraryStatus::Ok;
  int times = 0;
};
std::array<Plan, 5> plans;  // by DgnCall

}  // namespace

void failDgnCall(DgnCall call, DgnLibraryStatus status, int times) {
  plans[static_cast<std::size_t>(call)] = {status, times};
}

void resetDgnFailures() { plans = {}; }

DgnLibraryStatus plannedFailure(DgnCall call) {
  Plan& plan = plans[static_cast<std::size_t>(call)];
  if (plan.times <= 0) return DgnLibraryStatus::Ok;
  --plan.times;
  return plan.status;
}
