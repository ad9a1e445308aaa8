// The uploader as a user meets it: the module as a host loads it, its dialogs, a service over HTTPS, and a
// host with real photos.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <optional>

#include "host/program/HostFunctions.h"
#include "host/program/HostPicture.h"
#include "host/program/OwnService.h"
#include "host/program/Settings.h"
#include "host/program/UploaderModule.h"
#include "host/program/WriteJpeg.h"
#include "host/service/PhotoService.h"
#include "platform/Setup.h"
#include "tests/TempFolder.h"
#include "uploader/service/ServiceSettings.h"

class ScenarioTest : public testing::Test {
 protected:
  ScenarioTest() : m_service(m_folder.path + "/albums") {
    for (auto folder : {"/photos", "/temporary"}) std::filesystem::create_directory(m_folder.path + folder);
    setenv("TMPDIR", (m_folder.path + "/temporary").c_str(), 1);
    platform::SetRegistryFile(m_folder.path + "/registry.db");
    platform::SetHttpTimeouts(5000, 5000);
    m_service.Start();
    StoreSettings(SettingsFor(m_service));
    ReloadServiceSettings();
  }
  ~ScenarioTest() override {
    unsetenv("TMPDIR");
    platform::SetRegistryFile("");
  }

  // A small JPEG; bytes behind its end make it as long as wanted.
  void AddPhoto(const std::string& name, SIZE size = {160, 120}, size_t extraBytes = 0) {
    m_photos.push_back(m_folder.path + "/photos/" + name);
    Pixels pixels(size.cx, size.cy);
    for (size_t i = 0; i < pixels.bytes.size(); ++i) pixels.bytes[i] = static_cast<BYTE>(i / 64);
    WriteJpeg(pixels, m_photos.back());
    if (extraBytes) std::ofstream(m_photos.back(), std::ios::app) << std::string(extraBytes, 'x');
  }

  // Signed in before, for so many seconds more.
  void StoreToken(int secondsLeft);

  int Upload(HWND window = nullptr) {
    CSelection selection(m_photos);
    return CUploaderModule(MODULE_FILE).Upload(window, selection.GetItems(), GetHostFunctions());
  }

  // What the service was asked since the last call, in a row.
  std::string TakeCalls();

  tests::TempFolder m_folder;
  PhotoService m_service;
  std::vector<std::string> m_photos;
};
