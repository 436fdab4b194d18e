/*
 * Gives the printer aliases for some attributes and types, and stores the binary resources that
 * the dialect's text refers to. Attribute aliases come from two tables searched by string value,
 * type aliases from checks on the type itself. Resources go through a blob manager interface: a
 * key is declared first, its data is filled in when the resource is parsed, and it is written
 * again on printing. `addTextInterfaces` creates both interfaces and links the one to the other.
 */
#include "pyxo/text/OpAsmDialectInterface.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/TestDialectInterfaces.h"
#include "test-dialect/attributes/Aliases.h"
#include "test-dialect/behaviour/Elements.h"
#include "test-dialect/behaviour/Recursive.h"
#include "test-dialect/types/Compound.h"
#include "test-dialect/types/Recursive.h"

using namespace pyxo;

namespace test {

namespace {

using ResourceHandle = TestDialectResourceBlobHandle;
using TestResourceBlobManagerInterface = ResourceBlobManagerDialectInterfaceBase<ResourceHandle>;

// A row of the tables below: the string value to look for and the alias proposed for it. Both
// refer to literals, so they own nothing.
struct NamedText {
  dosk::StringRef text;
  dosk::StringRef alias;
};

// Aliases that are not valid names, end in digits, or are used twice. The printer turns them into valid,
// unique names.

constexpr NamedText nestedAliases[] = {
    {"alias_test:trailing_digit_conflict_base", "unique_base"},
    {"alias_test:trailing_digit_conflict_base_conflict", "unique_base"},
    {"alias_test:trailing_digit_conflict_base1", "unique_base1"},
};

// The conflicts are deliberate. The rows ending in `_b` and `_c` both propose
// `test_alias_conflict0`, for example, and the row ending in `_e` proposes
// `test_alias_conflict0_1`, which looks like a name made unique by a suffix.
constexpr NamedText stringAliases[] = {
    {"alias_test:dot_in_name", "test.alias"},
    {"alias_test:trailing_digit", "test_alias0"},
    {"alias_test:prefixed_digit", "0_test_alias"},
    {"alias_test:prefixed_symbol", "%test"},
    {"alias_test:tensor_encoding", "test_encoding"},
    {"alias_test:trailing_digit_conflict_a", "test_alias_conflict0_1_1_1"},
    {"alias_test:trailing_digit_conflict_b", "test_alias_conflict0"},
    {"alias_test:trailing_digit_conflict_c", "test_alias_conflict0"},
    {"alias_test:trailing_digit_conflict_d", "test_alias_conflict0_"},
    {"alias_test:trailing_digit_conflict_e", "test_alias_conflict0_1"},
    {"alias_test:trailing_digit_conflict_f", "test_alias_conflict0_1"},
    {"alias_test:trailing_digit_conflict_g", "test_alias_conflict0_1_"},
    {"alias_test:trailing_digit_conflict_h", "test_alias_conflict0_1_1"},
};

AliasResult writeAlias(dosk::StringRef alias, dosk::raw_ostream &stream) {
  stream << alias;
  return AliasResult::FinalAlias;
}

// Compares the whole text and takes the first match. Without a match nothing is written to the
// stream.
AliasResult findAlias(dosk::ArrayRef<NamedText> aliases, dosk::StringRef text, dosk::raw_ostream &stream) {
  for (const NamedText &candidate : aliases)
    if (candidate.text == text)
      return writeAlias(candidate.alias, stream);
  return AliasResult::NoAlias;
}

bool isTupleOfSimpleTypes(Type type) {
  auto tuple = dyn_cast<TupleType>(type);
  // Without the test for an empty tuple, the loop below would find no offending element and
  // `tuple<>` would get the alias too.
  if (!tuple || tuple.getTypes().empty())
    return false;
  for (Type element : tuple.getTypes())
    if (!isa<SimpleAType>(element))
      return false;
  return true;
}

struct TestOpAsmInterface : OpAsmDialectInterface {
  TestOpAsmInterface(Dialect *dialect, TestResourceBlobManagerInterface &blobs)
      : OpAsmDialectInterface(dialect), blobs(blobs) {}

