#include "uploader/signin/FacebookWebCtrl.h"

#include "platform/text/CaseFold.h"
#include "uploader/UploaderMessages.h"
#include "uploader/service/ServiceSettings.h"
#include "uploader/signin/LoginContent.h"

namespace {

constexpr std::u16string_view kNext = u"?GOTO_URL=";

bool IsLocalAddress(const std::u16string& address) {
  return address.starts_with(u"file:") || (address.size() > 1 && address[1] == u':');
}

}  // namespace

bool IsSignInResult(const std::u16string& address) {
  std::u16string folded = platform::FoldCase(address), start = platform::FoldCase(u"https://");
  if (!folded.starts_with(start)) return false;
  size_t path = folded.find_first_of(u"/\\?#", start.size());
  if (path == folded.npos) return false;
  std::u16string host = folded.substr(start.size(), path - start.size());
  std::u16string name = folded.substr(path, folded.find_first_of(u"?#") - path);
  std::u16string web = platform::FoldCase(GetServiceSettings().webHost), www = platform::FoldCase(u"www.");
  std::u16string domain = web.starts_with(www) ? web.substr(www.size()) : web;
  bool isHost = !web.empty() && (host == web || host == domain || host.ends_with(u"." + domain));
  return isHost && name == platform::FoldCase(kSignInResultPath);
}

void CFacebookWebCtrl::OnNavigateComplete2(IDispatch* frame, VARIANT* address) {
  if (auto text = TextOf(address)) {
    // Anybody may write a token behind an address. Only one from the service counts.
    bool isTrusted = IsLocalAddress(*text) || IsSignInResult(*text);
    ParseRedirect(isTrusted ? *text : text->substr(0, text->find(u'#')));
  }
  CWebApp::OnNavigateComplete2(frame, address);
}

void CFacebookWebCtrl::ParseRedirect(const std::u16string& address) {
  size_t next = IsLocalAddress(address) ? address.find(kNext) : address.npos;
  bool leadsOn = next != address.npos && next + kNext.size() < address.size();
  if (leadsOn) Navigate(address.substr(next + kNext.size()).c_str());
  if (size_t last = address.rfind(u'&'); last != address.npos) {
    std::u16string_view member = std::u16string_view(address).substr(last + 1);
    if (member.find(u"The+user+denied+your+request") != member.npos ||
        member.find(u"user_denied") != member.npos) {
      PostMessageW(m_hOwner, WM_CLOSE, 0, 0);
      return;
    }
  }
  if (leadsOn) return;
  for (size_t mark = address.find(u'#'); mark != address.npos; mark = address.find(u'#', mark + 1)) {
    if (!ReadToken(std::u16string_view(address).substr(mark + 1))) continue;
    PostMessageW(m_hOwner, kTokenReceived, 0, 0);
    return;
  }
}

// The token stands first, and something behind it.
bool CFacebookWebCtrl::ReadToken(std::u16string_view fragment) {
  constexpr std::u16string_view kToken = u"access_token=", kExpiry = u"expires_in=";
  bool hasToken = false;
  size_t end = fragment.find(u'&');
  if (fragment.starts_with(kToken) && end != fragment.npos) {
    m_strAccessToken = fragment.substr(kToken.size(), end - kToken.size());
    fragment.remove_prefix(end + 1);
    hasToken = true;
  }
  if (fragment.starts_with(kExpiry)) {
    fragment.remove_prefix(kExpiry.size());
    m_strExpiresIn = fragment.substr(0, fragment.find(u'&'));
  }
  return hasToken;
}

void CFacebookWebCtrl::OnWindowClosing(int, VARIANT_BOOL* cancel) {
  if (cancel) *cancel = VARIANT_TRUE;
  PostMessageW(m_hOwner, WM_CLOSE, 0, 0);
}
