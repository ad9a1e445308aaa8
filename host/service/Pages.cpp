/*
 * Builds the service's HTML pages as strings, without templates or files. Each public function
 * puts together a body, escapes the texts in it and lets MakePage wrap it with the shared style
 * and its own. The forms and addresses written here have to fit what Answers.cpp compares and
 * routes.
 */
#include "host/service/Pages.h"

#include <filesystem>

#include "host/service/PhotoStore.h"

namespace {

// In the colours of the uploader's dialogs.
constexpr char kStyle[] = R"(
:root { color-scheme: dark; --line: #3a3a3c; --quiet: #a0a0a4; --strong: #3b82f6 }
* { box-sizing: border-box }
body { margin: 0; min-height: 100vh; background: #1c1c1e; color: #ececee;
  font: 15px/1.6 system-ui, "Noto Sans CJK SC", "WenQuanYi Micro Hei", sans-serif }
h1 { margin: 0; font-size: 22px; font-weight: 600; line-height: 1.3 }
p { margin: 0; color: var(--quiet) }
.card { display: grid; place-content: center; justify-items: center; gap: 16px; min-height: 100vh;
  padding: 24px; text-align: center }
.card p { max-width: 26em }
)";

// Goes through the text once, so the & of an entity it has just written isn't escaped again: a&b<c
// becomes a&amp;b&lt;c. Attributes around the result need double quotes, as single ones stay.
std::string Escape(const std::string& text) {
  std::string result;
  for (char c : text)
    if (c == '&')
      result += "&amp;";
    else if (c == '<')
      result += "&lt;";
    else if (c == '"')
      result += "&quot;";
    else
      result += c;
  return result;
}

// Works on bytes, so a UTF-8 letter of three bytes becomes three groups. "a b.jpg" gives
// a%20b%2Ejpg, which ShowPhoto decodes again. A slash is escaped too and can't start a new part of
// the path.
std::string EscapeAddress(const std::string& text) {
  constexpr char digits[] = "0123456789ABCDEF";
  std::string result;
  // Unsigned, as a negative char would give a negative index into digits and isn't allowed for
  // isalnum.
  for (unsigned char c : text)
    if (c < 128 && isalnum(c))
      result += static_cast<char>(c);
    else
      (result += '%') += {digits[c >> 4], digits[c & 15]};
  return result;
}

// Only the title is escaped here, so it has to come as plain text. Style and body go in as they
// are; callers escape what they put there.
std::string MakePage(const std::string& title, const std::string& style, const std::string& body) {
  return "<!doctype html><html lang=zh-CN><meta charset=utf-8>"
         "<meta name=viewport content=\"width=device-width\"><title>" +
         Escape(title) + "</title><style>" + kStyle + style + "</style><body>" + body + "</html>\n";
}

}  // namespace

// The face shows the first three bytes of the name, which is one Chinese character in UTF-8. The
// form has no action, so it posts to the address it came from, with the same query, and ShowSignIn
// checks that again. The buttons' name and values make the choice=grant and choice=deny it looks
// for.
std::string MakeSignInPage(const std::string& user) {
  return MakePage("登录", R"(
form { display: flex; gap: 12px; margin-top: 8px }
button { min-width: 120px; height: 40px; padding: 0 20px; border: 1px solid var(--line); border-radius: 8px;
  background: #2c2c2e; color: inherit; font: inherit; cursor: pointer }
button:hover { background: #38383a }
button:focus-visible { outline: 2px solid #93c5fd; outline-offset: 2px }
button[value=grant] { background: var(--strong); border-color: transparent; color: #fff; font-weight: 600 }
button[value=grant]:hover { background: #2f6fe0 }
.face { display: grid; place-items: center; width: 64px; height: 64px; border-radius: 50%;
  background: var(--strong); color: #fff; font-size: 28px }
)",
                  "<main class=card><div class=face aria-hidden=true>" + Escape(user.substr(0, 3)) +
                      "</div><h1>以 " + Escape(user) +
                      " 的身份登录</h1>"
                      "<p>照片上载器想查看您的相册，并向其中添加照片。"
                      "这是本机的照片服务，照片不会离开这台电脑。</p>"
                      "<form method=post><button name=choice value=deny>拒绝</button>"
                      "<button name=choice value=grant autofocus>登录</button></form></main>");
}

// Takes plain text for both; the title serves as the heading, too.
std::string MakeMessagePage(const std::string& title, const std::string& text) {
  return MakePage(title, "",
                  "<main class=card><h1>" + Escape(title) + "</h1><p>" + Escape(text) + "</p></main>");
}

std::string MakeClosingPage() { return MakePage("再见", "", "<script>window.close()</script>"); }

std::string MakeAlbumPage(const ServiceAlbum& album) {
  std::string body = "<main><h1>" + Escape(album.name) + "</h1>";
  for (auto& text : {album.location, album.description})
    if (!text.empty()) body += "<p>" + Escape(text) + "</p>";
  body += "<p>" + std::to_string(album.photos.size()) + " 张照片</p><div class=photos>";
  for (auto& photo : album.photos) {
    // Relative to the page: at /albums/7 the address 7/a%2Ejpg leads to /albums/7/a%2Ejpg, which
    // is the row of ShowPhoto. Only the file's name goes in, not its folder.
    std::string address = album.id + "/" + EscapeAddress(std::filesystem::path(photo.file).filename());
    // The address needs no Escape, having only letters, digits and percent signs behind the slash.
    // The message does, in the attribute as well as in the caption, where pre-line keeps its line
    // breaks.
    body += "<figure><a href=\"" + address + "\"><img loading=lazy alt=\"" + Escape(photo.message) +
            "\" src=\"" + address + "\"></a><figcaption>" + Escape(photo.message) + "</figcaption></figure>";
  }
  return MakePage(album.name, R"(
main { max-width: 1100px; margin: 0 auto; padding: 40px 24px }
.photos { display: grid; grid-template-columns: repeat(auto-fill, minmax(220px, 1fr)); gap: 20px; margin-top: 28px }
figure { margin: 0 }
img { display: block; width: 100%; aspect-ratio: 4 / 3; object-fit: cover; border-radius: 8px; background: #2c2c2e }
figcaption { margin-top: 6px; color: var(--quiet); white-space: pre-line }
)",
                  body + "</div></main>");
}
