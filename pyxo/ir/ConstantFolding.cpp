/*
 * Computes integer constants from float constants by running a callback on the values. Both entry
 * points wrap their callback into one that takes a list, then call `fold`, which checks the
 * operands and chooses between single numbers and element constants. Whatever doesn't fit yields a
 * null attribute.
 */
#include "pyxo/ir/ConstantFolding.h"

#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/BuiltinTypes.h"

namespace pyxo {

using dosk::APFloat;
using dosk::APInt;
using dosk::ArrayRef;

namespace {

using Calculation = dosk::function_ref<APInt(ArrayRef<APFloat> values)>;

template <class AttributeT>
bool areAll(ArrayRef<Attribute> operands) {
  return std::all_of(operands.begin(), operands.end(),
                     [](Attribute operand) { return isa<AttributeT>(operand); });
}

Attribute foldNumbers(ArrayRef<Attribute> operands, Type resultType, Calculation calculate) {
  // The callback's integer is passed on unchanged, so its width has to suit the result type.
  if (!isa<IntegerType>(resultType) && !isa<IndexType>(resultType))
    return Attribute();
  dosk::SmallVector<APFloat, 2> values;
  for (Attribute operand : operands)
    values.push_back(cast<FloatAttr>(operand).getValue());
  return IntegerAttr::get(resultType, calculate(values));
}

Attribute foldElements(ArrayRef<Attribute> operands, Type resultType, Calculation calculate) {
  auto shape = dyn_cast<ShapedType>(resultType);
  if (!shape || !shape.hasStaticShape() ||
      (!isa<IntegerType>(shape.getElementType()) && !isa<IndexType>(shape.getElementType())))
    return Attribute();

  bool isSplat = true;
  size_t count = static_cast<size_t>(shape.getNumElements());
  dosk::SmallVector<ElementsIndexer, 2> indexers;
  for (Attribute operand : operands) {
    auto elements = cast<ElementsAttr>(operand);
    // This request fails if the elements can't be read as `APFloat`, which ends the folding.
    dosk::FailureOr<ElementsIndexer> indexer = elements.getValuesImpl(TypeID::get<APFloat>());
    // Some constants have more or fewer elements than their type says.
    if (failed(indexer) || (indexer->isSplat() ? indexer->size() == 0 : indexer->size() != count))
      return Attribute();
    // One operand that isn't a dense splat forces the calculation for each element.
    isSplat &= isa<DenseElementsAttr>(operand) && elements.isSplat();
    indexers.push_back(std::move(*indexer));
  }

  std::vector<APInt> results;
  // If all operands are splats, one calculation serves the whole shape: for 1000 elements the loop
  // runs once. For a shape without elements it doesn't run at all.
  for (size_t i = 0; i < (isSplat ? std::min<size_t>(count, 1) : count); ++i) {
    dosk::SmallVector<APFloat, 2> values;
    for (const ElementsIndexer &indexer : indexers)
      values.push_back(indexer.at<APFloat>(i));
    results.push_back(calculate(values));
  }
  return DenseElementsAttr::get(shape, ArrayRef<APInt>(results));
}

Attribute fold(ArrayRef<Attribute> operands, Type resultType, Calculation calculate) {
  if (!resultType || std::find(operands.begin(), operands.end(), Attribute()) != operands.end())
    return Attribute();
  // The first round tests `operands[0]` itself, so later rounds can cast it. Mixed types such as
  // f32 with f64 are refused.
  for (Attribute operand : operands)
    if (!isa<TypedAttr>(operand) ||
        cast<TypedAttr>(operand).getType() != cast<TypedAttr>(operands[0]).getType())
      return Attribute();
  if (areAll<FloatAttr>(operands))
    return foldNumbers(operands, resultType, calculate);
  return areAll<ElementsAttr>(operands) ? foldElements(operands, resultType, calculate) : Attribute();
}

}  // namespace

Attribute constFoldUnaryOp(Attribute operand, Type resultType,
                           dosk::function_ref<APInt(const APFloat &)> calculate) {
  // The single attribute becomes a list of one, so `values[0]` exists.
  return fold(operand, resultType, [&](ArrayRef<APFloat> values) { return calculate(values[0]); });
}

Attribute constFoldBinaryOp(Attribute left, Attribute right, Type resultType,
                            dosk::function_ref<APInt(const APFloat &, const APFloat &)> calculate) {
  // The order is kept, which matters for callbacks such as less-than.
  return fold({left, right}, resultType,
              [&](ArrayRef<APFloat> values) { return calculate(values[0], values[1]); });
}

}  // namespace pyxo
