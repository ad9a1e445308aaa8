#include "uploader/dialogs/AuthorizedDlg.h"

#include "platform/dialog/MessageBox.h"
#include "uploader/UploaderMessages.h"
#include "uploader/UploaderTexts.h"
#include "uploader/dialogs/FacebookMainDlg.h"

namespace {

// In the order of the list.
struct Audience {
  UINT text;
  AlbumPrivacy privacy;
};
constexpr Audience kAudiences[] = {{IDS_PUBLIC, kPublic},
                                   {IDS_FRIENDS_OF_FRIENDS, kFriendsOfFriends},
                                   {IDS_FRIENDS, kFriends},
                                   {IDS_ONLY_ME, kOnlyMe}};

}  // namespace

struct CAuthorizedDlg::Entries {
  static constexpr MessageEntry kEntries[] = {
      OnCommandId<&CAuthorizedDlg::OnUpload>(IDC_UPLOAD),
      OnMessage<&CAuthorizedDlg::OnUserInfoReady>(kUserInfoReady),
      OnMessage<&CAuthorizedDlg::OnAlbumsChanged>(kAlbumsChanged),
      OnCommandId<&CAuthorizedDlg::OnExistingAlbum>(IDC_EXISTING_ALBUM),
      OnCommandId<&CAuthorizedDlg::OnNewAlbum>(IDC_NEW_ALBUM),
  };
};
constinit const MessageMap CAuthorizedDlg::messageMap = {&CFacebookDialogBase::messageMap, Entries::kEntries};

CAuthorizedDlg::CAuthorizedDlg(CFacebookMainDlg* owner) : CFacebookDialogBase(owner, IDD_ALBUM) {}

void CAuthorizedDlg::DoDataExchange(CDataExchange* exchange) {
  DDX_Control(exchange, IDC_ALBUMS, m_albums);
  DDX_Control(exchange, IDC_AUDIENCE, m_audience);
  DDX_Control(exchange, IDC_UPLOAD, m_btnUpload);
  DDX_Control(exchange, IDCANCEL, m_btnCancel);
  DDX_Control(exchange, IDC_PAGE_HELP, m_btnHelp);
  DDX_Control(exchange, IDC_EXISTING_ALBUM, m_btnExisting);
  DDX_Control(exchange, IDC_NEW_ALBUM, m_btnNew);
  DDX_Control(exchange, IDC_ALBUM_NAME, m_edtName);
  DDX_Control(exchange, IDC_ALBUM_LOCATION, m_edtLocation);
  DDX_Control(exchange, IDC_ALBUM_DESCRIPTION, m_edtDescription);
  if (exchange->m_bSaveAndValidate) m_nAlbum = m_albums.GetCurSel();
  DDX_Text(exchange, IDC_ALBUM_NAME, m_strName);
  DDV_MaxChars(exchange, m_strName, 65);
  DDX_Text(exchange, IDC_ALBUM_LOCATION, m_strLocation);
  DDV_MaxChars(exchange, m_strLocation, 255);
}

BOOL CAuthorizedDlg::OnInitDialog() {
  CDialog::OnInitDialog();
  for (const Audience& audience : kAudiences)
    m_audience.InsertString(m_audience.GetCount(), LoadUploaderText(audience.text));
  m_audience.SetCurSel(0);
  FillAlbums(0);
  SetupControls();
  ShowSignedOut();
  m_isGrey = true;
  GetDlgItem(IDC_ITEM_COUNT)
      ->SetWindowText(LoadUploaderText(IDS_ITEMS_CHOSEN, {m_owner->GetUpload().CountFiles()}));
  PlaceInBand({IDCANCEL, IDC_UPLOAD, IDC_PAGE_HELP, IDC_ITEM_COUNT});
  return TRUE;
}

void CAuthorizedDlg::SetupControls() {
  StyleButton(m_btnCancel, LoadUploaderText(IDS_CANCEL));
  StyleButton(m_btnUpload, LoadUploaderText(IDS_UPLOAD));
  StyleButton(m_btnHelp, LoadUploaderText(IDS_HELP));
  for (CGGButton* radio : {&m_btnExisting, &m_btnNew}) {
    radio->SetFlat(FALSE);
    radio->SetDrawTransparent(TRUE);
    radio->LoadRadioIcons();
    radio->SetFocusRectInFlat(TRUE);
    for (uint8_t textColor : {1, 3, 5}) radio->SetColor(textColor, 0xFFFFFF);
  }
  constexpr FlatComboColors kColors = {0x252525, 0xFFFFFF, 0x646464, 0x545454,
                                       0x474747, 0x474747, 0x474747, 0xFFFFFF};
  for (CQELFlatComboBox* combo : {&m_albums, &m_audience}) {
    combo->SetColors(&kColors);
    combo->m_bHighlightFocus = FALSE;
  }
  constexpr struct {
    int control;
    UINT text;
  } kCaptions[] = {{IDC_NAME_LABEL, IDS_NAME},
                   {IDC_LOCATION_LABEL, IDS_LOCATION},
                   {IDC_DESCRIPTION_LABEL, IDS_DESCRIPTION},
                   {IDC_AUDIENCE_LABEL, IDS_WHO_CAN_SEE},
                   {IDC_NEW_ALBUM, IDS_TO_NEW_ALBUM},
                   {IDC_EXISTING_ALBUM, IDS_TO_EXISTING_ALBUM}};
  for (const auto& [control, text] : kCaptions) GetDlgItem(control)->SetWindowText(LoadUploaderText(text));
}

