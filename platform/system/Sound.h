// Short sounds. There is nothing here to play them with: a host may listen to what is asked for.
#pragma once

#include "platform/Types.h"

inline constexpr DWORD SND_ASYNC = 0x0001;
inline constexpr DWORD SND_NODEFAULT = 0x0002;
inline constexpr DWORD SND_NOWAIT = 0x2000;
inline constexpr DWORD SND_FILENAME = 0x20000;
inline constexpr DWORD SND_RESOURCE = 0x40004;

// Whether anybody takes care of it.
BOOL PlaySoundW(const char16_t* sound, HMODULE module, DWORD flags);
