#pragma once

#include <string>

namespace pyxo::tests {

/// The lines of both texts: those they share after a blank, what is only in the first after "-", what is only
/// in the second after "+".
std::string describeDifference(const std::string &expected, const std::string &actual);

}  // namespace pyxo::tests
