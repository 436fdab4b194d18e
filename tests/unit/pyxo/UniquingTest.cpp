/*
 * Tests that attributes, types and operation names with equal parameters are one object within a
 * context, and how their storage treats these parameters. The classes at the top are small
 * storages and their handles, which `UniquingDialect` registers; a test must load this dialect
 * before it creates one of them. The tests cover moving, copying and destroying parameters,
 * visiting and replacing nested parts, bodies set after creation, large tables and several
 * threads.
 */
#include <gtest/gtest.h>

#include <thread>
#include <unordered_set>

#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/ir/Dialect.h"

namespace pyxo {
namespace {

/// Counts how often its objects are copied, and how many objects exist.
struct Counted {
  // The counters are static and shared by all objects, so a test that reads them depends on no
  // `Counted` being left over from before.
  static inline int copies = 0;
  static inline int living = 0;

  explicit Counted(int value) : value(value) { ++living; }
  Counted(const Counted &other) : value(other.value) { ++copies, ++living; }
  // A move counts as a new living object, because the object that was moved from still runs its
  // destructor.
  Counted(Counted &&other) noexcept : value(other.value) { ++living; }
  ~Counted() { --living; }

  int value;
};

/// A storage class that has a member `parameters`, but is not derived from `ParametricStorage`.
struct CountedStorage : AttributeStorage {
  using KeyTy = Counted;
  explicit CountedStorage(Counted &&counted) : parameters(std::move(counted)) {}
  // Equality and hash must use the same value, since a lookup finds an existing storage by both.
  bool operator==(const KeyTy &key) const { return parameters.value == key.value; }
  static dosk::hash_code hashKey(const KeyTy &key) { return dosk::hash_value(key.value); }
  // The key is moved on and not copied, which keeps `copies` at 0. The memory comes from the
  // allocator and not from plain `new`, so the destructor has to be run explicitly when the
  // context ends.
  static CountedStorage *construct(StorageUniquer::StorageAllocator &allocator, KeyTy &&key) {
    return new (allocator.allocate<CountedStorage>()) CountedStorage(std::move(key));
  }
  Counted parameters;
};

// Has two separate checks, and `getChecked` must run both: -1 is refused by `verifyInvariantsImpl`
// alone, and 100 by `verify` alone.
struct CountedAttr
    : detail::StorageUserBase<CountedAttr, Attribute, CountedStorage, detail::AttributeUniquer> {
  static constexpr dosk::StringRef name = "uniquing.counted";
  using Base::Base;
  static dosk::LogicalResult verifyInvariantsImpl(EmitErrorFn emitError, const Counted &counted) {
    return counted.value >= 0 ? dosk::success() : emitOptionalError(emitError, "negative");
  }
  static dosk::LogicalResult verify(EmitErrorFn emitError, const Counted &counted) {
    return counted.value < 100 ? dosk::success() : emitOptionalError(emitError, "too many");
  }
};

/// The storage of a type that is identified by its name. The body is set once, after the type was created.
struct RecursiveStorage : TypeStorage {
  using KeyTy = dosk::StringRef;
  explicit RecursiveStorage(dosk::StringRef name) : name(name) {}
  bool operator==(const KeyTy &key) const { return name == key; }
  static dosk::hash_code hashKey(const KeyTy &key) { return dosk::hash_value(key); }
  // The key refers to text of the caller, which may be gone later, so the storage keeps a copy
  // made by the allocator.
  static RecursiveStorage *construct(StorageUniquer::StorageAllocator &allocator, KeyTy &&key) {
    return new (allocator.allocate<RecursiveStorage>()) RecursiveStorage(allocator.copyInto(key));
  }
  // Setting the same body again succeeds, but a different one is refused and the old one stays.
  // The body is not part of the key, so changing it leaves the hash and the identity of the type
  // intact.
  dosk::LogicalResult mutate(StorageUniquer::StorageAllocator &, Type newBody) {
    if (body && body != newBody)
      return dosk::failure();
    body = newBody;
    return dosk::success();
  }
  dosk::StringRef name;
  Type body;
};

struct RecursiveType : detail::StorageUserBase<RecursiveType, Type, RecursiveStorage, detail::TypeUniquer> {
  static constexpr dosk::StringRef name = "uniquing.recursive";
  using Base::Base;
  dosk::LogicalResult setBody(Type body) { return Base::mutate(body); }
  Type getBody() const { return getImpl()->body; }
};

/// A storage whose parameters contain strings at different depths.
struct FieldsStorage
    : ParametricStorage<FieldsStorage, TypeStorage, dosk::ArrayRef<std::pair<dosk::StringRef, Type>>,
                        std::optional<dosk::ArrayRef<dosk::StringRef>>> {};
struct FieldsType : TypeBase<FieldsType, FieldsStorage> {
  static constexpr dosk::StringRef name = "uniquing.fields";
  using Base::Base;
  // Needs at least one field. In the same way, `getNote` needs a list of notes that is present and
  // not empty.
  dosk::StringRef getName() const { return getImpl()->get<0>().front().first; }
  dosk::StringRef getNote() const { return getImpl()->get<1>()->front(); }
};

/// A storage that contains an attribute and types, but defines no function that visits them.
struct HolderStorage : ParametricStorage<HolderStorage, AttributeStorage, StringAttr, std::vector<Type>,
                                         dosk::ArrayRef<TypeID>, dosk::ArrayRef<Type>> {};
struct HolderAttr : AttributeBase<HolderAttr, HolderStorage> {
  static constexpr dosk::StringRef name = "uniquing.holder";
  using Base::Base;
};

/// The storage of a type that is identified by an attribute. The body is set after the type was created.
struct ObjectStorage : ParametricStorage<ObjectStorage, TypeStorage, StringAttr> {
  // Unlike `RecursiveStorage`, this accepts a new body at any time.
  dosk::LogicalResult mutate(StorageUniquer::StorageAllocator &, Type newBody) {
    body = newBody;
    return dosk::success();
  }
  Type body;
};
struct ObjectType : TypeBase<ObjectType, ObjectStorage> {
  static constexpr dosk::StringRef name = "uniquing.object";
  using Base::Base;
  dosk::LogicalResult setBody(Type body) { return Base::mutate(body); }
};

struct UniquingDialect : Dialect {
  static constexpr dosk::StringRef getDialectNamespace() { return "uniquing"; }
  explicit UniquingDialect(PYXOContext *context)
      : Dialect(getDialectNamespace(), context, TypeID::get<UniquingDialect>()) {
    addAttributes<CountedAttr, HolderAttr>();
    addTypes<RecursiveType, FieldsType, ObjectType>();
  }
};

TEST(UniquingTest, ParametersAreMovedInAndDestroyedWithTheContext) {
  {
    // The inner scope destroys the context before the last check counts the living objects.
    PYXOContext context;
    context.getOrLoadDialect<UniquingDialect>();
    CountedAttr first = CountedAttr::get(&context, Counted(1));
    EXPECT_EQ(CountedAttr::get(&context, Counted(1)), first);
    EXPECT_EQ(Counted::copies, 0);
    // The one living object is the parameter in the storage. The second `get` found that storage,
    // and the temporary arguments are already destroyed.
    EXPECT_EQ(Counted::living, 1);
    EXPECT_EQ(CountedAttr::getChecked({}, &context, Counted(1)), first);
    EXPECT_FALSE(CountedAttr::getChecked({}, &context, Counted(-1)));
    EXPECT_FALSE(CountedAttr::getChecked({}, &context, Counted(100)));
  }
  EXPECT_EQ(Counted::living, 0);
}

TEST(UniquingTest, NestedTextInParametersIsCopied) {
  PYXOContext context;
  context.getOrLoadDialect<UniquingDialect>();
  // Takes the text by value, so the characters that `field` and `note` refer to are freed on
  // return. A storage that kept these references would read freed memory in the checks below.
  auto get = [&](std::string text) {
    std::pair<dosk::StringRef, Type> field(text, IndexType::get(&context));
    dosk::StringRef note = text;
    return FieldsType::get(&context, dosk::ArrayRef(field), dosk::ArrayRef<dosk::StringRef>(note));
  };
  std::string text = "longer than a string holds without the heap";
  FieldsType type = get(text);
  EXPECT_EQ(type.getName(), text);
  EXPECT_EQ(type.getNote(), text);
  // This call passes the same characters at another time and in another buffer, so the lookup must
  // compare the content and not the addresses.
  EXPECT_EQ(get(text), type);
}

TEST(UniquingTest, AttributesAndTypesInParametersAreVisited) {
  PYXOContext context;
  context.getOrLoadDialect<UniquingDialect>();
  Type index = IndexType::get(&context), none = NoneType::get(&context);
  // A `TypeID` is neither an attribute nor a type, so the visit must pass over this parameter.
  TypeID noPart = TypeID::get<int>();
  auto get = [&](dosk::StringRef name, Type first, Type second) -> Attribute {
    return HolderAttr::get(&context, StringAttr::get(&context, name), std::vector{first},
                           dosk::ArrayRef(noPart), dosk::ArrayRef(second));
  };
  Attribute holder = get("a", index, none);
  std::vector<Attribute> attributes;
  std::vector<Type> types;
  holder.walkImmediateSubElements([&](Attribute part) { attributes.push_back(part); },
                                  [&](Type part) { types.push_back(part); });
  EXPECT_EQ(attributes, std::vector<Attribute>{StringAttr::get(&context, "a")});
  // The types come in the order of the parameters, first those of the vector and then those of the
  // array.
  EXPECT_EQ(types, (std::vector<Type>{index, none}));
  // Replacements are handed out in the same order as the visit: `none` goes to the vector and
  // `index` to the array.
  EXPECT_EQ(holder.replaceImmediateSubElements({StringAttr::get(&context, "b")}, {none, index}),
            get("b", none, index));
  EXPECT_FALSE(holder.replaceImmediateSubElements({UnitAttr::get(&context)}, types))
      << "the parameter must be a StringAttr";
}

TEST(UniquingTest, MutableTypesMayContainThemselves) {
  PYXOContext context;
  context.getOrLoadDialect<UniquingDialect>();
  auto type = RecursiveType::get(&context, "list");
  // The type must exist before its body, because this tuple contains the type itself. That is why
  // the body can't be a part of the key.
  Type body = TupleType::get(&context, {type});
  EXPECT_TRUE(succeeded(type.setBody(body)));
  EXPECT_EQ(RecursiveType::get(&context, "list").getBody(), body);
  // The body is already the tuple, so another one is refused and must leave the tuple in place.
  EXPECT_TRUE(failed(type.setBody(type)));
  EXPECT_EQ(type.getBody(), body);

  auto object = ObjectType::get(&context, StringAttr::get(&context, "a"));
  EXPECT_TRUE(succeeded(object.setBody(object)));
  EXPECT_FALSE(object.replaceImmediateSubElements({StringAttr::get(&context, "b")}, {}))
      << "the new type would have no body";
}

TEST(UniquingTest, ManyAttributesStayUniqued) {
  PYXOContext context;
  constexpr int64_t count = 50000;
  Type type = IntegerType::get(&context, 64);
  std::unordered_set<Attribute> values;
  // The values are multiples of 2 to the power of 20, so their low 20 bits are all zero. A hash
  // that relied on the low bits would put them all in one place. The largest, 49999 * 1048576,
  // still fits in 64 bits.
  for (int64_t i = 0; i < count; ++i)
    values.insert(IntegerAttr::get(type, i << 20));
  EXPECT_EQ(values.size(), static_cast<size_t>(count));
  // Asks again after the table has grown to its full size: an attribute made early must still be
  // found, not created a second time.
  for (int64_t i = 0; i < count; ++i)
    EXPECT_TRUE(values.contains(IntegerAttr::get(type, i << 20)));
}

TEST(UniquingTest, ThreadsGetTheSameAttributesAndNames) {
  PYXOContext context;
  // Must come before the threads start, since they all create objects in this one context.
  context.enableMultithreading();
  constexpr int count = 2000;
  std::vector<std::pair<Attribute, OperationName>> made[4];
  std::vector<std::thread> threads;
  // Each thread fills its own vector, so the vectors need no lock; what the threads share is the
  // context.
  for (std::vector<std::pair<Attribute, OperationName>> &values : made)
    threads.emplace_back([&context, &values] {
      for (int i = 0; i < count; ++i) {
        // Gives 50 widths, from 200 to 249, so the threads ask for the same few types again and
        // again, while the arrays and names differ for each `i`.
        Type type = IntegerType::get(&context, 200 + i % 50);
        Attribute attribute = ArrayAttr::get(&context, {IntegerAttr::get(type, i), TypeAttr::get(type)});
        std::string text = "x." + std::to_string(i);
        OperationName name(text, &context);
        EXPECT_EQ(name.getStringRef(), text);
        values.emplace_back(attribute, name);
      }
    });
  // The vectors may be read only after all threads have ended.
  for (std::thread &thread : threads)
    thread.join();
  // The threads count `i` in the same order, so entries at the same position must be the same
  // attribute and name, whichever thread created them first.
  for (const std::vector<std::pair<Attribute, OperationName>> &values : made)
    EXPECT_EQ(values, made[0]);
}

TEST(UniquingTest, AttributesOfUnregisteredClassesEndTheProcess) {
  // The dialect is deliberately not loaded here, so the context doesn't know the class.
  // `EXPECT_DEATH` runs the call in a child process, which leaves the counters of `Counted` in
  // this one alone.
  PYXOContext context;
  EXPECT_DEATH(CountedAttr::get(&context, Counted(1)),
               "no loaded dialect has added the class of 'uniquing.counted'");
}

}  // namespace
}  // namespace pyxo
