/*
 * Loads a set of plug-ins, shows the manager's dialog and then loads one more that crashes. With a
 * desktop in memory the key presses and pictures are queued as idle steps beforehand, since the
 * dialog keeps control until it is closed. The registry is kept in a temporary folder meanwhile.
 */
#include "tests/gallery/PlugInWindows.h"

#include <cstdio>

#include "platform/Setup.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/modules/Modules.h"
#include "platform/text/Unicode.h"
#include "platform/window/Input.h"
#include "platform/window/Windows.h"
#include "plugins/PlugInManager.h"
#include "tests/TempFolder.h"

int ShowPlugInWindows(platform::MemoryDesktop* memory, const std::string& folder) {
  tests::TempFolder own;
  platform::SetRegistryFile(own.path + "/registry.db");
  bool isSaved = true;
  auto save = [&](const std::string& name) {
    // SavePicture stands first in the condition, so later pictures are still made after one has
    // failed, and the failure is kept.
    isSaved = memory->SavePicture(memory->GetWindows().back(), folder + "/" + name + ".png") && isSaved;
  };

  PlugInManager& manager = PlugInManager::Get();
  HMODULE resources = GetModuleHandleW(nullptr);
  manager.Init({.resources = resources, .hostText2 = u"相片管家"}, true);
  const std::u16string fixtures = platform::DrivePath(FIXTURES) + u"\\";
  constexpr DWORD kPictures = kDecoderPlugIns | kEncoderPlugIns;
  manager.RegisterPlugIn(kPictures, u"IDE_QELStd.qpx");
  for (const char16_t* name : {u"good.qpx", u"raw_decoder.qpx", u"raw_encoder.qpx", u"pages.qpx"})
    manager.RegisterPlugIn(kPictures, fixtures + name);
  manager.DisablePlugIn(u"pages.qpx");
  if (memory) save("loading");
  manager.CloseLoadingDialog();

  if (memory) {
    for (const char* name : {"decoders", "encoders", "archivers", "devices", "commands", "panes"}) {
      // Saves the page in front, then turns to the next with Ctrl+Tab. The name is copied because
      // it changes with the loop; save is held by reference, so the steps must run before the
      // function returns.
      memory->WhenIdle([=, &save] {
        save(name);
        memory->HoldKey(VK_CONTROL, true);
        memory->PressKey(VK_TAB);
        memory->HoldKey(VK_CONTROL, false);
      });
    }
    memory->WhenIdle([=, &save] { memory->PressKey(VK_ESCAPE); });
    // Its turn comes after Escape has closed the manager, when the module registered below has
    // crashed.
    memory->WhenIdle([=, &save] {
      save("crash");
      memory->PressKey(VK_ESCAPE);
    });
  }
  manager.ShowManagerDialog(resources, nullptr, nullptr, ~0u);
  manager.RegisterPlugIn(kDecoderPlugIns, fixtures + u"info_crashes.qpx");
  manager.Shutdown();
  platform::SetRegistryFile("");
  return isSaved ? 0 : 1;
}
