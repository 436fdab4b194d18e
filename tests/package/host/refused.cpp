// Wrong definitions that would compile, but never work. For each of them, the libraries must report an error
// that says what to add.

#include "pyxo/interfaces/LinalgOp.h"
#include "pyxo/ir/OpHandle.h"
#include "pyxo/pass/Pass.h"
#include "pyxo/rewrite/DialectConversion.h"
#include "pyxo/text/AsmPrinter.h"

using namespace pyxo;

// The parts of an interface, written by hand: `Concept` is a table of function pointers that take
// the operation, and the two models are templates over the class that implements them.
struct CountInterfaceTraits {
  struct Concept {
    unsigned (*count)(const Concept *, Operation *);
  };
  template <class ConcreteOp>
  struct Model;
  template <class ConcreteModel>
  struct FallbackModel;
};
struct CountInterface : OpInterface<CountInterface, CountInterfaceTraits> {
  using InterfaceBase::InterfaceBase;
  template <class ConcreteOp>
  struct Trait : OpTrait::TraitBase<ConcreteOp, Trait> {};
};
// Declaring an interface compiles little of its templates. This use makes the compiler instantiate
// `isa` for it.
bool canCount(Operation *op) { return isa<CountInterface>(op); }

// The members are only declared. That is enough, because the compiler judges their signatures and
// access without seeing a body.
struct ShowOp : Op<ShowOp> {
  using Op::Op;
  OpFoldResult fold(int constants);
  dosk::LogicalResult verify(Operation *op);
  void print(OpAsmPrinter &printer, int depth);

private:
  dosk::LogicalResult verifyRegions();
  static void getCanonicalizationPatterns(RewritePatternSet &patterns, PYXOContext *context);
};
struct ShowPattern : OpConversionPattern<ShowOp> {};
// Binding the reference instantiates the hooks of `ShowOp`, along with what their initializer
// needs.
const OperationHooks &hooks = operationHooks<ShowOp>;

template <class Concrete>
class EvenTrait : public OpTrait::TraitBase<Concrete, EvenTrait> {
  static dosk::LogicalResult verifyTrait(Operation *op);
  static dosk::LogicalResult verifyRegionTrait(Operation *op);
  static dosk::LogicalResult foldTrait(Operation *op, dosk::ArrayRef<Attribute> constants,
                                       dosk::SmallVectorImpl<OpFoldResult> &results);
};
struct EvenOp : Op<EvenOp, EvenTrait> {
  using Op::Op;
};

template <class X>
bool check(Operation *op, dosk::SmallVectorImpl<OpFoldResult> &results) {
  // `&&` skips calls only at run time. The compiler still instantiates all four functions for `X`.
  return X::checksRegions() && succeeded(X::verifyInvariants(op)) &&
         succeeded(X::verifyRegionInvariants(op)) && succeeded(X::foldHook(op, {}, results));
}
// Nothing calls `check`, so its body is compiled for the two operations only because of these
// explicit instantiations.
template bool check<ShowOp>(Operation *op, dosk::SmallVectorImpl<OpFoldResult> &results);
template bool check<EvenOp>(Operation *op, dosk::SmallVectorImpl<OpFoldResult> &results);

struct LoopOp : Op<LoopOp, linalg::LinalgOp::Trait> {
  using Op::Op;
};
// Asking for the map makes the compiler build the entries for the interfaces of `LoopOp`.
detail::InterfaceMap getInterfaces() { return LoopOp::getInterfaceMap(); }

void walkByReference(Operation *op) {
  // The callback takes a reference, while the walks in the other hosts take the operation by value
  // or by pointer.
  op->walk([](Operation &) {});
}

struct ListStorage : ParametricStorage<ListStorage, TypeStorage, Type> {};
struct ListType : TypeBase<ListType, ListStorage> {
  using Base::Base;
  static constexpr dosk::StringRef name = "refused.list";
  void walkImmediateSubElements(detail::WalkAttributesFn, detail::WalkTypesFn) const;
  using Base::print;
  void print(AsmPrinter &printer) const;
};
// Instantiates the short printing form for `ListType`, which the registration below doesn't ask
// for by itself.
void printShortForm(AsmPrinter &printer, ListType type) { printer.printStrippedAttrOrType(type); }

struct HiddenType : TypeBase<HiddenType, TypeStorage> {
  using Base::Base;
  static constexpr dosk::StringRef name = "refused.hidden";
  void print(DialectAsmPrinter &printer) const;
};
struct CopiedType : TypeBase<HiddenType, TypeStorage> {
  using Base::Base;
  static constexpr dosk::StringRef name = "refused.copied";
};
struct CopiedOp : Op<ShowOp> {
  using Op::Op;
  static dosk::StringRef getOperationName() { return "refused.copied"; }
};
struct BareOp : Op<BareOp> {
  static dosk::StringRef getOperationName() { return "refused.bare"; }
};
struct MuteOp : Op<MuteOp> {
  using Op::Op;
  static dosk::StringRef getOperationName() { return "refused.mute"; }
  void print(OpAsmPrinter &printer);
};
struct RefusedDialect : Dialect {
  explicit RefusedDialect(PYXOContext *context) : Dialect("refused", context, TypeID::get<RefusedDialect>()) {
    // A constructor that isn't a template is compiled even if no dialect is ever created. Naming
    // the classes here is thus enough to instantiate their registration.
    addTypes<ListType, HiddenType, CopiedType>();
    addAttributes<HiddenType>();
    addOperations<CopiedOp, BareOp, MuteOp>();
  }
};

struct HalfPass : PassWrapper<HalfPass, OperationPass<>> {
  // A member needs a complete type, so this instantiates `Option` for `double`.
  Option<double> half{*this, "half", "Half of something"};
  void runOnOperation() override {}
};
