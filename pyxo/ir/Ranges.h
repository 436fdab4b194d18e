#pragma once

#include <cstdint>
#include <optional>

#include "dosk/ArrayRef.h"
#include "dosk/SmallVector.h"
#include "pyxo/ir/Block.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Region.h"
#include "pyxo/ir/Value.h"

// Views of the parts of operations: values, types, regions and blocks. All views are small, are passed by
// copy, and can be sliced. A view is valid as long as its elements stay at their address.

namespace pyxo {

namespace detail {

/// A view with random access. `Source` finds the elements: `get(index)` returns an element, and
/// `advance(count)` returns a source that begins `count` elements later.
template <class Derived, class Source, class Element>
class IndexedRange {
public:
  class iterator {
  public:
    using iterator_category = std::random_access_iterator_tag;
    using value_type = Element;
    using difference_type = std::ptrdiff_t;
    using pointer = void;
    using reference = Element;

    iterator() = default;
    iterator(Source source, std::ptrdiff_t index) : source(source), index(index) {}

    Element operator*() const { return source.get(index); }
    Element operator[](std::ptrdiff_t offset) const { return source.get(index + offset); }
    iterator &operator+=(std::ptrdiff_t offset) {
      index += offset;
      return *this;
    }
    iterator &operator-=(std::ptrdiff_t offset) { return *this += -offset; }
    iterator &operator++() { return *this += 1; }
    iterator &operator--() { return *this += -1; }
    iterator operator++(int) {
      iterator before = *this;
      ++*this;
      return before;
    }
    iterator operator--(int) {
      iterator before = *this;
      --*this;
      return before;
    }
    friend iterator operator+(iterator it, std::ptrdiff_t offset) { return it += offset; }
    friend iterator operator+(std::ptrdiff_t offset, iterator it) { return it += offset; }
    friend iterator operator-(iterator it, std::ptrdiff_t offset) { return it -= offset; }
    friend std::ptrdiff_t operator-(iterator left, iterator right) { return left.index - right.index; }
    friend bool operator==(iterator left, iterator right) { return left.index == right.index; }
    friend auto operator<=>(iterator left, iterator right) { return left.index <=> right.index; }

  private:
    Source source;
    std::ptrdiff_t index = 0;
  };

  IndexedRange() = default;
  IndexedRange(Source source, size_t count) : source(source), count(count) {}

  size_t size() const { return count; }
  bool empty() const { return count == 0; }
  /// Null past the end, since an unverified operation may have fewer parts than its class requires.
  Element operator[](size_t index) const {
    return index < count ? source.get(static_cast<std::ptrdiff_t>(index)) : Element();
  }
  Element front() const { return (*this)[0]; }
  Element back() const { return (*this)[count - 1]; }
  iterator begin() const { return iterator(source, 0); }
  iterator end() const { return iterator(source, static_cast<std::ptrdiff_t>(count)); }

  Derived slice(size_t start, size_t length) const {
    assert(start + length <= count && "slice past the end of the range");
    return Derived(source.advance(static_cast<std::ptrdiff_t>(start)), length);
  }
  // These functions accept any number. If it is larger than the range, "drop" returns an empty range, and
  // "take" returns the whole range.
  Derived drop_front(size_t number = 1) const { return take_back(count - std::min(number, count)); }
  Derived drop_back(size_t number = 1) const { return take_front(count - std::min(number, count)); }
  Derived take_front(size_t number = 1) const { return slice(0, std::min(number, count)); }
  Derived take_back(size_t number = 1) const {
    number = std::min(number, count);
    return slice(count - number, number);
  }

  template <class Other>
  friend bool operator==(const Derived &left, const Other &right) requires requires {
    right.begin(), right.size();
  }
  {
    if (left.size() != static_cast<size_t>(right.size()))
      return false;
    auto other = right.begin();
    for (Element element : left) {
      if (!(element == *other))
        return false;
      ++other;
    }
    return true;
  }

protected:
  const Source &getSource() const { return source; }

private:
  Source source;
  size_t count = 0;
};

/// Elements in an array. They are converted to `Element` when they are read.
template <class Stored, class Element>
struct ArraySource {
  Stored *first = nullptr;

