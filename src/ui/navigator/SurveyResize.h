// Shrinks a photo for a navigator while its window answers. One thread works for all navigators, on
// one request after the other.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "platform/Types.h"

CDIBHandle ShrinkForSurvey(const CDIBHandle& source, SIZE size);

// The window gets this timer when its picture is ready.
inline constexpr UINT_PTR kSurveyTimer = 0xCFF4;

// Answers the request's number, which is never 0.
int StartSurveyResize(HWND window, const CDIBHandle& source, SIZE size);
// The picture, once. Empty when it isn't ready, or the request was cancelled.
CDIBHandle TakeSurveyResult(int request);
// Returns at once; the thread leaves the work as soon as it can.
void CancelSurveyResize(int request);
// Cancels all requests, and waits for the thread.
void StopSurveyResize();
