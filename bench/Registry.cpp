// How long the registry takes for ten thousand small values, written one by one and read back.
#include "platform/registry/Registry.h"

#include <cstdlib>
#include <string>

#include "bench/Compare.h"
#include "platform/Setup.h"
#include "tests/TempFolder.h"

int main() {
  tests::TempFolder folder;
  platform::SetRegistryFile(folder.path + "/registry.db");
  constexpr int kValues = 10'000;
  std::u16string names[kValues];
  for (int i = 0; i < kValues; ++i)
    for (char digit : std::to_string(i)) names[i] += static_cast<char16_t>(digit);
  std::u16string keyName = u"Bench";
  auto writeAndRead = [&] {
    keyName += u'+';  // a new key, so that each round adds its values
    HKEY key;
    if (RegCreateKeyExW(HKEY_CURRENT_USER, keyName.c_str(), 0, nullptr, 0, KEY_ALL_ACCESS, nullptr, &key,
                        nullptr))
      abort();
    for (int i = 0; i < kValues; ++i)
      if (RegSetValueExW(key, names[i].c_str(), 0, REG_DWORD, reinterpret_cast<BYTE*>(&i), 4)) abort();
    for (int i = 0; i < kValues; ++i) {
      int value = -1;
      DWORD size = 4;
      RegQueryValueExW(key, names[i].c_str(), nullptr, nullptr, reinterpret_cast<BYTE*>(&value), &size);
      if (value != i) abort();
    }
    RegCloseKey(key);
  };
  bench::Compare({"write and read 10,000 registry values", kValues, "values/s", writeAndRead});
}
