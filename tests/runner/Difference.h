#pragma once

#include <string>

namespace pyxo::tests {

/// Compares two texts line by line. Returns all lines, with "-" before those that only the first text has,
/// and "+" before those that only the second text has.
std::string describeDifference(const std::string &expected, const std::string &actual);

}  // namespace pyxo::tests
