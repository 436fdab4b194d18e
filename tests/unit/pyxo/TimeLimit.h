#pragma once

#include <gtest/gtest.h>

#include <ctime>

namespace pyxo {

/// Fails the test if it uses more than ten seconds of CPU time while this object exists. The tests need about
/// one second, so they only exceed the limit if their time no longer grows linearly. The sanitizers make the
/// tests much slower, so there is no limit with them.
class TimeLimit {
public:
  ~TimeLimit() {
#ifndef __SANITIZE_ADDRESS__
    EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC);
#endif
  }

private:
  std::clock_t start = std::clock();
};

}  // namespace pyxo
