#include "uploader/signin/TokenStore.h"

#include <algorithm>
#include <cstring>
#include <ctime>

#include "platform/Errors.h"
#include "platform/GlobalMemory.h"
#include "platform/system/DataProtection.h"
#include "platform/text/CaseFold.h"
#include "platform/text/Unicode.h"
#include "uploader/host/ModuleVersion.h"
#include "uploader/service/ServiceSettings.h"

namespace {

constexpr char16_t kToken[] = u"access_token";
constexpr char16_t kExpiry[] = u"expire_in";
constexpr char16_t kHosts[] = u"token_hosts";
constexpr int64_t kLeastLifetime = 7200;

}  // namespace

std::unique_ptr<CRegistryKey> OpenTokenStoreKey() {
  CRegistryKey parent(HKEY_CURRENT_USER, kServiceKey);
  ModuleVersion version = GetModuleVersion();
  char name[24];
  std::snprintf(name, sizeof(name), "%u%02u", version.major, version.minor);
  return std::make_unique<CRegistryKey>(parent, platform::Utf16(name).c_str());
}

namespace {

// The digits at the start. What no clock will ever show is as good as for ever.
int64_t ToNumber(const std::u16string& text) {
  constexpr int64_t kForEver = 1'000'000'000'000;
  return std::clamp<int64_t>(std::strtoll(platform::Utf8(text).c_str(), nullptr, 10), -kForEver, kForEver);
}

// The moment in seconds since 1970, as text.
std::u16string ExpiryText(const std::u16string& expiresIn) {
  return platform::Utf16(std::to_string(ToNumber(expiresIn) + std::time(nullptr)));
}

bool ReadText(const CRegistryKey& key, const char16_t* name, std::u16string& text) {
  auto stored = key.QueryStringAlloc(name);
  if (stored) text = stored.get();
  return stored != nullptr;
}

// Whom the user signs in to. The port doesn't count: a service on this machine has another at each start.
std::u16string GetHosts() {
  std::u16string hosts;
  for (const std::u16string& host : {GetServiceSettings().apiHost, GetServiceSettings().webHost}) {
    size_t port = host.find(u':', host.find(u']') + 1);
    hosts += platform::FoldCase(host.substr(0, port)) + u' ';
  }
  return hosts;
}

// The value as it was written, or, from another build, as plain text. None when it was made for other hosts:
// it would open the user's albums to them. Other builds don't say whom theirs is for.
bool ReadToken(const CRegistryKey& key, std::u16string& token) {
  if (std::u16string hosts; ReadText(key, kHosts, hosts) && hosts != GetHosts()) return false;
  DWORD type = 0, size = 0;
  if (key.QueryValueEx(kToken, &type, nullptr, &size) != ERROR_SUCCESS) return false;
  if (type != REG_BINARY) return ReadText(key, kToken, token);
  auto bytes = key.QueryValueAlloc(kToken, &size);
  DATA_BLOB secret = {size, bytes.get()}, plain = {};
  if (!bytes ||
      !CryptUnprotectData(&secret, nullptr, nullptr, nullptr, nullptr, CRYPTPROTECT_UI_FORBIDDEN, &plain))
    return false;
  token.resize(plain.cbData / sizeof(char16_t));
  std::memcpy(token.data(), plain.pbData, token.size() * sizeof(char16_t));
  std::memset(plain.pbData, 0, plain.cbData);
  LocalFree(plain.pbData);
  return true;
}

}  // namespace

bool HasValidStoredToken() {
  auto key = OpenTokenStoreKey();
  std::u16string token, expiry;
  bool hasToken = ReadToken(*key, token);
  if (!ReadText(*key, kExpiry, expiry)) return false;
  if (ToNumber(expiry) - kLeastLifetime > std::time(nullptr)) return hasToken && !token.empty();
  DeleteToken();
  return false;
}

int SaveToken(const std::u16string& expiresIn, const std::u16string& token) {
  if (expiresIn.empty() || token.empty()) return 0;
  auto key = OpenTokenStoreKey();
  DATA_BLOB plain = {static_cast<DWORD>(token.size() * sizeof(char16_t)),
                     reinterpret_cast<uint8_t*>(const_cast<char16_t*>(token.data()))};
  DATA_BLOB secret = {};
  // Unprotected it would be open to whoever reads the registry's file.
  if (!CryptProtectData(&plain, nullptr, nullptr, nullptr, nullptr, CRYPTPROTECT_UI_FORBIDDEN, &secret))
    return 0;
  DeleteToken();
  key->SetString(kHosts, GetHosts().c_str());
  key->SetBinary(kToken, secret.pbData, secret.cbData);
  LocalFree(secret.pbData);
  key->SetString(kExpiry, ExpiryText(expiresIn).c_str());
  return 1;
}

std::u16string LoadToken() {
  std::u16string token;
  ReadToken(*OpenTokenStoreKey(), token);
  return token;
}

void DeleteToken() {
  auto key = OpenTokenStoreKey();
  key->DeleteValue(kToken);
  key->DeleteValue(kExpiry);
  key->DeleteValue(kHosts);
}
