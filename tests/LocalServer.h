// A web server on this machine for the time of a test.
#pragma once

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <map>
#include <stdexcept>
#include <string>
#include <thread>

namespace tests {

class LocalServer {
 public:
  // What it answers for each path with its query: the status line's end, then headers, an empty line and the
  // page. Anything else isn't found.
  explicit LocalServer(std::map<std::string, std::string> answers) : m_answers(std::move(answers)) {
    sockaddr_in place = {.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof(place);
    auto* address = reinterpret_cast<sockaddr*>(&place);
    if (bind(m_socket, address, size) || listen(m_socket, 16) || getsockname(m_socket, address, &size))
      throw std::runtime_error("no local server");
    m_port = ntohs(place.sin_port);
    m_thread = std::thread([this] { Serve(); });
  }
  ~LocalServer() {
    shutdown(m_socket, SHUT_RDWR);
    m_thread.join();
    close(m_socket);
  }
  LocalServer(const LocalServer&) = delete;

  std::string Address(const std::string& path) const {
    return "http://127.0.0.1:" + std::to_string(m_port) + path;
  }

 private:
  void Serve() {
    for (int client; (client = accept(m_socket, nullptr, nullptr)) >= 0; close(client)) {
      std::string request;
      char part[4096];
      for (ssize_t count; request.find("\r\n\r\n") == request.npos;) {
        if ((count = read(client, part, sizeof(part))) <= 0) break;
        request.append(part, static_cast<size_t>(count));
      }
      size_t start = request.find(' ') + 1;
      auto answer = m_answers.find(request.substr(start, request.find(' ', start) - start));
      std::string text = answer == m_answers.end() ? "404 Not Found\r\n\r\nnothing here" : answer->second;
      text = "HTTP/1.0 " + text;
      [[maybe_unused]] ssize_t sent = send(client, text.data(), text.size(), MSG_NOSIGNAL);
    }
  }

  int m_socket = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  int m_port = 0;
  std::map<std::string, std::string> m_answers;
  std::thread m_thread;
};

}  // namespace tests
