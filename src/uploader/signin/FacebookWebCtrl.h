// The browser of the sign-in: it watches where the service leads the user, for the token in the last address.
#pragma once

#include "ui/browser/WebApp.h"

class CFacebookWebCtrl : public CWebApp {
 public:
  explicit CFacebookWebCtrl(HWND owner) : CWebApp(kScrollBars | kNotDialog, nullptr), m_hOwner(owner) {}

  // Looks at the address of a page that is there now.
  void ParseRedirect(const std::u16string& address);

  std::u16string m_strExpiresIn, m_strAccessToken;

 protected:
  int IsSilent() override { return 1; }
  void OnNavigateComplete2(IDispatch* frame, VARIANT* address) override;
  void OnWindowClosing(int isChild, VARIANT_BOOL* cancel) override;

 private:
  bool ReadToken(std::u16string_view fragment);

  HWND m_hOwner;
};

// Whether the service leads there when the user has signed in: https, its path, and the web host or a sister
// of it.
bool IsSignInResult(const std::u16string& address);
