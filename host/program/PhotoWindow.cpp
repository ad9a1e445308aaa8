#include "host/program/PhotoWindow.h"

#include <chrono>
#include <filesystem>
#include <new>
#include <stdexcept>

#include "host/program/UploaderModule.h"
#include "platform/controls/Button.h"
#include "platform/controls/ListView.h"
#include "platform/controls/SoftShapes.h"
#include "platform/controls/Static.h"
#include "platform/dialog/Dialogs.h"
#include "platform/dialog/ModalLoop.h"
#include "platform/gdi/Blits.h"
#include "platform/gdi/Brushes.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Fonts.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/text/Unicode.h"
#include "platform/window/Input.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/Windows.h"

using platform::Scaled;

namespace {

// In pixels of a screen with 96 dots per inch.
constexpr int kMargin = 12, kBarHeight = 60, kButtonHeight = 28, kUploadWidth = 150, kOtherWidth = 84;
constexpr int kCellWidth = 172, kCellHeight = 158, kThumbnailWidth = 148, kThumbnailHeight = 112;
constexpr int kClientWidth = 3 * kCellWidth + 32, kClientHeight = 2 * kCellHeight + kBarHeight;

enum Control { kList = 100, kCount, kUpload, kAbout, kHelp };

constexpr UINT kThumbnailRead = WM_APP + 1;

}  // namespace

CPhotoWindow::CPhotoWindow(CUploaderModule& uploader, const std::vector<std::string>& photos)
    : m_uploader(uploader), m_selection(photos) {
  for (const std::string& photo : photos)
    m_photos.push_back({photo, platform::Utf16(std::filesystem::path(photo).filename().native()), {}});

  static const WORD s_class = [] {
    WNDCLASSEXW description = {};
    description.cbSize = sizeof(description);
    description.lpfnWndProc = Procedure;
    description.hbrBackground = GetSysColorBrush(COLOR_3DFACE);
    description.lpszClassName = u"PhotoWindow";
    return RegisterClassExW(&description);
  }();
  static_cast<void>(s_class);
  constexpr DWORD kStyle = WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_CLIPCHILDREN;
  RECT frame = {0, 0, Scaled(kClientWidth), Scaled(kClientHeight)};
  AdjustWindowRectEx(&frame, kStyle, FALSE, WS_EX_CONTROLPARENT);
  m_window =
      CreateWindowExW(WS_EX_CONTROLPARENT, u"PhotoWindow", u"照片", kStyle, CW_USEDEFAULT, CW_USEDEFAULT,
                      frame.right - frame.left, frame.bottom - frame.top, nullptr, nullptr, nullptr, this);
  if (!m_window) throw std::runtime_error("the window can't be shown");
  AddControls();
  Arrange();
  m_focus = GetDlgItem(m_window, kUpload);
  ShowWindow(m_window, SW_SHOW);
  m_reader = std::thread([this] { ReadThumbnails(); });
}

CPhotoWindow::~CPhotoWindow() {
  m_isOver = true;
  m_reader.join();
  if (IsWindow(m_window)) DestroyWindow(m_window);
  DeleteObject(m_font);
}

