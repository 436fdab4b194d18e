#pragma once

#include "pyxo/ir/DialectResources.h"
#include "test-dialect/TestDialect.h"

namespace test {

/// Refers to data that the dialect stores outside its attributes.
using TestDialectResourceBlobHandle = pyxo::DialectResourceBlobHandle<TestDialect>;

}  // namespace test
