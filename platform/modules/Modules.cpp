#include "platform/modules/Modules.h"

#include <dlfcn.h>
#include <elf.h>
#include <link.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <unordered_map>

#include "platform/files/Paths.h"
#include "platform/modules/ResourceFile.h"
#include "platform/text/Unicode.h"
#include "platform/threads/Threads.h"

namespace platform {
namespace {

std::string PathOf(const link_map* record) {
  std::error_code ignored;
  if (*record->l_name == 0) return std::filesystem::read_symlink("/proc/self/exe", ignored);
  return std::filesystem::absolute(record->l_name, ignored);
}

class Module : public Object {
 public:
  explicit Module(const link_map* record)
      : m_record(record), m_name(record->l_name), m_path(PathOf(record)) {}

  const std::string& Path() const { return m_path; }
  bool IsHost() const { return m_name.empty(); }
  bool Is(const link_map* record) const { return m_record == record && m_name == record->l_name; }

  std::shared_ptr<const ResourceFile> Resources() {
    std::call_once(m_readOnce,
                   [&] { m_resources = std::make_shared<ResourceFile>(ResourceFile::Read(m_path)); });
    return m_resources;
  }

  // A reference of the loader's to close with dlclose, null once the module is gone.
  void* Reference() const { return dlopen(IsHost() ? nullptr : m_name.c_str(), RTLD_LAZY | RTLD_NOLOAD); }

  int loads = 0;  // through LoadLibraryExW; guarded by the table's lock

 private:
  const link_map* m_record;
  std::string m_name, m_path;
  std::once_flag m_readOnce;
  std::shared_ptr<const ResourceFile> m_resources;
};

// Handles by the loader's record: that is all a module can find out about itself before dlopen has returned.
// The lock is never held while the loader runs.
struct ModuleTable {
  std::mutex lock;
  std::unordered_map<const link_map*, HMODULE> handles;
};

ModuleTable& Table() {
  static auto* table = new ModuleTable;
  return *table;
}

HMODULE HandleOf(const link_map* record, int newLoads) {
  std::lock_guard guard(Table().lock);
  HMODULE& handle = Table().handles[record];
  auto module = std::dynamic_pointer_cast<Module>(FindObject(handle));
  if (!module || !module->Is(record)) {  // else another module stood there and was unloaded behind our back
    TakeObject(handle);
    module = std::make_shared<Module>(record);
    handle = NewHandle<HMODULE>(module);
  }
  module->loads += newLoads;
  return handle;
}

void ForgetIfUnloaded(HMODULE handle, const Module& module) {
  if (void* reference = module.Reference()) {
    dlclose(reference);
    return;
  }
  std::lock_guard guard(Table().lock);
  if (module.loads > 0) return;  // another thread has just loaded it again
  std::erase_if(Table().handles, [&](const auto& entry) { return entry.second == handle; });
  TakeObject(handle);
}

std::shared_ptr<Module> FindModule(HMODULE module) {
  return FromHandle<Module>(module ? module : GetModuleHandleW(nullptr));
}

const link_map* RecordOf(void* reference) {
  link_map* record = nullptr;
  dlinfo(reference, RTLD_DI_LINKMAP, &record);
  return record;
}

const link_map* RecordAt(const void* address) {
  Dl_info info;
  void* record = nullptr;
  return dladdr1(address, &info, &record, RTLD_DL_LINKMAP) ? static_cast<link_map*>(record) : nullptr;
}

// The libraries of other makers have names of their own here.
std::string SystemLibrary(const char16_t* name) {
  return std::u16string_view(name) == u"OpenCL.dll" ? "libOpenCL.so.1" : Utf8(name);
}

bool LooksLikeModule(const std::string& path) {
  char start[EI_CLASS + 1] = {};
  std::ifstream(path, std::ios::binary).read(start, sizeof(start));
  return std::equal(start, start + SELFMAG, ELFMAG) && start[EI_CLASS] == ELFCLASS64;
}

}  // namespace

HMODULE ModuleFromAddress(const void* address) {
  const link_map* record = RecordAt(address);
  return record ? HandleOf(record, 0) : Fail<HMODULE>(ERROR_MOD_NOT_FOUND, nullptr);
}

std::shared_ptr<const ResourceFile> ResourcesOf(HMODULE module) {
  auto found = FindModule(module);
  return found ? found->Resources() : nullptr;
}

}  // namespace platform

