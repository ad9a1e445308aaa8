#include "ui/navigator/SurveyWindow.h"

#include <algorithm>
#include <utility>

#include "foundation/registry/RegistryKey.h"
#include "foundation/text/ResourceStrings.h"
#include "imaging/core/DIB.h"
#include "layers/EMLayerRenderer.h"
#include "platform/Errors.h"
#include "platform/classlib/Rect.h"
#include "platform/gdi/LoadImages.h"
#include "platform/menu/PopupMenu.h"
#include "platform/window/Input.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/Windows.h"
#include "resources/NavigatorNumbers.h"
#include "ui/navigator/SurveyPaint.h"
#include "ui/navigator/SurveyResize.h"
#include "ui/navigator/SurveyState.h"

namespace {

constexpr char16_t kClass[] = u"SurveyWindow", kState[] = u"data";

}  // namespace

BOOL OpenNavigatorKey(HKEY* key) {
  return RegCreateKeyExW(HKEY_CURRENT_USER, u"Software\\QEL Systems\\Morvane\\Version 1.0\\Navigator", 0,
                         nullptr, REG_OPTION_NON_VOLATILE, KEY_QUERY_VALUE | KEY_SET_VALUE, nullptr, key,
                         nullptr) == ERROR_SUCCESS;
}

DWORD ReadAutoState() {
  HKEY key;
  if (!OpenNavigatorKey(&key)) return 1;
  DWORD value = 0, size = sizeof(value);
  LSTATUS result =
      RegQueryValueExW(key, u"AutoState", nullptr, nullptr, reinterpret_cast<uint8_t*>(&value), &size);
  RegCloseKey(key);
  return result == ERROR_SUCCESS ? value : 1;
}

void WriteAutoState(DWORD value) {
  HKEY key;
  if (!OpenNavigatorKey(&key)) return;
  RegSetValueExW(key, u"AutoState", 0, REG_DWORD, reinterpret_cast<const uint8_t*>(&value), sizeof(value));
  RegCloseKey(key);
}

std::optional<SurveyArea> SurveyState::FindVisibleArea() const {
  RECT view;
  GetClientRect(hWndView, &view);
  const double width = double{1} * szRange.cx + view.right, height = double{1} * szRange.cy + view.bottom;
  if (nWidth < 1 || nHeight < 1 || view.right < 1 || view.bottom < 1 || width < 1 || height < 1) return {};
  return SurveyArea{ptScroll.x / width, ptScroll.y / height, (double{1} * ptScroll.x + view.right) / width,
                    (double{1} * ptScroll.y + view.bottom) / height};
}

