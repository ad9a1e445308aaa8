// How a navigator looks.
#pragma once

#include "platform/Types.h"

struct SurveyArea;
struct SurveyState;

// Measures for the close box, in pixels of the screen. They are known once the first navigator opens.
extern int g_nScaled12, g_nScaled10;
int ScaleByLogPixelsX(int value);

void GetCloseBoxRect(RECT* box, HWND window);

// In answer to WM_PAINT.
void PaintSurvey(HWND window, SurveyState& survey);

// Where that is in a navigator of this size.
RECT PlaceVisibleArea(SIZE size, const SurveyArea& visible);
// Darkens what the view doesn't show, and outlines the rest.
void DrawVisibleArea(HDC context, SIZE size, const SurveyArea& visible);