void CPhotoWindow::Run() {
  MSG message;
  while (!m_isOver) {
    try {
      if (GetMessageW(&message, nullptr, 0, 0) <= 0) return;
      if (!IsDialogMessageW(m_window, &message)) platform::HandleMessage(message);
    } catch (const std::bad_alloc&) {
      // It costs a message, as in a dialog. Who has taken the memory may soon give it back.
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
  }
}

void CPhotoWindow::AddControls() {
  NONCLIENTMETRICSW metrics = {.cbSize = sizeof(metrics)};
  SystemParametersInfoW(SPI_GETNONCLIENTMETRICS, sizeof(metrics), &metrics, 0);
  m_font = CreateFontIndirectW(&metrics.lfMessageFont);

  auto add = [&](Control id, const char16_t* kind, const std::u16string& text, DWORD style) {
    HWND control = CreateWindowExW(0, kind, text.c_str(), WS_CHILD | WS_VISIBLE | style, 0, 0, 0, 0, m_window,
                                   reinterpret_cast<HMENU>(static_cast<intptr_t>(id)), nullptr, nullptr);
    SendMessageW(control, WM_SETFONT, reinterpret_cast<WPARAM>(m_font), 0);
    return control;
  };
  m_list = add(kList, WC_LISTVIEWW, u"", WS_TABSTOP | LVS_ICON);
  add(kCount, u"Static", platform::Utf16(std::to_string(m_photos.size())) + u" 张照片", SS_LEFT);
  add(kUpload, u"Button", m_uploader.GetMenuText(), WS_TABSTOP | BS_DEFPUSHBUTTON);
  add(kAbout, u"Button", u"关于", WS_TABSTOP | BS_PUSHBUTTON);
  add(kHelp, u"Button", u"帮助", WS_TABSTOP | BS_PUSHBUTTON);

  SendMessageW(m_list, LVM_SETICONSPACING, 0, MAKELPARAM(Scaled(kCellWidth), Scaled(kCellHeight)));
  LVITEMW item = {};
  item.mask = LVIF_TEXT;
  item.pszText = const_cast<char16_t*>(u"");
  for (; item.iItem < static_cast<int>(m_photos.size()); ++item.iItem)
    SendMessageW(m_list, LVM_INSERTITEMW, 0, reinterpret_cast<LPARAM>(&item));
  // The one that the keys move from.
  item.state = item.stateMask = LVIS_FOCUSED;
  SendMessageW(m_list, LVM_SETITEMSTATE, 0, reinterpret_cast<LPARAM>(&item));
}

void CPhotoWindow::Arrange() {
  RECT client;
  GetClientRect(m_window, &client);
  int margin = Scaled(kMargin), bar = client.bottom - Scaled(kBarHeight);
  MoveWindow(m_list, 0, 0, client.right, bar, TRUE);
  int height = Scaled(kButtonHeight), top = bar + (client.bottom - bar - height) / 2;
  int right = client.right - margin;
  constexpr struct {
    Control id;
    int width;
  } kButtons[] = {{kHelp, kOtherWidth}, {kAbout, kOtherWidth}, {kUpload, kUploadWidth}};
  for (const auto& [id, width] : kButtons) {
    right -= Scaled(width);
    MoveWindow(GetDlgItem(m_window, id), right, top, Scaled(width), height, TRUE);
    right -= margin / 2;
  }
  int line = Scaled(18);
  MoveWindow(GetDlgItem(m_window, kCount), margin, bar + (client.bottom - bar - line) / 2, right - margin,
             line, TRUE);
}

void CPhotoWindow::ReadThumbnails() {
  SIZE limits = {Scaled(kThumbnailWidth), Scaled(kThumbnailHeight)};
  for (size_t i = 0; i < m_photos.size() && !m_isOver; ++i) {
    Pixels thumbnail;
    try {
      thumbnail = CHostPicture(m_photos[i].path).Decode(limits, [this](int) { return !m_isOver; });
    } catch (...) {
      continue;  // its name alone tells of it
    }
    {
      std::lock_guard guard(m_lock);
      m_photos[i].thumbnail = std::move(thumbnail);
    }
    PostMessageW(m_window, kThumbnailRead, i, 0);
  }
}

LRESULT CPhotoWindow::DrawPhotos(const NMCUSTOMDRAW& draw) {
  if (draw.dwDrawStage == CDDS_PREPAINT) return CDRF_NOTIFYITEMDRAW;
  if (draw.dwDrawStage != CDDS_ITEMPREPAINT) return CDRF_DODEFAULT;
  std::lock_guard guard(m_lock);
  const Photo& photo = m_photos[draw.dwItemSpec];
  FillRect(draw.hdc, &draw.rc, GetSysColorBrush(COLOR_WINDOW));
  if ((draw.uItemState & CDIS_FOCUS) && GetFocus() == m_list)
    FrameRect(draw.hdc, &draw.rc, GetSysColorBrush(COLOR_HIGHLIGHT));
  const Pixels& picture = photo.thumbnail;
  int boxHeight = Scaled(kThumbnailHeight), top = draw.rc.top + Scaled(kMargin);
  if (!picture.bytes.empty()) {
    BITMAPINFO info = {};
    info.bmiHeader = {.biSize = sizeof(info.bmiHeader),
                      .biWidth = picture.width,
                      .biHeight = -picture.height,
                      .biPlanes = 1,
                      .biBitCount = 24};
    SetDIBitsToDevice(draw.hdc, (draw.rc.left + draw.rc.right - picture.width) / 2,
                      top + boxHeight - picture.height, static_cast<DWORD>(picture.width),
                      static_cast<DWORD>(picture.height), 0, 0, 0, static_cast<UINT>(picture.height),
                      picture.bytes.data(), &info, DIB_RGB_COLORS);
  }
  RECT name = {draw.rc.left + Scaled(8), top + boxHeight + Scaled(5), draw.rc.right - Scaled(8),
               draw.rc.bottom};
  HGDIOBJ oldFont = SelectObject(draw.hdc, m_font);
  SetBkMode(draw.hdc, TRANSPARENT);
  SetTextColor(draw.hdc, GetSysColor(COLOR_WINDOWTEXT));
  DrawTextW(draw.hdc, photo.name.c_str(), -1, &name,
            DT_CENTER | DT_SINGLELINE | DT_NOPREFIX | DT_END_ELLIPSIS);
  SelectObject(draw.hdc, oldFont);
  return CDRF_SKIPDEFAULT;
}

LRESULT CPhotoWindow::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  switch (message) {
    case WM_SIZE:
      if (m_list) Arrange();
      return 0;
    case WM_CLOSE: m_isOver = true; return 0;
    case WM_ACTIVATE:
      if (LOWORD(wParam) != WA_INACTIVE)
        SetFocus(m_focus);
      else if (IsChild(m_window, GetFocus()))
        m_focus = GetFocus();
      return 0;
    case DM_GETDEFID: return MAKELPARAM(kUpload, DC_HASDEFID);
    case kThumbnailRead: SendMessageW(m_list, LVM_REDRAWITEMS, wParam, static_cast<LPARAM>(wParam)); return 0;
    case WM_NOTIFY:
      if (reinterpret_cast<const NMHDR*>(lParam)->code == NM_CUSTOMDRAW)
        return DrawPhotos(reinterpret_cast<const NMLVCUSTOMDRAW*>(lParam)->nmcd);
      return 0;
    case WM_COMMAND:
      if (LOWORD(wParam) == kUpload) m_uploader.Upload(m_window, m_selection.GetItems(), GetHostFunctions());
      if (LOWORD(wParam) == kAbout) m_uploader.ShowAbout(m_window);
      if (LOWORD(wParam) == kHelp) m_uploader.ShowHelp(m_window);
      return 0;
    default: return DefWindowProcW(m_window, message, wParam, lParam);
  }
}

LRESULT CPhotoWindow::Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  if (message == WM_NCCREATE) {
    auto* self = static_cast<CPhotoWindow*>(reinterpret_cast<const CREATESTRUCTW*>(lParam)->lpCreateParams);
    self->m_window = window;
    SetWindowLongPtrW(window, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(self));
  }
  auto* self = reinterpret_cast<CPhotoWindow*>(GetWindowLongPtrW(window, GWLP_USERDATA));
  return self ? self->Handle(message, wParam, lParam) : DefWindowProcW(window, message, wParam, lParam);
}
