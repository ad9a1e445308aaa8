#include "host/program/UploaderModule.h"

#include <cstring>
#include <stdexcept>

#include "platform/files/Paths.h"
#include "platform/modules/Modules.h"
#include "platform/text/Unicode.h"

template <class Function>
void CUploaderModule::Find(Function& function, const char* name) {
  function = reinterpret_cast<Function>(GetProcAddress(m_module, name));
  if (!function) throw std::runtime_error(std::string("the uploader lacks ") + name);
}

CUploaderModule::CUploaderModule(const std::string& file)
    : m_module(LoadLibraryW(platform::DrivePath(file).c_str())) {
  if (!m_module) throw std::runtime_error("the uploader can't be loaded from " + file);
  try {
    Find(m_functions.init, "CXP_Init");
    Find(m_functions.getInfo, "CXP_GetPlugInInfo");
    Find(m_functions.invoke, "CXP_InvokeCommand");
    Find(m_functions.showDialog, "CXP_ShowPlugInDialog");
    Find(m_functions.free, "CXP_Free");
    Find(m_functions.help, "CXP_Help");
    // The second text goes on behind the record's end.
    constexpr char kIdentity[] = "Photo host", kSecondIdentity[] = "1.0";
    alignas(HostStartRecord) char start[sizeof(HostStartRecord) + sizeof(kSecondIdentity)] = {};
    std::memcpy(start + offsetof(HostStartRecord, identity), kIdentity, sizeof(kIdentity));
    std::memcpy(start + offsetof(HostStartRecord, secondIdentity), kSecondIdentity, sizeof(kSecondIdentity));
    if (m_functions.init(reinterpret_cast<const HostStartRecord*>(start)) != 0)
      throw std::runtime_error("the uploader doesn't start");
  } catch (...) {
    FreeLibrary(m_module);
    throw;
  }
}

CUploaderModule::~CUploaderModule() {
  m_functions.free();
  FreeLibrary(m_module);
}

std::u16string CUploaderModule::GetMenuText() const {
  PlugInInfo* info = nullptr;
  if (m_functions.getInfo(&info) != 0 || info->count < 1) return {};
  return platform::Utf16(static_cast<const PlugInCommand*>(info->records)->menuText);
}

int CUploaderModule::Upload(HWND window, const std::vector<HostItem>& photos,
                            const HostCallbacks& callbacks) {
  HostCommandRecord command = {};
  command.count = static_cast<int>(photos.size());
  command.items = photos.data();
  command.window = window;
  command.callbacks = callbacks;
  return m_functions.invoke(&command);
}
