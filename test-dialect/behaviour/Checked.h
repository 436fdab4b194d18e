#pragma once

#include "pyxo/text/AsmPrinter.h"
#include "pyxo/text/FieldParser.h"

namespace test {

/// An integer in a class of its own. Tests that a hand-written C++ class can be a parameter of an IR type.
struct CustomParam {
  int value = 0;

  friend bool operator==(const CustomParam &, const CustomParam &) = default;
  friend dosk::hash_code hash_value(const CustomParam &param) { return dosk::hash_value(param.value); }
  friend pyxo::AsmPrinter &operator<<(pyxo::AsmPrinter &printer, const CustomParam &param) {
    return printer << param.value;
  }
};

}  // namespace test

template <>
struct pyxo::FieldParser<::test::CustomParam, ::test::CustomParam> {
  template <class ParserT>
  static dosk::FailureOr<::test::CustomParam> parse(ParserT &parser) {
    ::test::CustomParam param;
    if (parser.parseInteger(param.value))
      return dosk::failure();
    return param;
  }
};
