#include "host/program/FileView.h"

#include "host/decoder/Failure.h"
#include "platform/FileMapping.h"
#include "platform/Files.h"
#include "platform/Paths.h"

CFileView::CFileView(const std::string& path) {
  HANDLE file = CreateFileW(platform::DrivePath(path).c_str(), GENERIC_READ, FILE_SHARE_READ, nullptr,
                            OPEN_EXISTING, 0, nullptr);
  HANDLE mapping = CreateFileMappingW(file, nullptr, PAGE_READONLY, 0, 0, nullptr);
  LARGE_INTEGER size = {};
  GetFileSizeEx(file, &size);
  void* view = mapping ? MapViewOfFile(mapping, FILE_MAP_READ, 0, 0, 0) : nullptr;
  CloseHandle(mapping);
  CloseHandle(file);
  if (!view) throw CFailure{CFailure::DamagedFile};
  m_bytes = {static_cast<const BYTE*>(view), static_cast<size_t>(size.QuadPart)};
}

CFileView::~CFileView() { UnmapViewOfFile(m_bytes.data()); }
