// A window that shows a photo pixel by pixel, as much of it as it has room for, and scrolls it together with
// a navigator.
#pragma once

#include <algorithm>
#include <functional>
#include <vector>

#include "imaging/core/DIB.h"
#include "imaging/core/DrawDIB.h"
#include "platform/classlib/GdiObjects.h"
#include "platform/classlib/Wnd.h"
#include "ui/navigator/SurveyWindow.h"

namespace tests {

class PhotoView : public CWnd {
 public:
  PhotoView(CWnd* parent, const CRect& place, const CDIBHandle& photo) : m_photo(photo) {
    Create(nullptr, u"", WS_VISIBLE, place, parent, 0);
  }

  void Connect(HWND navigator) {
    m_navigator = navigator;
    SIZE range = GetRange();
    SendMessageW(navigator, kSurveySetView, 0, reinterpret_cast<LPARAM>(m_hWnd));
    SendMessageW(navigator, kSurveySetRange, 0, reinterpret_cast<LPARAM>(&range));
    ScrollTo(m_scroll);
  }

  void ScrollTo(POINT place) {
    SIZE range = GetRange();
    m_scroll = {std::clamp<LONG>(place.x, 0, range.cx), std::clamp<LONG>(place.y, 0, range.cy)};
    SendMessageW(m_navigator, kSurveySetScroll, 0, reinterpret_cast<LPARAM>(&m_scroll));
    Invalidate(FALSE);
  }
  POINT GetScroll() const { return m_scroll; }

  std::vector<UINT> m_notices;  // of the navigator, in their order
  std::function<void(UINT notice)> m_whenTold;

 protected:
  LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
    if (message == WM_PAINT) return Paint(), 0;
    if (message < WM_USER) return CWnd::WindowProc(message, wParam, lParam);
    m_notices.push_back(message);
    if (message == kSurveyScrollTo) ScrollTo(*reinterpret_cast<const POINT*>(lParam));
    if (m_whenTold) m_whenTold(message);
    return message == kSurveyAsksForDrag;
  }

 private:
  SIZE GetRange() const {
    CRect client = GetClientRect();
    return {std::max(0, m_photo->GetWidth() - client.Width()),
            std::max(0, m_photo->GetHeight() - client.Height())};
  }
  void Paint() {
    CPaintDC context(m_hWnd);
    CRect client = GetClientRect();
    int width = std::min(client.Width(), m_photo->GetWidth());
    int height = std::min(client.Height(), m_photo->GetHeight());
    DrawDIBPart(context, 0, 0, width, height, m_photo, m_scroll.x, m_scroll.y, width, height, true);
  }

  CDIBHandle m_photo;
  HWND m_navigator = nullptr;
  POINT m_scroll = {0, 0};
};

}  // namespace tests
