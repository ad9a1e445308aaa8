#include "uploader/service/FacebookAPI.h"

#include <sys/stat.h>

#include <algorithm>
#include <regex>

#include "foundation/registry/RegistryKey.h"
#include "host/program/OwnService.h"
#include "host/program/Settings.h"
#include "host/service/PhotoService.h"
#include "tests/uploader/PluginTest.h"
#include "uploader/service/ServiceSettings.h"

namespace {

// Requests over real HTTPS to a service in this process.
class FacebookAPITest : public PluginTest {
 protected:
  FacebookAPITest() : m_service(m_folder.path + "/service") {
    platform::SetHttpTimeouts(5000, 3000);
    m_service.Start();
    StoreSettings(SettingsFor(m_service));
    ReloadServiceSettings();
    m_token = platform::Utf16(m_service.GetToken());
  }

  std::u16string WriteFile(const std::string& name, size_t size) {
    std::string path = m_folder.path + "/" + name;
    std::string content(size, 'x');
    for (size_t i = 0; i < size; ++i) content[i] = static_cast<char>(i * 7);
    std::ofstream(path, std::ios::binary) << content;
    return platform::Utf16(path);
  }

  PhotoService m_service;
  std::u16string m_token;
  FacebookAPI m_api{
      InternetOpenW(u"Fennow Facebook Uploader", INTERNET_OPEN_TYPE_PRECONFIG, nullptr, nullptr, 0)};
};

// What was reported, as "sent/size" in a row. Cancels at the given report.
struct Watcher : IFacebookUploadCallback {
  void QueryState(const std::u16string&, int* cancel, int* pause) override { *cancel = *pause = 0; }
  void OnProgress(unsigned sent, int size, int* cancel, int* pause) override {
    reports += std::to_string(sent) + " ";
    *cancel = ++count == cancelAt;
    *pause = pauses-- > 0;
    EXPECT_EQ(size, 25000);
  }
  std::string reports;
  int count = 0, cancelAt = -1, pauses = 0;
};

TEST_F(FacebookAPITest, ReadsTheUserAndTheAlbums) {
  FacebookUser user;
  ASSERT_EQ(m_api.GetUserInfo(m_token, &user), kServiceOk);
  EXPECT_FALSE(user.name.empty());

  FacebookAlbum album;
  album.name = u"夏天 & 冬天";
  album.privacy = kOnlyMe;
  ASSERT_EQ(m_api.CreateAlbum(m_token, &album), kServiceOk);
  EXPECT_EQ(m_api.GetAlbum(m_token, &album), kServiceOk);
  EXPECT_TRUE(album.link.starts_with(u"https://"));
  std::vector<FacebookAlbum> albums;
  ASSERT_EQ(m_api.GetAlbums(user.id, m_token, &albums), kServiceOk);
  EXPECT_EQ(std::ranges::count(albums, album.name, &FacebookAlbum::name), 1);
  EXPECT_EQ(m_api.GetAlbums(u"", u"wrong", &albums), kServiceRefused);
  EXPECT_GT(m_api.GetLastErrorMessage(nullptr), 0);
}

TEST_F(FacebookAPITest, SendsAPhotoInPieces) {
  FacebookAlbum album;
  album.name = u"a";
  m_api.CreateAlbum(m_token, &album);
  std::u16string file = WriteFile("p\"hoto.jpg", 25000);
  Watcher watcher;
  watcher.pauses = 2;
  ASSERT_EQ(m_api.UploadPhoto(m_token, album.id, file, u"说明", &watcher), kServiceOk);
  EXPECT_EQ(watcher.reports, "0 0 0 10240 20480 25000 25000 25000 ");
  std::vector<ServiceAlbum> albums = m_service.GetAlbums();
  auto kept = std::ranges::find(albums, platform::Utf8(album.id), &ServiceAlbum::id);
  ASSERT_NE(kept, albums.end());

  // A file that can't be read, a service that refuses, and none at all.
  EXPECT_EQ(m_api.UploadPhoto(m_token, album.id, u"/nowhere.jpg", u"", nullptr), kFileUnreadable);
  EXPECT_EQ(m_api.UploadPhoto(u"wrong", album.id, file, u"", nullptr), kServiceRefused);
  m_service.Stop();
  EXPECT_EQ(m_api.UploadPhoto(m_token, album.id, file, u"", nullptr), kNoConnection);
}

TEST_F(FacebookAPITest, SaysWhatTheServiceUnderstands) {
  m_service.KeepBodies();
  m_service.SetFaults({{.nth = 0, .body = R"({"id":"7"})"}});
  FacebookUser user;
  FacebookAlbum album;
  album.name = u"夏 & 1";
  album.privacy = kOnlyMe;
  std::vector<FacebookAlbum> albums;
  const std::string file = platform::Utf8(WriteFile("p\"h.jpg", 3)), sent = m_folder.path + "/p%22h.jpg";
  m_api.GetUserInfo(u"T+", &user);
  m_api.GetAlbums(u"", u"T", &albums);
  m_api.CreateAlbum(u"T", &album);
  m_api.GetAlbum(u"T", &album);
  m_api.UploadPhoto(u"T", u"7", platform::Utf16(file), u"说", nullptr);
  m_api.UploadPhoto(u"T", u"../7?", platform::Utf16(file), u"", nullptr);

  const std::string source = "Content-disposition: form-data; name=\"source\"; filename=\"" + sent +
                             "\"\r\nContent-type: image/jpeg\r\n\r\n" + tests::ReadText(file) +
                             "\r\n--B--\r\n";
  const struct {
    std::string line, type, body;
  } rows[] = {
      {"GET /me?access_token=T%2b", "", ""},
      {"GET /me/albums?access_token=T", "", ""},
      {"POST /me/albums?access_token=T&location=&message=&name=%e5%a4%8f%20%26%201"
       "&privacy=%7b%22value%22:%22SELF%22%7d",
       "text/plain", ""},
      {"GET /7?access_token=T", "", ""},
      {"POST /7/photos?access_token=T", "multipart/form-data; boundary=B",
       "--B\r\nContent-disposition: form-data; name=\"message\"\r\n\r\n说\r\n--B\r\n" + source},
      {"POST /..%2f7%3f/photos?access_token=T", "multipart/form-data; boundary=B", "--B\r\n" + source},
  };
  std::vector<ServiceRequest> requests = m_service.TakeRequests();
  ASSERT_EQ(requests.size(), std::size(rows));
  // Whatever the boundary is, it is called B here.
  const std::regex boundary("-{27}[0-9A-F]{12}");
  for (size_t i = 0; i < requests.size(); ++i) {
    const ServiceRequest& request = requests[i];
    EXPECT_EQ(request.head.substr(0, request.head.find("\r\n")), rows[i].line + " HTTP/1.1");
    EXPECT_EQ(request.GetHeader("Accept"), "*/*");
    EXPECT_EQ(request.GetHeader("User-Agent"), "Fennow Facebook Uploader");
    EXPECT_EQ(std::regex_replace(request.GetHeader("Content-type"), boundary, "B"), rows[i].type);
    EXPECT_EQ(std::regex_replace(request.GetBody(), boundary, "B"), rows[i].body);
    EXPECT_EQ(request.GetHeader("Content-Length"),
              request.method == "GET" ? "" : std::to_string(request.GetBody().size()));
  }
}

TEST_F(FacebookAPITest, JudgesByStatusAndAnswer) {
  const struct {
    int status;
    const char* body;
    int user, newAlbum, album, photo;
  } rows[] = {{200, "{}", 0, 0, 1, 0},          {200, "[]", 1, 1, 1, 0}, {200, "<html>", 1, 1, 1, 1},
              {200, R"({"id":7})", 0, 0, 0, 0}, {302, "{}", 0, 1, 1, 1}, {404, "{}", 1, 1, 1, 1},
              {500, "{}", 1, 1, 1, 1}};
  std::u16string file = WriteFile("a.jpg", 3), complaint;
  for (const auto& row : rows) {
    SCOPED_TRACE(std::to_string(row.status) + " " + row.body);
    m_service.SetFaults({{.nth = 0, .status = row.status, .body = row.body}});
    FacebookUser user;
    FacebookAlbum album;
    EXPECT_EQ(m_api.GetUserInfo(m_token, &user), row.user);
    EXPECT_EQ(m_api.CreateAlbum(m_token, &album), row.newAlbum);
    album.id = u"7";
    EXPECT_EQ(m_api.GetAlbum(m_token, &album), row.album);
    m_api.ParseError(R"({"error":{"message":"old"}})");
    EXPECT_EQ(m_api.UploadPhoto(m_token, u"7", file, u"", nullptr), row.photo);
    m_api.GetLastErrorMessage(&complaint);
    EXPECT_EQ(platform::Utf8(complaint), row.photo ? "" : "old") << "another photo's complaint";
  }
}

TEST_F(FacebookAPITest, BreaksOffWhenItIsCancelled) {
  Watcher watcher;
  watcher.cancelAt = 3;
  EXPECT_EQ(m_api.UploadPhoto(m_token, u"1", WriteFile("a.jpg", 25000), u"", &watcher), kServiceRefused);
  EXPECT_EQ(watcher.reports, "0 10240 20480 ");
}

TEST_F(FacebookAPITest, NothingWaitsOnceItIsCancelled) {
  using std::chrono::hours;
  platform::SetHttpTimeouts(3600'000, 3600'000);
  const struct {
    const char* point;
    ServiceFault fault;
  } rows[] = {{"connecting", {.on = Call::Connection, .delay = hours(1)}},
              {"sending", {.on = Call::Photo, .afterBytes = 1, .delay = hours(1)}},
              {"waiting", {.on = Call::Photo, .delay = hours(1)}},
              {"reading", {.on = Call::Photo, .body = "{}", .repeat = std::chrono::milliseconds(10)}}};
  std::u16string file = WriteFile("long.jpg", 20 << 20);
  for (const auto& row : rows) {
    m_service.SetFaults({row.fault});
    // Not before the fault has come up: the next call would meet it.
    std::jthread user([&](std::stop_token isOver) {
      auto isThere = [&] {
        auto requests = m_service.GetRequests();
        return m_service.CountFaults() && (requests.empty() || row.fault.afterBytes ||
                                           requests.back().received == requests.back().length);
      };
      while (!isThere() && !isOver.stop_requested())
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
      std::this_thread::sleep_for(std::chrono::milliseconds(50));  // and a moment later
      m_api.SetCancel(true);
    });
    EXPECT_NE(m_api.UploadPhoto(m_token, u"1", file, u"", nullptr), kServiceOk) << row.point;
    user = {};
    FacebookUser nobody;
    EXPECT_EQ(m_api.GetUserInfo(m_token, &nobody), kNoConnection);
    m_api.SetCancel(false);
    EXPECT_EQ(m_api.GetUserInfo(m_token, &nobody), kServiceOk);
  }
}

// Threads go on until the last moment, and must find what they use.
TEST_F(FacebookAPITest, TheHostMayEndWhileRequestsRun) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  setenv("ASAN_OPTIONS", "detect_leaks=0", 1);  // for that process: what is left in mid-work is no leak
  auto endMeanwhile = [&] {
    std::atomic<int> users = 0;
    auto ask = [&] {
      FacebookAPI api(InternetOpenW(u"", INTERNET_OPEN_TYPE_PRECONFIG, nullptr, nullptr, 0));
      FacebookUser user;
      while (true) users += api.GetUserInfo(m_token, &user) == kServiceOk;
    };
    for (int i = 0; i < 4; ++i) std::thread(ask).detach();
    while (users < 20) std::this_thread::yield();
    std::filesystem::remove_all(m_folder.path);
    std::exit(0);
  };
  EXPECT_EXIT(endMeanwhile(), testing::ExitedWithCode(0), "");
}

