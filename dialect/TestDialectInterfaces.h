#pragma once

namespace test {

class TestDialect;

// What the dialect offers as a whole. Each function adds its interfaces to the dialect.

/// The store of its resources, and names for attributes and types.
void addTextInterfaces(TestDialect &dialect);
/// Where constants go, how calls are inlined and what makes test cases smaller.
void addTransformInterfaces(TestDialect &dialect);
void addBytecodeInterface(TestDialect &dialect);
void addToEmitCInterface(TestDialect &dialect);

}  // namespace test
