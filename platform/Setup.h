// What a host program or a test sets before it uses the layer. Module code never includes this file.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/Types.h"

namespace platform {

// The ANSI and the OEM code page; both are UTF-8 (65001) until set.
void SetCodePages(UINT ansi, UINT oem);

// How numbers and dates are written, in place of what the environment says. To be set before the first use:
// modules keep what they have read.
struct UserLocale;
void SetUserLocale(const UserLocale& locale);

// The user's language, in place of what the environment says.
void SetUserLanguage(LANGID language);

// The file that holds the registry, as a local path. Keys that are open keep their old file.
void SetRegistryFile(const std::string& path);

// Whether HKEY_LOCAL_MACHINE refuses writing, as it does for a user without rights.
void SetMachineKeysReadOnly(bool readOnly);

// Where debug output goes; none gives back the usual place.
void SetDebugSink(std::function<void(const std::u16string& text)> sink);

// Sees each event-log entry before it goes to the system log.
void SetEventSink(std::function<void(const std::u16string& source, const std::u16string& text)> sink);

// Gets each sound that is to be played; none gives back silence.
void SetSoundSink(std::function<void(const char16_t* sound, DWORD flags)> sink);

// Answers message boxes in the user's place; none gives them back to the user.
void SetMessageBoxAnswer(std::function<int(const std::u16string& text, UINT flags)> answer);

// The system version that GetVersionExW reports; 10.0 until set.
void SetSystemVersion(DWORD major, DWORD minor);

// The bits per pixel that the screen reports; 32 until set.
void SetScreenDepth(int bitsPerPixel);

// The dots per inch that the screen reports; 96 until set. With 0 there is no screen: its context can't be
// had.
void SetScreenDpi(int dpi);

// What there is to draw pictures with.
struct GraphicsAdapter {
  std::u16string name;
  size_t memory = 0;
  bool has16Bits = true;  // in each channel of a bitmap
};
struct GraphicsSetup {
  std::string library = "libEGL.so.1";  // the driver's; counts until the first device is asked for
  // In place of the machine's graphics cards. The software rasteriser draws for them.
  std::optional<std::vector<GraphicsAdapter>> adapters;
  size_t memory = 0;  // what the software rasteriser may use; 0 for half of the machine's
};
void SetGraphics(GraphicsSetup setup);

// How long a server may take to let us in, and how long it may then stay silent, or take to say all of its
// answer; a minute and two until set.
void SetHttpTimeouts(int connectMilliseconds, int silenceMilliseconds);

}  // namespace platform
