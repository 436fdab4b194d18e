/*
 * Gives `CopyCount` its text form, a single keyword, and defines the counter that all its
 * instances share.
 */
#include "dialect/CopyCount.h"

#include "attributes/Aliases.h"

using namespace pyxo;

namespace test {

std::atomic<int> CopyCount::counter = 0;

dosk::raw_ostream &operator<<(dosk::raw_ostream &stream, const CopyCount &count) {
  return stream << count.value;
}

dosk::LogicalResult TestCopyCountAttr::verify(EmitErrorFn, CopyCount) { return dosk::success(); }

}  // namespace test

dosk::FailureOr<test::CopyCount> FieldParser<test::CopyCount>::parse(AsmParser &parser) {
  dosk::StringRef keyword;
  if (parser.parseAnyKeyword(keyword))
    return dosk::failure();
  // Copied, because the keyword does not own its characters.
  return test::CopyCount(keyword.str());
}
