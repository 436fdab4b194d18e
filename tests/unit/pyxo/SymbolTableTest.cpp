#include "pyxo/ir/SymbolTable.h"

#include "SmallDialect.h"
#include "pyxo/interfaces/SymbolUserOpInterface.h"

using namespace pyxo;

namespace {

struct Scope : SmallOp<Scope, OpTrait::SymbolTable> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.table"; }
};

struct Named : SmallOp<Named> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.named"; }
};

/// An operation that checks whether the symbol in its attribute "ref" exists. `asked` counts these checks.
struct User : SmallOp<User, SymbolUserOpInterface::Trait> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.user"; }
  static inline unsigned asked = 0;
  dosk::LogicalResult verifySymbolUses(SymbolTableCollection &tables) const {
    ++asked;
    auto reference = getOperation()->getAttrOfType<SymbolRefAttr>("ref");
    if (tables.lookupNearestSymbolFrom(getOperation(), reference))
      return dosk::success();
    return emitOpError("names nothing");
  }
};

/// All tests use this program:
///   t.table { @a, t.table @inner { @b, @a, user of @inner::@b and @a }, user of @inner::@b and @a }
class SymbolTableTest : public SmallDialectTest<Scope, Named, User> {
protected:
  SymbolTableTest() {
    outer = makeTable("");
    outerA = make<Named>(outer, "a");
    inner = makeTable("inner", outer);
    innerB = make<Named>(inner, "b");
    innerA = make<Named>(inner, "a");
    for (Operation *table : {outer, inner})
      users.push_back(make<User>(table, ""));
    for (Operation *user : users) {
      user->setAttr("ref", refer("inner", "b"));
      user->setAttr("deep", builder.getArrayAttr({refer("a"), TypeAttr::get(i32)}));
    }
  }
  ~SymbolTableTest() override { outer->destroy(); }

  Operation *makeTable(dosk::StringRef name, Operation *parent = nullptr) {
    Operation *table = make<Scope>(parent, name, 1);
    table->getRegion(0).emplaceBlock();
    return table;
  }
  template <class OpT>
  Operation *make(Operation *parent, dosk::StringRef name, unsigned regions = 0) {
    parent ? builder.setInsertionPointToEnd(&parent->getRegion(0).front()) : builder.clearInsertionPoint();
    Operation *op = builder.create<OpT>(location, TypeRange(), ValueRange(), regions);
    if (!name.empty())
      op->setAttr("sym_name", builder.getStringAttr(name));
    return op;
  }
  SymbolRefAttr refer(dosk::StringRef root) { return SymbolRefAttr::get(&context, root); }
  SymbolRefAttr refer(dosk::StringRef root, dosk::StringRef nested) {
    return SymbolRefAttr::get(&context, root, FlatSymbolRefAttr::get(&context, nested));
  }

  Operation *outer, *outerA, *inner, *innerB, *innerA;
  std::vector<Operation *> users;
};

TEST_F(SymbolTableTest, LookupSearchesOutwardsAndFollowsNestedReferences) {
  struct Case {
    Operation *from;
    SymbolRefAttr reference;
    Operation *found;
  } cases[] = {
      {innerB, refer("a"), innerA},      {outerA, refer("a"), outerA},          {inner, refer("a"), innerA},
      {innerB, refer("inner"), inner},   {innerB, refer("inner", "b"), innerB}, {outer, refer("b"), nullptr},
      {outer, refer("a", "b"), nullptr},
  };
  SymbolTableCollection tables;
  for (const Case &test : cases) {
    EXPECT_EQ(SymbolTable::lookupNearestSymbolFrom(test.from, test.reference), test.found);
    EXPECT_EQ(tables.lookupNearestSymbolFrom(test.from, test.reference), test.found);
  }
}

