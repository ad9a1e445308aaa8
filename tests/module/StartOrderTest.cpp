// The module's globals, watched from outside: every one that has a destructor registers it as soon as it is
// built, and this program stands in the way of that call.
#include <dlfcn.h>

#include <algorithm>
#include <string_view>
#include <vector>

#include "platform/Types.h"
#include "tests/module/LoadedModule.h"

namespace {

struct Global {
  void (*destroy)(void*);
  void* object;
};

bool s_watching = false;
std::vector<Global> s_built;
std::vector<void*> s_destroyed;

void Destroy(void* index) {
  Global global = s_built[reinterpret_cast<uintptr_t>(index)];
  s_destroyed.push_back(global.object);
  global.destroy(global.object);
}

// Libraries that come with the module have globals of their own.
bool IsModule(void* dsoHandle) {
  Dl_info info;
  return dladdr(dsoHandle, &info) && std::string_view(info.dli_fname) == MODULE_FILE;
}

}  // namespace

extern "C" int __cxa_atexit(void (*destroy)(void*), void* object, void* module) {
  static auto next = reinterpret_cast<decltype(&__cxa_atexit)>(dlsym(RTLD_NEXT, "__cxa_atexit"));
  if (!s_watching || !IsModule(module)) return next(destroy, object, module);
  s_built.push_back({destroy, object});
  return next(Destroy, reinterpret_cast<void*>(s_built.size() - 1), module);
}

namespace {

TEST(StartOrder, HoldsAndIsReversedAtTheEnd) {
  std::vector<void*> built, ordered;
  s_watching = true;
  {
    LoadedModule module;
    s_watching = false;
    for (Global& global : s_built) built.push_back(global.object);
    for (const char* name :
         {"_ZN12_GLOBAL__N_17g_cacheE", "_ZN12_GLOBAL__N_112g_d2dFactoryE", "g_quarantine",
          "_ZN12_GLOBAL__N_18g_workerE", "g_threads", "g_AdjustmentLayerNames", "g_plugInManager"})
      ordered.push_back(module.Find<void>(name));
    EXPECT_TRUE(s_destroyed.empty());
  }
  // Others with places of their own stand between these.
  std::vector<void*> found;
  std::copy_if(built.begin(), built.end(), std::back_inserter(found),
               [&](void* object) { return std::count(ordered.begin(), ordered.end(), object) > 0; });
  EXPECT_EQ(found, ordered);
  std::reverse(built.begin(), built.end());
  EXPECT_EQ(s_destroyed, built);
}

TEST(Module, ComesAndGoesAgainAndAgain) {
  for (int i = 0; i < 20; ++i) {
    {
      LoadedModule module;
      EXPECT_TRUE(module.Find<BYTE(int)>("_Z16IsFeatureEnabledi")(95));
      EXPECT_FALSE(module.Find<BYTE(int)>("_Z16IsFeatureEnabledi")(94));
      EXPECT_NE(module.Find<int(uint32_t, WORD)>("_ZN9ThreadLib15InitWithBucketsEjt")(5, 0), 0);
      EXPECT_EQ(module.Find<int()>("_ZN9ThreadLib4TermEv")(), 1);
    }
    ASSERT_FALSE(LoadedModule::IsLoaded()) << "at load " << i;
  }
}

}  // namespace
