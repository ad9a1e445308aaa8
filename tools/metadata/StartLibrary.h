// What the module does when its host starts it, as far as photos and their metadata need it.
#pragma once

#include "foundation/text/ResourceStrings.h"
#include "imaging/core/DIBFactory.h"
#include "metadata/xmp/DngXmpSdk.h"
#include "platform/modules/Modules.h"
#include "plugins/PlugInManager.h"

// Stands as long as photos are read. The program holds the module's texts, and the host's modules lie beside
// it.
class CStartedLibrary {
 public:
  CStartedLibrary() {
    g_hResourceModule = GetModuleHandleW(nullptr);
    const dng_xmp_namespace namespaces[] = {{kHostNamespace, "fennow"}, {}};
    dng_xmp_sdk::InitializeSDK(namespaces);
    CDIBFactory::Startup();
    PlugInManager::Get().Init(
        {.resources = g_hResourceModule, .hostText2 = u"Host", .silent = 1, .noCacheWrites = 1}, true);
    PlugInManager::Get().RegisterPlugIn(kDecoderPlugIns | kEncoderPlugIns, u"IDE_QELStd.qpx");
  }
  ~CStartedLibrary() {
    PlugInManager::Get().Shutdown();
    CDIBFactory::Shutdown();
    dng_xmp_sdk::TerminateSDK();
    g_hResourceModule = nullptr;
  }
  CStartedLibrary(const CStartedLibrary&) = delete;
};
