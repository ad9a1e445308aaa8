#include "platform/modules/Resources.h"

#include <algorithm>
#include <cstring>

#include "platform/ByteReader.h"
#include "platform/modules/Modules.h"
#include "platform/modules/ResourceFile.h"

using namespace platform;

namespace {

const Resource* Checked(HMODULE module, HRSRC handle) {
  auto file = ResourcesOf(module);
  auto* resource = reinterpret_cast<const Resource*>(handle);
  return file && file->Holds(resource) ? resource : Fail<const Resource*>(ERROR_INVALID_HANDLE, nullptr);
}

}  // namespace

HRSRC FindResourceW(HMODULE module, const char16_t* name, const char16_t* type) {
  auto file = ResourcesOf(module);
  if (!file) return nullptr;
  const Resource* found = file->Find(type, name);
  if (!found) SetLastError(ERROR_RESOURCE_NAME_NOT_FOUND);
  return reinterpret_cast<HRSRC>(const_cast<Resource*>(found));
}

HGLOBAL LoadResource(HMODULE module, HRSRC handle) {
  const Resource* resource = Checked(module, handle);
  return resource ? const_cast<BYTE*>(resource->data) : nullptr;
}

void* LockResource(HGLOBAL resource) { return resource; }

DWORD SizeofResource(HMODULE module, HRSRC handle) {
  const Resource* resource = Checked(module, handle);
  return resource ? resource->size : 0;
}

int LoadStringW(HMODULE module, UINT number, char16_t* buffer, int size) {
  if (!buffer || size <= 0) return Fail(ERROR_INVALID_PARAMETER, 0);
  *buffer = 0;
  HRSRC block = FindResourceW(module, MAKEINTRESOURCEW(number / 16 + 1), RT_STRING);
  if (!block) return 0;
  auto* resource = reinterpret_cast<const Resource*>(block);
  ByteReader reader({resource->data, resource->size});

  // Sixteen texts, each behind its count of characters.
  size_t at = 0;
  auto count = reader.U16(at);
  for (UINT skip = number % 16; skip > 0 && count; --skip) count = reader.U16(at += 2 + *count * 2);
  auto text = count ? reader.Part(at + 2, *count * 2) : std::nullopt;
  if (!text) return 0;
  int length = std::min<int>(*count, size - 1);
  std::memcpy(buffer, text->data(), length * 2);
  buffer[length] = 0;
  return length;
}