void CAuthorizedDlg::Enable(std::initializer_list<int> controls, bool enable) {
  for (int control : controls) GetDlgItem(control)->EnableWindow(enable);
}

void CAuthorizedDlg::ShowSignedOut() {
  m_isGrey = false;
  m_btnExisting.SetCheck(0);
  m_btnNew.SetCheck(0);
  for (CQELEdit* edit : {&m_edtName, &m_edtLocation, &m_edtDescription}) edit->SetWindowText(u"");
  Enable({IDC_EXISTING_ALBUM, IDC_NEW_ALBUM, IDC_ALBUMS, IDC_AUDIENCE, IDC_ALBUM_NAME, IDC_ALBUM_LOCATION,
          IDC_ALBUM_DESCRIPTION, IDC_UPLOAD},
         false);
  Enable({IDCANCEL, IDC_PAGE_HELP}, true);
}

void CAuthorizedDlg::SetMode(bool isExisting) {
  m_bExistingAlbum = m_isGrey = isExisting;
  m_btnExisting.SetCheck(isExisting);
  m_btnNew.SetCheck(!isExisting);
  // Tab leads to the chosen one, as in any group of radio buttons; from there the arrows go to the other.
  (isExisting ? m_btnExisting : m_btnNew).ModifyStyle(0, WS_TABSTOP);
  (isExisting ? m_btnNew : m_btnExisting).ModifyStyle(WS_TABSTOP, 0);
  Enable({IDC_ALBUMS}, isExisting);
  Enable({IDC_AUDIENCE, IDC_ALBUM_NAME, IDC_ALBUM_LOCATION, IDC_ALBUM_DESCRIPTION}, !isExisting);
  Enable({IDC_UPLOAD, IDCANCEL, IDC_PAGE_HELP}, true);
  if (!isExisting && m_audience.GetCurSel() < 0) m_audience.SetCurSel(0);
  for (int label : {IDC_NAME_LABEL, IDC_AUDIENCE_LABEL, IDC_LOCATION_LABEL, IDC_DESCRIPTION_LABEL})
    GetDlgItem(label)->Invalidate();
  // Their frames fade with the labels, also where they were disabled before.
  for (CQELEdit* edit : {&m_edtName, &m_edtLocation, &m_edtDescription})
    RedrawWindow(*edit, nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME);
}

void CAuthorizedDlg::OnExistingAlbum() { SetMode(true); }
void CAuthorizedDlg::OnNewAlbum() { SetMode(false); }

void CAuthorizedDlg::FillAlbums(int selected) {
  m_albums.ResetContent();
  m_albums.InsertString(0, LoadUploaderText(IDS_CHOOSE_ALBUM));
  for (const FacebookAlbum& album : m_owner->GetAlbums())
    m_albums.InsertString(m_albums.GetCount(), album.name);
  m_albums.SetCurSel(selected);
}

LRESULT CAuthorizedDlg::OnUserInfoReady(WPARAM, LPARAM) {
  Enable({IDC_EXISTING_ALBUM, IDC_NEW_ALBUM}, true);
  const AlbumChoice& last = m_owner->GetChoice();
  int selected = 0, index = 0;
  for (const FacebookAlbum& album : m_owner->GetAlbums()) {
    ++index;
    if (album.id == last.known.id) selected = index;
  }
  FillAlbums(selected);
  SetMode(!m_owner->GetAlbums().empty() && !last.createAlbum);
  for (int i = 0; i < static_cast<int>(std::size(kAudiences)); ++i)
    if (kAudiences[i].privacy == last.fresh.privacy) m_audience.SetCurSel(i);
  return 0;
}

LRESULT CAuthorizedDlg::OnAlbumsChanged(WPARAM, LPARAM) {
  FillAlbums(static_cast<int>(m_owner->GetAlbums().size()));
  for (CQELEdit* edit : {&m_edtName, &m_edtLocation, &m_edtDescription}) edit->SetWindowText(u"");
  SetMode(true);
  return 0;
}

int CAuthorizedDlg::GetAudience() const {
  int selected = m_audience.GetCurSel();
  return kAudiences[selected >= 0 ? selected : 0].privacy;
}

AlbumChoice CAuthorizedDlg::GetChoice() {
  UpdateData(TRUE);
  AlbumChoice choice = {.createAlbum = !m_bExistingAlbum,
                        .known = {},
                        .fresh = {.name = m_strName,
                                  .description = m_edtDescription.GetWindowText(),
                                  .location = m_strLocation,
                                  .privacy = GetAudience()}};
  const std::vector<FacebookAlbum>& albums = m_owner->GetAlbums();
  if (m_nAlbum > 0 && m_nAlbum <= std::ssize(albums))
    choice.known = albums[static_cast<size_t>(m_nAlbum) - 1];
  return choice;
}

void CAuthorizedDlg::OnUpload() {
  AlbumChoice choice = GetChoice();
  UINT complaint = 0;
  if (choice.createAlbum && choice.fresh.name.empty()) complaint = IDS_NO_ALBUM_NAME;
  if (!choice.createAlbum && choice.known.id.empty()) complaint = IDS_NO_ALBUM_CHOSEN;
  if (complaint)
    MessageBoxW(m_hWnd, LoadUploaderText(complaint).c_str(), u"Facebook", MB_OK);
  else
    m_owner->StartUpload();
}