TEST_F(FacebookAPITest, AnAnswerWithoutEndIsNone) {
  platform::SetHttpTimeouts(5000, 500);
  for (int pause : {0, 20}) {
    m_service.SetFaults({{.on = Call::User,
                          .body = "{}" + std::string(pause ? 1 : 100'000, ' '),
                          .repeat = std::chrono::milliseconds(pause)}});
    FacebookUser user;
    EXPECT_EQ(m_api.GetUserInfo(m_token, &user), kServiceRefused) << pause;
  }
}

TEST_F(FacebookAPITest, FollowsTheServiceToAnotherPlace) {
  std::string place = "https://" + m_service.GetHost() + "/me?access_token=" + m_service.GetToken();
  m_service.SetFaults({{.on = Call::User, .status = 302, .location = place}});
  FacebookUser user;
  EXPECT_EQ(m_api.GetUserInfo(m_token, &user), kServiceOk);
  EXPECT_TRUE(m_service.TakeRequests().back().isResumed);
}

TEST_F(FacebookAPITest, TrustsNobodyElse) {
  const std::string port = ":" + std::to_string(m_service.GetPort());
  for (const std::string& other : {"127.0.0.1" + port, "photos.example:x@localhost" + port}) {
    CRegistryKey(HKEY_CURRENT_USER, kServiceKey).SetString(u"api_host", platform::Utf16(other).c_str());
    ReloadServiceSettings();
    FacebookUser user;
    EXPECT_EQ(m_api.GetUserInfo(m_token, &user), kNoConnection) << other;
    EXPECT_TRUE(m_service.TakeRequests().empty()) << other;
  }
}

TEST(QueryStringTest, EscapesWhatAnAddressCannotHold) {
  struct Case {
    const char16_t *value, *escaped;
  };
  for (auto [value, escaped] :
       {Case{u"a b%", u"a%20b%25"}, Case{u"\r\n", u"%0D%0A"}, Case{u"é上", u"%c3%a9%e4%b8%8a"},
        Case{u"!'()*-./:_~`{", u"!'()*-./:_%7e%60%7b"}})
    EXPECT_EQ(platform::Utf8(EscapeQueryValue(value)), platform::Utf8(escaped));
  EXPECT_EQ(platform::Utf8(BuildQueryString({{u"privacy", u"p"}, {u"name", u""}, {u"access_token", u"t"}})),
            "access_token=t&name=&privacy=p");
}

TEST(FacebookAPIReplyTest, TakesRepliesOfAnyShape) {
  struct Case {
    const char* reply;
    int isClean;
    const char* message;
  };
  for (auto [reply, isClean, message] :
       {Case{"", 0, ""}, Case{"{", 0, ""}, Case{"{}", 1, ""}, Case{"[]", 1, ""}, Case{"true", 1, ""},
        Case{"{\"error\":{}}", 1, ""}, Case{"{\"error\":\"no\"}", 0, "no"},
        Case{"{\"error\":{\"message\":\"Zu blau\",\"code\":5}}", 0, "Zu blau"},
        Case{R"({"error":"\ud83d\ude00 \ud83d \ude00 \\ud83d \ud83"})", 0, ""},
        Case{R"({"error":"\ud83d\ude00 \ud83d \ude00 \\ud83d \ud83d"})", 0, "😀 � � \\ud83d �"},
        Case{"{\"error\":{\"message\":{\"a\":1},\"code\":\"x\"}}", 0, "defMsg"}}) {
    FacebookAPI api(nullptr);
    std::u16string text;
    EXPECT_EQ(api.ParseError(reply), isClean) << reply;
    api.GetLastErrorMessage(&text);
    EXPECT_EQ(platform::Utf8(text), message) << reply;
  }
  FacebookAPI api(nullptr);
  EXPECT_EQ(api.ParseError(std::string(100000, '[')), 0);
}

}  // namespace
