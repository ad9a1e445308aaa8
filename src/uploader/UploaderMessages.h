// What the uploader's windows and workers tell each other.
#pragma once

#include "platform/window/Messages.h"

enum UploaderMessage : UINT {
  kThumbnailSelected = WM_APP + 1,  // to the list's parent: index and value, or -1 and 0

  // To the progress page.
  kSetProgressRange = WM_APP + 2,
  kSetProgress = WM_APP + 3,  // per cent of the file; 101 when it is done
  kShowMessage = WM_APP + 4,  // sent: a box's flags and text; answers as the box does
  kFileStarted = WM_APP + 5,  // how many were uploaded before it
  kUnusedProgress = WM_APP + 6,
  kUploadFinished = WM_APP + 7,

  // To the main dialog.
  kStopRequest = WM_APP + 9,  // with 1 the user must sign in anew
  kAskToGoOn = WM_APP + 10,   // sent after a lost connection; answers IDOK or IDCANCEL

  // To the album page.
  kUserInfoReady = WM_APP + 0x10,
  kAlbumsChanged = WM_APP + 0x11,

  // To the sign-in dialog.
  kTokenReceived = WM_APP + 0x20
};
