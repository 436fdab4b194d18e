#include "ops/TestOps.2.h"
#include "ops/TestOps.3.h"

// Whether the order in a region is the order in which it runs.

using namespace pyxo;

namespace test {

RegionKind GraphRegionOp::getRegionKind(unsigned) { return RegionKind::Graph; }
RegionKind IsolatedGraphRegionOp::getRegionKind(unsigned) { return RegionKind::Graph; }

}  // namespace test
