#include "images/ImageSource.h"

#include <algorithm>
#include <memory>

#include "foundation/files/PathHelpers.h"
#include "foundation/shell/ShellLinks.h"
#include "platform/files/Files.h"
#include "platform/modules/Resources.h"

bool ImageSource::EnsureAvailable(DWORD count) noexcept {
  if (count <= m_available) return true;
  m_available = m_size;
  return count <= m_size;
}

void ImageSource::SetBytes(const void* data, DWORD size) {
  m_data = static_cast<const uint8_t*>(data);
  m_size = m_available = size;
}

FileImageSource::FileImageSource(const char16_t* path, DWORD offset, DWORD size)
    : m_path(path ? path : u""), m_offset(offset), m_regionSize(size) {}

bool FileImageSource::Open() {
  Close();
  if (HasExtension(m_path.c_str(), u"lnk")) {
    char16_t* target = nullptr;
    HRESULT result = ResolveShellLink(nullptr, m_path.c_str(), &target, 0x10031, FALSE, FALSE, nullptr);
    std::unique_ptr<char16_t[]> owner(target);
    if (SUCCEEDED(result) && target) m_path = target;
  }
  HANDLE file = CreateFileW(m_path.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr,
                            OPEN_EXISTING, 0, nullptr);
  if (file == INVALID_HANDLE_VALUE) return false;
  bool isRead = Read(file);
  CloseHandle(file);
  if (!isRead) Close();
  return isRead;
}

// Never mapped: another program may save the file anew while a decoder looks at it, and what is cut off would
// take the process with it.
bool FileImageSource::Read(HANDLE file) {
  LARGE_INTEGER fileSize;
  if (!GetFileSizeEx(file, &fileSize) || m_offset >= fileSize.QuadPart) return false;
  auto rest = static_cast<uint64_t>(fileSize.QuadPart) - m_offset;  // sizes have 32 bits
  auto size = m_regionSize ? m_regionSize : static_cast<DWORD>(std::min<uint64_t>(rest, UINT32_MAX));
  if (size > rest) return false;

  // Where memory has no room for all of it, the beginning has to do.
  constexpr DWORD kStep = 0x4000000;
  m_bytes.reset(AllocatePixels(size));
  while (!m_bytes && size >= 2 * kStep) m_bytes.reset(AllocatePixels(size -= kStep));
  OVERLAPPED place = {.Offset = m_offset};
  DWORD read = 0;
  if (!m_bytes || !ReadFile(file, m_bytes.get(), size, &read, &place) || read != size) return false;

  const uint8_t* data = m_bytes.get();
  if (size >= 2 && data[0] == data[1] && (data[0] == 'I' || data[0] == 'M'))
    m_isIntelByteOrder = data[0] == 'I';
  SetBytes(data, size);
  return true;
}

void FileImageSource::Close() {
  SetBytes(nullptr, 0);
  m_bytes.reset();
}

const char16_t* FileImageSource::GetName(bool* isInMemory) const {
  if (isInMemory) *isInMemory = false;
  return m_path.c_str();
}

MemoryImageSource::MemoryImageSource(const char16_t* name, const void* data, DWORD size)
    : m_name(name ? name : u"") {
  SetBytes(data, size);
}

const char16_t* MemoryImageSource::GetName(bool* isInMemory) const {
  if (isInMemory) *isInMemory = true;
  return m_name.c_str();
}

ResourceImageSource::ResourceImageSource(const char16_t* name, HMODULE module, const char16_t* resource)
    : m_name(name ? name : u""), m_module(module), m_resource(resource) {}

bool ResourceImageSource::Open() {
  HRSRC found = FindResourceW(m_module, m_resource, RT_RCDATA);
  HGLOBAL block = found ? LoadResource(m_module, found) : nullptr;
  const void* data = block ? LockResource(block) : nullptr;
  if (!data) return false;
  SetBytes(data, SizeofResource(m_module, found));
  return true;
}

const char16_t* ResourceImageSource::GetName(bool* isInMemory) const {
  if (isInMemory) *isInMemory = true;
  return m_name.c_str();
}

int32_t ImageSourceAvailableCallback(void* context, DWORD count, DWORD* available) noexcept {
  auto* source = static_cast<ImageSource*>(context);
  bool isThere = source->EnsureAvailable(count);
  if (available) *available = source->GetAvailable();
  return isThere;
}
