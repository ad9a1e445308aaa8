/*
 * Browses without an engine: Load and ClickLink note the next address, and Work fetches it and
 * calls the listener in the order of a page load. Fetch walks the redirections itself, one
 * FetchOnce per step, and FetchOnce reads local files as well as http and https. Work blocks until
 * the answer is there. A failed fetch is reported as an error and still ends in a navigation, so
 * its address and page replace the old ones.
 */
#include "platform/web/MemoryWebView.h"

#include <curl/curl.h>

#include <fstream>
#include <iterator>
#include <memory>
#include <utility>

#include "platform/desktop/MemoryDesktop.h"
#include "platform/web/Addresses.h"
#include "platform/web/TrustedCertificates.h"

namespace platform {

namespace {

// An address as seen from another one. Both may be the same.
std::string Resolve(const std::string& base, const std::string& address) {
  // Setting the second address on a handle that holds the first resolves it: from a page at /b/c,
  // d becomes /b/d. What curl can't parse comes back unchanged.
  std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> url(curl_url(), &curl_url_cleanup);
  char* resolved = nullptr;
  curl_url_set(url.get(), CURLUPART_URL, base.c_str(), CURLU_NON_SUPPORT_SCHEME);
  if (curl_url_set(url.get(), CURLUPART_URL, address.c_str(), CURLU_NON_SUPPORT_SCHEME) != CURLUE_OK ||
      curl_url_get(url.get(), CURLUPART_URL, &resolved, 0) != CURLUE_OK)
    return address;
  std::string result = resolved;
  curl_free(resolved);
  return result;
}

std::string WithoutFragment(const std::string& address) { return address.substr(0, address.find('#')); }

std::string TitleOf(const std::string& page) {
  constexpr std::string_view kStart = "<title>";
  size_t start = page.find(kStart), end = page.find("</title>");
  if (start == page.npos || end == page.npos || end < start) return {};
  // With the opening tag at 0 and the closing one at 9, the text starts at 7 and is 9 - 7 = 2
  // long.
  start += kStart.size();
  return page.substr(start, end - start);
}

struct Answer {
  std::string address;  // after all redirections
  int status = 0;       // 0 when nobody answered
  std::string page;
};

size_t Receive(char* data, size_t, size_t size, void* page) {
  static_cast<std::string*>(page)->append(data, size);
  return size;
}

// The redirection stays empty unless the server names a next address. curl isn't told to follow
// it, which leaves the fragment and the limit of steps to Fetch.
Answer FetchOnce(const std::string& address, std::string& redirection) {
  Answer answer = {address, 0, {}};
  if (std::string path = FileOfAddress(address); !path.empty()) {
    std::ifstream file(path, std::ios::binary);
    answer.page.assign(std::istreambuf_iterator<char>(file), {});
    // A file that can't be opened looks like a server that doesn't answer.
    answer.status = file.is_open() ? 200 : 0;
    return answer;
  }
  std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> connection(curl_easy_init(), &curl_easy_cleanup);
  CURL* curl = connection.get();
  curl_easy_setopt(curl, CURLOPT_URL, address.c_str());
  curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
  // Keeps curl from using signals for its timeouts, as they would concern the whole process.
  curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
  curl_easy_setopt(curl, CURLOPT_TIMEOUT, 30L);
  curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, Receive);
  curl_easy_setopt(curl, CURLOPT_WRITEDATA, &answer.page);
  for (const auto& [host, certificate] : GetTrustedCertificates())
    if (Resolve(address, "/").starts_with("https://" + host))
      curl_easy_setopt(curl, CURLOPT_CAINFO, certificate.c_str());
  if (curl_easy_perform(curl) != CURLE_OK) return answer;
  long status = 0;
  char* next = nullptr;
  curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &status);
  curl_easy_getinfo(curl, CURLINFO_REDIRECT_URL, &next);
  answer.status = static_cast<int>(status);
  if (next) redirection = next;
  return answer;
}

// One step after the other. An address without a fragment keeps the one that led to it.
Answer Fetch(const std::string& address) {
  constexpr int kMostSteps = 20;
  std::string next = address;
  for (int step = 0; step < kMostSteps; ++step) {
    std::string redirection;
    Answer answer = FetchOnce(next, redirection);
    if (redirection.empty()) return answer;
    // Sent from /x#p to /y, we go on to /y#p; sent to /y#q, we keep q.
    size_t fragment = next.find('#');
    if (fragment != next.npos && redirection.find('#') == redirection.npos)
      redirection += next.substr(fragment);
    next = redirection;
    // A redirection that IsWebAddress rejects isn't fetched. It ends like one step too many, with
    // status 0 and an empty page.
    if (!IsWebAddress(next)) break;
  }
  return {next, 0, {}};
}

}  // namespace

MemoryWebView::MemoryWebView(MemoryDesktop& desktop, HWND window, WebViewListener& listener)
    : m_desktop(desktop), m_window(window), m_listener(listener) {
  // The desktop keeps a bare pointer until the destructor takes it out, so it has to outlive the
  // view.
  m_desktop.m_webViews.push_back(this);
}

MemoryWebView::~MemoryWebView() { std::erase(m_desktop.m_webViews, this); }

void MemoryWebView::Load(const std::string& address) {
  // Asked for here only: a clicked link goes on with the options of the last Load.
  m_options = m_listener.GetPageOptions();
  m_next = ToAddress(address);
}

void MemoryWebView::ClickLink(const std::string& address) {
  std::string target = Resolve(m_address, address);
  m_listener.OnStatusText(target);
  m_next = target;
}

void MemoryWebView::ClickLinkToNewWindow(const std::string& address) {
  m_listener.OnNewWindow(Resolve(m_address, address));
}

void MemoryWebView::SetFragment(const std::string& fragment) {
  // Nothing is fetched: the page stays, and /b#x with y becomes /b#y.
  m_address = WithoutFragment(m_address) + '#' + fragment;
  m_listener.OnNavigated(m_address);
}

bool MemoryWebView::Work() {
  if (!m_next) return false;
  std::string address = *m_next;
  // Cleared before the listener is asked, so that whatever stands here afterwards is its own wish.
  // That one waits for the next call of Work.
  m_next.reset();
  // The listener may have asked for another page instead.
  if (m_listener.OnBeforeNavigate(address) || m_next) return true;
  m_listener.OnDownload(true);
  Answer answer = Fetch(address);
  if (answer.status == 0 || answer.status >= 400) m_listener.OnNavigateError(answer.address, answer.status);
  bool isFirst = m_address.empty();
  // Set before the listener hears of it, so that it finds the new page when it looks.
  m_address = answer.address;
  m_page = answer.page;
  m_listener.OnNavigated(m_address);
  if (std::string title = TitleOf(answer.page); !title.empty()) m_listener.OnTitle(title);
  // Told once, at the second navigation. The first one must not reach the exchange, or the flag
  // would be used up with nothing to go back to.
  if (!isFirst && !std::exchange(m_canGoBack, true)) m_listener.OnHistoryChanged(true, false);
  m_listener.OnDownload(false);
  return true;
}

}  // namespace platform
