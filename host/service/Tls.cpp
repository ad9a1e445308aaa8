#include "host/service/Tls.h"

#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/rand.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <sys/socket.h>
#include <sys/time.h>

#include <algorithm>
#include <chrono>
#include <stdexcept>

namespace {

// A client that pauses is silent for as long as its user thinks.
constexpr int kSilenceSeconds = 600;
constexpr int kGoodbyeSeconds = 2;

template <class Object>
std::shared_ptr<Object> Own(Object* object, void (*release)(Object*)) {
  if (!object) throw std::runtime_error("no encryption: " + std::to_string(ERR_get_error()));
  return {object, release};
}

void Check(bool done) {
  if (!done) throw std::runtime_error("no encryption: " + std::to_string(ERR_get_error()));
}

std::shared_ptr<X509> MakeCertificate(EVP_PKEY* key) {
  auto certificate = Own(X509_new(), X509_free);
  X509* x509 = certificate.get();
  // A number of its own each time: browsers refuse two certificates of one issuer with the same.
  auto number = Own(BN_new(), BN_free);
  Check(BN_rand(number.get(), 127, BN_RAND_TOP_ONE, BN_RAND_BOTTOM_ANY) &&
        BN_to_ASN1_INTEGER(number.get(), X509_get_serialNumber(x509)));
  // From yesterday on, for clocks that differ.
  Check(X509_set_version(x509, X509_VERSION_3) && X509_gmtime_adj(X509_getm_notBefore(x509), -86400) &&
        X509_time_adj_ex(X509_getm_notAfter(x509), 365, 0, nullptr) && X509_set_pubkey(x509, key));
  X509_NAME* name = X509_get_subject_name(x509);
  Check(X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const uint8_t*>("localhost"),
                                   -1, -1, 0) &&
        X509_set_issuer_name(x509, name));
  constexpr struct {
    int id;
    const char* value;
  } extensions[] = {{NID_basic_constraints, "critical,CA:FALSE"},
                    {NID_key_usage, "critical,digitalSignature"},
                    {NID_ext_key_usage, "serverAuth"},
                    {NID_subject_alt_name, "DNS:localhost"}};
  for (auto& [id, value] : extensions) {
    auto extension = Own(X509V3_EXT_conf_nid(nullptr, nullptr, id, value), X509_EXTENSION_free);
    Check(X509_add_ext(x509, extension.get(), -1));
  }
  Check(X509_sign(x509, key, EVP_sha256()));
  return certificate;
}

}  // namespace

CTlsServer::CTlsServer() {
  auto key = Own(EVP_EC_gen("P-256"), EVP_PKEY_free);
  auto certificate = MakeCertificate(key.get());
  auto text = Own(BIO_new(BIO_s_mem()), BIO_free_all);
  Check(PEM_write_bio_X509(text.get(), certificate.get()));
  char* start = nullptr;
  long size = BIO_get_mem_data(text.get(), &start);
  m_strCertificate.assign(start, static_cast<size_t>(size));

  m_context = Own(SSL_CTX_new(TLS_server_method()), SSL_CTX_free);
  SSL_CTX* context = m_context.get();
  Check(SSL_CTX_set_min_proto_version(context, TLS1_2_VERSION) &&
        SSL_CTX_use_certificate(context, certificate.get()) && SSL_CTX_use_PrivateKey(context, key.get()));
  // One call to the system for many records: large photos come in at twice the speed.
  SSL_CTX_set_read_ahead(context, 1);
  SSL_CTX_set_default_read_buffer_len(context, 256 * 1024);
}

CTlsConnection::CTlsConnection(const CTlsServer& server, int socket)
    : m_ssl(Own(SSL_new(server.GetContext()), SSL_free)), m_socket(socket) {
  timeval silence = {.tv_sec = kSilenceSeconds};
  setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &silence, sizeof(silence));
  setsockopt(socket, SOL_SOCKET, SO_SNDTIMEO, &silence, sizeof(silence));
  Check(SSL_set_fd(m_ssl.get(), socket));
}

bool CTlsConnection::Greet() {
  ERR_clear_error();
  return SSL_accept(m_ssl.get()) == 1;
}

bool CTlsConnection::IsResumed() const { return SSL_session_reused(m_ssl.get()); }

size_t CTlsConnection::Read(char* buffer, size_t size) {
  ERR_clear_error();
  size_t count = 0;
  return SSL_read_ex(m_ssl.get(), buffer, size, &count) ? count : 0;
}

bool CTlsConnection::Write(std::string_view text) {
  ERR_clear_error();
  size_t count = 0;
  return text.empty() || SSL_write_ex(m_ssl.get(), text.data(), text.size(), &count);
}

void CTlsConnection::Finish() {
  ERR_clear_error();
  SSL_shutdown(m_ssl.get());
  shutdown(m_socket, SHUT_WR);
  // Closing while something is unread would reset the connection, and the client might lose the reply.
  timeval patience = {.tv_sec = kGoodbyeSeconds};
  setsockopt(m_socket, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof(patience));
  auto end = std::chrono::steady_clock::now() + std::chrono::seconds(kGoodbyeSeconds);
  char rest[16384];
  while (recv(m_socket, rest, sizeof(rest), 0) > 0 && std::chrono::steady_clock::now() < end) {
  }
}

void CTlsConnection::Break() {
  linger now = {.l_onoff = 1, .l_linger = 0};
  setsockopt(m_socket, SOL_SOCKET, SO_LINGER, &now, sizeof(now));
}