  ArraySource advance(std::ptrdiff_t count) const { return {first + count}; }
  Element get(std::ptrdiff_t index) const {
    if constexpr (requires { Element(first[index].get()); })
      return Element(first[index].get());
    else if constexpr (std::is_pointer_v<Element> && !std::is_pointer_v<Stored>)
      return &first[index];
    else
      return Element(first[index]);
  }
};

/// The results of an operation. They are stored in reverse order.
struct ResultSource {
  ValueImpl *first = nullptr;

  ResultSource advance(std::ptrdiff_t count) const { return {first - count}; }
  OpResult get(std::ptrdiff_t index) const { return OpResult(first - index); }
};

/// Values from an array, from operands or from results. `bits` is an address; its two lowest bits say which
/// of the three it is.
struct ValueSource {
  enum Kind : uintptr_t { Values = 0, Operands = 1, Results = 2 };
  uintptr_t bits = 0;

  ValueSource() = default;
  ValueSource(const Value *values) : bits(reinterpret_cast<uintptr_t>(values) | Values) {}
  ValueSource(OpOperand *operands) : bits(reinterpret_cast<uintptr_t>(operands) | Operands) {}
  ValueSource(ValueImpl *results) : bits(reinterpret_cast<uintptr_t>(results) | Results) {}

  ValueSource advance(std::ptrdiff_t count) const {
    switch (bits & 3) {
    case Values:
      return asValues() + count;
    case Operands:
      return asOperands() + count;
    default:
      return asResults() - count;
    }
  }
  Value get(std::ptrdiff_t index) const {
    switch (bits & 3) {
    case Values:
      return asValues()[index];
    case Operands:
      return asOperands()[index].get();
    default:
      return Value(asResults() - index);
    }
  }

private:
  const Value *asValues() const { return reinterpret_cast<const Value *>(bits & ~uintptr_t(3)); }
  OpOperand *asOperands() const { return reinterpret_cast<OpOperand *>(bits & ~uintptr_t(3)); }
  ValueImpl *asResults() const { return reinterpret_cast<ValueImpl *>(bits & ~uintptr_t(3)); }
};

/// Types from an array, or the types of values.
struct TypeSource {
  const Type *types = nullptr;
  ValueSource values;

  TypeSource advance(std::ptrdiff_t count) const {
    return types ? TypeSource{types + count, {}} : TypeSource{nullptr, values.advance(count)};
  }
  Type get(std::ptrdiff_t index) const {
    if (types)
      return types[index];
    Value value = values.get(index);
    return value ? value.getType() : Type();
  }
};

}  // namespace detail

class TypeRange;

/// A range of values from an array, from operands or from results.
class ValueRange : public detail::IndexedRange<ValueRange, detail::ValueSource, Value> {
public:
  using IndexedRange::IndexedRange;
  ValueRange() = default;
  ValueRange(std::nullopt_t) {}
  ValueRange(dosk::ArrayRef<Value> values)
      : IndexedRange(detail::ValueSource(values.data()), values.size()) {}
  ValueRange(const dosk::SmallVectorImpl<Value> &values) : ValueRange(dosk::ArrayRef<Value>(values)) {}
  ValueRange(const std::vector<Value> &values) : ValueRange(dosk::ArrayRef<Value>(values)) {}
  ValueRange(dosk::ArrayRef<BlockArgument> arguments)
      : IndexedRange(detail::ValueSource(static_cast<const Value *>(arguments.data())), arguments.size()) {
    static_assert(sizeof(BlockArgument) == sizeof(Value));
  }
  /// A single value, which must exist longer than the range.
  ValueRange(const Value &value) : IndexedRange(detail::ValueSource(&value), 1) {}
  /// Refers to the elements of the list. Must not be used after the statement that contains the list.
  ValueRange(std::initializer_list<Value> values)
      : IndexedRange(detail::ValueSource(values.begin()), values.size()) {}

  TypeRange getTypes() const;
  const detail::ValueSource &getValueSource() const { return getSource(); }
};

/// All or some consecutive operands of an operation.
class OperandRange : public detail::IndexedRange<OperandRange, detail::ArraySource<OpOperand, Value>, Value> {
public:
  using IndexedRange::IndexedRange;
  OperandRange() = default;
  OperandRange(OpOperand *first, size_t count)
      : IndexedRange(detail::ArraySource<OpOperand, Value>{first}, count) {}

