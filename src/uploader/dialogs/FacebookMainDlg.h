// The uploader's window for one run: the photos, who is signed in, and below them the page for choosing an
// album or the one that shows how the upload goes.
#pragma once

#include <memory>
#include <vector>

#include "uploader/controls/UploadThumbnailList.h"
#include "uploader/dialogs/AuthorizedDlg.h"
#include "uploader/dialogs/UploadDlg.h"
#include "uploader/dialogs/WaitDlg.h"
#include "uploader/host/HostContract.h"
#include "uploader/upload/UploadItem.h"
#include "uploader/upload/UploadUtil.h"

inline constexpr COLORREF kPageColor = 0x252525;

class CFacebookMainDlg : public CDialog {
 public:
  CFacebookMainDlg(const std::vector<HostItem>* items, const HostCallbacks* callbacks,
                   std::shared_ptr<IFacebookAPI> api, CWnd* parent);
  ~CFacebookMainDlg() override;

  // To where the album page says.
  void StartUpload();
  // The progress page has told what came of it.
  void OnRunFinished();
  // Holds the run while the user is asked. True when it is cancelled now.
  bool AskToCancel();

  // The user's, and what was chosen last.
  const std::vector<FacebookAlbum>& GetAlbums() const { return m_albums; }
  const AlbumChoice& GetChoice() const { return m_choice; }
  UploadUtil& GetUpload() { return *m_upload; }

 protected:
  const MessageMap* GetMessageMap() const override { return &messageMap; }
  static const MessageMap messageMap;
  void DoDataExchange(CDataExchange* exchange) override;
  BOOL OnInitDialog() override;
  // Enter presses no button here that isn't chosen.
  void OnOK() override {}
  void OnCancel() override;

 private:
  struct Entries;
  void OnAuthorize();
  void OnRevoke();
  LRESULT OnTimer(WPARAM timer, LPARAM);
  LRESULT OnPaint(WPARAM, LPARAM);
  LRESULT OnEraseBkgnd(WPARAM context, LPARAM);
  LRESULT OnCtlColor(WPARAM context, LPARAM control);
  LRESULT OnStopRequest(WPARAM isSignedOut, LPARAM);
  LRESULT OnAskToGoOn(WPARAM, LPARAM);

  void AddPhotos();
  void CreatePages();
  void ShowPage(CDialog* page);
  void ReadUser();
  void TellMissing();
  void ReturnFromStop();
  void ShowUser(bool show);
  void EnableButtons(bool enable);
  void ClearStoredToken();
  bool TakeAlbumOfRun();
  void SaveChoices();
  void LoadChoices();

  const std::vector<HostItem>* m_pItems;
  const HostCallbacks* m_pCallbacks;
  std::vector<FacebookAlbum> m_albums;
  AlbumChoice m_choice;
  const std::shared_ptr<UploadUtil> m_upload;
  CUploadDlg m_dlgUpload;
  CAuthorizedDlg m_dlgAuthorized;
  CDialog* m_pCurrentPage = nullptr;
  CWaitDlg m_dlgWait;
  CUploadThumbnailList m_thumbnails;
  std::vector<std::unique_ptr<CUploadItem>> m_uploadItems;
  CString m_strToken, m_strUserName, m_strUserId;
  bool m_hasChoices = false;   // the album page shows the user's own
  bool m_isSignedOut = false;  // by the service, which ended the run
  CBrush m_brBackground;
  CFont m_titleFont, m_fontButtons;
  CQELButtonST m_btnAuthorize, m_btnRevoke;
};
