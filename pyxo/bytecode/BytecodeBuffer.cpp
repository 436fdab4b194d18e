#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include "pyxo/bytecode/Bytecode.h"

namespace pyxo {

DialectVersion::~DialectVersion() = default;
BytecodeBuffer::~BytecodeBuffer() = default;

namespace {

class MappedFile final : public BytecodeBuffer {
public:
  MappedFile(void *address, size_t size) : address(address) {
    bytes = dosk::StringRef(static_cast<const char *>(address), size);
  }
  ~MappedFile() override { munmap(address, bytes.size()); }

private:
  void *address;
};

class OwnedBytes final : public BytecodeBuffer {
public:
  explicit OwnedBytes(std::string content) : content(std::move(content)) { bytes = this->content; }

private:
  std::string content;
};

}  // namespace

std::shared_ptr<BytecodeBuffer> BytecodeBuffer::own(std::string bytes) {
  return std::make_shared<OwnedBytes>(std::move(bytes));
}

std::shared_ptr<BytecodeBuffer> BytecodeBuffer::open(const std::string &path) {
  int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0)
    return nullptr;
  struct stat status;
  void *address = MAP_FAILED;
  if (fstat(file, &status) == 0 && S_ISREG(status.st_mode) && status.st_size > 0)
    address = mmap(nullptr, static_cast<size_t>(status.st_size), PROT_READ, MAP_PRIVATE, file, 0);
  close(file);
  if (address == MAP_FAILED)
    return nullptr;
  return std::make_shared<MappedFile>(address, static_cast<size_t>(status.st_size));
}

}  // namespace pyxo
