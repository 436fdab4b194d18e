#include "pyxo/ir/Ranges.h"

#include "pyxo/ir/Operation.h"

namespace pyxo {

OperandRangeRange::OperandRangeRange(OperandRange operands, Attribute sizes) {
  auto array = dyn_cast<DenseI32ArrayAttr>(sizes);
  if (!array)
    return;
  size_t start = 0;
  for (int32_t size : array.asArrayRef()) {
    size_t length = std::min<size_t>(std::max(size, 0), operands.size() - start);
    groups.push_back(operands.slice(start, length));
    start += length;
  }
}

MutableOperandRange::MutableOperandRange(Operation *owner, unsigned start, unsigned length,
                                         dosk::ArrayRef<OperandSegment> segments)
    : owner(owner),
      start(std::min(start, owner->getNumOperands())),
      length(std::min(length, owner->getNumOperands() - this->start)),
      segments(segments.begin(), segments.end()) {}

MutableOperandRange::MutableOperandRange(Operation *owner)
    : MutableOperandRange(owner, 0, owner->getNumOperands()) {}

void MutableOperandRange::append(ValueRange values) { insert(length, values); }

void MutableOperandRange::assign(ValueRange values) {
  owner->setOperands(start, length, values);
  updateLength(static_cast<unsigned>(values.size()));
}

void MutableOperandRange::assign(Value value) { assign(ValueRange(value)); }

void MutableOperandRange::insert(unsigned index, ValueRange values) {
  if (values.empty())
    return;
  owner->insertOperands(start + index, values);
  updateLength(length + static_cast<unsigned>(values.size()));
}

void MutableOperandRange::erase(unsigned subStart, unsigned subLength) {
  assert(subStart + subLength <= length && "no such operands in the range");
  owner->eraseOperands(start + subStart, subLength);
  updateLength(length - subLength);
}

void MutableOperandRange::clear() {
  if (length)
    erase(0, length);
}

OperandRange MutableOperandRange::getAsOperandRange() const {
  return owner->getOperands().drop_front(start).take_front(length);
}

MutableOperandRangeRange MutableOperandRange::split(NamedAttribute sizes) const {
  return MutableOperandRangeRange(*this, sizes);
}

OpOperand &MutableOperandRange::operator[](unsigned index) const {
  assert(index < length && "past the end of the range");
  return owner->getOpOperand(start + index);
}
OpOperand *MutableOperandRange::begin() const { return owner->getOpOperands().data() + start; }
OpOperand *MutableOperandRange::end() const { return begin() + length; }

void MutableOperandRange::updateLength(unsigned newLength) {
  uint32_t change = newLength - length;
  length = newLength;
  if (!change)
    return;
  for (auto &[index, sizes] : segments) {
    auto old = dyn_cast<DenseI32ArrayAttr>(sizes.getValue());
    if (!old || index >= static_cast<size_t>(old.size()))
      continue;
    dosk::SmallVector<int32_t, 8> updated(old.asArrayRef().begin(), old.asArrayRef().end());
    // Adds unsigned numbers, since the sum may overflow: an unverified size can be any number.
    updated[index] = static_cast<int32_t>(static_cast<uint32_t>(updated[index]) + change);
    sizes.setValue(DenseI32ArrayAttr::get(owner->getContext(), updated));
    owner->setAttr(sizes.getName(), sizes.getValue());
  }
}

MutableOperandRangeRange::MutableOperandRangeRange(const MutableOperandRange &all, NamedAttribute sizes)
    : all(all), sizes(sizes), operandsBehind(all.owner->getNumOperands() - all.start - all.length) {
  auto array = dyn_cast<DenseI32ArrayAttr>(sizes.getValue());
  count = array ? array.size() : 0;
}

MutableOperandRange MutableOperandRangeRange::operator[](size_t index) const {
  assert(index < count && "past the end of the range");
  Operation *owner = all.owner;
  // Reads the arrays again, since edits of other groups may have changed them.
  auto getCurrent = [&](NamedAttribute old) {
    Attribute current = owner->getAttr(old.getName());
    return NamedAttribute(old.getName(), current ? current : old.getValue());
  };
  dosk::SmallVector<MutableOperandRange::OperandSegment, 2> segments;
  for (const auto &[number, old] : all.segments)
    segments.push_back({number, getCurrent(old)});
  segments.push_back({static_cast<unsigned>(index), getCurrent(sizes)});

  unsigned start = all.start, end = owner->getNumOperands() - operandsBehind, length = 0;
  auto array = dyn_cast<DenseI32ArrayAttr>(segments.back().second.getValue());
  for (size_t i = 0; i <= index; ++i) {
    start += length;
    bool isThere = array && i < static_cast<size_t>(array.size());
    length = std::min(isThere ? static_cast<unsigned>(std::max(array[i], 0)) : 0, end - start);
  }
  return MutableOperandRange(owner, start, length, segments);
}

}  // namespace pyxo
