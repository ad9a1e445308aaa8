// The navigator: a small window that shows a whole photo and outlines what a view shows of it. Dragging the
// outline scrolls the view. The view drives it with messages and is told by messages; all of them run on the
// window's thread.
#pragma once

#include "platform/registry/Registry.h"
#include "platform/window/Messages.h"

// What a view sends. Everything is in lParam unless it says otherwise, and pointers are only read during the
// call, but for that of the layers. Each picture replaces the one before and gives the window its shape.
enum SurveyRequest : UINT {
  kSurveySetMetafile = WM_USER + 16,      // HENHMETAFILE, which stays the view's; null takes it back
  kSurveySetPictureSize = WM_USER + 17,   // SIZE*
  kSurveyShrinkNow = WM_USER + 18,        // CDIBHandle*, null for the photo that was sent before
  kSurveySetView = WM_USER + 19,          // HWND
  kSurveySetUserData = WM_USER + 23,      // uint64_t*
  kSurveySetScroll = WM_USER + 24,        // POINT*: where the view stands
  kSurveySetRange = WM_USER + 25,         // SIZE*: how far it can scroll
  kSurveySetDisplay = WM_USER + 27,       // CDIBHandle*: a picture that is small already; null as above
  kSurveySetLive = WM_USER + 28,          // whether the view scrolls during a drag; it does at first
  kSurveySetCentreOffset = WM_USER + 29,  // how much of the parent's height to leave out when centring
  kSurveyStopShrinking = WM_USER + 31,
  kSurveyShrink = WM_USER + 32,     // as kSurveyShrinkNow, while the window answers
  kSurveySetGround = WM_USER + 33,  // wParam and lParam: the colours at the top and bottom without a picture
  kSurveySetCloseBox = WM_USER + 37,  // whether there is one
  kSurveyUnused = WM_USER + 38,
  // std::shared_ptr<CEMLayerRenderer>*, made with new: the navigator deletes it. When the stack changes, the
  // view invalidates the navigator.
  kSurveySetLayers = WM_USER + 42,
};

// What the view is told.
enum SurveyNotice : UINT {
  kSurveyScrollTo = WM_USER + 22,    // POINT*: where the view is to go
  kSurveyScrolled = WM_USER + 26,    // POINT*: right after that, where it stands
  kSurveyDragStarts = WM_USER + 34,  // these two only to a view that answered kSurveyAsksForDrag with nonzero
  kSurveyDragEnds = WM_USER + 35,
  kSurveyAsksForDrag = WM_USER + 36,
  kSurveyDragDone = WM_USER + 39,
  kSurveyCommand = WM_USER + 40,  // the command that was chosen from the menu
};

// A child of the parent, or a window of its own above it.
HWND CreateSurveyWindow(HINSTANCE instance, HWND parent, BOOL child);

// Users choose from the navigator's menu whether views open it by themselves. The state is kept in this
// registry key; it is 1 when nothing is stored.
BOOL OpenNavigatorKey(HKEY* key);
DWORD ReadAutoState();
void WriteAutoState(DWORD value);
