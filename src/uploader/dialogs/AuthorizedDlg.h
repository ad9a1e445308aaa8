// The page for choosing where the photos go: an album that is there, or a new one.
#pragma once

#include "ui/QELEdit.h"
#include "uploader/controls/GGButton.h"
#include "uploader/controls/QELFlatComboBox.h"
#include "uploader/dialogs/FacebookDialogBase.h"
#include "uploader/upload/AlbumChoice.h"

class CAuthorizedDlg : public CFacebookDialogBase {
 public:
  explicit CAuthorizedDlg(CFacebookMainDlg* owner);

  // Nothing but Cancel and Help can be used.
  void ShowSignedOut();
  AlbumChoice GetChoice();

 protected:
  const MessageMap* GetMessageMap() const override { return &messageMap; }
  static const MessageMap messageMap;
  void DoDataExchange(CDataExchange* exchange) override;
  BOOL OnInitDialog() override;

 private:
  struct Entries;
  void OnUpload();
  void OnExistingAlbum();
  void OnNewAlbum();
  LRESULT OnUserInfoReady(WPARAM, LPARAM);
  LRESULT OnAlbumsChanged(WPARAM, LPARAM);

  void SetupControls();
  void FillAlbums(int selected);
  void SetMode(bool isExisting);
  void Enable(std::initializer_list<int> controls, bool enable);
  int GetAudience() const;

  int m_nAlbum = 0;  // 0 asks to choose one
  bool m_bExistingAlbum = true;
  CString m_strName, m_strLocation;
  CQELFlatComboBox m_albums, m_audience;
  CQELButtonST m_btnUpload, m_btnCancel, m_btnHelp;
  CGGButton m_btnExisting, m_btnNew;
  CQELEdit m_edtName, m_edtLocation, m_edtDescription;
};
