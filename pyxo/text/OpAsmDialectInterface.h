#pragma once

#include <cstdint>
#include <string>

#include "dosk/ArrayRef.h"
#include "dosk/OrderedSet.h"
#include "pyxo/ir/Dialect.h"
#include "pyxo/ir/DialectResources.h"
#include "pyxo/text/AliasResult.h"

namespace pyxo {

/// Takes the resources that a dialect has to write.
class PYXO_EXPORT AsmResourceBuilder {
public:
  virtual ~AsmResourceBuilder();
  /// The data has to stay where it is until all is written.
  virtual void buildBlob(dosk::StringRef key, dosk::ArrayRef<char> data, uint32_t dataAlignment) = 0;
  void buildBlob(dosk::StringRef key, const AsmResourceBlob &blob) {
    buildBlob(key, blob.getData(), blob.getDataAlignment());
  }
};

/// A resource that was read, in text or bytecode.
class PYXO_EXPORT AsmParsedResourceEntry {
public:
  virtual ~AsmParsedResourceEntry();
  /// The key of the handle that the dialect declared for it.
  virtual dosk::StringRef getKey() const = 0;
  /// Fails, having said why, when the data is no blob.
  virtual dosk::FailureOr<AsmResourceBlob> parseAsBlob() const = 0;
};

/// What a dialect adds to the text of a whole file: names for attributes and types, and its resources.
class PYXO_EXPORT OpAsmDialectInterface : public DialectInterface::Base<OpAsmDialectInterface> {
public:
  explicit OpAsmDialectInterface(Dialect *dialect) : Base(dialect) {}

  /// Writes the wanted name, which need be neither valid nor unique.
  virtual AliasResult getAlias(Attribute attribute, dosk::raw_ostream &stream) const;
  virtual AliasResult getAlias(Type type, dosk::raw_ostream &stream) const;

  /// A handle for a key that was met for the first time; the handle may bear another key.
  virtual dosk::FailureOr<AsmDialectResourceHandle> declareResource(dosk::StringRef key) const;
  virtual std::string getResourceKey(const AsmDialectResourceHandle &handle) const;
  virtual dosk::LogicalResult parseResource(AsmParsedResourceEntry &entry) const;
  /// Hands over the data behind the handles, which come in the order in which they were printed.
  virtual void buildResources(Operation *op, const dosk::SetVector<AsmDialectResourceHandle> &handles,
                              AsmResourceBuilder &builder) const;
};

}  // namespace pyxo
