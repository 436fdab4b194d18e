/*
 * Compares the names from getTypeName with the spelling in source code, including namespaces,
 * template arguments and the anonymous namespace. The types used here, apart from StringRef and
 * the integers, are only declared, so getTypeName must not need a complete type.
 */
#include "dosk/TypeName.h"

#include <gtest/gtest.h>

using namespace dosk;

namespace pyxo::detail {

template <class T>
struct DenseArrayAttrImpl;

}  // namespace pyxo::detail

struct Bare;

namespace {

struct Local;
template <class T>
struct Wrapper;

}  // namespace

TEST(TypeName, IsSpelledAsInSourceCode) {
  // The fixed-width integers are aliases, so their names have to be restored: int8_t, for example,
  // usually stands for signed char, but must appear as int8_t. In a nested name, each level keeps
  // its own namespace.
  struct {
    StringRef name, expected;
  } cases[] = {
      {getTypeName<Bare>(), "Bare"},
      {getTypeName<StringRef>(), "dosk::StringRef"},
      {getTypeName<Local>(), "(anonymous namespace)::Local"},
      {getTypeName<Wrapper<Local>>(), "(anonymous namespace)::Wrapper<(anonymous namespace)::Local>"},
      {getTypeName<pyxo::detail::DenseArrayAttrImpl<int8_t>>(), "pyxo::detail::DenseArrayAttrImpl<int8_t>"},
      {getTypeName<pyxo::detail::DenseArrayAttrImpl<int16_t>>(), "pyxo::detail::DenseArrayAttrImpl<int16_t>"},
      {getTypeName<pyxo::detail::DenseArrayAttrImpl<int32_t>>(), "pyxo::detail::DenseArrayAttrImpl<int32_t>"},
      {getTypeName<pyxo::detail::DenseArrayAttrImpl<int64_t>>(), "pyxo::detail::DenseArrayAttrImpl<int64_t>"},
      {getTypeName<pyxo::detail::DenseArrayAttrImpl<bool>>(), "pyxo::detail::DenseArrayAttrImpl<bool>"},
  };
  for (const auto &[name, expected] : cases)
    EXPECT_EQ(name, expected);
}
