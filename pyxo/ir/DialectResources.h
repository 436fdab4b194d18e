#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "dosk/ArrayRef.h"
#include "dosk/StringRef.h"
#include "pyxo/ir/Dialect.h"

// Data too large for attributes: a dialect keeps it under a key, and attributes hold handles to it.

namespace pyxo {

/// Bytes with the alignment that their readers need, and the way to release them.
class PYXO_EXPORT AsmResourceBlob {
public:
  /// Called once, when the blob ends.
  using Deleter = std::function<void(const char *data, size_t size, size_t alignment)>;

  /// No data is aligned to more than a page.
  static constexpr size_t largestAlignment = 4096;
  /// Whether it is a power of two up to the largest one.
  static constexpr bool isAlignment(uint64_t value) {
    return value != 0 && (value & (value - 1)) == 0 && value <= largestAlignment;
  }

  AsmResourceBlob() = default;
  /// Another alignment than `isAlignment` accepts is a fatal error.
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

  /// Memory on the heap that `fill` writes to.
  static AsmResourceBlob makeOnHeap(size_t size, size_t alignment, dosk::function_ref<void(char *data)> fill);
  /// A copy of the bytes.
  static AsmResourceBlob copyToHeap(dosk::ArrayRef<char> data, size_t alignment);

  dosk::ArrayRef<char> getData() const { return data; }
  size_t getDataAlignment() const { return dataAlignment; }

private:
  dosk::ArrayRef<char> data;
  size_t dataAlignment = 1;
  Deleter deleter;
};

/// Refers to a resource of a dialect, of whatever kind that dialect keeps.
class AsmDialectResourceHandle {
public:
  AsmDialectResourceHandle() = default;
  AsmDialectResourceHandle(void *entry, TypeID typeID, Dialect *dialect)
      : entry(entry), typeID(typeID), dialect(dialect) {}

  void *getResource() const { return entry; }
  /// Tells the kinds of handles apart.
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

/// The blobs of a dialect by their keys. Entries stay where they are, and safe to use from several threads,
/// for as long as the manager lives.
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

  /// The entry of a key, or null.
  BlobEntry *lookup(dosk::StringRef key);
  /// A new entry, under a changed key when this one is taken.
  BlobEntry &insert(dosk::StringRef key, std::optional<AsmResourceBlob> blob = std::nullopt);
  /// Replaces the data behind an existing key; without such a key nothing happens. The old data stays as long
  /// as the manager, since others may be reading it.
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
  /// The handle must be of this kind; see `classof`.
  explicit DialectResourceBlobHandle(const AsmDialectResourceHandle &handle)
      : AsmDialectResourceHandle(handle) {}

  static bool classof(const AsmDialectResourceHandle &handle) {
    return handle.getTypeID() == TypeID::get<DialectResourceBlobHandle<DialectT>>();
  }

  dosk::StringRef getKey() const { return getEntry()->getKey(); }
  /// Null while nobody has supplied the data.
  const AsmResourceBlob *getBlob() const { return getEntry()->getBlob(); }

private:
  BlobEntry *getEntry() const { return static_cast<BlobEntry *>(getResource()); }
};

/// Gives a dialect a store of blobs.
class PYXO_EXPORT ResourceBlobManagerDialectInterface
    : public DialectInterface::Base<ResourceBlobManagerDialectInterface> {
public:
  explicit ResourceBlobManagerDialectInterface(Dialect *dialect)
      : Base(dialect), manager(std::make_shared<DialectResourceBlobManager>()) {}

  DialectResourceBlobManager &getBlobManager() const { return *manager; }

private:
  std::shared_ptr<DialectResourceBlobManager> manager;
};

/// The same for dialects whose handles are of the class `HandleT`, as `DialectResourceBlobHandle<TheDialect>`
/// is.
template <class HandleT>
class ResourceBlobManagerDialectInterfaceBase : public ResourceBlobManagerDialectInterface {
public:
  using ResourceBlobManagerDialectInterface::ResourceBlobManagerDialectInterface;

  /// Adds an entry, under a changed key when this one is taken, and refers to it.
  HandleT insert(dosk::StringRef key, std::optional<AsmResourceBlob> blob = std::nullopt) {
    return HandleT(&getBlobManager().insert(key, std::move(blob)),
                   static_cast<typename HandleT::Dialect *>(getDialect()));
  }
};

}  // namespace pyxo
