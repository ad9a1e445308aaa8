// One request to the photo service, closed again when the object goes.
#pragma once

#include <atomic>
#include <string>

#include "platform/http/Http.h"

// Closes a handle of the network, once, on whatever thread.
class InternetHolder {
 public:
  explicit InternetHolder(HINTERNET handle = nullptr) : m_handle(handle) {}
  ~InternetHolder() { Reset(); }
  InternetHolder(const InternetHolder&) = delete;
  InternetHolder& operator=(const InternetHolder&) = delete;
  operator HINTERNET() const { return m_handle; }

  void Reset(HINTERNET handle = nullptr) {
    if (HINTERNET old = m_handle.exchange(handle)) InternetCloseHandle(old);
  }

 private:
  std::atomic<HINTERNET> m_handle;
};

// What the requests have in common. One runs at a time; any thread may end it.
class GraphSession {
 public:
  // It may be null; every request then fails.
  explicit GraphSession(HINTERNET session) : m_session(session) {}

  bool IsOpen() const { return m_session; }
  // Ends the request that runs, and each further one until this is taken back.
  void SetCancel(bool cancel);

 private:
  friend class GraphRequest;
  InternetHolder m_session, m_request;
  std::atomic<bool> m_isCancelled = false;
};

class GraphRequest {
 public:
  GraphRequest(GraphSession& session, const char16_t* verb, const std::u16string& target);
  ~GraphRequest() { m_request.Reset(); }

  // Each false when there is no connection.
  bool Send();
  bool AddHeader(const std::u16string& header);
  bool BeginBody(DWORD size);
  bool Write(const char* data, DWORD size);

  // 500 when no answer came.
  int GetStatus();
  static bool IsReadable(int status) { return status >= 200 && status <= 499; }
  // Empty when it breaks off or is longer than any real one.
  std::string ReadReply();

 private:
  InternetHolder m_connection;
  InternetHolder& m_request;
  bool m_hasBody = false;
};
