#pragma once

#include <atomic>

#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/Dialect.h"
#include "pyxo/ir/TypeTraits.h"
#include "test-dialect/Export.h"

// Types that may contain themselves: a name makes the type, and its body, another type, is set once after
// that.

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
  /// Fails when there is another body already.
  dosk::LogicalResult mutate(pyxo::StorageUniquer::StorageAllocator &, pyxo::Type newBody) {
    if (pyxo::Type known = body)
      return dosk::success(known == newBody);
    body = newBody;
    setContent(newBody.getLevels());
    return dosk::success();
  }

  dosk::StringRef name;
  /// Others may read it while it is set.
  std::atomic<pyxo::Type> body = pyxo::Type();
};

/// !test.test_rec<name, test_rec<other, test_rec<name>>>: the body is a type of the dialect, without its
/// prefix.
class TEST_EXPORT TestRecursiveType
    : public pyxo::TypeBase<TestRecursiveType, TestRecursiveTypeStorage, pyxo::TypeTrait::IsMutable> {
public:
  static constexpr dosk::StringRef name = "test.recursive";
  using Base::Base;
  static TestRecursiveType get(pyxo::PYXOContext *context, dosk::StringRef name) {
    return Base::get(context, name);
  }

  dosk::StringRef getName() const { return getImpl()->name; }
  /// Null while nobody has set it.
  pyxo::Type getBody() const { return getImpl()->body; }
  dosk::LogicalResult setBody(pyxo::Type body) { return mutate(body); }

  // What follows the word "test_rec".
  static pyxo::Type parse(pyxo::DialectAsmParser &parser);
  void print(pyxo::DialectAsmPrinter &printer) const;
};

}  // namespace test
