/*
 * Encrypts and decrypts small blocks with AES-256 in GCM mode under a key kept in a file beside
 * the registry. CryptProtectData makes that key if there is none yet; CryptUnprotectData only
 * looks for it, since a new key could open no older block. Both clear the result first, so input
 * and output have to be different blobs, and every failure leaves the output empty.
 */
#include "platform/system/DataProtection.h"

#include <fcntl.h>
#include <openssl/evp.h>
#include <openssl/rand.h>
#include <unistd.h>

#include <array>
#include <cstring>
#include <memory>
#include <optional>

#include "platform/Errors.h"
#include "platform/GlobalMemory.h"
#include "platform/files/AtomicFile.h"
#include "platform/registry/RegistryFile.h"
#include "platform/registry/RegistryStore.h"

namespace platform {
namespace {

// A version, what was used once for this block alone, the seal, then the encrypted bytes.
constexpr BYTE kVersion = 1;
// The head takes 1 + 12 + 16 = 29 bytes, so 5 bytes of plain text become a block of 34.
constexpr size_t kOnceSize = 12, kSealSize = 16, kHeadSize = 1 + kOnceSize + kSealSize;

using Key = std::array<BYTE, 32>;

std::optional<Key> ReadKey(const std::string& path) {
  Key key;
  // A symbolic link in the key's place is refused, and so, below, is a file with fewer than 32
  // bytes.
  int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW);
  if (file < 0) return {};
  bool isWhole = read(file, key.data(), key.size()) == static_cast<ssize_t>(key.size());
  close(file);
  return isWhole ? std::optional(key) : std::nullopt;
}

// The user's own key, beside the registry. Nobody else may read it.
std::optional<Key> GetKey(bool mayMake) {
  std::string path;
  try {
    path = GetRegistryFolder() + "/protection.key";
  } catch (const RegistryError&) {
    return {};
  }
  auto key = ReadKey(path);
  if (key || !mayMake) return key;
  Key made;
  StagedFile file(path);
  if (RAND_bytes(made.data(), static_cast<int>(made.size())) != 1 || !file.Create(0600) ||
      !file.Write({reinterpret_cast<const char*>(made.data()), made.size()}))
    return {};
  // Another process may have been quicker: its key is the one that counts.
  file.Commit(false);
  // Read back instead of returning `made`, so that processes which start together all go on with
  // the key in the file.
  return ReadKey(path);
}

using Cipher = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;
Cipher NewCipher() { return {EVP_CIPHER_CTX_new(), &EVP_CIPHER_CTX_free}; }

// Asks for one byte even when the size is 0, so a null pointer means a failed allocation and not
// an empty result.
BOOL HandOut(size_t size, DATA_BLOB* blob) {
  *blob = {static_cast<DWORD>(size), static_cast<BYTE*>(GlobalAlloc(GPTR, size ? size : 1))};
  return blob->pbData != nullptr;
}

BOOL Refuse(DATA_BLOB* blob) {
  GlobalFree(blob->pbData);
  *blob = {};
  return Fail(ERROR_INVALID_DATA, FALSE);
}

}  // namespace
}  // namespace platform

using namespace platform;

BOOL CryptProtectData(const DATA_BLOB* plain, const char16_t*, DATA_BLOB*, void*, void*, DWORD,
                      DATA_BLOB* secret) {
  *secret = {};
  auto key = GetKey(true);
  if (!key) return Fail(ERROR_ACCESS_DENIED, FALSE);
  if (!HandOut(kHeadSize + plain->cbData, secret)) return Fail(ERROR_NOT_ENOUGH_MEMORY, FALSE);
  BYTE *once = secret->pbData + 1, *seal = once + kOnceSize, *body = seal + kSealSize;
  secret->pbData[0] = kVersion;
  Cipher cipher = NewCipher();
  int size = 0;
  // The order is fixed: the value used once must be there before the cipher starts, and the seal
  // exists only after the final step. It has to be new for each block, as GCM breaks down when one
  // repeats under the same key.
  bool isDone =
      RAND_bytes(once, kOnceSize) == 1 &&
      EVP_EncryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, key->data(), once) &&
      EVP_EncryptUpdate(cipher.get(), body, &size, plain->pbData, static_cast<int>(plain->cbData)) &&
      EVP_EncryptFinal_ex(cipher.get(), body + size, &size) &&
      EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_GET_TAG, kSealSize, seal);
  return isDone || Refuse(secret);
}

BOOL CryptUnprotectData(const DATA_BLOB* secret, char16_t**, DATA_BLOB*, void*, void*, DWORD,
                        DATA_BLOB* plain) {
  *plain = {};
  // Comes before the subtraction below, which would wrap for a block shorter than the head.
  if (secret->cbData < kHeadSize || secret->pbData[0] != kVersion) return Fail(ERROR_INVALID_DATA, FALSE);
  auto key = GetKey(false);
  if (!key) return Fail(ERROR_ACCESS_DENIED, FALSE);
  if (!HandOut(secret->cbData - kHeadSize, plain)) return Fail(ERROR_NOT_ENOUGH_MEMORY, FALSE);
  BYTE *once = secret->pbData + 1, *seal = once + kOnceSize, *body = seal + kSealSize;
  Cipher cipher = NewCipher();
  int size = 0;
  // The plain text is written before the final step compares the seal, so it counts for nothing
  // until that step succeeds; otherwise Refuse takes it back.
  bool isDone =
      EVP_DecryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, key->data(), once) &&
      EVP_DecryptUpdate(cipher.get(), plain->pbData, &size, body, static_cast<int>(plain->cbData)) &&
      EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_SET_TAG, kSealSize, seal) &&
      EVP_DecryptFinal_ex(cipher.get(), plain->pbData + size, &size) > 0;
  return isDone || Refuse(plain);
}
