// Traces to the debugger channel, the library's only diagnostics. Each call writes one piece of at most 4095
// characters, without adding a line end.
#pragma once

#include "platform/Errors.h"
#include "platform/Types.h"
#include "platform/text/Format.h"

void PrintDebugText(const char16_t* format, platform::FormatArguments arguments);
int PrintDebugErrorText(DWORD error, const char16_t* format, platform::FormatArguments arguments);
void PrintDebugPlace(int line, const char16_t* file, const char16_t* format,
                     platform::FormatArguments arguments);

template <class... Arguments>
void DebugPrintf(const char16_t* format, Arguments... arguments) {
  PrintDebugText(format, {platform::FormatArgument(arguments)...});
}

// With the source file and line in front.
template <class... Arguments>
void dbg_printf(int line, const char16_t* file, const char16_t* format, Arguments... arguments) {
  PrintDebugPlace(line, file, format, {platform::FormatArgument(arguments)...});
}

// With the system's text for the error behind it. Without such a text nothing is written and the answer is 0.
template <class... Arguments>
int DebugPrintErrorText(WORD error, const char16_t* format, Arguments... arguments) {
  return PrintDebugErrorText(error, format, {platform::FormatArgument(arguments)...});
}
template <class... Arguments>
int DebugPrintLastError(const char16_t* format, Arguments... arguments) {
  return PrintDebugErrorText(GetLastError(), format, {platform::FormatArgument(arguments)...});
}

// Within a catch block: tells what was caught there, so that a fault of ours can be told from a lack of
// memory.
void DebugPrintException(const char16_t* place) noexcept;

// Names a place for whoever sets a breakpoint here.
inline void TraceMarker(const char16_t* /*label*/, int) {}
