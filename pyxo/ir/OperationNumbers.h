#pragma once

#include <cstdint>
#include <cstdlib>
#include <vector>

#include "dosk/Process.h"
#include "pyxo/ir/Operation.h"
#include "pyxo/ir/PointerMap.h"

namespace pyxo::detail {

/// A number for each operation, zero until it is set.
///
/// The numbers lie as the operations do in memory. Whoever goes through a program, which touches its
/// operations roughly in the order of their addresses, then goes through the numbers in order too; for large
/// programs that is several times as fast as a hash table, and takes a sixteenth of the memory that the
/// operations take.
class OperationNumbers {
public:
  OperationNumbers() = default;
  OperationNumbers(const OperationNumbers &) = delete;
  OperationNumbers &operator=(const OperationNumbers &) = delete;
  ~OperationNumbers() {
    for (uint32_t *page : ownedPages)
      std::free(page);
  }

  uint32_t &operator[](const Operation *op) {
    uintptr_t address = reinterpret_cast<uintptr_t>(op);
    if (address / bytesPerPage != currentPage) [[unlikely]]
      openPage(address / bytesPerPage);
    return numbers[address % bytesPerPage / bytesPerNumber];
  }

private:
  /// No two operations begin within so few bytes.
  static constexpr uintptr_t bytesPerNumber = 64;
  static constexpr uintptr_t bytesPerPage = 65536;
  static_assert(sizeof(Operation) >= bytesPerNumber);

  void openPage(uintptr_t page) {
    auto [found, isNew] = pages.insert(reinterpret_cast<const void *>(page * bytesPerPage), nullptr);
    if (isNew) {
      *found = static_cast<uint32_t *>(std::calloc(bytesPerPage / bytesPerNumber, sizeof(uint32_t)));
      if (!*found)
        dosk::reportOutOfMemory();
      ownedPages.push_back(*found);
    }
    currentPage = page;
    numbers = *found;
  }

  uintptr_t currentPage = ~uintptr_t(0);
  uint32_t *numbers = nullptr;
  PointerMap<uint32_t *> pages;
  std::vector<uint32_t *> ownedPages;
};

}  // namespace pyxo::detail
