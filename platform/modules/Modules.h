// Loaded modules: the host program, this module and the plug-in modules beside it.
#pragma once

#include <memory>
#include <string>

#include "platform/Handles.h"
#include "platform/Types.h"

using FARPROC = void (*)();

// Look for what the module needs in its own folder first. Here each module says itself where to look.
inline constexpr DWORD LOAD_WITH_ALTERED_SEARCH_PATH = 8;

// The last error is 126 for a file that isn't there or lacks something it needs, 193 for one that is no
// module.
HMODULE LoadLibraryW(const char16_t* path);
HMODULE LoadLibraryExW(const char16_t* path, HANDLE file, DWORD flags);
// Ends one load; with the last one the module goes.
BOOL FreeLibrary(HMODULE module);

// Finds what the module itself exports, not what the libraries behind it do. A number in place of the name
// stands for "ordinal" and that number.
FARPROC GetProcAddress(HMODULE module, const char* name);

// The host program; callers ask for no other name than null.
HMODULE GetModuleHandleW(const char16_t* name);

// Null stands for the host program. A path that doesn't fit is cut, and the answer is `size`.
DWORD GetModuleFileNameW(HMODULE module, char16_t* buffer, DWORD size);

namespace platform {

class ResourceFile;

// The module that holds the address, of code or of data. A module may ask for itself while it still loads.
HMODULE ModuleFromAddress(const void* address);

// The resources in the module's file, null for a stale handle. Null stands for the host program.
std::shared_ptr<const ResourceFile> ResourcesOf(HMODULE module);

}  // namespace platform
