#pragma once

namespace test {

class TestDialect;

// The dialect's interfaces. Each function adds some of them to the dialect.

/// Adds the interfaces for resources and for aliases.
void addTextInterfaces(TestDialect &dialect);
/// Adds the interfaces for folding and inlining.
void addTransformInterfaces(TestDialect &dialect);
/// Adds the dialect's rules as patterns that make a failing test case smaller.
void addReductionInterface(TestDialect &dialect);
void addBytecodeInterface(TestDialect &dialect);
void addToEmitCInterface(TestDialect &dialect);

}  // namespace test
