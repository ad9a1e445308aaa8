/*
 * Plays a small photo service: turns one parsed request into a reply. Answer goes down the table
 * kRoutes, checks the token where a row asks for it and hands the row's function a Question with
 * what it may use. Albums and photos lie in the CPhotoStore; nothing here keeps state between
 * requests. Programs get JSON and browsers get the pages of Pages.h. The sign-in page hands out
 * the token that the closed rows then demand.
 */
#include "host/service/Answers.h"

#include <json/json.h>

#include <filesystem>
#include <fstream>
#include <iterator>

#include "host/service/Pages.h"
#include "host/service/PhotoStore.h"

namespace {

// Lasts only while a row's function runs: the references lead to what Answer was given, while id
// is a copy of its own.
struct Question {
  const ServiceRequest& request;
  const ServiceAccount& account;
  CPhotoStore& store;
  std::string id;  // the part of the path that names something
};

// An empty indentation puts everything on one line, and emitUTF8 leaves Chinese names readable
// instead of escaping them.
ServiceReply MakeReply(const Json::Value& value) {
  Json::StreamWriterBuilder style;
  style["indentation"] = "";
  style["emitUTF8"] = true;
  return {.body = Json::writeString(style, value)};
}

ServiceReply MakePage(std::string text, int status = 200) {
  return {.status = status, .body = std::move(text), .type = "text/html; charset=utf-8"};
}

Json::Value Describe(const ServiceAlbum& album, const ServiceAccount& account) {
  Json::Value value;
  value["id"] = album.id;
  value["name"] = album.name;
  value["description"] = album.description;
  value["location"] = album.location;
  // Leads to ShowAlbum, whose row is open, so a browser can follow it without a token.
  value["link"] = "https://" + account.host + "/albums/" + album.id;
  value["privacy"] = album.privacy;
  value["type"] = album.type;
  value["can_upload"] = album.canUpload;
  value["count"] = static_cast<Json::UInt>(album.photos.size());
  return value;
}

// The address is checked first, as both redirects go there. Granting is tested before refusing, so
// SignIn::Grant wins even over a posted choice=deny.
ServiceReply ShowSignIn(const Question& q) {
  std::string back = "https://" + q.account.host + "/connect/login_success.html";
  // A token is sent to no other place.
  if (q.request.GetParameter("redirect_uri") != back || q.request.GetParameter("response_type") != "token")
    return MakePage(MakeMessagePage("无法登录", "这个应用的登录地址不正确。"), 400);
  // The form has one field, which makes up the whole body, so it is compared as it stands. A GET
  // carries no choice.
  std::string choice = q.request.method == "POST" ? q.request.GetBody() : "";
  if (choice == "choice=grant" || q.account.signIn == SignIn::Grant)
    return {.status = 302, .location = back + "#access_token=" + q.account.token + "&expires_in=5184000"};
  // The refusal goes into the query, where ShowSignedIn finds it. The token above goes behind a #,
  // a part that browsers keep to themselves.
  if (choice == "choice=deny" || q.account.signIn == SignIn::Deny)
    return {.status = 302,
            .location = back +
                        "?error=access_denied&error_reason=user_denied"
                        "&error_description=The+user+denied+your+request"};
  return MakePage(q.account.signIn == SignIn::Close ? MakeClosingPage() : MakeSignInPage(kUserName));
}

ServiceReply ShowSignedIn(const Question& q) {
  return MakePage(q.request.GetParameter("error").empty()
                      ? MakeMessagePage("登录成功", "您现在可以关闭此窗口。")
                      : MakeMessagePage("未登录", "您没有授权这个应用。"));
}

ServiceReply GetUser(const Question&) {
  Json::Value user;
  user["id"] = "100000000000001";
  user["name"] = kUserName;
  user["first_name"] = kFirstName;
  return MakeReply(user);
}

// The name in front of /albums isn't looked at; the list is the same for each.
ServiceReply GetAlbums(const Question& q) {
  Json::Value list;
  // Without this, a store with no albums would give null here and not an empty list.
  list["data"] = Json::arrayValue;
  for (auto& album : q.store.GetAlbums()) list["data"].append(Describe(album, q.account));
  return MakeReply(list);
}

ServiceReply MakeAlbum(const Question& q) {
  ServiceAlbum album = {.name = q.request.GetParameter("name"),
                        .description = q.request.GetParameter("message"),
                        .location = q.request.GetParameter("location")};
  if (album.name.empty()) return MakeError(400, "An album needs a name.", 100);
  Json::Value privacy;
  Json::Reader reader;
  // Text that isn't JSON, or has no string under value, leaves the privacy that a ServiceAlbum
  // starts with. isObject has to come before the look-up, which fails on lists and numbers.
  if (reader.parse(q.request.GetParameter("privacy"), privacy) && privacy.isObject() &&
      privacy["value"].isString())
    album.privacy = privacy["value"].asString();
  Json::Value made;
  made["id"] = q.store.AddAlbum(std::move(album));
  return MakeReply(made);
}

ServiceReply GetAlbum(const Question& q) {
  auto album = q.store.FindAlbum(q.id);
  return album ? MakeReply(Describe(*album, q.account)) : MakeError(404, "There is no such album.", 803);
}

ServiceReply TakePhoto(const Question& q) {
  auto album = q.store.FindAlbum(q.id);
  if (!album) return MakeError(404, "There is no such album.", 803);
  if (!album->canUpload) return MakeError(403, "This album takes no photos.", 200);
  ServicePhoto photo;
  std::string_view content;
  // The content passed on below is only a view, so parts has to last until AddPhoto returns.
  std::vector<FormPart> parts = ParseForm(q.request.GetHeader("Content-Type"), q.request.GetBody());
  // The parts may come in any order. Of several named source the last one counts, and unknown
  // names are skipped.
  for (auto& part : parts) {
    if (part.name == "message") photo.message = part.content;
    if (part.name != "source") continue;
    photo.name = part.file;
    content = part.content;
  }
  if (content.empty()) return MakeError(400, "The photo is missing.", 324);
  Json::Value taken;
  taken["id"] = q.store.AddPhoto(q.id, std::move(photo), content);
  return MakeReply(taken);
}

ServiceReply ShowAlbum(const Question& q) {
  auto album = q.store.FindAlbum(q.id);
  return album ? MakePage(MakeAlbumPage(*album))
               : MakePage(MakeMessagePage("找不到相册", "它可能已被删除。"), 404);
}

// The address is that of the album's page, with the photo's file name behind it.
ServiceReply ShowPhoto(const Question& q) {
  auto album = q.store.FindAlbum(q.id);
  // Decoded only after the cut at the last slash: /albums/7/a%2Fb asks for a/b, where decoding
  // first would leave b.
  std::string name = DecodePercents(q.request.path.substr(q.request.path.rfind('/') + 1));
  if (album)
    for (auto& photo : album->photos) {
      // The name is compared with those of the album's own photos and never made into a path, so a
      // request can't reach other files through it.
      if (std::filesystem::path(photo.file).filename() != name) continue;
      std::ifstream file(photo.file, std::ios::binary);
      return {.body = {std::istreambuf_iterator<char>(file), {}}, .type = "image/jpeg"};
    }
  return MakePage(MakeMessagePage("找不到照片", "它可能已被删除。"), 404);
}

// A star stands for one part of the path. The first row that fits counts.
constexpr struct {
  // What FindCall tells of the row; several rows may share one.
  Call call;
  std::string_view method, path;
  // Answer calls it after the token check, so the functions themselves don't look at the token.
  ServiceReply (*answer)(const Question&);
  bool open;  // to those without a token, too
} kRoutes[] = {
    {Call::SignIn, "GET", "/dialog/oauth", ShowSignIn, true},
    {Call::SignIn, "POST", "/dialog/oauth", ShowSignIn, true},
    {Call::SignedIn, "GET", "/connect/login_success.html", ShowSignedIn, true},
    {Call::Page, "GET", "/albums/*", ShowAlbum, true},
    {Call::Page, "GET", "/albums/*/*", ShowPhoto, true},
    {Call::User, "GET", "/me", GetUser, false},
    {Call::Albums, "GET", "/*/albums", GetAlbums, false},
    {Call::NewAlbum, "POST", "/me/albums", MakeAlbum, false},
    {Call::Album, "GET", "/*", GetAlbum, false},
    {Call::Photo, "POST", "/*/photos", TakePhoto, false},
};

// The first starred part goes to `id`.
bool Matches(std::string_view path, std::string_view pattern, std::string* id) {
  while (!path.empty() && !pattern.empty()) {
    size_t part = path.find('/', 1), wanted = pattern.find('/', 1);
    if (pattern.substr(0, wanted) == "/*") {
      // A second star leaves id alone: /albums/7/a.jpg gives 7, and ShowPhoto cuts out the file
      // name itself.
      if (id->empty()) *id = path.substr(1, part == path.npos ? part : part - 1);
    } else if (path.substr(0, part) != pattern.substr(0, wanted)) {
      return false;
    }
    path.remove_prefix(part == path.npos ? path.size() : part);
    pattern.remove_prefix(wanted == pattern.npos ? pattern.size() : wanted);
  }
  return path.empty() && pattern.empty();
}

}  // namespace