  AliasResult getAlias(Attribute attribute, dosk::raw_ostream &stream) const final {
    // A nested alias attribute is looked up in its own table only. If its text is missing there,
    // the search does not go on to `stringAliases`.
    if (auto nested = dyn_cast<TestNestedAliasAttr>(attribute)) {
      auto text = dyn_cast<StringAttr>(Attribute(nested.getValue()));
      return text ? findAlias(nestedAliases, text.getValue(), stream) : AliasResult::NoAlias;
    }
    if (auto text = dyn_cast<StringAttr>(attribute))
      return findAlias(stringAliases, text.getValue(), stream);
    return AliasResult::NoAlias;
  }

  AliasResult getAlias(Type type, dosk::raw_ostream &stream) const final {
    if (isTupleOfSimpleTypes(type))
      return writeAlias("test_tuple", stream);
    // Only the unsigned type of width 8 gets this alias; a signed one or another width falls
    // through to the checks below.
    if (auto integer = dyn_cast<TestIntegerType>(type))
      if (integer.getSignedness() == TestIntegerType::SignednessSemantics::Unsigned &&
          integer.getWidth() == 8)
        return writeAlias("test_ui8", stream);
    if (auto recursive = dyn_cast<TestRecursiveType>(type))
      if (recursive.getName() == "type_to_alias")
        return writeAlias("testrec", stream);
    // Here the name of the type itself is the alias, whatever it is, whereas the type above needs
    // one particular name.
    if (auto recursive = dyn_cast<TestRecursiveAliasType>(type))
      return writeAlias(recursive.getName(), stream);
    return AliasResult::NoAlias;
  }

  // Resources.

  dosk::FailureOr<AsmDialectResourceHandle> declareResource(dosk::StringRef key) const final {
    // Makes an entry from the key alone, without data. `parseResource` supplies the data later
    // under the entry's key.
    return AsmDialectResourceHandle(blobs.insert(key));
  }
  std::string getResourceKey(const AsmDialectResourceHandle &handle) const final {
    return ResourceHandle(handle).getKey().str();
  }
  dosk::LogicalResult parseResource(AsmParsedResourceEntry &entry) const final {
    dosk::FailureOr<AsmResourceBlob> blob = entry.parseAsBlob();
    // On failure the manager is left unchanged, so the entry keeps the state it had.
    if (failed(blob))
      return dosk::failure();
    blobs.getBlobManager().update(entry.getKey(), std::move(*blob));
    return dosk::success();
  }
  void buildResources(Operation *, const dosk::SetVector<AsmDialectResourceHandle> &handles,
                      AsmResourceBuilder &builder) const final {
    // Handles of another kind are skipped, and so are entries that have no data. The `classof`
    // test comes first because the conversion to `ResourceHandle` is valid only for handles of
    // that kind.
    for (const AsmDialectResourceHandle &handle : handles)
      if (const AsmResourceBlob *blob =
              ResourceHandle::classof(handle) ? ResourceHandle(handle).getBlob() : nullptr)
        builder.buildBlob(ResourceHandle(handle).getKey(), *blob);
  }

private:
  // Not owned. The dialect receives this interface as well and has to keep it alive as long as
  // this object uses it.
  TestResourceBlobManagerInterface &blobs;
};

}  // namespace

void addTextInterfaces(TestDialect &dialect) {
  auto blobs = std::make_unique<TestResourceBlobManagerInterface>(&dialect);
  // `*blobs` must be read before the pointer is moved below. The move hands over ownership but
  // leaves the object at its address, so the reference stays valid.
  auto text = std::make_unique<TestOpAsmInterface>(&dialect, *blobs);
  dialect.addInterface(std::move(blobs));
  dialect.addInterface(std::move(text));
}

}  // namespace test
