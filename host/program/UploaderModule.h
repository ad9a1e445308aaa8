// The uploader as any host loads it: a module with six functions.
#pragma once

#include <string>
#include <vector>

#include "uploader/host/HostContract.h"

// All on the thread that has the windows.
class CUploaderModule {
 public:
  // Throws when the file is no such module, or doesn't start.
  explicit CUploaderModule(const std::string& file);
  ~CUploaderModule();
  CUploaderModule(const CUploaderModule&) = delete;

  // What the host's menu shows.
  std::u16string GetMenuText() const;

  // Runs until the user has closed the dialogs. They belong to this window.
  int Upload(HWND window, const std::vector<HostItem>& photos, const HostCallbacks& callbacks);
  void ShowAbout(HWND window) { m_functions.showDialog(window); }
  void ShowHelp(HWND window) { m_functions.help(window); }

 private:
  template <class Function>
  void Find(Function& function, const char* name);

  HMODULE m_module = nullptr;
  struct {
    int (*init)(const HostStartRecord* start);
    int (*getInfo)(PlugInInfo** info);
    int (*invoke)(const HostCommandRecord* command);
    int (*showDialog)(HWND parent);
    int (*free)();
    int (*help)(HWND owner);
  } m_functions = {};
};
