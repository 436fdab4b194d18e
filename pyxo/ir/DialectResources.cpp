#include "pyxo/ir/DialectResources.h"

#include <algorithm>
#include <deque>
#include <map>
#include <mutex>
#include <new>
#include <unordered_map>

#include "dosk/HugePages.h"
#include "dosk/Process.h"

namespace pyxo {

static void checkAlignment(size_t alignment) {
  if (!AsmResourceBlob::isAlignment(alignment))
    dosk::report_fatal_error("data can't be aligned to " + std::to_string(alignment) + " bytes");
}

AsmResourceBlob::AsmResourceBlob(dosk::ArrayRef<char> data, size_t dataAlignment, Deleter deleter)
    : data(data), dataAlignment(dataAlignment), deleter(std::move(deleter)) {
  checkAlignment(dataAlignment);
}

AsmResourceBlob AsmResourceBlob::makeOnHeap(size_t size, size_t alignment,
                                            dosk::function_ref<void(char *data)> fill) {
  checkAlignment(alignment);
  auto *data = static_cast<char *>(::operator new(size, std::align_val_t(alignment)));
  dosk::useHugePages(data, size);
  fill(data);
  return AsmResourceBlob({data, size}, alignment, [](const char *bytes, size_t, size_t itsAlignment) {
    ::operator delete(const_cast<char *>(bytes), std::align_val_t(itsAlignment));
  });
}

AsmResourceBlob AsmResourceBlob::copyToHeap(dosk::ArrayRef<char> data, size_t alignment) {
  return makeOnHeap(data.size(), alignment,
                    [data](char *copy) { std::copy(data.begin(), data.end(), copy); });
}

struct DialectResourceBlobManager::Impl {
  void setBlob(BlobEntry &entry, AsmResourceBlob &&blob) {
    entry.blob = &blobs.emplace_back(std::move(blob));
  }

  std::mutex mutex;
  /// The current data of all entries, and all data that was replaced.
  std::deque<AsmResourceBlob> blobs;
  /// Maps each key to its entry. Handles point to the entries, so this must be a map that never moves them.
  std::map<std::string, BlobEntry, std::less<>> entries;
  /// If a new entry has the key of another entry, a number is added to its key, as in "key_1". This maps
  /// "key" to the last such number. All lower numbers are in use.
  std::unordered_map<std::string, unsigned, std::hash<dosk::StringRef>> lastNumbers;
};

DialectResourceBlobManager::DialectResourceBlobManager() : impl(std::make_unique<Impl>()) {}
DialectResourceBlobManager::~DialectResourceBlobManager() = default;

DialectResourceBlobManager::BlobEntry *DialectResourceBlobManager::lookup(dosk::StringRef key) {
  std::lock_guard lock(impl->mutex);
  auto entry = impl->entries.find(key);
  return entry == impl->entries.end() ? nullptr : &entry->second;
}

DialectResourceBlobManager::BlobEntry &DialectResourceBlobManager::insert(
    dosk::StringRef key, std::optional<AsmResourceBlob> blob) {
  std::lock_guard lock(impl->mutex);
  std::string free(key);
  if (impl->entries.contains(free))
    for (unsigned &number = impl->lastNumbers[free]; impl->entries.contains(free);)
      free = std::string(key) + "_" + std::to_string(++number);
  BlobEntry &entry = impl->entries[free];
  entry.key = free;
  if (blob)
    impl->setBlob(entry, std::move(*blob));
  return entry;
}

void DialectResourceBlobManager::update(dosk::StringRef key, AsmResourceBlob &&blob) {
  std::lock_guard lock(impl->mutex);
  if (auto entry = impl->entries.find(key); entry != impl->entries.end())
    impl->setBlob(entry->second, std::move(blob));
}

}  // namespace pyxo
