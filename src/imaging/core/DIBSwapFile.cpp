// An image that was put aside in a file: a head of width, height, bit count and row length, each ended by a
// semicolon, as UTF-16 text, and right behind it the rows in memory order.
#include <algorithm>
#include <cstring>
#include <vector>

#include "foundation/system/DeltaTimer.h"
#include "imaging/core/DIBFactory.h"
#include "platform/files/Files.h"
#include "platform/text/Numbers.h"

namespace {

constexpr size_t kLongestField = 32;

struct SwapFile {
  explicit SwapFile(const std::u16string& path)
      : handle(CreateFileW(path.c_str(), GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING, 0, nullptr)) {
  }
  ~SwapFile() { CloseHandle(handle); }
  SwapFile(const SwapFile&) = delete;
  SwapFile& operator=(const SwapFile&) = delete;

  bool Read(void* to, int size) {
    DWORD read = 0;
    at += size;
    return ReadFile(handle, to, static_cast<DWORD>(size), &read, nullptr) && read == static_cast<DWORD>(size);
  }

  // A number above 0, or 0 where there is none.
  int ReadField() {
    std::u16string text;
    for (char16_t c; text.size() < kLongestField && Read(&c, sizeof c); text += c)
      if (c == u';') return std::max(0, _wtoi(text.c_str()));
    return 0;
  }

  HANDLE handle;
  int64_t at = 0;
};

}  // namespace

bool CDIB::ReadDIBFromDisk(const std::u16string& path, bool allowStrips, bool useStrips) {
  DeltaTimer timer(u"ReadDIBFromDisk");
  if (path.empty()) return false;
  SwapFile file(path);
  LARGE_INTEGER size = {};
  if (!GetFileSizeEx(file.handle, &size)) return false;

  DIBShape shape;
  int rowLength = 0;
  for (int* field : {&shape.width, &shape.height, &shape.bits, &rowLength}) {
    *field = file.ReadField();
    if (*field == 0) return false;
  }
  constexpr int kDepths[] = {8, 16, 24, 32, 64};
  if (std::find(std::begin(kDepths), std::end(kDepths), shape.bits) == std::end(kDepths)) return false;
  if (!CanHold(shape) || file.at + int64_t{rowLength} * shape.height > size.QuadPart) return false;

  MakeHeader(shape);
  if (!(useStrips ? AllocateStrips() : AllocateMemory(allowStrips))) return false;
  std::vector<uint8_t> row(static_cast<size_t>(rowLength));
  for (int y = 0; y < shape.height; ++y) {
    if (!file.Read(row.data(), rowLength)) return false;
    std::memcpy(GetRow(y), row.data(), std::min(m_stride, rowLength));
  }
  return true;
}

CDIBHandle CDIBFactory::ReadDIBFromDisk(const std::u16string& path, bool useStrips) {
  return Answer([&] {
    std::unique_ptr<CDIB> dib(new CDIB);
    return dib->ReadDIBFromDisk(path, MayStrip(), useStrips) ? Register(std::move(dib)) : CDIBHandle();
  });
}
