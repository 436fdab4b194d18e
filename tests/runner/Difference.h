#pragma once

#include <string>

namespace pyxo::tests {

/// Compares two texts line by line. Common lines begin with a blank, lines of the first text with "-", and
/// lines of the second text with "+".
std::string describeDifference(const std::string &expected, const std::string &actual);

}  // namespace pyxo::tests
