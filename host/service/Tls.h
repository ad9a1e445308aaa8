// The encrypted side of the service: its certificate and its connections.
#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>

using SSL = struct ssl_st;
using SSL_CTX = struct ssl_ctx_st;

// Holds a key that nobody else ever sees, with a certificate for "localhost" that it signed itself.
class CTlsServer {
 public:
  CTlsServer();
  const std::string& GetCertificate() const { return m_strCertificate; }  // PEM
  SSL_CTX* GetContext() const { return m_context.get(); }

 private:
  std::string m_strCertificate;
  std::shared_ptr<SSL_CTX> m_context;
};

// One visit. Owns no socket: whoever opened it closes it.
class CTlsConnection {
 public:
  CTlsConnection(const CTlsServer& server, int socket);

  bool Greet();
  bool IsResumed() const;
  // Waits for something to read; 0 at the end or when the client is gone.
  size_t Read(char* buffer, size_t size);
  bool Write(std::string_view text);
  // Says goodbye and waits for the client to do the same, so that it gets all that was written.
  void Finish();
  // The client finds the connection broken once the socket is closed.
  void Break();

 private:
  std::shared_ptr<SSL> m_ssl;
  int m_socket;
};