  operator ValueRange() const { return ValueRange(detail::ValueSource(getSource().first), size()); }
  TypeRange getTypes() const;
  OpOperand *getOperandStart() const { return getSource().first; }
  /// The index of the first operand in its operation. The range must not be empty.
  unsigned getBeginOperandIndex() const {
    assert(!empty() && "an empty range has no position");
    return getOperandStart()->getOperandNumber();
  }
};

/// All or some consecutive results of an operation.
class ResultRange : public detail::IndexedRange<ResultRange, detail::ResultSource, OpResult> {
public:
  using IndexedRange::IndexedRange;
  ResultRange() = default;

  operator ValueRange() const { return ValueRange(detail::ValueSource(getSource().first), size()); }
  TypeRange getTypes() const;
  bool use_empty() const {
    for (OpResult result : *this)
      if (!result.use_empty())
        return false;
    return true;
  }
};

/// A range of types from an array, or the types of a range of values.
class TypeRange : public detail::IndexedRange<TypeRange, detail::TypeSource, Type> {
public:
  using IndexedRange::IndexedRange;
  TypeRange() = default;
  TypeRange(dosk::ArrayRef<Type> types) : IndexedRange(detail::TypeSource{types.data(), {}}, types.size()) {}
  TypeRange(const dosk::SmallVectorImpl<Type> &types) : TypeRange(dosk::ArrayRef<Type>(types)) {}
  TypeRange(const std::vector<Type> &types) : TypeRange(dosk::ArrayRef<Type>(types)) {}
  /// A single type, which must exist longer than the range.
  TypeRange(const Type &type) : IndexedRange(detail::TypeSource{&type, {}}, 1) {}
  /// Refers to the elements of the list. Must not be used after the statement that contains the list.
  TypeRange(std::initializer_list<Type> types)
      : IndexedRange(detail::TypeSource{types.begin(), {}}, types.size()) {}
  /// The types of values. Explicit, so that builders don't accept values where they need types.
  template <class Values>
  requires std::is_same_v<Values, ValueRange> || std::is_same_v<Values, OperandRange> ||
      std::is_same_v<Values, ResultRange>
  explicit TypeRange(const Values &values)
      : IndexedRange(detail::TypeSource{nullptr, ValueRange(values).getValueSource()}, values.size()) {}
};

inline TypeRange ValueRange::getTypes() const { return TypeRange(*this); }
inline TypeRange OperandRange::getTypes() const { return TypeRange(*this); }
inline TypeRange ResultRange::getTypes() const { return TypeRange(*this); }

/// Operands in groups. `sizes` is an array with the size of each group. Groups that would exceed the operands
/// are shortened.
class PYXO_EXPORT OperandRangeRange {
public:
  OperandRangeRange(OperandRange operands, Attribute sizes);

  size_t size() const { return groups.size(); }
  bool empty() const { return groups.empty(); }
  OperandRange operator[](size_t index) const { return groups[index]; }
  const OperandRange *begin() const { return groups.begin(); }
  const OperandRange *end() const { return groups.end(); }

private:
  dosk::SmallVector<OperandRange, 4> groups;
};

class MutableOperandRangeRange;

/// A group of operands that can be edited. Each edit also updates the arrays of segment sizes that were
/// passed to the constructor. Valid until the operands are changed in another way.
class PYXO_EXPORT MutableOperandRange {
public:
  /// The index of this group in an array of segment sizes, and the attribute that stores the array.
  using OperandSegment = std::pair<unsigned, NamedAttribute>;

  /// If the group exceeds the existing operands, shortens it.
  MutableOperandRange(Operation *owner, unsigned start, unsigned length,
                      dosk::ArrayRef<OperandSegment> segments = {});
  explicit MutableOperandRange(Operation *owner);

  void append(ValueRange values);
  void assign(ValueRange values);
  void assign(Value value);
  void insert(unsigned index, ValueRange values);
  void erase(unsigned subStart, unsigned subLength = 1);
  void clear();

  unsigned size() const { return length; }
  bool empty() const { return length == 0; }
  Operation *getOwner() const { return owner; }
  OperandRange getAsOperandRange() const;
  operator OperandRange() const { return getAsOperandRange(); }
  operator ValueRange() const { return getAsOperandRange(); }
  /// Splits the group into smaller ones. `sizes` is an attribute with the length of each. Edits of the new
  /// groups also update this attribute.
  MutableOperandRangeRange split(NamedAttribute sizes) const;

