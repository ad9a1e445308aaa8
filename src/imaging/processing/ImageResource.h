// Pictures that a module carries.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "platform/Types.h"

// The picture of that number and type, "PNG" for example, with 24 bits, or 32 where it has alpha. Empty where
// there is none or it can't be decoded.
CDIBHandle LoadDIBFromResource(HMODULE module, WORD id, const char16_t* type);