using namespace platform;

HMODULE LoadLibraryW(const char16_t* path) { return LoadLibraryExW(path, nullptr, 0); }

HMODULE LoadLibraryExW(const char16_t* path, HANDLE, DWORD) {
  if (!path || !*path)
    return Fail<HMODULE>(ERROR_INVALID_PARAMETER, nullptr);  // dlopen would answer the host
  // A name alone is looked for among the system's libraries. The current folder may hold anything.
  bool isName = std::u16string_view(path).find_first_of(u"\\/:") == std::u16string_view::npos;
  std::string local = isName ? SystemLibrary(path) : LocalPath(path);
  if (local.empty()) return nullptr;
  std::error_code error;
  // The loader would wait for somebody to write into a pipe.
  if (!isName && std::filesystem::is_other(local, error)) return Fail<HMODULE>(ERROR_BAD_EXE_FORMAT, nullptr);
  void* loaded = dlopen(local.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (loaded) return HandleOf(RecordOf(loaded), 1);
  bool damaged = !isName && access(local.c_str(), F_OK) == 0 && !LooksLikeModule(local);
  return Fail<HMODULE>(damaged ? ERROR_BAD_EXE_FORMAT : ERROR_MOD_NOT_FOUND, nullptr);
}

BOOL FreeLibrary(HMODULE handle) {
  UnloadLeftModules(__builtin_return_address(0));
  auto module = FromHandle<Module>(handle);
  if (!module) return FALSE;
  {
    std::lock_guard guard(Table().lock);
    if (module->loads == 0) return Fail(ERROR_INVALID_HANDLE, FALSE);
    --module->loads;
  }
  if (void* reference = module->Reference()) {
    dlclose(reference);  // that reference
    dlclose(reference);  // and the load that ends
  }
  ForgetIfUnloaded(handle, *module);
  return TRUE;
}

FARPROC GetProcAddress(HMODULE handle, const char* name) {
  auto module = FromHandle<Module>(handle);
  void* reference = module ? module->Reference() : nullptr;
  if (!reference) return Fail<FARPROC>(ERROR_PROC_NOT_FOUND, nullptr);
  // Shared libraries know no numbers.
  char numbered[32];
  if (IS_INTRESOURCE(name)) {
    std::snprintf(numbered, sizeof numbered, "ordinal%u",
                  static_cast<unsigned>(reinterpret_cast<uintptr_t>(name)));
    name = numbered;
  }
  void* address = dlsym(reference, name);
  bool own = address && RecordAt(address) == RecordOf(reference);
  dlclose(reference);
  return own ? reinterpret_cast<FARPROC>(address) : Fail<FARPROC>(ERROR_PROC_NOT_FOUND, nullptr);
}

HMODULE GetModuleHandleW(const char16_t* name) {
  if (name) return Fail<HMODULE>(ERROR_MOD_NOT_FOUND, nullptr);
  static const HMODULE host = [] {
    void* reference = dlopen(nullptr, RTLD_LAZY);
    HMODULE handle = HandleOf(RecordOf(reference), 0);
    dlclose(reference);
    return handle;
  }();
  return host;
}

DWORD GetModuleFileNameW(HMODULE handle, char16_t* buffer, DWORD size) {
  auto module = FindModule(handle);
  if (!module || size == 0) return 0;
  std::u16string path = DrivePath(module->Path());
  size_t length = std::min<size_t>(path.size(), size - 1);
  path.copy(buffer, length);
  buffer[length] = 0;
  return length == path.size() ? length : Fail(ERROR_INSUFFICIENT_BUFFER, size);
}
