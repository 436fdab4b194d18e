/*
 * Sorts patterns by benefit and builds a list for each root name once, when a set is frozen, so
 * that a lookup is one search in a map. The lists hold plain pointers to patterns owned by the
 * same `Impl`. Copies of the set share it, which keeps the pointers valid.
 */
#include "pyxo/rewrite/Pattern.h"

#include <algorithm>

#include "pyxo/ir/PointerMap.h"

namespace pyxo {

using dosk::ArrayRef;
using dosk::StringRef;

Pattern::Pattern(StringRef rootName, PatternBenefit benefit, PYXOContext *context,
                 ArrayRef<StringRef> generatedNames)
    : Pattern(MatchAnyOpTypeTag(), benefit, context, generatedNames) {
  root = OperationName(rootName, context);
}

Pattern::Pattern(MatchAnyOpTypeTag, PatternBenefit benefit, PYXOContext *context,
                 ArrayRef<StringRef> generatedNames)
    : benefit(benefit), context(context) {
  for (StringRef name : generatedNames)
    generated.push_back(OperationName(name, context));
}

RewritePattern::~RewritePattern() = default;
void RewritePattern::anchor() {}

struct FrozenRewritePatternSet::Impl {
  std::vector<std::unique_ptr<RewritePattern>> patterns;
  /// Maps each operation name to the patterns that can match it. They include the patterns for any operation.
  detail::PointerMap<std::vector<const RewritePattern *>> byName;
  std::vector<const RewritePattern *> forAny;
};

FrozenRewritePatternSet::FrozenRewritePatternSet() : impl(std::make_shared<Impl>()) {}

FrozenRewritePatternSet::FrozenRewritePatternSet(RewritePatternSet &&patterns) {
  auto frozen = std::make_shared<Impl>();
  frozen->patterns = std::move(patterns.getNativePatterns());

  // Must come before `select`, which keeps this order. Patterns with equal benefit stay in the
  // order in which they were added.
  std::ranges::stable_sort(frozen->patterns, std::ranges::greater(),
                           [](const auto &pattern) { return pattern->getBenefit(); });

  auto select = [&](std::optional<OperationName> root) {
    std::vector<const RewritePattern *> selected;
    for (const auto &pattern : frozen->patterns)
      if (!pattern->getRootKind() || pattern->getRootKind() == root)
        selected.push_back(pattern.get());
    return selected;
  };
  frozen->forAny = select(std::nullopt);
  // For example, with A for `x` (benefit 1), B for any operation (2) and C for `x` (3), the list
  // of `x` is C, B, A, and `forAny` is B. The list is made at C, and A finds it there.
  for (const auto &pattern : frozen->patterns)
    if (std::optional<OperationName> root = pattern->getRootKind();
        root && !frozen->byName.find(root->getAsOpaquePointer()))
      frozen->byName.insert(root->getAsOpaquePointer(), select(root));
  impl = std::move(frozen);
}

ArrayRef<const RewritePattern *> FrozenRewritePatternSet::getPatternsFor(OperationName name) const {
  // A name that is no pattern's root has no entry, but the patterns for any operation still apply.
  const std::vector<const RewritePattern *> *found = impl->byName.find(name.getAsOpaquePointer());
  return found ? *found : impl->forAny;
}

}  // namespace pyxo
