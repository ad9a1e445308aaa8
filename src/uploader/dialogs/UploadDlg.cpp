#include "uploader/dialogs/UploadDlg.h"

#include <algorithm>
#include <new>

#include "imaging/core/DIB.h"
#include "imaging/drawing/DrawDIB.h"
#include "platform/controls/ListBox.h"
#include "platform/dialog/MessageBox.h"
#include "platform/gdi/Blits.h"
#include "platform/gdi/LoadImages.h"
#include "platform/gdi/Shapes.h"
#include "platform/text/Unicode.h"
#include "platform/window/Input.h"
#include "uploader/OpenUrl.h"
#include "uploader/UploaderMessages.h"
#include "uploader/UploaderTexts.h"
#include "uploader/dialogs/FacebookMainDlg.h"

namespace {

constexpr int kThumbnailMargin = 7;

}  // namespace

struct CUploadDlg::Entries {
  static constexpr MessageEntry kEntries[] = {
      OnMessage<&CUploadDlg::OnUnused>(kThumbnailSelected),
      OnMessage<&CUploadDlg::OnUnused>(kUnusedProgress),
      OnMessage<&CUploadDlg::OnSetProgressRange>(kSetProgressRange),
      OnMessage<&CUploadDlg::OnSetProgress>(kSetProgress),
      OnMessage<&CUploadDlg::OnShowMessage>(kShowMessage),
      OnMessage<&CUploadDlg::OnFileStarted>(kFileStarted),
      OnMessage<&CUploadDlg::OnUploadFinished>(kUploadFinished),
      OnCommandId<&CUploadDlg::OnViewAlbum>(IDC_VIEW_ALBUM),
      OnCommandId<&CUploadDlg::OnCancelUpload>(IDC_STOP),
      OnCommandId<&CUploadDlg::OnToggleDetails>(IDC_DETAILS),
      OnMessage<&CUploadDlg::OnDrawItem>(WM_DRAWITEM),
      OnMessage<&CUploadDlg::OnSetCursor>(WM_SETCURSOR),
  };
};
constinit const MessageMap CUploadDlg::messageMap = {&CFacebookDialogBase::messageMap, Entries::kEntries};

CUploadDlg::CUploadDlg(CFacebookMainDlg* owner) : CFacebookDialogBase(owner, IDD_PROGRESS) {}

void CUploadDlg::DoDataExchange(CDataExchange* exchange) {
  DDX_Control(exchange, IDC_VIEW_ALBUM, m_btnView);
  DDX_Control(exchange, IDC_STOP, m_btnCancel);
  DDX_Control(exchange, IDC_PAGE_HELP, m_btnHelp);
}

BOOL CUploadDlg::OnInitDialog() {
  CDialog::OnInitDialog();
  CWnd* place = GetDlgItem(IDC_BAR_PLACE);
  CRect bar = ScreenToClient(place->GetWindowRect());
  place->ShowWindow(SW_HIDE);
  m_progress.Create(bar, this, IDC_BAR);
  m_progress.ShowWindow(SW_SHOW);
  m_progress.SetTrackColor(0x474747);
  m_progress.SetBarColor(0x0066FE);

  CRect thumbnail = GetDlgItem(IDC_THUMBNAIL)->GetClientRect();
  thumbnail.DeflateRect(kThumbnailMargin, kThumbnailMargin);
  m_thumbnailSize = {std::max(1, thumbnail.Width()), std::max(1, thumbnail.Height())};
  PlaceInBand({IDC_STOP, IDC_VIEW_ALBUM, IDC_PAGE_HELP});
  StyleButton(m_btnCancel, LoadUploaderText(IDS_CANCEL));
  StyleButton(m_btnHelp, LoadUploaderText(IDS_HELP));
  StyleButton(m_btnView, {});
  return TRUE;
}

void CUploadDlg::Show(std::initializer_list<int> controls, bool show) {
  for (int control : controls) GetDlgItem(control)->ShowWindow(show ? SW_SHOW : SW_HIDE);
}

void CUploadDlg::ResetProgress() {
  Show({IDC_THUMBNAIL, IDC_COUNTER, IDC_PROGRESS_LABEL, IDC_BAR}, true);
  Show({IDC_SUMMARY, IDC_DETAILS, IDC_VIEW_ALBUM}, false);
  ShowDetails(false);
  m_bHasDetails = false;
  m_btnCancel.SetWindowText(LoadUploaderText(IDS_CANCEL));
  m_btnCancel.EnableWindow();
  GetDlgItem(IDC_THUMBNAIL)->Invalidate();
  m_progress.SetPos(0);
}

LRESULT CUploadDlg::OnSetProgressRange(WPARAM lower, LPARAM upper) {
  m_progress.SetRange(static_cast<int>(lower), static_cast<int>(upper));
  return 0;
}

LRESULT CUploadDlg::OnSetProgress(WPARAM position, LPARAM) {
  m_progress.SetPos(static_cast<int>(position));
  return 0;
}

LRESULT CUploadDlg::OnShowMessage(WPARAM flags, LPARAM text) {
  return MessageBoxW(m_hWnd, reinterpret_cast<const char16_t*>(text), u"Facebook", static_cast<UINT>(flags));
}

