#pragma once

#include "dialect/TestDialect.h"
#include "pyxo/ir/DialectResources.h"

namespace test {

/// Refers to data that the dialect keeps outside its attributes.
using TestDialectResourceBlobHandle = pyxo::DialectResourceBlobHandle<TestDialect>;

}  // namespace test
