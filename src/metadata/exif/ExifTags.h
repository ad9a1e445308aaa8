// The Exif, TIFF and GPS tags that the library knows, and their names.
#pragma once

#include "platform/Types.h"

// 0xFFFFFFFF, or 0 in the second form, for an unknown tag.
uint32_t GetTagGroup(uint16_t tag);
int GetTagGroup(uint16_t tag, uint16_t* group);

// Both 0 for an unknown tag.
uint32_t GetTagNameId(uint16_t tag);
uint32_t GetTagFlags(uint16_t tag);

int IsListedTag(uint16_t tag);

// From the library's own texts when the module is null. An unknown tag is shown as four hexadecimal digits.
int LoadTagName(HMODULE module, uint16_t tag, char16_t* out, uint32_t outLength);
int LoadTagGroupName(HMODULE module, uint32_t group, char16_t* out, uint32_t outLength);
