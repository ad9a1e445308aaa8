#include "uploader/service/GraphTransport.h"

#include "uploader/service/ServiceSettings.h"

namespace {

const char16_t* s_anyType[] = {u"*/*", nullptr};

// The list of all albums is the longest.
constexpr size_t kLongestReply = 16 << 20;

}  // namespace

void GraphSession::SetCancel(bool cancel) {
  m_isCancelled = cancel;
  if (cancel) m_request.Reset();
}

GraphRequest::GraphRequest(GraphSession& session, const char16_t* verb, const std::u16string& target)
    : m_connection(InternetConnectW(session.m_session, GetServiceSettings().apiHost.c_str(),
                                    INTERNET_DEFAULT_HTTPS_PORT, nullptr, nullptr, INTERNET_SERVICE_HTTP, 0,
                                    0)),
      m_request(session.m_request) {
  m_request.Reset(HttpOpenRequestW(m_connection, verb, target.c_str(), nullptr, nullptr, s_anyType,
                                   INTERNET_FLAG_RELOAD | INTERNET_FLAG_SECURE | INTERNET_FLAG_NO_UI, 0));
  // Cancelled just before, when there was nothing to close yet.
  if (session.m_isCancelled) m_request.Reset();
}

bool GraphRequest::Send() { return m_request && HttpSendRequestW(m_request, nullptr, 0, nullptr, 0); }

bool GraphRequest::AddHeader(const std::u16string& header) {
  return m_request && HttpAddRequestHeadersW(m_request, header.c_str(), static_cast<DWORD>(header.size()),
                                             HTTP_ADDREQ_FLAG_ADD | HTTP_ADDREQ_FLAG_REPLACE);
}

bool GraphRequest::BeginBody(DWORD size) {
  INTERNET_BUFFERSW buffers = {};
  buffers.dwStructSize = sizeof(buffers);
  buffers.dwBufferTotal = size;
  m_hasBody = m_request && HttpSendRequestExW(m_request, &buffers, nullptr, 0, 0);
  return m_hasBody;
}

bool GraphRequest::Write(const char* data, DWORD size) {
  DWORD written = 0;
  return InternetWriteFile(m_request, data, size, &written) && written == size;
}

int GraphRequest::GetStatus() {
  if (m_hasBody) HttpEndRequestW(m_request, nullptr, 0, 0);
  DWORD status = 500, size = sizeof(status);
  HttpQueryInfoW(m_request, HTTP_QUERY_STATUS_CODE | HTTP_QUERY_FLAG_NUMBER, &status, &size, nullptr);
  return static_cast<int>(status);
}

std::string GraphRequest::ReadReply() {
  std::string reply;
  char piece[1024];
  DWORD size = 0;
  while (InternetReadFile(m_request, piece, sizeof(piece), &size)) {
    if (size == 0) return reply;
    if (reply.size() + size > kLongestReply) break;
    reply.append(piece, size);
  }
  return {};
}
