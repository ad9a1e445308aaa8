#include "images/ImageSource.h"

#include <algorithm>
#include <memory>

#include "foundation/files/PathHelpers.h"
#include "foundation/shell/ShellLinks.h"
#include "platform/files/FileMapping.h"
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
    : m_path(path ? path : u""), m_offset(offset), m_regionSize(size), m_file(INVALID_HANDLE_VALUE) {}

bool FileImageSource::Open() {
  Close();
  if (HasExtension(m_path.c_str(), u"lnk")) {
    char16_t* target = nullptr;
    HRESULT result = ResolveShellLink(nullptr, m_path.c_str(), &target, 0x10031, FALSE, FALSE, nullptr);
    std::unique_ptr<char16_t[]> owner(target);
    if (SUCCEEDED(result) && target) m_path = target;
  }
  m_file = CreateFileW(m_path.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr,
                       OPEN_EXISTING, 0, nullptr);
  if (m_file == INVALID_HANDLE_VALUE) return false;
  if (Map()) return true;
  Close();
  return false;
}

bool FileImageSource::Map() {
  LARGE_INTEGER fileSize;
  m_mapping = CreateFileMappingW(m_file, nullptr, PAGE_READONLY, 0, 0, nullptr);
  if (!m_mapping || !GetFileSizeEx(m_file, &fileSize) || m_offset >= fileSize.QuadPart) return false;

  // Views begin at certain places only, and sizes have 32 bits.
  constexpr DWORD kGranularity = 0x10000, kStep = 0x4000000;
  const DWORD start = m_offset / kGranularity * kGranularity, skipped = m_offset - start;
  auto rest = static_cast<uint64_t>(fileSize.QuadPart) - m_offset;
  auto size = m_regionSize ? m_regionSize : static_cast<DWORD>(std::min<uint64_t>(rest, UINT32_MAX));
  auto map = [&] { return MapViewOfFile(m_mapping, FILE_MAP_READ, 0, start, size_t{skipped} + size); };
  m_view = map();
  // Where memory has no room for all of it, the beginning has to do.
  while (!m_view && size <= rest && size >= 2 * kStep) {
    size -= kStep;
    m_view = map();
  }
  if (!m_view) return false;

  auto* data = static_cast<const uint8_t*>(m_view) + skipped;
  if (size >= 2 && data[0] == data[1] && (data[0] == 'I' || data[0] == 'M'))
    m_isIntelByteOrder = data[0] == 'I';
  SetBytes(data, size);
  return true;
}

void FileImageSource::Close() {
  SetBytes(nullptr, 0);
  if (m_view) UnmapViewOfFile(m_view);
  if (m_mapping) CloseHandle(m_mapping);
  if (m_file != INVALID_HANDLE_VALUE) CloseHandle(m_file);
  m_view = nullptr;
  m_mapping = nullptr;
  m_file = INVALID_HANDLE_VALUE;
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
