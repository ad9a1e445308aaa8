// The pages that a person sees.
#pragma once

#include <string>

struct ServiceAlbum;

// The one user of the service.
constexpr char kUserName[] = "王小明", kFirstName[] = "小明";

std::string MakeSignInPage(const std::string& user);
std::string MakeMessagePage(const std::string& title, const std::string& text);
std::string MakeClosingPage();
std::string MakeAlbumPage(const ServiceAlbum& album);
