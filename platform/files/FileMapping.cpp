/*
 * Maps files read-only into memory in two steps: CreateFileMappingW wraps an open file in an
 * object, and MapViewOfFile maps a part of it. The mapping shares ownership of the file, so the
 * descriptor stays open after the file's own handle is closed. The length of each view is kept in
 * a table shared by the process and guarded by a lock, since UnmapViewOfFile gets only the address
 * and munmap needs both.
 */
#include "platform/files/FileMapping.h"

#include <sys/mman.h>

#include <cerrno>
#include <map>
#include <mutex>

#include "platform/files/FileRecord.h"

using platform::Fail;

namespace {

struct FileMapping : platform::Object {
  explicit FileMapping(std::shared_ptr<platform::File> file) : file(std::move(file)) {}
  bool IsKernelObject() const override { return true; }
  const std::shared_ptr<platform::File> file;
};

struct ViewTable {
  std::mutex lock;
  std::map<const void*, size_t> sizes;
};

// Never destroyed: modules end their views while the process ends.
ViewTable& Views() {
  static auto* table = new ViewTable;
  return *table;
}

}  // namespace

HANDLE CreateFileMappingW(HANDLE handle, SECURITY_ATTRIBUTES*, DWORD protection, DWORD sizeHigh,
                          DWORD sizeLow, const char16_t* name) {
  if (protection != PAGE_READONLY || sizeHigh || sizeLow || name)
    return Fail(ERROR_INVALID_PARAMETER, HANDLE{});
  auto file = platform::FromHandle<platform::File>(handle);
  struct stat info;
  if (!file) return nullptr;
  if (fstat(file->descriptor, &info) != 0) return Fail(platform::ErrorFromErrno(errno), HANDLE{});
  // mmap refuses a length of zero.
  if (info.st_size == 0) return Fail(ERROR_FILE_INVALID, HANDLE{});
  return platform::NewHandle(std::make_shared<FileMapping>(std::move(file)));
}

void* MapViewOfFile(HANDLE handle, DWORD, DWORD offsetHigh, DWORD offsetLow, size_t size) {
  constexpr uint64_t kGranularity = 0x10000;
  void* const failed = nullptr;
  auto mapping = platform::FromHandle<FileMapping>(handle);
  if (!mapping) return nullptr;
  uint64_t offset = uint64_t{offsetHigh} << 32 | offsetLow;
  if (offset % kGranularity) return Fail(ERROR_MAPPED_ALIGNMENT, failed);

  struct stat info;
  if (fstat(mapping->file->descriptor, &info) != 0) return Fail(platform::ErrorFromErrno(errno), failed);
  // The system would map what isn't there, and fault later.
  auto whole = static_cast<uint64_t>(info.st_size);
  // The offset is tested first, so the subtraction can't wrap. In a file of 100000 bytes, a view
  // at 65536 may have up to 34464 bytes, and a size of 0 becomes just that.
  if (offset >= whole || size > whole - offset) return Fail(ERROR_ACCESS_DENIED, failed);
  if (!size) size = whole - offset;
  void* view =
      mmap(nullptr, size, PROT_READ, MAP_SHARED, mapping->file->descriptor, static_cast<off_t>(offset));
  if (view == MAP_FAILED) return Fail(platform::ErrorFromErrno(errno), failed);
  std::lock_guard guard(Views().lock);
  Views().sizes[view] = size;
  return view;
}

BOOL UnmapViewOfFile(const void* view) {
  ViewTable& views = Views();
  std::lock_guard guard(views.lock);
  auto found = views.sizes.find(view);
  if (found == views.sizes.end()) return Fail(ERROR_INVALID_PARAMETER, FALSE);
  // The lock is held over both steps: once unmapped, the address may be given to a new view, whose
  // entry must not be the one erased.
  munmap(const_cast<void*>(view), found->second);
  views.sizes.erase(found);
  return TRUE;
}
