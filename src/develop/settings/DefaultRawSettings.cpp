#include "develop/settings/DefaultRawSettings.h"

#include <map>
#include <mutex>

#include "develop/settings/DevelopDocument.h"
#include "develop/settings/SettingsText.h"
#include "foundation/StartOrder.h"
#include "foundation/registry/RegistryKey.h"

namespace {

struct StoredSettings {
  DevelopEnableMask mask{0};
  CDevelopParams params;
};

// What the registry holds of each model that was asked for.
struct Cache {
  // The same thread comes back while it reads settings of the oldest form: they begin with those of
  // "Generic".
  std::recursive_mutex lock;
  std::map<std::u16string, StoredSettings> models;
};

START_ORDER(kStartRawSettingsCache) Cache g_cache;

CRegistryKey OpenKey() {
  return {HKEY_CURRENT_USER, u"Software\\QEL Systems\\Develop Mode\\Default Raw Settings"};
}

StoredSettings& GetStored(const std::u16string& model) {
  auto [entry, isNew] = g_cache.models.try_emplace(model);
  StoredSettings& stored = entry->second;
  if (!isNew) return stored;

  // Until the text is read, the empty entry answers whoever asks for it meanwhile.
  if (auto text = OpenKey().QueryStringAlloc(model.c_str())) {
    StoredSettings read{.mask = DevelopEnableMask(1)};  // the oldest form tells nothing of its groups: all
    if (ReadDevelopSettings(text.get(), read.params, read.mask)) stored = std::move(read);
  }
  return stored;
}

// Into the cache, and then into the registry.
int Store(const std::u16string& model, StoredSettings settings) {
  // Pictures aren't stored.
  settings.params.ReleaseLocalAdjustmentMasks();
  settings.params.CloneHeal.LiveStrokeImage.Release();
  StoredSettings& stored = g_cache.models[model] = std::move(settings);
  std::u16string text;
  return WriteDevelopSettings(stored.params, stored.mask, text) &&
         OpenKey().SetString(model.c_str(), text.c_str()) == 0;
}

}  // namespace

int LoadDefaultRawSettings(const std::u16string& model, DevelopEnableMask& mask, CDevelopParams& params) {
  std::lock_guard lock(g_cache.lock);
  const StoredSettings& stored = GetStored(model);
  mask.And(stored.mask);
  CopyDevelopSettingsMasked(stored.params, params, mask);
  return 1;
}

int SaveDefaultRawSettings(const std::u16string& model, const DevelopEnableMask& mask,
                           const CDevelopParams& params) {
  std::lock_guard lock(g_cache.lock);
  StoredSettings settings = GetStored(model);
  CopyDevelopSettingsMasked(params, settings.params, mask);
  settings.mask.Or(mask);
  return Store(model, std::move(settings));
}

int RemoveDefaultRawSettingsGroups(const std::u16string& model, const DevelopEnableMask& mask) {
  std::lock_guard lock(g_cache.lock);
  StoredSettings settings{.mask = mask};
  settings.mask.Invert();
  LoadDefaultRawSettings(model, settings.mask, settings.params);
  return Store(model, std::move(settings));
}

int LoadGenericDefaultRawSettings(DevelopEnableMask& mask, CDevelopParams& params) {
  return LoadDefaultRawSettings(u"Generic", mask, params);
}
int SaveGenericDefaultRawSettings(const DevelopEnableMask& mask, const CDevelopParams& params) {
  return SaveDefaultRawSettings(u"Generic", mask, params);
}
int RemoveGenericDefaultRawSettingsGroups(const DevelopEnableMask& mask) {
  return RemoveDefaultRawSettingsGroups(u"Generic", mask);
}
