// What the plug-in manager decides for all plug-ins. They read it here, so that they need not know the
// manager.
#pragma once

#include <atomic>

#include "plugins/PlugInRecords.h"

class PlugIn;

struct PlugInSettings {
  std::atomic<bool> handleExceptions = true;  // guard every call into a module
  std::atomic<bool> silent = false;
  std::atomic<bool> unattended = false;  // nobody is there to be asked
  PlugInHostInfo host{};
  HMODULE resources = nullptr;  // texts and dialogs by number
  // Stores what is known of all plug-ins, and of this one also when it isn't registered yet.
  void (*saveInfoCaches)(const PlugIn& plugIn) = nullptr;
};

extern PlugInSettings g_plugInSettings;
