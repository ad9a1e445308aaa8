// A window that shows a photo pixel by pixel, as much of it as it has room for, and scrolls it together with
// navigators.
#pragma once

#include <algorithm>
#include <functional>
#include <vector>

#include "imaging/core/DIB.h"
#include "imaging/drawing/DrawDIB.h"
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
    m_navigators.push_back(navigator);
    SIZE range = GetRange();
    SendMessageW(navigator, kSurveySetView, 0, reinterpret_cast<LPARAM>(m_hWnd));
    SendMessageW(navigator, kSurveySetRange, 0, reinterpret_cast<LPARAM>(&range));
    ScrollTo(m_scroll);
  }

  void ScrollTo(POINT place) {
    SIZE range = GetRange();
    m_scroll = {std::clamp<LONG>(place.x, 0, range.cx), std::clamp<LONG>(place.y, 0, range.cy)};
    for (HWND navigator : m_navigators)
      SendMessageW(navigator, kSurveySetScroll, 0, reinterpret_cast<LPARAM>(&m_scroll));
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
    DrawDIB(m_photo, context,
            {-m_scroll.x, -m_scroll.y, m_photo->GetWidth() - m_scroll.x, m_photo->GetHeight() - m_scroll.y});
  }

  CDIBHandle m_photo;
  std::vector<HWND> m_navigators;
  POINT m_scroll = {0, 0};
};

}  // namespace tests
