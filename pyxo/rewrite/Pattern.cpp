#include "pyxo/rewrite/Pattern.h"

#include <algorithm>
#include <unordered_map>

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
  /// By the model behind a name; the patterns for any operation are merged in.
  std::unordered_map<const OperationName::Impl *, std::vector<const RewritePattern *>> byName;
  std::vector<const RewritePattern *> forAny;
};

FrozenRewritePatternSet::FrozenRewritePatternSet() : impl(std::make_shared<Impl>()) {}
FrozenRewritePatternSet::~FrozenRewritePatternSet() = default;
FrozenRewritePatternSet::FrozenRewritePatternSet(const FrozenRewritePatternSet &) = default;
FrozenRewritePatternSet &FrozenRewritePatternSet::operator=(const FrozenRewritePatternSet &) = default;

FrozenRewritePatternSet::FrozenRewritePatternSet(RewritePatternSet &&patterns) {
  auto frozen = std::make_shared<Impl>();
  frozen->patterns = std::move(patterns.getNativePatterns());

  std::vector<const RewritePattern *> sorted;
  for (const auto &pattern : frozen->patterns)
    sorted.push_back(pattern.get());
  std::stable_sort(sorted.begin(), sorted.end(), [](const RewritePattern *left, const RewritePattern *right) {
    return left->getBenefit() > right->getBenefit();
  });

  for (const RewritePattern *pattern : sorted)
    if (pattern->getRootKind())
      frozen->byName[pattern->getRootKind()->getImpl()];
  for (const RewritePattern *pattern : sorted) {
    if (pattern->getRootKind()) {
      frozen->byName[pattern->getRootKind()->getImpl()].push_back(pattern);
      continue;
    }
    frozen->forAny.push_back(pattern);
    for (auto &[name, list] : frozen->byName)
      list.push_back(pattern);
  }
  impl = std::move(frozen);
}

ArrayRef<const RewritePattern *> FrozenRewritePatternSet::getPatternsFor(OperationName name) const {
  auto found = impl->byName.find(name.getImpl());
  return found == impl->byName.end() ? impl->forAny : found->second;
}

bool FrozenRewritePatternSet::empty() const { return impl->patterns.empty(); }

}  // namespace pyxo
