// The uploader's help: pages beside the module, under its name with ".chm".
#pragma once

#include "platform/Types.h"

// Whose file name the help's is made from. Only the first one that is asked for counts.
void SetHelpModule(HMODULE module);
// The first page.
void ShowHelpContents(HWND owner);
// A dialog's page; 0 is the first one.
void ShowHelpTopic(DWORD context, HWND owner);
// Tells why the help didn't open, where there is a reason.
void ShowPlugInHelp(HWND owner);
