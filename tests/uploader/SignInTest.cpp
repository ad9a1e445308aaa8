#include "foundation/registry/RegistryKey.h"
#include "platform/web/MemoryWebView.h"
#include "platform/web/Variants.h"
#include "platform/window/Windows.h"
#include "tests/uploader/PluginTest.h"
#include "uploader/UploaderMessages.h"
#include "uploader/service/ServiceSettings.h"
#include "uploader/signin/FacebookWebCtrl.h"
#include "uploader/signin/TokenStore.h"

namespace {

class Owner : public CWnd {
 public:
  Owner() { CreateEx(0, nullptr, u"", WS_POPUP | WS_VISIBLE, {0, 0, 400, 300}, nullptr, 0); }
  std::string news;

 protected:
  LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
    if (message != kTokenReceived && message != WM_CLOSE) return CWnd::WindowProc(message, wParam, lParam);
    news += message == WM_CLOSE ? "closed" : "signed in";
    return 0;
  }
};

class SignInBrowser : public CFacebookWebCtrl {
 public:
  explicit SignInBrowser(HWND owner) : CFacebookWebCtrl(owner) {
    RegisterWindowClass(nullptr);
    Create(owner, SW_SHOW);
  }
  void Arrive(const std::string& address) {
    VARIANT text = {};
    text.vt = VT_BSTR;
    text.bstrVal = SysAllocString(platform::Utf16(address).c_str());
    OnNavigateComplete2(nullptr, &text);
    SysFreeString(text.bstrVal);
  }
};

class SignInTest : public PluginTest {
 protected:
  SignInTest() {
    CRegistryKey key(HKEY_CURRENT_USER, kServiceKey);
    key.SetString(u"web_host", u"www.photos.example");
    ReloadServiceSettings();
  }
  Owner m_owner;
};

TEST_F(SignInTest, TakesATokenFromTheServiceAlone) {
  const std::string end = "https://www.photos.example/connect/login_success.html", path = end.substr(26);
  const struct {
    std::string address, token, expiry, news;
  } rows[] = {
      {end + "#access_token=T&expires_in=3600", "T", "3600", "signed in"},
      {"https://m.Photos.example" + path + "?a#access_token=T&expires_in=36&b=c", "T", "36", "signed in"},
      {end + "#access_token=T&b=c&expires_in=3600", "T", "", "signed in"},
      {end + "#access_token=T", "", "", ""},
      {end + "#b=c&access_token=T&expires_in=3600", "", "", ""},
      {"https://other.example" + path + "#access_token=T&expires_in=1", "", "", ""},
      {"https://otherphotos.example" + path + "#access_token=T&expires_in=1", "", "", ""},
      {"https://other.example?.photos.example" + path + "#access_token=T&expires_in=1", "", "", ""},
      {"http://www.photos.example" + path + "#access_token=T&expires_in=1", "", "", ""},
      {"https://www.photos.example/a" + path + "#access_token=T&expires_in=1", "", "", ""},
      {end + "?error=access_denied&error_reason=user_denied", "", "", "closed"},
      {end + "?error=a&error_description=The+user+denied+your+request", "", "", "closed"},
      {end + "?error_reason=user_denied&b=c", "", "", ""},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.address);
    m_owner.news.clear();
    SignInBrowser browser(m_owner);
    browser.Arrive(row.address);
    m_desktop.RunUntilIdle();
    EXPECT_EQ(platform::Utf8(browser.m_strAccessToken), row.token);
    EXPECT_EQ(platform::Utf8(browser.m_strExpiresIn), row.expiry);
    EXPECT_EQ(m_owner.news, row.news);
  }
}

TEST_F(SignInTest, OnlyItsOwnPageLeadsOn) {
  std::string next = "file://" + m_folder.path + "/next.htm";
  tests::WriteText(m_folder.path + "/next.htm", "");
  for (bool isOwn : {false, true}) {
    SignInBrowser browser(m_owner);
    browser.Arrive((isOwn ? "file:///page.htm" : "https://other.example/") + std::string("?GOTO_URL=") +
                   next);
    m_desktop.RunUntilIdle();
    EXPECT_EQ(m_desktop.GetWebView(m_owner)->GetAddress(), isOwn ? next : "");
  }
}

TEST_F(SignInTest, ATokenCountsWhileTwoHoursAreLeft) {
  auto key = OpenTokenStoreKey();
  auto in = [](int seconds) { return std::to_string(std::time(nullptr) + seconds); };
  const struct {
    const char* name;
    std::string token, expiry;
    bool isValid, isKept;
  } rows[] = {
      {"long enough", "T", in(7260), true, true},
      {"two hours", "T", in(7200), false, false},
      {"for ever", "T", std::string(30, '9'), true, true},
      {"no number", "T", "soon", false, false},
      {"no token", "", in(9000), false, true},
      {"no end", "T", "", false, true},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    DeleteToken();
    // As text, which other builds have written.
    if (!row.token.empty()) key->SetString(u"access_token", platform::Utf16(row.token).c_str());
    if (!row.expiry.empty()) key->SetString(u"expire_in", platform::Utf16(row.expiry).c_str());
    EXPECT_EQ(HasValidStoredToken(), row.isValid);
    EXPECT_EQ(platform::Utf8(LoadToken()), row.isKept ? row.token : "");
    EXPECT_EQ(key->QueryStringAlloc(u"expire_in") != nullptr, row.isKept && !row.expiry.empty());
  }

  EXPECT_EQ(SaveToken(u"", u"new"), 0);
  EXPECT_EQ(platform::Utf8(LoadToken()), "T");
  EXPECT_EQ(SaveToken(u"9000", u"new"), 1);
  EXPECT_TRUE(HasValidStoredToken());
  EXPECT_EQ(platform::Utf8(LoadToken()), "new");
}

TEST_F(SignInTest, ATokenGoesToNobodyElse) {
  auto use = [](const char* api, const char* web) {
    CRegistryKey key(HKEY_CURRENT_USER, kServiceKey);
    key.SetString(u"api_host", platform::Utf16(api).c_str());
    key.SetString(u"web_host", platform::Utf16(web).c_str());
    ReloadServiceSettings();
  };
  use("localhost:8000", "[::1]:8000");
  SaveToken(u"9000", u"T");
  const struct {
    const char *api, *web;
    bool hasToken;
  } rows[] = {{"other.example", "[::1]:8000", false},
              {"localhost:8000", "[::2]:8000", false},
              {"localhost", "localhost", false},
              {"Localhost:9000", "[::1]", true}};
  for (const auto& row : rows) {
    use(row.api, row.web);
    EXPECT_EQ(HasValidStoredToken(), row.hasToken) << row.api;
    EXPECT_EQ(!LoadToken().empty(), row.hasToken) << row.api;
  }
}

}  // namespace
