// What the host calls, all on its window thread. 0 for success, -1 for failure.
#pragma once

#include "uploader/host/HostContract.h"

#define HOST_EXPORT extern "C" __attribute__((visibility("default")))

HOST_EXPORT int CXP_Init(const HostStartRecord* start);
HOST_EXPORT int CXP_GetPlugInInfo(PlugInInfo** info);
// Runs one upload; comes back when its dialogs are closed.
HOST_EXPORT int CXP_InvokeCommand(const HostCommandRecord* command);
HOST_EXPORT int CXP_ShowPlugInDialog(HWND parent);
HOST_EXPORT int CXP_Free();
HOST_EXPORT int CXP_Help(HWND owner);
