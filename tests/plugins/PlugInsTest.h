// A registry and a folder of the test's own, and the fixture modules to put there.
#pragma once

#include <gtest/gtest.h>

#include <cstring>

#include "platform/Setup.h"
#include "platform/modules/Modules.h"
#include "platform/text/Unicode.h"
#include "plugins/PlugInSettings.h"
#include "tests/TempFolder.h"

class PlugInsTest : public testing::Test {
 protected:
  PlugInsTest() {
    platform::SetRegistryFile(folder.path + "/registry.db");
    std::strcpy(g_plugInSettings.host.hostText2, "Host");
  }
  ~PlugInsTest() override {
    platform::SetRegistryFile("");
    platform::SetMessageBoxAnswer({});
    platform::SetDebugSink({});
    g_plugInSettings.handleExceptions = true;
    g_plugInSettings.unattended = false;
  }

  // Copies a fixture into the folder, under another name when one is given.
  std::u16string Install(const std::string& fixture, std::string name = {}) {
    if (name.empty()) name = fixture + ".qpx";
    std::filesystem::copy_file(std::string(FIXTURES) + "/" + fixture + ".qpx", folder.path + "/" + name);
    return folder.Drive() + u'\\' + platform::Utf16(name);
  }

  tests::TempFolder folder;
};

inline constexpr BYTE kPicture[] = "TEST picture";

inline IDP_OpenRequestS Request(const char16_t* name) {
  return {.name = name, .data = kPicture, .size = sizeof kPicture};
}