namespace {

// Whoever is sent a message may close the navigator: look for the state anew after each one.
SurveyState* Find(HWND window) { return static_cast<SurveyState*>(GetPropW(window, kState)); }

LRESULT TellView(HWND window, UINT notice, LPARAM lParam = 0) {
  SurveyState* survey = Find(window);
  return survey ? SendMessageW(survey->hWndView, notice, 0, lParam) : 0;
}

void FocusParent(HWND window) {
  if (HWND parent = GetParent(window)) SetFocus(parent);
}

SIZE ClientSize(HWND window) {
  RECT client;
  GetClientRect(window, &client);
  return {client.right, client.bottom};
}

// The longer side stays, and the other one becomes what the picture's shape asks for.
void FitToPicture(HWND window, SurveyState& survey) {
  const SIZE old = ClientSize(window);
  const int64_t longer = std::max(old.cx, old.cy), width = survey.nWidth, height = survey.nHeight;
  if (width < 1 || height < 1 || longer < 1) return;
  auto shorter = [&](int64_t side, int64_t other) {
    return static_cast<int>(std::max<int64_t>(1, longer * side / other));
  };
  const int newWidth = width <= height ? shorter(width, height) : static_cast<int>(longer);
  const int newHeight = width <= height ? static_cast<int>(longer) : shorter(height, width);
  RECT frame;
  GetWindowRect(window, &frame);
  survey.isFitting = true;
  SetWindowPos(window, nullptr, 0, 0, newWidth + frame.right - frame.left - old.cx,
               newHeight + frame.bottom - frame.top - old.cy, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
  survey.isFitting = false;
}

// What was shown, or is on its way, is out of date.
void DropPicture(SurveyState& survey) {
  CancelSurveyResize(std::exchange(survey.request, 0));
  survey.preview.Release();
  survey.miniature.reset();
  survey.layers.reset();
}

void SetPicture(HWND window, SurveyState& survey, SurveyPicture kind, SIZE size) {
  DropPicture(survey);
  survey.shown = kind;
  survey.nWidth = size.cx;
  survey.nHeight = size.cy;
  survey.hasNewShape = true;
  FitToPicture(window, survey);
  InvalidateRect(window, nullptr, FALSE);
}

void SetMetafile(HWND window, SurveyState& survey, HENHMETAFILE metafile) {
  survey.source.Release();
  survey.hEmf = metafile;
  ENHMETAHEADER header = {};
  if (!metafile) return;
  GetEnhMetaFileHeader(metafile, sizeof(header), &header);
  const RECT& bounds = header.rclBounds;
  SetPicture(window, survey, SurveyPicture::Metafile,
             {bounds.right - bounds.left, bounds.bottom - bounds.top});
}

void SetDisplay(HWND window, SurveyState& survey, const CDIBHandle* image) {
  if (image) survey.display = *image;
  const CDIBHandle& display = survey.display;
  SetPicture(window, survey, SurveyPicture::Display,
             display ? SIZE{display->GetWidth(), display->GetHeight()} : SIZE{0, 0});
}

// A renderer that comes without a stack shows nothing, as an image without pixels does.
void SetLayers(HWND window, SurveyState& survey, const std::shared_ptr<CEMLayerRenderer>& renderer) {
  if (!renderer) return;
  SetPicture(window, survey, SurveyPicture::Layers, renderer->GetPreviewSize(false));
  survey.layers = std::make_unique<SurveyLayers>(renderer);
}

void SetSource(HWND window, SurveyState& survey, const CDIBHandle* image, bool atOnce) {
  if (image) survey.source = *image;
  if (!survey.source) {
    if (atOnce) return;
    DropPicture(survey);
    InvalidateRect(window, nullptr, FALSE);
    return;
  }
  SetPicture(window, survey, SurveyPicture::Shrunk, {survey.source->GetWidth(), survey.source->GetHeight()});
  const SIZE size = ClientSize(window);
  if (size.cx < 1 || size.cy < 1) return;
  if (atOnce)
    survey.preview = ShrinkForSurvey(survey.source, size);
  else
    survey.request = StartSurveyResize(window, survey.source, size);
}

void TakePreview(HWND window, SurveyState& survey) {
  KillTimer(window, kSurveyTimer);
  CDIBHandle preview = TakeSurveyResult(survey.request);
  if (!preview) return;
  DropPicture(survey);
  survey.preview = std::move(preview);
  InvalidateRect(window, nullptr, FALSE);
}

// Whether the place was changed so that the picture keeps its shape in it, and lies in the parent's middle.
bool KeepShape(HWND window, SurveyState& survey, WINDOWPOS& place) {
  if (survey.isFitting || place.flags & SWP_NOSIZE || survey.nWidth < 1 || survey.nHeight < 1 ||
      place.cx < 1 || place.cy < 1)
    return false;
  RECT frame;
  GetWindowRect(window, &frame);
  const bool isResized = place.cx != frame.right - frame.left || place.cy != frame.bottom - frame.top;
  // Views lay out anew after a new picture. What is moved by the user doesn't jump.
  const bool isLaidOut = survey.hasNewShape && GetWindowLongPtrW(window, GWL_STYLE) & WS_CHILD;
  if (!isResized && !isLaidOut) return false;
  survey.hasNewShape = false;

  const double ratio = static_cast<double>(survey.nWidth) / survey.nHeight;
  const SIZE parent = ClientSize(GetParent(window));
  if (static_cast<double>(place.cx) / place.cy <= ratio) {
    place.cy = std::max(1, static_cast<int>(place.cx / ratio));
    place.y += (parent.cy - survey.nCentreOffset) / 2 - place.cy / 2;
  } else {
    place.cx = std::max(1, static_cast<int>(ratio * place.cy));
    place.x += parent.cx / 2 - place.cx / 2;
  }
  return true;
}

// Has the view scroll so that the outline's middle comes to lie below the mouse.
void DragTo(HWND window, POINT mouse) {
  SurveyState* survey = Find(window);
  auto visible = survey && survey->bDragging ? survey->FindVisibleArea() : std::nullopt;
  const SIZE size = ClientSize(window), view = ClientSize(survey ? survey->hWndView : nullptr);
  if (!visible || size.cx < 1 || size.cy < 1) return;
  auto scrolled = [](int to, double part, int whole, double range) {
    int first = std::max(0, to - static_cast<int>(part * whole * 0.5));
    return static_cast<LONG>(static_cast<double>(first) / whole * range);
  };
  POINT place = {
      scrolled(mouse.x, visible->right - visible->left, size.cx, double{1} * view.cx + survey->szRange.cx),
      scrolled(mouse.y, visible->bottom - visible->top, size.cy, double{1} * view.cy + survey->szRange.cy)};
  if (survey->bLive) {
    TellView(window, kSurveyScrollTo, reinterpret_cast<LPARAM>(&place));
    survey = Find(window);
    if (!survey) return;
    place = survey->ptScroll;
    TellView(window, kSurveyScrolled, reinterpret_cast<LPARAM>(&place));
  }
  InvalidateRect(window, nullptr, FALSE);
  UpdateWindow(window);
}

bool IsDragging(HWND window) {
  SurveyState* survey = Find(window);
  return survey && survey->bDragging;
}

void StartDrag(HWND window, POINT mouse) {
  if (!Find(window)->FindVisibleArea()) return;
  Find(window)->bDragging = true;
  SetCapture(window);
  if (IsDragging(window) && TellView(window, kSurveyAsksForDrag) && IsDragging(window)) {
    Find(window)->bDragNotified = true;
    TellView(window, kSurveyDragStarts);
  }
  DragTo(window, mouse);
  InvalidateRect(window, nullptr, TRUE);
}

// The button was released, or somebody else has taken the mouse.
void EndDrag(HWND window) {
  SurveyState* survey = Find(window);
  if (!std::exchange(survey->bDragging, false)) return;
  if (std::exchange(survey->bDragNotified, false)) TellView(window, kSurveyDragEnds);
  survey = Find(window);
  if (survey && survey->bLive) TellView(window, kSurveyDragDone);
}

void Press(HWND window, const SurveyState& survey, POINT mouse) {
  CRect box;
  GetCloseBoxRect(&box, window);
  if (survey.bCloseBox && box.PtInRect(mouse))
    AnimateWindow(window, 200, AW_BLEND | AW_HIDE);
  else
    StartDrag(window, mouse);
}

bool IsOnOutlined(HWND window, const SurveyState& survey, POINT mouse) {
  const auto visible = survey.FindVisibleArea();
  const SIZE size = ClientSize(window);
  return visible && mouse.x >= size.cx * visible->left && mouse.x < size.cx * visible->right &&
         mouse.y >= size.cy * visible->top && mouse.y < size.cy * visible->bottom;
}

// The usual cursor would flash up at every move.
bool KeepsCursor(HWND window, const SurveyState& survey) {
  POINT mouse;
  GetCursorPos(&mouse);
  ScreenToClient(window, &mouse);
  return IsOnOutlined(window, survey, mouse);
}

void MoveMouse(HWND window, const SurveyState& survey, POINT mouse) {
  if (IsOnOutlined(window, survey, mouse))
    SetCursor(LoadCursorW(nullptr, survey.bDragging ? IDC_HAND : IDC_SIZEALL));
  else if (GetCapture() == window)
    SetCursor(LoadCursorW(nullptr, IDC_ARROW));
  DragTo(window, mouse);
}

void ShowMenu(HWND window) {
  if (GetKeyState(VK_LBUTTON) < 0) return;
  HMENU menu = LoadMenuW(g_hResourceModule, MAKEINTRESOURCEW(IDM_NAVIGATOR));
  HMENU items = GetSubMenu(menu, 0);
  const bool isAuto = ReadAutoState();
  CheckMenuItem(items, IDM_SHOW_BY_ITSELF, isAuto ? MF_CHECKED : MF_UNCHECKED);
  CheckMenuItem(items, IDM_SHOW_BY_HAND, isAuto ? MF_UNCHECKED : MF_CHECKED);
  POINT mouse;
  GetCursorPos(&mouse);
  int command = TrackPopupMenu(items, TPM_RETURNCMD | TPM_HORPOSANIMATION | TPM_RIGHTALIGN, mouse.x, mouse.y,
                               0, window, nullptr);
  DestroyMenu(menu);
  if (command) {
    TellView(window, kSurveyCommand, command);
    WriteAutoState(command == IDM_SHOW_BY_ITSELF);
  }
  FocusParent(window);
}

void Create(HWND window) {
  auto* survey = new SurveyState;
  survey->crGradientTop = survey->crGradientBottom = GetSysColor(COLOR_GRAYTEXT);
  SetPropW(window, kState, survey);
  SetWindowTextW(window, u"QEL Survey Window");
}

void Destroy(HWND window) {
  std::unique_ptr<SurveyState> survey(static_cast<SurveyState*>(RemovePropW(window, kState)));
  if (survey) DropPicture(*survey);
}

LRESULT SurveyWndProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  SurveyState* found = Find(window);
  if (message == WM_CREATE) {
    Create(window);
    return 0;
  }
  if (!found) return DefWindowProcW(window, message, wParam, lParam);
  SurveyState& survey = *found;
  // What the view has told shows.
  auto redraw = [&] { return InvalidateRect(window, nullptr, FALSE), 0; };
  const POINT mouse = {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
  auto* image = reinterpret_cast<const CDIBHandle*>(lParam);

  switch (message) {
    case WM_DESTROY: Destroy(window); break;
    case WM_PAINT: PaintSurvey(window, survey); return 0;
    case WM_WINDOWPOSCHANGING:
      if (KeepShape(window, survey, *reinterpret_cast<WINDOWPOS*>(lParam))) return 0;
      break;
    case WM_KEYDOWN: FocusParent(window); return 0;
    case WM_TIMER:
      if (wParam != kSurveyTimer) break;
      TakePreview(window, survey);
      return 0;
    case WM_SETCURSOR:
      if (LOWORD(lParam) == HTCLIENT && KeepsCursor(window, survey)) return TRUE;
      break;
    case WM_MOUSEMOVE: MoveMouse(window, survey, mouse); return 0;
    case WM_LBUTTONDOWN: Press(window, survey, mouse); return 0;
    case WM_LBUTTONUP:
      ReleaseCapture();
      FocusParent(window);
      return 0;
    case WM_CAPTURECHANGED: EndDrag(window); return 0;
    case WM_RBUTTONDOWN: ShowMenu(window); return 0;
    case WM_MOUSEWHEEL: SendMessageW(GetParent(window), message, wParam, lParam); return 0;

    case kSurveySetMetafile: SetMetafile(window, survey, reinterpret_cast<HENHMETAFILE>(lParam)); return 0;
    case kSurveySetPictureSize:
      survey.nWidth = reinterpret_cast<const SIZE*>(lParam)->cx;
      survey.nHeight = reinterpret_cast<const SIZE*>(lParam)->cy;
      survey.hasNewShape = true;
      return 0;
    case kSurveyShrinkNow: SetSource(window, survey, image, true); return 0;
    case kSurveyShrink: SetSource(window, survey, image, false); return 0;
    case kSurveyStopShrinking:
      KillTimer(window, kSurveyTimer);
      StopSurveyResize();
      return 0;
    case kSurveySetDisplay: SetDisplay(window, survey, image); return 0;
    case kSurveySetView: survey.hWndView = reinterpret_cast<HWND>(lParam); return 0;
    case kSurveySetUserData: survey.nUser64 = *reinterpret_cast<const uint64_t*>(lParam); return 0;
    case kSurveySetScroll: survey.ptScroll = *reinterpret_cast<const POINT*>(lParam); return redraw();
    case kSurveySetRange: survey.szRange = *reinterpret_cast<const SIZE*>(lParam); return redraw();
    case kSurveySetLive: survey.bLive = lParam != 0; return 0;
    case kSurveySetCentreOffset: survey.nCentreOffset = static_cast<int>(lParam); return 0;
    case kSurveySetGround:
      survey.crGradientTop = static_cast<COLORREF>(wParam);
      survey.crGradientBottom = static_cast<COLORREF>(lParam);
      return redraw();
    case kSurveySetCloseBox: survey.bCloseBox = lParam != 0; return redraw();
    case kSurveyUnused: return 0;
    case kSurveySetLayers: {
      const std::unique_ptr<std::shared_ptr<CEMLayerRenderer>> given(
          reinterpret_cast<std::shared_ptr<CEMLayerRenderer>*>(lParam));
      if (given) SetLayers(window, survey, *given);
      return 0;
    }
  }
  return DefWindowProcW(window, message, wParam, lParam);
}

}  // namespace

HWND CreateSurveyWindow(HINSTANCE instance, HWND parent, BOOL child) {
  g_nScaled12 = ScaleByLogPixelsX(12);
  g_nScaled10 = ScaleByLogPixelsX(10);
  WNDCLASSEXW description = {};
  description.cbSize = sizeof(description);
  description.style = CS_HREDRAW | CS_VREDRAW;
  description.lpfnWndProc = SurveyWndProc;
  description.hInstance = instance;
  description.hCursor = LoadCursorW(nullptr, IDC_ARROW);
  description.lpszClassName = kClass;
  RegisterClassExW(&description);
  return CreateWindowExW(0, kClass, nullptr, child ? WS_CHILD : WS_POPUP | WS_DLGFRAME, 0, 0, 200, 200,
                         parent, nullptr, instance, nullptr);
}
