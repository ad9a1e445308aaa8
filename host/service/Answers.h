// What the service answers when nothing goes wrong.
#pragma once

#include <string>
#include <string_view>

#include "host/service/Request.h"

class CPhotoStore;

// What a visitor to the sign-in page finds.
enum class SignIn {
  Ask,    // a page with buttons
  Grant,  // is signed in at once
  Deny,
  Close,  // a page that closes its window
};

struct ServiceAccount {
  std::string host;   // "localhost:PORT"
  std::string token;  // the one that opens the albums
  SignIn signIn = SignIn::Ask;
};

Call FindCall(std::string_view method, std::string_view path);

// Keeps what the request brings.
ServiceReply Answer(const ServiceRequest& request, const ServiceAccount& account, CPhotoStore& store);

// A complaint in the form that clients read.
ServiceReply MakeError(int status, const std::string& message, int code = 1);
