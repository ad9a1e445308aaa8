/*
 * Builds the blocks behind the blob items: a u32 byte count, then that many bytes, so that the one
 * pointer from GetData carries its own length. A string's count includes its terminating zero, so
 * "abc" is stored as a 4 and four bytes. A file's block replaces the empty m_pBlock only after a
 * successful read.
 */
#include "metadata/MetadataListItems.h"

#include <cstring>

#include "platform/files/Files.h"

namespace {

std::unique_ptr<uint8_t[]> NewBlock(uint32_t size) {
  auto block = std::make_unique_for_overwrite<uint8_t[]>(size_t{size} + sizeof(size));
  std::memcpy(block.get(), &size, sizeof(size));
  return block;
}

}  // namespace

CBlobMetadataItem::CBlobMetadataItem(const GUID& type, const void* bytes, uint32_t size)
    : CMetadataItem(type), m_pBlock(NewBlock(size)) {
  if (size) std::memcpy(m_pBlock.get() + sizeof(size), bytes, size);
}

CStringMetadataItem::CStringMetadataItem(const GUID& type, const char* text)
    : CBlobMetadataItem(type, text, static_cast<uint32_t>(std::strlen(text) + 1)) {}

CFileMetadataItem::CFileMetadataItem(const GUID& type, const char16_t* fileName) : CBlobMetadataItem(type) {
  HANDLE file = CreateFileW(fileName, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr,
                            OPEN_EXISTING, 0, nullptr);
  if (file == INVALID_HANDLE_VALUE) return;
  LARGE_INTEGER size;
  if (GetFileSizeEx(file, &size) && size.QuadPart <= UINT32_MAX - 4) {
    auto block = NewBlock(static_cast<uint32_t>(size.QuadPart));
    DWORD read = 0;
    if (ReadFile(file, block.get() + 4, static_cast<DWORD>(size.QuadPart), &read, nullptr)) {
      // The count becomes what was really read, since the file may have shrunk after its size was
      // asked.
      std::memcpy(block.get(), &read, sizeof(read));
      m_pBlock = std::move(block);
    }
  }
  CloseHandle(file);
}