LRESULT CUploadDlg::OnFileStarted(WPARAM uploaded, LPARAM) {
  GetDlgItem(IDC_THUMBNAIL)->Invalidate();
  m_progress.SetPos(0);
  GetDlgItem(IDC_COUNTER)
      ->SetWindowText(
          LoadUploaderText(IDS_COUNTER, {static_cast<int>(uploaded) + 1, m_owner->GetUpload().CountFiles()}));
  return 0;
}

LRESULT CUploadDlg::OnUploadFinished(WPARAM, LPARAM) try {
  m_owner->OnRunFinished();
  Show({IDC_THUMBNAIL, IDC_COUNTER, IDC_PROGRESS_LABEL, IDC_BAR}, false);
  UploadUtil& upload = m_owner->GetUpload();
  int failed = upload.CountFiles() - upload.CountUploaded();
  GetDlgItem(IDC_SUMMARY)
      ->SetWindowText(failed > 0 ? LoadUploaderText(IDS_SOME_FAILED, {failed})
                                 : LoadUploaderText(IDS_ALL_UPLOADED));
  m_strAlbumLink = upload.GetAlbum(nullptr).link;
  m_btnCancel.SetWindowText(LoadUploaderText(IDS_DONE));
  Show({IDC_SUMMARY}, true);
  Show({IDC_VIEW_ALBUM}, IsWebAddress(m_strAlbumLink));
  if (failed > 0) {
    m_bHasDetails = true;
    Show({IDC_DETAILS}, true);
    FillFailures();
  }
  return 1;
} catch (const std::bad_alloc&) {
  // Other messages may get lost. But nobody else tells what became of the photos.
  PostMessage(kUploadFinished);
  throw;
}

void CUploadDlg::FillFailures() {
  CWnd* list = GetDlgItem(IDC_FAILURES);
  list->SendMessage(LB_RESETCONTENT);
  CClientDC context(*list);
  SelectedObject font(context, list->GetFont());
  int widest = 0;
  for (const CString& failure : m_owner->GetUpload().GetFailures()) {
    list->SendMessage(LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(failure.c_str()));
    SIZE size = {};
    GetTextExtentPoint32W(context, failure.c_str(), static_cast<int>(failure.size()), &size);
    widest = std::max(widest, static_cast<int>(size.cx));
  }
  list->SendMessage(LB_SETHORIZONTALEXTENT, static_cast<WPARAM>(widest + 2));
}

void CUploadDlg::ShowDetails(bool show) {
  m_bDetailsShown = show;
  GetDlgItem(IDC_DETAILS)->SetWindowText(LoadUploaderText(show ? IDS_HIDE_DETAILS : IDS_SHOW_DETAILS));
  Show({IDC_FAILURES}, show);
}

void CUploadDlg::OnToggleDetails() { ShowDetails(!m_bDetailsShown); }

void CUploadDlg::OnViewAlbum() {
  if (!m_strAlbumLink.empty()) OpenUrlInDefaultBrowser(::GetParent(m_hWnd), m_strAlbumLink);
}

void CUploadDlg::OnCancelUpload() {
  if (m_owner->GetUpload().IsBusy() && !m_owner->AskToCancel()) return;
  m_owner->SendMessage(kStopRequest);
}

LRESULT CUploadDlg::OnSetCursor(WPARAM, LPARAM) {
  POINT mouse;
  GetCursorPos(&mouse);
  if (!m_bHasDetails || !GetDlgItem(IDC_DETAILS)->GetWindowRect().PtInRect(mouse)) return Default();
  SetCursor(LoadCursorW(nullptr, IDC_HAND));
  return TRUE;
}

LRESULT CUploadDlg::OnDrawItem(WPARAM id, LPARAM item) {
  if (id != IDC_THUMBNAIL) return Default();
  DrawThumbnail(*reinterpret_cast<const DRAWITEMSTRUCT*>(item));
  return TRUE;
}

void CUploadDlg::DrawThumbnail(const DRAWITEMSTRUCT& item) {
  FillRect(item.hDC, &item.rcItem, m_brBackground);
  const CDIBHandle thumbnail = m_owner->GetUpload().GetThumbnail();
  if (thumbnail.IsNull()) return;
  FillSolidRect(item.hDC, item.rcItem, 0x555555);
  CRect image = item.rcItem;
  image.DeflateRect((image.Width() - thumbnail->GetWidth()) / 2,
                    (image.Height() - thumbnail->GetHeight()) / 2);
  image.right = image.left + thumbnail->GetWidth();
  image.bottom = image.top + thumbnail->GetHeight();
  DrawDIB(thumbnail, item.hDC, image);
  DrawThumbnailShadow(item.hDC, image);
}

// Four lines on the right and below, each shorter and lighter than the last.
void CUploadDlg::DrawThumbnailShadow(HDC context, const CRect& image) {
  auto grey = [](int level) { return RGB(level * 5, level * 5, level * 5); };
  const auto& [l, t, r, b] = static_cast<const RECT&>(image);
  for (int i = 0; i < 4; ++i) {
    int depth = 4 - i, y = t + 1 + i, x = l + 1 + i;
    for (int k = 0; k < depth; ++k) {
      SetPixel(context, r + i, y + k, grey(16 - k));
      SetPixel(context, x + k, b + i, grey(16 - k));
    }
    FillSolidRect(context, {r + i, y + depth, r + i + 1, b + i}, grey(i + 12));
    FillSolidRect(context, {x + depth, b + i, r + 1 + i, b + i + 1}, grey(i + 12));
  }
}
