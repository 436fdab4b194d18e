#pragma once

#include "pyxo/ir/UniquedHandle.h"

namespace pyxo {

/// The type of a value. A handle that is cheap to copy; null means absent.
class PYXO_EXPORT Type : public detail::UniquedHandle<Type> {
public:
  using UniquedHandle::UniquedHandle;
  constexpr Type(std::nullptr_t) {}
  constexpr Type() = default;

  bool isIndex() const;
  bool isF32() const;
  bool isF64() const;
  bool isF80() const;
  /// Whether this is an integer type of any signedness. `index` is no integer type.
  bool isInteger() const;
  bool isInteger(unsigned width) const;
  bool isSignlessInteger() const;
  bool isSignlessInteger(unsigned width) const;
  bool isSignedInteger() const;
  bool isSignedInteger(unsigned width) const;
  bool isUnsignedInteger() const;
  bool isUnsignedInteger(unsigned width) const;
  bool isIntOrIndex() const;
  bool isIntOrFloat() const;
  bool isIntOrIndexOrFloat() const;
  /// Only for integer and float types.
  unsigned getIntOrFloatBitWidth() const;
};

using AbstractType = detail::AbstractClass<Type>;
using TypeStorage = detail::UniquedStorage<Type>;

namespace detail {
using TypeUniquer = HandleUniquer<Type>;
}

/// The base of type classes. A type without parameters uses `TypeStorage`. Other types name their own
/// storage:
///
///   struct AmountStorage : ParametricStorage<AmountStorage, TypeStorage, dosk::StringRef> {};
///   struct AmountType : TypeBase<AmountType, AmountStorage> {
///     using Base::Base;
///     static constexpr dosk::StringRef name = "money.amount";
///     dosk::StringRef getCurrency() const { return getImpl()->get<0>(); }
///   };
template <class Concrete, class Storage, template <class> class... Traits>
using TypeBase = detail::StorageUserBase<Concrete, Type, Storage, detail::TypeUniquer, Traits...>;

PYXO_EXPORT dosk::raw_ostream &operator<<(dosk::raw_ostream &stream, Type value);

}  // namespace pyxo
