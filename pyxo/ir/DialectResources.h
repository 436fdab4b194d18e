#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "dosk/ArrayRef.h"
#include "dosk/StringRef.h"
#include "pyxo/ir/Dialect.h"

// For data that is too large for attributes. A dialect stores the data under a key, and attributes contain
// handles to it.

namespace pyxo {

/// Bytes with a given alignment, and a function that releases them.
class PYXO_EXPORT AsmResourceBlob {
public:
  /// Called once, when the blob is destroyed.
  using Deleter = std::function<void(const char *data, size_t size, size_t alignment)>;

  /// The size of a memory page. No data needs a larger alignment.
  static constexpr size_t largestAlignment = 4096;
  /// Whether the number is a power of two and at most `largestAlignment`.
  static constexpr bool isAlignment(uint64_t value) {
    return value != 0 && (value & (value - 1)) == 0 && value <= largestAlignment;
  }

  AsmResourceBlob() = default;
  /// An alignment that `isAlignment` rejects is a fatal error.
  AsmResourceBlob(dosk::ArrayRef<char> data, size_t dataAlignment, Deleter deleter);
  AsmResourceBlob(AsmResourceBlob &&other) noexcept { *this = std::move(other); }
  AsmResourceBlob &operator=(AsmResourceBlob &&other) noexcept {
    std::swap(data, other.data);
    std::swap(dataAlignment, other.dataAlignment);
    std::swap(deleter, other.deleter);
    return *this;
  }
  ~AsmResourceBlob() {
    if (deleter)
      deleter(data.data(), data.size(), dataAlignment);
  }

  /// Allocates memory on the heap. `fill` writes the data.
  static AsmResourceBlob makeOnHeap(size_t size, size_t alignment, dosk::function_ref<void(char *data)> fill);
  static AsmResourceBlob copyToHeap(dosk::ArrayRef<char> data, size_t alignment);

  dosk::ArrayRef<char> getData() const { return data; }
  size_t getDataAlignment() const { return dataAlignment; }

private:
  dosk::ArrayRef<char> data;
  size_t dataAlignment = 1;
  Deleter deleter;
};

/// A handle to a resource of a dialect. Each dialect defines its own kinds of resources.
class AsmDialectResourceHandle {
public:
  AsmDialectResourceHandle() = default;
  AsmDialectResourceHandle(void *entry, TypeID typeID, Dialect *dialect)
      : entry(entry), typeID(typeID), dialect(dialect) {}

  void *getResource() const { return entry; }
  /// Identifies the kind of the handle.
  TypeID getTypeID() const { return typeID; }
  Dialect *getDialect() const { return dialect; }

  friend bool operator==(const AsmDialectResourceHandle &left, const AsmDialectResourceHandle &right) {
    return left.entry == right.entry;
  }
  friend dosk::hash_code hash_value(const AsmDialectResourceHandle &handle) {
    return dosk::hash_value(static_cast<const void *>(handle.entry));
  }

private:
  void *entry = nullptr;
  TypeID typeID;
  Dialect *dialect = nullptr;
};

/// The blobs of a dialect, by key. As long as the manager exists, entries don't move, and several threads can
/// use them.
class PYXO_EXPORT DialectResourceBlobManager {
public:
  class BlobEntry {
  public:
    dosk::StringRef getKey() const { return key; }
    const AsmResourceBlob *getBlob() const { return blob; }

  private:
    friend class DialectResourceBlobManager;
    std::string key;
    std::atomic<const AsmResourceBlob *> blob = nullptr;
  };

  DialectResourceBlobManager();
  ~DialectResourceBlobManager();

  /// The entry with this key, or null.
  BlobEntry *lookup(dosk::StringRef key);
  /// Adds an entry. If the key is already in use, appends a number to it.
  BlobEntry &insert(dosk::StringRef key, std::optional<AsmResourceBlob> blob = std::nullopt);
  /// Replaces the data of an existing key. Does nothing if the key doesn't exist. The old data stays in
  /// memory as long as the manager, since other threads may be reading it.
  void update(dosk::StringRef key, AsmResourceBlob &&blob);

private:
  struct Impl;
  std::unique_ptr<Impl> impl;
};

/// A handle to a blob of the dialect `DialectT`.
template <class DialectT>
class DialectResourceBlobHandle : public AsmDialectResourceHandle {
public:
  using Dialect = DialectT;
  using BlobEntry = DialectResourceBlobManager::BlobEntry;

  DialectResourceBlobHandle() = default;
  DialectResourceBlobHandle(BlobEntry *entry, DialectT *dialect)
      : AsmDialectResourceHandle(entry, TypeID::get<DialectResourceBlobHandle<DialectT>>(), dialect) {}
  /// `handle` must belong to this class; see `classof`.
  explicit DialectResourceBlobHandle(const AsmDialectResourceHandle &handle)
      : AsmDialectResourceHandle(handle) {}

  static bool classof(const AsmDialectResourceHandle &handle) {
    return handle.getTypeID() == TypeID::get<DialectResourceBlobHandle<DialectT>>();
  }

  dosk::StringRef getKey() const { return getEntry()->getKey(); }
  /// Null until the data is set.
  const AsmResourceBlob *getBlob() const { return getEntry()->getBlob(); }

private:
  BlobEntry *getEntry() const { return static_cast<BlobEntry *>(getResource()); }
};

/// Provides a manager for the blobs of a dialect.
class PYXO_EXPORT ResourceBlobManagerDialectInterface
    : public DialectInterface::Base<ResourceBlobManagerDialectInterface> {
public:
  explicit ResourceBlobManagerDialectInterface(Dialect *dialect)
      : Base(dialect), manager(std::make_shared<DialectResourceBlobManager>()) {}

  DialectResourceBlobManager &getBlobManager() const { return *manager; }

private:
  std::shared_ptr<DialectResourceBlobManager> manager;
};

/// Provides a manager for the blobs of a dialect whose handles have the class `HandleT`, for example
/// `DialectResourceBlobHandle<TheDialect>`.
template <class HandleT>
class ResourceBlobManagerDialectInterfaceBase : public ResourceBlobManagerDialectInterface {
public:
  using ResourceBlobManagerDialectInterface::ResourceBlobManagerDialectInterface;

  /// Adds an entry and returns a handle to it. If the key is already in use, appends a number to it.
  HandleT insert(dosk::StringRef key, std::optional<AsmResourceBlob> blob = std::nullopt) {
    return HandleT(&getBlobManager().insert(key, std::move(blob)),
                   static_cast<typename HandleT::Dialect *>(getDialect()));
  }
};

}  // namespace pyxo
