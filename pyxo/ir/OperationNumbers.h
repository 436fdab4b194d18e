#pragma once

#include <cstdint>
#include <cstdlib>
#include <vector>

#include "dosk/Process.h"
#include "pyxo/ir/Operation.h"
#include "pyxo/ir/PointerMap.h"

namespace pyxo::detail {

/// Stores a number for each operation, by its address. Numbers are 0 at first. A new operation can have the
/// address of an erased one and get its number, so set its number to 0 when an operation is erased.
///
/// The numbers have the same order in memory as the operations. Code that visits a whole program reads the
/// operations roughly in the order of their addresses, and so reads the numbers in order too. For large
/// programs, this is several times faster than a hash table. The numbers need a sixteenth of the memory of
/// the operations.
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
    Page &page = recent[address / bytesPerPage % recentCount];
    if (address / bytesPerPage != page.number) [[unlikely]]
      open(page, address / bytesPerPage);
    return page.numbers[address % bytesPerPage / bytesPerNumber];
  }

private:
  /// Every operation has at least this size in memory, so no two operations share a number.
  static constexpr uintptr_t bytesPerNumber = 64;
  static constexpr uintptr_t bytesPerPage = 65536;
  static_assert(sizeof(Operation) >= bytesPerNumber);

  struct Page {
    uintptr_t number = ~uintptr_t(0);
    uint32_t *numbers = nullptr;
  };

  void open(Page &page, uintptr_t number) {
    auto [found, isNew] = pages.insert(reinterpret_cast<const void *>(number * bytesPerPage), nullptr);
    if (isNew) {
      *found = static_cast<uint32_t *>(std::calloc(bytesPerPage / bytesPerNumber, sizeof(uint32_t)));
      if (!*found)
        dosk::reportOutOfMemory();
      ownedPages.push_back(*found);
    }
    page = {number, *found};
  }

  /// The pages that were used last, so that most accesses need no lookup.
  static constexpr size_t recentCount = 16;
  Page recent[recentCount];
  PointerMap<uint32_t *> pages;
  std::vector<uint32_t *> ownedPages;
};

}  // namespace pyxo::detail
