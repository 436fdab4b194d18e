#pragma once

#include <cstdint>
#include <string>

#include "dosk/ArrayRef.h"
#include "dosk/OrderedSet.h"
#include "pyxo/ir/Dialect.h"
#include "pyxo/ir/DialectResources.h"
#include "pyxo/text/AliasResult.h"

namespace pyxo {

/// Receives the resources that a dialect wants to write.
class PYXO_EXPORT AsmResourceBuilder {
public:
  virtual ~AsmResourceBuilder();
  /// The data must stay valid until everything is written.
  virtual void buildBlob(dosk::StringRef key, dosk::ArrayRef<char> data, uint32_t dataAlignment) = 0;
  void buildBlob(dosk::StringRef key, const AsmResourceBlob &blob) {
    buildBlob(key, blob.getData(), static_cast<uint32_t>(blob.getDataAlignment()));
  }
};

/// A resource that was read from text or bytecode.
class PYXO_EXPORT AsmParsedResourceEntry {
public:
  virtual ~AsmParsedResourceEntry();
  /// The key of the handle that the dialect declared for the resource.
  virtual dosk::StringRef getKey() const = 0;
  /// Returns the data. If it is invalid, reports an error and fails.
  virtual dosk::FailureOr<AsmResourceBlob> parseAsBlob() const = 0;
};

/// Lets a dialect suggest aliases and store resources in a file.
class PYXO_EXPORT OpAsmDialectInterface : public DialectInterface::Base<OpAsmDialectInterface> {
public:
  explicit OpAsmDialectInterface(Dialect *dialect) : Base(dialect) {}

  /// Writes the suggested alias. It doesn't have to be valid or unique.
  virtual AliasResult getAlias(Attribute attribute, dosk::raw_ostream &stream) const;
  virtual AliasResult getAlias(Type type, dosk::raw_ostream &stream) const;

  /// Creates a handle when a key is read for the first time. The handle can have another key.
  virtual dosk::FailureOr<AsmDialectResourceHandle> declareResource(dosk::StringRef key) const;
  virtual std::string getResourceKey(const AsmDialectResourceHandle &handle) const;
  virtual dosk::LogicalResult parseResource(AsmParsedResourceEntry &entry) const;
  /// Passes the data of `handles` to `builder`. All handles belong to this dialect, and are in printed order.
  virtual void buildResources(Operation *op, const dosk::SetVector<AsmDialectResourceHandle> &handles,
                              AsmResourceBuilder &builder) const;
};

}  // namespace pyxo