TEST_F(SymbolTableTest, UsesInNestedAttributesAreFoundAndRenamed) {
  EXPECT_EQ(SymbolTable::getSymbolUses(innerB, outer).size(), 2u);
  EXPECT_EQ(SymbolTable::getSymbolUses(inner, outer).size(), 2u)
      << "used as the first part of a nested reference";
  ASSERT_EQ(SymbolTable::getSymbolUses(innerA, outer).size(), 1u) << "the other @a means another symbol";
  EXPECT_EQ(SymbolTable::getSymbolUses(innerA, outer)[0].user, users[1]);
  EXPECT_FALSE(SymbolTable::symbolKnownUseEmpty(innerA, outer));

  EXPECT_TRUE(succeeded(SymbolTable::replaceAllSymbolUses(innerA, builder.getStringAttr("z"), outer)));
  EXPECT_TRUE(SymbolTable::symbolKnownUseEmpty(innerA, outer));
  EXPECT_EQ(users[1]->getAttr("deep"), builder.getArrayAttr({refer("z"), TypeAttr::get(i32)}));
  EXPECT_EQ(users[0]->getAttr("deep"), builder.getArrayAttr({refer("a"), TypeAttr::get(i32)}));
  EXPECT_TRUE(succeeded(SymbolTable::replaceAllSymbolUses(innerB, builder.getStringAttr("a"), outer)));
  EXPECT_EQ(users[0]->getAttr("ref"), refer("inner", "a"));
  EXPECT_TRUE(succeeded(SymbolTable::replaceAllSymbolUses(outerA, builder.getStringAttr("y"), outer)));
  EXPECT_EQ(users[0]->getAttr("deep"), builder.getArrayAttr({refer("y"), TypeAttr::get(i32)}));
  EXPECT_EQ(users[0]->getAttr("ref"), refer("inner", "a")) << "the @a in it is another symbol";
}

TEST_F(SymbolTableTest, RefusesRenamingsThatChangeTheMeaningOfUses) {
  Operation *outerC = make<Named>(outer, "c");
  users[1]->setAttr("up", refer("c"));
  std::pair<Operation *, const char *> cases[] = {
      {outerC, "b"},  // A use in @inner would change from @c to @b, which is another symbol there.
      {innerB, "c"},  // A new inner @c would hide the outer @c, which is used there.
  };
  for (auto [symbol, newName] : cases) {
    errors.clear();
    EXPECT_TRUE(failed(SymbolTable::replaceAllSymbolUses(symbol, builder.getStringAttr(newName), outer)));
    EXPECT_EQ(errors.size(), 1u);
    EXPECT_EQ(users[1]->getAttr("up"), refer("c"));
    EXPECT_EQ(users[1]->getAttr("ref"), refer("inner", "b"));
  }
}

/// In the reference @b::@b, the first @b is the table, and the second @b is a symbol in this table.
TEST_F(SymbolTableTest, ATableAndItsSymbolMayShareAName) {
  std::tuple<Operation *, const char *, SymbolRefAttr> renamings[] = {{inner, "b", refer("b", "b")},
                                                                      {inner, "y", refer("y", "b")},
                                                                      {innerB, "y", refer("y", "y")},
                                                                      {innerB, "z", refer("y", "z")},
                                                                      {inner, "inner", refer("inner", "z")}};
  for (auto [symbol, newName, reference] : renamings) {
    StringAttr name = builder.getStringAttr(newName);
    EXPECT_TRUE(succeeded(SymbolTable::replaceAllSymbolUses(symbol, name, outer))) << newName;
    symbol->setAttr("sym_name", name);
    for (Operation *user : users) {
      EXPECT_EQ(user->getAttr("ref"), reference);
      EXPECT_EQ(SymbolTable::lookupNearestSymbolFrom(user, reference), innerB);
    }
  }
}

TEST_F(SymbolTableTest, ATableVerifiesItsSymbolsAndTheirUses) {
  User::asked = 0;
  EXPECT_EQ(getComplaint(outer), "");
  EXPECT_EQ(User::asked, 1u) << "a table checks only its own users, not those in nested tables";
  users[1]->setAttr("ref", refer("nobody"));
  EXPECT_EQ(getComplaint(inner), "'t.user' op names nothing");
  make<Named>(outer, "a");
  EXPECT_EQ(getComplaint(outer), "'t.named' op symbol 'a' is defined twice");
}

TEST_F(SymbolTableTest, VisibilityIsPublicByDefault) {
  using Visibility = SymbolTable::Visibility;
  EXPECT_EQ(SymbolTable::getSymbolVisibility(outerA), Visibility::Public);
  for (Visibility visibility : {Visibility::Private, Visibility::Nested, Visibility::Public}) {
    SymbolTable::setSymbolVisibility(outerA, visibility);
    EXPECT_EQ(SymbolTable::getSymbolVisibility(outerA), visibility);
    EXPECT_TRUE(succeeded(detail::verifySymbol(outerA)));
  }
  outerA->setAttr("sym_visibility", builder.getStringAttr("hidden"));
  EXPECT_TRUE(failed(detail::verifySymbol(outerA)));
  EXPECT_EQ(errors.back(),
            "'t.named' op invalid visibility 'hidden', expected 'public', 'private', or 'nested'");
}

}  // namespace
