#include "host/service/Request.h"

#include <strings.h>

#include <algorithm>
#include <cstring>

namespace {

bool SameName(std::string_view a, std::string_view b) {
  return a.size() == b.size() && !strncasecmp(a.data(), b.data(), a.size());
}

// Takes what stands before the mark off the text; all of it when there is none.
std::string_view Cut(std::string_view& text, std::string_view mark) {
  size_t end = text.find(mark);
  std::string_view part = text.substr(0, end);
  text.remove_prefix(end == text.npos ? text.size() : end + mark.size());
  return part;
}

std::string_view Trim(std::string_view text) {
  while (!text.empty() && (text.front() == ' ' || text.front() == '\t')) text.remove_prefix(1);
  while (!text.empty() && (text.back() == ' ' || text.back() == '\t')) text.remove_suffix(1);
  return text;
}

std::string_view FindHeader(std::string_view head, std::string_view name) {
  while (!head.empty()) {
    std::string_view line = Cut(head, "\r\n");
    if (SameName(Cut(line, ":"), name)) return Trim(line);
  }
  return {};
}

}  // namespace

const std::string& ServiceRequest::GetBody() const {
  static const std::string none;
  return body ? *body : none;
}

std::string ServiceRequest::GetHeader(std::string_view name) const {
  std::string_view lines = head;
  Cut(lines, "\r\n");
  return std::string(FindHeader(lines, name));
}

std::string ServiceRequest::GetParameter(std::string_view name) const {
  for (std::string_view rest = query; !rest.empty();) {
    std::string_view value = Cut(rest, "&");
    if (Cut(value, "=") == name) return DecodePercents(value);
  }
  return {};
}

std::string DecodePercents(std::string_view text) {
  auto digit = [](char c) {
    const char* digits = "0123456789abcdef";
    const char* found = c ? std::strchr(digits, c >= 'A' && c <= 'F' ? c - 'A' + 'a' : c) : nullptr;
    return found ? static_cast<int>(found - digits) : -1;
  };
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    int high = text[i] == '%' && i + 2 < text.size() ? digit(text[i + 1]) : -1;
    int low = high >= 0 ? digit(text[i + 2]) : -1;
    if (low >= 0) i += 2;
    result += low >= 0 ? static_cast<char>(high * 16 + low) : text[i] == '+' ? ' ' : text[i];
  }
  return result;
}

std::optional<ServiceRequest> ParseHead(std::string head) {
  std::string_view lines = head;
  std::string_view first = Cut(lines, "\r\n");
  std::string_view method = Cut(first, " "), target = Cut(first, " ");
  if (method.empty() || !target.starts_with('/') || !first.starts_with("HTTP/1.")) return {};

  ServiceRequest request;
  std::string_view length = FindHeader(lines, "Content-Length");
  // Nineteen digits always fit.
  if (length.size() > 19 || length.find_first_not_of("0123456789") != length.npos) return {};
  if (!FindHeader(lines, "Transfer-Encoding").empty()) return {};
  if (!length.empty()) request.length = std::stoull(std::string(length));
  request.method = method;
  request.path = Cut(target, "?");
  request.query = target;
  request.head = std::move(head);
  return request;
}

std::string FormatReply(const ServiceReply& reply) {
  constexpr struct {
    int status;
    const char* reason;
  } reasons[] = {{200, "OK"},
                 {302, "Found"},
                 {400, "Bad Request"},
                 {401, "Unauthorized"},
                 {404, "Not Found"},
                 {413, "Content Too Large"},
                 {500, "Internal Server Error"}};
  auto reason = std::find_if(std::begin(reasons), std::end(reasons),
                             [&](auto& row) { return row.status == reply.status; });
  std::string text = "HTTP/1.1 " + std::to_string(reply.status) + " " +
                     (reason == std::end(reasons) ? "Status" : reason->reason) + "\r\n";
  text += "Content-Type: " + reply.type + "\r\nContent-Length: " + std::to_string(reply.body.size()) + "\r\n";
  if (!reply.location.empty()) text += "Location: " + reply.location + "\r\n";
  return text + "Cache-Control: no-store\r\nConnection: close\r\n\r\n" + reply.body;
}

namespace {

// A value like name="a.jpg" among others.
std::string GetField(std::string_view fields, std::string_view name) {
  while (!fields.empty()) {
    std::string_view key = Trim(Cut(fields, "="));
    std::string_view value;
    if (fields.starts_with('"')) {
      fields.remove_prefix(1);
      value = Cut(fields, "\"");
      Cut(fields, ";");
    } else {
      value = Trim(Cut(fields, ";"));
    }
    if (SameName(key, name)) return std::string(value);
  }
  return {};
}

}  // namespace

std::vector<FormPart> ParseForm(std::string_view type, std::string_view body) {
  std::vector<FormPart> parts;
  if (!SameName(Trim(Cut(type, ";")), "multipart/form-data")) return parts;
  std::string boundary = GetField(type, "boundary");
  if (boundary.empty()) return parts;
  std::string start = "--" + boundary, mark = "\r\n" + start;
  if (!body.starts_with(start)) return parts;
  body.remove_prefix(start.size());
  while (body.starts_with("\r\n")) {
    body.remove_prefix(2);
    size_t head = body.find("\r\n\r\n");
    if (head == body.npos) return {};
    FormPart part;
    std::string_view fields = FindHeader(body.substr(0, head), "Content-Disposition");
    Cut(fields, ";");
    part.name = GetField(fields, "name");
    part.file = GetField(fields, "filename");
    body.remove_prefix(head + 4);
    // Far quicker than looking for the first character again and again.
    const void* end = memmem(body.data(), body.size(), mark.data(), mark.size());
    if (!end) return {};  // cut off
    part.content = body.substr(0, static_cast<size_t>(static_cast<const char*>(end) - body.data()));
    body.remove_prefix(part.content.size() + mark.size());
    parts.push_back(std::move(part));
  }
  return parts;
}
