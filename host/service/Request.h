// A request as the service got it, and what it answers.
#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What a request is about.
enum class Call {
  Any,
  Connection,  // before anything is said
  SignIn,      // the page that asks the user, and the click on it
  SignedIn,    // where the sign-in ends
  User,
  Albums,
  NewAlbum,
  Album,
  Photo,  // one that is uploaded
  Page,   // an album for the eye
  Other,
};

struct ServiceRequest {
  using Time = std::chrono::steady_clock::time_point;
  struct Piece {
    Time time;
    size_t size;
  };

  Call call = Call::Other;
  std::string method, path, query;
  std::string head;           // all that came before the body, as it came
  uint64_t length = 0;        // of the body, as the client said
  uint64_t received = 0;      // of the body until now
  std::vector<Piece> pieces;  // of the body, in order
  Time time;                  // when the head was there
  bool isResumed = false;     // over a TLS session that was agreed on before
  int status = 0;             // of the answer; 0 while there is none
  bool ended = false;         // answered, or broken off

  // The body as far as it came, once the request has ended. Empty unless the service keeps them.
  const std::string& GetBody() const;
  // A header's value; empty without one.
  std::string GetHeader(std::string_view name) const;
  // A value of the query, decoded.
  std::string GetParameter(std::string_view name) const;

  std::shared_ptr<const std::string> body;
};

struct ServiceReply {
  int status = 200;
  std::string body;
  std::string type = "application/json; charset=utf-8";
  std::string location = {};  // where the client is sent
};

// Reads what stands before the body, none when it isn't HTTP.
std::optional<ServiceRequest> ParseHead(std::string head);

// The reply as it goes out.
std::string FormatReply(const ServiceReply& reply);

// The parts of a form with files in it. They point into the body.
struct FormPart {
  std::string name, file;
  std::string_view content;
};
std::vector<FormPart> ParseForm(std::string_view type, std::string_view body);

std::string DecodePercents(std::string_view text);
