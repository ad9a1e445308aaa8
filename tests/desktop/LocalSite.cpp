/*
 * Answers HTTPS requests from a fixed table of paths, each visit on a thread of the socket
 * service. The constructor has openssl make a certificate, ties the table and certificate to the
 * service's "run" signal, and then takes a free port. A visit reads the request's head, looks up
 * its path, writes the stored answer as it is and closes the connection.
 */
#include "tests/desktop/LocalSite.h"

#include <gio/gio.h>
#include <gtest/gtest.h>

#include <cstdlib>

namespace tests {

namespace {

// A visit has a thread of its own, which may outlast the site.
struct Content {
  // Visits on several threads read this at once, which needs no lock because nothing changes it
  // after the start.
  std::map<std::string, std::string> answers;
  GTlsCertificate* certificate;

  ~Content() { g_clear_object(&certificate); }
};

gboolean OnVisit(GSocketService*, GSocketConnection* connection, void*, const Content* site) {
  GIOStream* stream = g_tls_server_connection_new(G_IO_STREAM(connection), site->certificate, nullptr);
  std::string request;
  char part[4096];
  // An empty line ends the head. A peer that closes or fails sooner ends the loop too, and what
  // came is used.
  while (request.find("\r\n\r\n") == request.npos) {
    gssize size =
        g_input_stream_read(g_io_stream_get_input_stream(stream), part, sizeof(part), nullptr, nullptr);
    if (size <= 0) break;
    request.append(part, static_cast<size_t>(size));
  }
  // "GET /start?x=1 HTTP/1.1" gives "/start". Without a space, npos + 1 wraps to 0, so an empty
  // request looks up an empty path.
  size_t start = request.find(' ') + 1, end = request.find_first_of(" ?", start);
  auto answer = site->answers.find(request.substr(start, end - start));
  std::string text = answer == site->answers.end() ? "HTTP/1.1 404 Not Found\r\n\r\nNothing" : answer->second;
  g_output_stream_write_all(g_io_stream_get_output_stream(stream), text.data(), text.size(), nullptr, nullptr,
                            nullptr);
  g_io_stream_close(stream, nullptr, nullptr);
  g_object_unref(stream);
  return TRUE;
}

}  // namespace

LocalSite::LocalSite(std::map<std::string, std::string> answers)
    : m_service(g_threaded_socket_service_new(8)) {
  // Key and certificate in one file.
  std::string file = GetCertificateFile();
  // The key goes to the file and the certificate to a second one, which is then appended, so that
  // one file gives GLib both.
  std::string make =
      "openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -days 2 "
      "-subj /CN=localhost -addext subjectAltName=DNS:localhost "
      "-keyout " +
      file + " -out " + file + ".crt 2>/dev/null && cat " + file + ".crt >> " + file;
  EXPECT_EQ(std::system(make.c_str()), 0);
  auto* content = new Content{std::move(answers), g_tls_certificate_new_from_file(file.c_str(), nullptr)};
  EXPECT_TRUE(content->certificate);
  // Runs when the signal's closure is freed, so the content lives as long as the service, which
  // may be longer than this object.
  auto forget = [](void* old, GClosure*) { delete static_cast<Content*>(old); };
  g_signal_connect_data(m_service, "run", G_CALLBACK(OnVisit), content, forget, GConnectFlags(0));
  m_port = g_socket_listener_add_any_inet_port(G_SOCKET_LISTENER(m_service), nullptr, nullptr);
}

LocalSite::~LocalSite() {
  // Accepting stops first, then the port is closed, and last our own reference is dropped.
  g_socket_service_stop(m_service);
  g_socket_listener_close(G_SOCKET_LISTENER(m_service));
  g_object_unref(m_service);
}

// Another name for this machine reaches the same server, but the certificate won't match it.
std::string LocalSite::GetAddress(const std::string& path, const std::string& host) const {
  return "https://" + host + ":" + std::to_string(m_port) + path;
}

std::string Page(const std::string& body) {
  // No length is sent, so the closing of the connection marks the end of the body.
  return "HTTP/1.1 200 OK\r\nContent-Type: text/html; charset=utf-8\r\nConnection: close\r\n\r\n"
         "<!doctype html><body style='margin: 0'>" +
         body;
}

}  // namespace tests
