// Shrinks a photo for a navigator while its window answers. One thread works for all navigators, on the
// request that came last.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "platform/Types.h"

CDIBHandle ShrinkForSurvey(const CDIBHandle& source, SIZE size);

// The window gets this timer when its picture is ready.
inline constexpr UINT_PTR kSurveyTimer = 0xCFF4;

// Ends the request before and answers the new one's number, which is never 0.
int StartSurveyResize(HWND window, const CDIBHandle& source, SIZE size);
// The picture, once. Empty when it isn't ready, or another request came since.
CDIBHandle TakeSurveyResult(int request);
// Nobody waits for it any more. The thread ends by itself.
void CancelSurveyResize(int request);
// Ends whatever is at work, and waits for that.
void StopSurveyResize();
