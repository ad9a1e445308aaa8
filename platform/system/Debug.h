// The debugger channel. Nobody listens unless the host has set a sink, or PLATFORM_DEBUG is set in the
// environment: then the text goes to the standard error output.
#pragma once

void OutputDebugStringW(const char16_t* text);
