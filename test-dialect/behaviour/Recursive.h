#pragma once

#include <atomic>

#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/Dialect.h"
#include "pyxo/ir/TypeTraits.h"
#include "test-dialect/Export.h"

// Types that can contain themselves. A type is created by its name; its body is set once, afterwards.

namespace test {

struct TestRecursiveTypeStorage : pyxo::TypeStorage {
  using KeyTy = dosk::StringRef;

  bool operator==(const KeyTy &key) const { return name == key; }
  static dosk::hash_code hashKey(const KeyTy &key) { return dosk::hash_value(key); }
  static TestRecursiveTypeStorage *construct(pyxo::StorageUniquer::StorageAllocator &allocator, KeyTy &&key) {
    auto *storage = new (allocator.allocate<TestRecursiveTypeStorage>()) TestRecursiveTypeStorage();
    storage->name = allocator.copyInto(key);
    return storage;
  }
  /// Sets the body. Fails if the type has another body already.
  dosk::LogicalResult mutate(pyxo::StorageUniquer::StorageAllocator &, pyxo::Type newBody) {
    if (pyxo::Type known = body)
      return dosk::success(known == newBody);
    body = newBody;
    setContentLevels(newBody.getLevels());
    return dosk::success();
  }

  dosk::StringRef name;
  /// Atomic, since other threads may read the body while it is set.
  std::atomic<pyxo::Type> body = pyxo::Type();
};

/// A type such as `!test.test_rec<name, test_rec<other, test_rec<name>>>`. The body is a type of this
/// dialect, written without the dialect's prefix.
class TEST_EXPORT TestRecursiveType
    : public pyxo::TypeBase<TestRecursiveType, TestRecursiveTypeStorage, pyxo::TypeTrait::IsMutable> {
public:
  static constexpr dosk::StringRef name = "test.recursive";
  using Base::Base;
  static TestRecursiveType get(pyxo::PYXOContext *context, dosk::StringRef name) {
    return Base::get(context, name);
  }

  dosk::StringRef getName() const { return getImpl()->name; }
  /// Null until the body is set.
  pyxo::Type getBody() const { return getImpl()->body; }
  dosk::LogicalResult setBody(pyxo::Type body) { return mutate(body); }

  // `parse` and `print` begin after the word "test_rec".
  static pyxo::Type parse(pyxo::DialectAsmParser &parser);
  using Base::print;
  void print(pyxo::DialectAsmPrinter &printer) const;
};

}  // namespace test
