#pragma once

namespace test {

class TestDialect;

// What the dialect offers as a whole. Each function adds its interfaces to the dialect.

/// The store of its resources, and names for attributes and types.
void addTextInterfaces(TestDialect &dialect);
/// Where constants go and how calls are inlined.
void addTransformInterfaces(TestDialect &dialect);
/// What makes test cases smaller: the declarative patterns, which bring this function along.
void addReductionInterface(TestDialect &dialect);
void addBytecodeInterface(TestDialect &dialect);
void addToEmitCInterface(TestDialect &dialect);

}  // namespace test
