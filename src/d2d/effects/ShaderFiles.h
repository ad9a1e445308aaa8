// The shaders of the custom effects: files in the folder "D2DCustomEffects" beside the host program. They are
// read each time, so that one which was missing or wrong works once it is put right.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/graphics/CustomEffects.h"

// Nothing when the file can't be read to its end.
std::optional<std::vector<uint8_t>> LoadEffectFromFile(const std::u16string& path);

std::u16string GetShaderPath(const char16_t* file);

// E_FAIL without the file. A failure of the context's is reported; without memory it throws.
HRESULT LoadPixelShaderFromCustomEffectsFolder(ID2D1EffectContext* context, const GUID& shaderId,
                                               const char16_t* file);