// Goes through the same rows in the same order as Answer, so both agree on a request, but it runs
// nothing and asks for no token.
Call FindCall(std::string_view method, std::string_view path) {
  for (auto& route : kRoutes)
    if (std::string id; route.method == method && Matches(path, route.path, &id)) return route.call;
  return Call::Other;
}

ServiceReply Answer(const ServiceRequest& request, const ServiceAccount& account, CPhotoStore& store) {
  for (auto& route : kRoutes) {
    std::string id;
    if (route.method != request.method || !Matches(request.path, route.path, &id)) continue;
    if (!route.open && request.GetParameter("access_token") != account.token)
      return MakeError(401, "The access token is not valid. Please sign in again.", 190);
    return route.answer({request, account, store, id});
  }
  return MakeError(404, "There is nothing at this address.", 2500);
}

ServiceReply MakeError(int status, const std::string& message, int code) {
  Json::Value value;
  value["error"]["message"] = message;
  // Answer gives 190 for a token it refuses, which clients can thus tell from other complaints by
  // the type, too.
  value["error"]["type"] = code == 190 ? "OAuthException" : "GraphMethodException";
  value["error"]["code"] = code;
  ServiceReply reply = MakeReply(value);
  // MakeReply doesn't set a status, so it has to be put in afterwards.
  reply.status = status;
  return reply;
}