  OpOperand &operator[](unsigned index) const;
  OpOperand *begin() const;
  OpOperand *end() const;

private:
  friend class MutableOperandRangeRange;

  void updateLength(unsigned newLength);

  Operation *owner;
  unsigned start;
  unsigned length;
  dosk::SmallVector<OperandSegment, 1> segments;
};

/// Operands in groups. An attribute of the operation stores the size of each group. Each access computes the
/// group again, so all groups can be edited one after the other.
class PYXO_EXPORT MutableOperandRangeRange {
  struct Source {
    const MutableOperandRangeRange *range = nullptr;
    MutableOperandRange get(std::ptrdiff_t index) const { return (*range)[static_cast<size_t>(index)]; }
  };

public:
  using iterator = detail::IndexedRange<MutableOperandRangeRange, Source, MutableOperandRange>::iterator;

  MutableOperandRangeRange(const MutableOperandRange &all, NamedAttribute sizes);

  size_t size() const { return count; }
  bool empty() const { return count == 0; }
  MutableOperandRange operator[](size_t index) const;
  iterator begin() const { return iterator(Source{this}, 0); }
  iterator end() const { return iterator(Source{this}, static_cast<std::ptrdiff_t>(count)); }

private:
  MutableOperandRange all;
  NamedAttribute sizes;
  size_t count;
  /// The number of operands after the last group. Edits of the groups don't change this number.
  unsigned operandsBehind;
};

namespace detail {

/// Regions in an operation or in an `OperationState`.
struct RegionSource {
  Region *inPlace = nullptr;
  const std::unique_ptr<Region> *owned = nullptr;

  RegionSource advance(std::ptrdiff_t count) const {
    return owned ? RegionSource{nullptr, owned + count} : RegionSource{inPlace + count, nullptr};
  }
  Region *get(std::ptrdiff_t index) const { return owned ? owned[index].get() : inPlace + index; }
};

}  // namespace detail

class RegionRange : public detail::IndexedRange<RegionRange, detail::RegionSource, Region *> {
public:
  using IndexedRange::IndexedRange;
  RegionRange() = default;
  RegionRange(dosk::MutableArrayRef<Region> regions)
      : IndexedRange(detail::RegionSource{regions.data(), nullptr}, regions.size()) {}
  RegionRange(const dosk::SmallVectorImpl<std::unique_ptr<Region>> &regions)
      : IndexedRange(detail::RegionSource{nullptr, regions.begin()}, regions.size()) {}
};

/// All or some consecutive successors of an operation.
class SuccessorRange
    : public detail::IndexedRange<SuccessorRange, detail::ArraySource<BlockOperand, Block *>, Block *> {
public:
  using IndexedRange::IndexedRange;
  SuccessorRange() = default;
  SuccessorRange(BlockOperand *first, size_t count)
      : IndexedRange(detail::ArraySource<BlockOperand, Block *>{first}, count) {}

  BlockOperand *getSuccessorStart() const { return getSource().first; }
};

namespace detail {

struct BlockSource {
  Block *const *blocks = nullptr;
  BlockOperand *successors = nullptr;

  BlockSource advance(std::ptrdiff_t count) const {
    return successors ? BlockSource{nullptr, successors + count} : BlockSource{blocks + count, nullptr};
  }
  Block *get(std::ptrdiff_t index) const { return successors ? successors[index].get() : blocks[index]; }
};

}  // namespace detail

class BlockRange : public detail::IndexedRange<BlockRange, detail::BlockSource, Block *> {
public:
  using IndexedRange::IndexedRange;
  BlockRange() = default;
  BlockRange(dosk::ArrayRef<Block *> blocks)
      : IndexedRange(detail::BlockSource{blocks.data(), nullptr}, blocks.size()) {}
  BlockRange(const dosk::SmallVectorImpl<Block *> &blocks) : BlockRange(dosk::ArrayRef<Block *>(blocks)) {}
  BlockRange(std::initializer_list<Block *> blocks)
      : IndexedRange(detail::BlockSource{blocks.begin(), nullptr}, blocks.size()) {}
  BlockRange(SuccessorRange successors)
      : IndexedRange(detail::BlockSource{nullptr, successors.getSuccessorStart()}, successors.size()) {}
};

}  // namespace pyxo
