// The page that shows how an upload goes, and in the end what came of it.
#pragma once

#include "uploader/controls/QELProgress.h"
#include "uploader/dialogs/FacebookDialogBase.h"

class CUploadDlg : public CFacebookDialogBase {
 public:
  explicit CUploadDlg(CFacebookMainDlg* owner);

  // Of the photo that goes out.
  SIZE GetThumbnailSize() const { return m_thumbnailSize; }
  // As at the start of a run.
  void ResetProgress();

 protected:
  const MessageMap* GetMessageMap() const override { return &messageMap; }
  static const MessageMap messageMap;
  void DoDataExchange(CDataExchange* exchange) override;
  BOOL OnInitDialog() override;

 private:
  struct Entries;
  LRESULT OnUnused(WPARAM, LPARAM) { return 0; }
  LRESULT OnSetProgressRange(WPARAM lower, LPARAM upper);
  LRESULT OnSetProgress(WPARAM position, LPARAM);
  LRESULT OnShowMessage(WPARAM flags, LPARAM text);
  LRESULT OnFileStarted(WPARAM uploaded, LPARAM);
  LRESULT OnUploadFinished(WPARAM, LPARAM);
  LRESULT OnDrawItem(WPARAM id, LPARAM item);
  LRESULT OnSetCursor(WPARAM, LPARAM);
  void OnViewAlbum();
  void OnCancelUpload();
  void OnToggleDetails();

  void Show(std::initializer_list<int> controls, bool show);
  void ShowDetails(bool show);
  void FillFailures();
  void DrawThumbnail(const DRAWITEMSTRUCT& item);
  static void DrawThumbnailShadow(HDC context, const CRect& image);

  SIZE m_thumbnailSize = {0, 0};
  bool m_bDetailsShown = false, m_bHasDetails = false;
  CString m_strAlbumLink;
  CQELProgress m_progress;
  CQELButtonST m_btnView, m_btnCancel, m_btnHelp;
};
