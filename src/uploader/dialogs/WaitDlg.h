// Keeps the windows alive while a request to the service runs.
#pragma once

#include <atomic>
#include <thread>
#include <vector>

#include "platform/classlib/Dialog.h"
#include "platform/classlib/GdiObjects.h"
#include "uploader/controls/QELProgress.h"
#include "uploader/service/IFacebookAPI.h"

// What a request takes and gives.
struct WaitData {
  std::u16string token, userName, userId;
  std::vector<FacebookAlbum>* albums = nullptr;
};

class CWaitDlg : public CDialog {
 public:
  enum Command : UINT { kReadUser = 0, kReadUserAndAlbums = 4 };

  CWaitDlg(IFacebookAPI* api, CWnd* parent);

  // Comes back when the request is done, with its result.
  virtual int RunCommand(UINT command, WaitData* data, UINT text);

 protected:
  const MessageMap* GetMessageMap() const override { return &messageMap; }
  static const MessageMap messageMap;
  BOOL OnInitDialog() override;
  // Only the end of the request closes the box.
  void OnOK() override {}
  void OnCancel() override;

 private:
  struct Entries;
  void Work();
  int Request();
  LRESULT OnEraseBkgnd(WPARAM context, LPARAM);
  LRESULT OnCtlColor(WPARAM context, LPARAM);

  UINT m_nCommand = 0;
  WaitData* m_pData = nullptr;
  int m_nResult = 0;
  IFacebookAPI* m_pApi;
  std::atomic<bool> m_isDone = false;
  std::atomic<HWND> m_shown = nullptr;  // the box, once it can be closed
  CString m_strText;
  CBrush m_brBackground;
  CQELProgress m_animation;
};
