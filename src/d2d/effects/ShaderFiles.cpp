/*
 * Reads compiled shaders from the folder beside the program and hands them to a Direct2D effect
 * context. The path is put together first, then the file is read whole into memory, and the
 * context gets the bytes together with the shader's GUID. No bytes are kept between calls. A file
 * that can't be read ends the loading before the context is asked.
 */
#include "d2d/effects/ShaderFiles.h"

#include <new>

#include "d2d/Direct2DUtils.h"
#include "foundation/files/ProgramFolder.h"
#include "foundation/system/DebugOutput.h"
#include "platform/files/Files.h"

std::optional<std::vector<uint8_t>> LoadEffectFromFile(const std::u16string& path) {
  HANDLE file = CreateFileW(path.c_str(), GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING,
                            FILE_ATTRIBUTE_NORMAL, nullptr);
  // A file that can't be opened is passed over silently; the messages below are for failures after
  // the opening.
  if (file == INVALID_HANDLE_VALUE) return {};
  std::optional<std::vector<uint8_t>> bytes;
  if (LARGE_INTEGER size; !GetFileSizeEx(file, &size)) {
    DebugPrintf(u"    GetFileSize() FAILED in LoadEffectFromFile()\n");
  } else {
    bytes.emplace(static_cast<size_t>(size.QuadPart));
    DWORD read = 0;
    // ReadFile can succeed and still bring less than was asked for. If 4000 of 4096 bytes arrive,
    // reset() drops them, so that no caller gets part of a shader.
    if (!ReadFile(file, bytes->data(), static_cast<DWORD>(bytes->size()), &read, nullptr) ||
        read != bytes->size()) {
      DebugPrintf(u"    ReadFile FAILED in LoadEffectFromFile()\n");
      bytes.reset();
    }
  }
  CloseHandle(file);
  return bytes;
}

std::u16string GetShaderPath(const char16_t* file) {
  // No separator is put in here, so the program folder has to end with one.
  return GetProgramFolder() + u"D2DCustomEffects\\" + file;
}

HRESULT LoadPixelShaderFromCustomEffectsFolder(ID2D1EffectContext* context, const GUID& shaderId,
                                               const char16_t* file) {
  constexpr D2DPlace kHere = {"Direct2DUtils", "LoadPixelShaderFromCustomEffectsFolder"};
  auto shader = LoadEffectFromFile(GetShaderPath(file));
  if (!shader) return E_FAIL;
  HRESULT result = context->LoadPixelShader(shaderId, shader->data(), static_cast<uint32_t>(shader->size()));
  // What is being built can't answer that, and would draw nothing as if the device lacked the effect.
  if (result == E_OUTOFMEMORY) throw std::bad_alloc();
  kHere.Succeeded(result);
  return result;
}
