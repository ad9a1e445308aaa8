// What users do with the uploader, and what goes wrong meanwhile, through the dialogs in memory.
#include <spawn.h>
#include <sys/wait.h>

#include <algorithm>
#include <csignal>
#include <set>
#include <thread>

#include "host/program/MemoryRun.h"
#include "host/program/MemoryUser.h"
#include "platform/controls/ListBox.h"
#include "platform/text/Unicode.h"
#include "platform/window/Messages.h"
#include "platform/window/Windows.h"
#include "resources/UploaderNumbers.h"
#include "tests/scenarios/ScenarioTest.h"
#include "uploader/signin/TokenStore.h"
#include "uploader/upload/DefaultSettings.h"

using namespace std::chrono_literals;

namespace {

constexpr int kOk = 1, kCancel = 2;
// 60 days in seconds: 60 * 86400.
constexpr int kTwoMonths = 5184000;
// 20 MiB, so that a fault after 65536 bytes hits the photo while nearly all of it is still to be
// sent.
constexpr size_t kLongPhoto = 20 << 20;
constexpr char kError[] = R"({"error":{"message":"too blue","type":"OAuthException","code":5}})";

// The steps given to m_user are only queued. They run while Upload shows its dialogs, so a test
// writes down the whole script first, calls Upload and then looks at what the service received.
class DialogsTest : public ScenarioTest {
 protected:
  DialogsTest() {
    m_service.SetSignIn(SignIn::Grant);
    // A failure alone wouldn't end the run: the dialog would go on waiting for a click that
    // doesn't come.
    m_user.onStuck = [](const std::string& what) {
      ADD_FAILURE() << "Nothing came of: " << what;
      std::abort();
    };
  }
  // Holds for every test of this class: the script is used up, no window is left open, the copies
  // made for uploading are gone and the user's own photos are still there.
  ~DialogsTest() override {
    EXPECT_TRUE(m_user.IsDone());
    EXPECT_TRUE(m_desktop.GetWindows().empty());
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(m_folder.path + "/temporary"), {}), 0);
    for (const std::string& photo : m_photos) EXPECT_TRUE(std::filesystem::exists(photo)) << photo;
  }

  void NewAlbum(const std::string& name) {
    m_user.Click(IDC_NEW_ALBUM).Type(IDC_ALBUM_NAME, name).Click(IDC_UPLOAD);
  }
  // Waits for a box with this text, and presses one of its buttons.
  void Answer(const std::string& text, int button) {
    // The step is tried again until it returns true. It keeps its own copy of the text, because it
    // runs after this method has returned.
    m_user.Do("read: " + text, [=, this] { return m_user.Says(text); }).Click(button);
  }
  void WaitForSummary(const std::string& text) {
    m_user.Do("see: " + text, [=, this] { return m_user.Says(text); });
  }
  // Opens the list of what went wrong, which begins so.
  void ReadFailure(const std::string& first) {
    m_user.Click(IDC_DETAILS);
    WaitForSummary("隐藏 <<");
    m_user.Do("read " + first, [=, this] {
      char16_t line[200] = u"";
      SendMessageW(m_user.Find(IDC_FAILURES), LB_GETTEXT, 0, reinterpret_cast<LPARAM>(line));
      return platform::Utf8(line) == first;
    });
  }
  // Has the first photo's rest wait for so long.
  static ServiceFault SlowPhoto(std::chrono::milliseconds delay) {
    return {.on = Call::Photo, .afterBytes = 65536, .delay = delay};
  }
  // Stops in the middle of a photo, where the question comes.
  void StopInMidPhoto() {
    // Needs a fault that holds the photo back, such as SlowPhoto. Otherwise the photo could be
    // through before the click arrives.
    m_user.Do("wait for a photo on its way", [this] {
      auto requests = m_service.GetRequests();
      return !requests.empty() && requests.back().call == Call::Photo && requests.back().received >= 65536;
    });
    m_user.Click(IDC_STOP);
  }

  platform::MemoryDesktop m_desktop;
  CMemoryUser m_user{m_desktop};
};

TEST_F(DialogsTest, SignInMakeAnAlbumAndUpload) {
  AddPhoto("a.jpg");
  AddPhoto("b.jpg");
  // The delay keeps the progress texts up long enough for the script to see both of them.
  m_service.SetFaults({{.on = Call::Photo, .nth = 0, .delay = 100ms}});
  m_user.Click(IDC_NEW_ALBUM).Type(IDC_ALBUM_NAME, "春天").Choose(IDC_AUDIENCE, "仅自己").Click(IDC_UPLOAD);
  for (auto text : {"1 / 2", "2 / 2", "所有图像上传成功。", "在 facebook 中查看", "完成"})
    WaitForSummary(text);
  // Once the upload is over, this button closes the dialog without asking.
  m_user.Click(IDC_STOP);
  EXPECT_EQ(Upload(), 0);
  EXPECT_EQ(TakeCalls(), "sign-in signed-in user albums new-album album photo photo");

  ServiceAlbum album = m_service.GetAlbums().back();
  EXPECT_EQ(album.name, "春天");
  EXPECT_EQ(album.privacy, "SELF");
  ASSERT_EQ(album.photos.size(), 2u);
  // A small photo arrives byte for byte, without being encoded again.
  EXPECT_EQ(tests::ReadText(album.photos[0].file), tests::ReadText(m_photos[0]));
  DefaultSettings remembered = LoadDefaultSettings();
  EXPECT_TRUE(remembered.createAlbum);
  EXPECT_EQ(remembered.privacy, 16);
  // Nobody finds the token in the files.
  EXPECT_EQ(platform::Utf8(LoadToken()), m_service.GetToken());
  // The token is looked for both as plain bytes and as UTF-16, since LoadToken returns it in wide
  // characters. The -wal file is searched too, because SQLite puts new writes there before they
  // reach the database.
  std::u16string token = platform::Utf16(m_service.GetToken());
  std::string wide(reinterpret_cast<const char*>(token.data()), token.size() * 2);
  for (auto file : {"/registry.db", "/registry.db-wal"}) {
    std::string content = tests::ReadText(m_folder.path + file);
    EXPECT_EQ(content.find(m_service.GetToken()), content.npos) << file;
    EXPECT_EQ(content.find(wide), content.npos) << file;
  }
}

TEST_F(DialogsTest, AnAlbumIsRememberedForTheNextTime) {
  AddPhoto("a.jpg");
  StoreToken(kTwoMonths);
  for (auto name : {"春天", "夏天", "秋天"}) m_service.AddAlbum({.name = name});
  m_user.Click(IDC_EXISTING_ALBUM).Choose(IDC_ALBUMS, "夏天").Click(IDC_UPLOAD);
  WaitForSummary("所有图像上传成功。");
  m_user.Click(IDC_STOP);
  Upload();
  // The stored token makes a sign-in needless, and an existing album means no call for a new one.
  EXPECT_EQ(TakeCalls(), "user albums photo");

  // The second run chooses nothing. The album from the first has to be selected by itself, and the
  // button enabled, before the script cancels.
  m_user.Do("see the album", [this] {
    return IsWindowEnabled(m_user.Find(IDC_UPLOAD)) && m_user.GetText(IDC_ALBUMS) == "夏天";
  });
  m_user.Click(kCancel);
  Upload();
  EXPECT_EQ(TakeCalls(), "user albums");
}

TEST_F(DialogsTest, LargePhotosGoLastAndSmaller) {
  AddPhoto("a.jpg");
  AddPhoto("large.jpg", {4000, 3000});
  AddPhoto("b.jpg");
  StoreToken(kTwoMonths);
  NewAlbum("大");
  WaitForSummary("所有图像上传成功。");
  m_user.Click(IDC_STOP);
  Upload();
  auto photos = m_service.GetAlbums().back().photos;
  ASSERT_EQ(photos.size(), 3u);
  // Photo 1 is b.jpg in its own width, although it was added after the large one. The large one
  // comes last, reduced from 4000 to 2048.
  EXPECT_EQ(CHostPicture(photos[1].file).GetSize().cx, 160);
  EXPECT_EQ(CHostPicture(photos[2].file).GetSize().cx, 2048);
}

TEST_F(DialogsTest, ARefusedPhotoIsListedWithItsReason) {
  for (auto name : {"a.jpg", "b.jpg", "c.jpg"}) AddPhoto(name);
  StoreToken(kTwoMonths);
  // The second photo is b.jpg. The refusal concerns it alone, so c.jpg is still sent and three
  // photo calls are counted.
  m_service.SetFaults({{.on = Call::Photo, .nth = 2, .status = 400, .body = kError}});
  NewAlbum("一");
  WaitForSummary("1 图像上传失败。");
  ReadFailure("b.jpg: too blue");
  m_user.Click(IDC_STOP);
  Upload();
  EXPECT_EQ(TakeCalls(), "user albums new-album album photo photo photo");
}

TEST_F(DialogsTest, WhenTheSignInExpiresTheRestWaitsForTheNextOne) {
  for (auto name : {"a.jpg", "b.jpg", "c.jpg"}) AddPhoto(name);
  StoreToken(kTwoMonths);
  const std::string expired = R"({"error":{"message":"expired","type":"OAuthException","code":190}})";
  // The first user call, at the start, succeeds. The second photo then meets the expired token,
  // and so do the next two user calls, which leads to a new sign-in.
  m_service.SetFaults({{.on = Call::Photo, .nth = 2, .status = 401, .body = expired},
                       {.on = Call::User, .nth = 2, .status = 401, .body = expired},
                       {.on = Call::User, .nth = 3, .status = 401, .body = expired}});
  NewAlbum("一");
  // Two failures, although one photo was refused: c.jpg isn't tried with a token that has expired.
  Answer("2 图像上传失败。", kOk);
  Answer("加载用户信息失败。", kOk);
  m_user.Click(IDC_UPLOAD);
  WaitForSummary("所有图像上传成功。");
  m_user.Click(IDC_STOP);
  Upload();
  // The last two photo calls are b.jpg and c.jpg. The first photo isn't sent again, and the album
  // made before is used further.
  EXPECT_EQ(TakeCalls(),
            "user albums new-album album photo photo user user sign-in signed-in user albums photo photo");
  EXPECT_EQ(m_service.GetAlbums().back().photos.size(), 3u);
}

TEST_F(DialogsTest, AfterALostConnectionTheUserDecides) {
  AddPhoto("long.jpg", {160, 120}, kLongPhoto);
  AddPhoto("b.jpg");
  StoreToken(kTwoMonths);
  constexpr char kQuestion[] = "连接 Facebook 服务器失败。您想重试或取消吗？";
  const ServiceFault lost = {.on = Call::Photo, .afterBytes = 65536, .reset = true};

  m_service.SetFaults({lost});
  NewAlbum("一");
  // OK goes on with the next photo and doesn't repeat the lost one. So there are two photo calls,
  // and one photo arrives.
  Answer(kQuestion, kOk);
  WaitForSummary("1 图像上传失败。");
  ReadFailure("long.jpg: 连接 Facebook 服务器失败。");
  m_user.Click(IDC_STOP);
  Upload();
  EXPECT_EQ(TakeCalls(), "user albums new-album album photo photo");
  EXPECT_EQ(m_service.GetAlbums().back().photos.size(), 1u);

  m_service.SetFaults({lost});
  NewAlbum("二");
  // Cancel ends the upload here, so b.jpg isn't tried and one photo call is counted.
  Answer(kQuestion, kCancel);
  m_user.Click(kCancel);  // the album page is back
  Upload();
  EXPECT_EQ(TakeCalls(), "user albums new-album album photo");
}

TEST_F(DialogsTest, ACancelledPhotoGoesNoFurther) {
  AddPhoto("small.jpg");
  AddPhoto("long.jpg", {160, 120}, kLongPhoto);
  AddPhoto("large.jpg", {2100, 100});
  StoreToken(kTwoMonths);
  ServiceFault slow = SlowPhoto(300ms);
  // The second photo is long.jpg, as large.jpg is moved to the end.
  slow.nth = 2;
  m_service.SetFaults({slow});
  NewAlbum("一");
  StopInMidPhoto();
  Answer("您确定取消上传吗？", kOk);
  // On the album page, with the album that was made. A second run brings it what it lacks.
  m_user.Click(IDC_UPLOAD);
  WaitForSummary("所有图像上传成功。");
  m_user.Do("look back", [this] {
    auto requests = m_service.TakeRequests();
    // Leaves the photo calls alone, so that index 1 below is the second photo. The four are
    // small.jpg, long.jpg cut short, long.jpg again and large.jpg.
    std::erase_if(requests, [](auto& request) { return request.call != Call::Photo; });
    EXPECT_EQ(requests.size(), 4u);
    EXPECT_LT(requests.at(1).received, requests.at(1).length);
    return true;
  });
  m_user.Click(IDC_STOP);
  Upload();
  std::string arrived;
  const auto albums = m_service.GetAlbums();
  for (const ServicePhoto& photo : albums.back().photos)
    arrived += std::filesystem::path(photo.file).filename().string() + " ";
  EXPECT_TRUE(arrived.starts_with("small.jpg long.jpg ")) << arrived;
  // Each name is followed by one space, so this counts the photos. The third is checked by number
  // and not by name.
  EXPECT_EQ(std::ranges::count(arrived, ' '), 3);
}

// The service has all of it, and only its answer is missing when the user stops.
TEST_F(DialogsTest, WhatIsOutAlreadyGoesOutOnce) {
  AddPhoto("a.jpg");
  AddPhoto("b.jpg");
  StoreToken(kTwoMonths);
  // In the first two rows the answer comes after 300 ms and is still taken into account, so
  // nothing is repeated. In the last it would take an hour: the photo counts as not sent and goes
  // out again, which makes three photo calls for two photos.
  const struct {
    Call slow;
    std::chrono::milliseconds delay;
    int albums, photos;
  } rows[] = {{Call::NewAlbum, 300ms, 1, 2}, {Call::Photo, 300ms, 1, 2}, {Call::Photo, 1h, 1, 3}};
  for (const auto& row : rows) {
    m_service.SetFaults({{.on = row.slow, .delay = row.delay}});
    NewAlbum("一");
    m_user.Do("wait until it is out", [&] {
      auto requests = m_service.GetRequests();
      // Equal counts mean that the service has the whole request and that its answer alone is
      // outstanding.
      return !requests.empty() && requests.back().call == row.slow &&
             requests.back().received == requests.back().length;
    });
    m_user.Click(IDC_STOP);
    Answer("您确定取消上传吗？", kOk);
    m_user.Click(IDC_UPLOAD);
    WaitForSummary("所有图像上传成功。");
    m_user.Click(IDC_STOP);
    Upload();
    const auto requests = m_service.GetRequests();
    EXPECT_EQ(std::ranges::count(requests, Call::NewAlbum, &ServiceRequest::call), row.albums);
    EXPECT_EQ(std::ranges::count(requests, Call::Photo, &ServiceRequest::call), row.photos);
    // Clears the record, or the next row would count these calls too and might take an old request
    // for its own.
    m_service.TakeRequests();
  }
}

TEST_F(DialogsTest, TheHostMayEndInMidUpload) {
  // In this style the child process starts the test program afresh instead of continuing a fork of
  // one that already has threads.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  setenv("ASAN_OPTIONS", "detect_leaks=0", 1);  // for that process: what is left in mid-work is no leak
  // Every fourth photo is 2100 wide, beyond the 2048 that large photos are reduced to, so 25 of
  // the 100 need a smaller copy.
  for (int i = 0; i < 100; ++i) AddPhoto(std::to_string(i) + ".jpg", {i % 4 ? 16 : 2100, 12});
  StoreToken(kTwoMonths);
  auto endInMidUpload = [&] {
    // What the host itself has to put away comes last, and takes a while.
    std::atexit([] { std::this_thread::sleep_for(200ms); });
    NewAlbum("一");
    m_user.Do("see a photo go", [this] {
      const auto requests = m_service.GetRequests();
      return !requests.empty() && requests.back().call == Call::Photo;
    });
    // The step must have a bool result, which can't be deduced from a body that doesn't return.
    m_user.Do("end", []() -> bool { std::exit(0); });
    Upload();
  };
  // A crash while the process is ending would show as a signal or another exit code.
  EXPECT_EXIT(endInMidUpload(), testing::ExitedWithCode(0), "");
  // The destructor counts what lies in this folder, so it is emptied and made again.
  std::filesystem::remove_all(m_folder.path + "/temporary");
  std::filesystem::create_directory(m_folder.path + "/temporary");
}

TEST_F(DialogsTest, NothingIsSentWhileTheQuestionIsUp) {
  AddPhoto("long.jpg", {160, 120}, kLongPhoto);
  StoreToken(kTwoMonths);
  m_service.SetFaults({SlowPhoto(200ms)});
  NewAlbum("一");
  StopInMidPhoto();
  // The step runs many times and its lambda holds copies, so the two values live behind shared
  // pointers. A time point still at its default means that the step hasn't run yet.
  auto end = std::make_shared<std::chrono::steady_clock::time_point>();
  auto before = std::make_shared<uint64_t>();
  auto sent = [this] { return m_service.GetRequests().back().received; };
  m_user.Do("think for a while", [=] {
    auto now = std::chrono::steady_clock::now();
    if (*end == std::chrono::steady_clock::time_point()) *end = now + 900ms;
    // What lies in the sockets still arrives at first.
    if (now < *end - 300ms) *before = sent();
    return now > *end;
  });
  m_user.Do("compare", [=] {
    EXPECT_EQ(sent(), *before);
    EXPECT_LT(sent(), kLongPhoto);
    return true;
  });
  // Cancel answers the question and not the upload, so the same photo goes on. The single photo
  // call below shows that it wasn't started again.
  Answer("您确定取消上传吗？", kCancel);
  WaitForSummary("所有图像上传成功。");
  m_user.Click(IDC_STOP);
  Upload();
  EXPECT_EQ(TakeCalls(), "user albums new-album album photo");
}

TEST_F(DialogsTest, WithoutASignInNothingHappens) {
  AddPhoto("a.jpg");
  m_service.SetSignIn(SignIn::Deny);
  // One second less than two hours.
  StoreToken(7199);  // too short for an upload
  EXPECT_EQ(Upload(), 0);
  EXPECT_EQ(TakeCalls(), "sign-in signed-in");
  // The refused sign-in leaves no token behind, not even the old one.
  EXPECT_TRUE(LoadToken().empty());
}

TEST_F(DialogsTest, ABadStartLeadsToANewSignInOrOut) {
  AddPhoto("a.jpg");
  const struct {
    ServiceFault fault;
    const char* message;
  } kRows[] = {{{.on = Call::Connection, .nth = 0, .reset = true}, "网路错误。请检查您的网路设置。"},
               {{.on = Call::User, .nth = 0, .status = 500}, "加载用户信息失败。"}};
  for (const auto& row : kRows) {
    StoreToken(kTwoMonths);
    m_service.SetFaults({row.fault});
    // The first run gives up at the message, and the second meets the same fault but goes on.
    Answer(row.message, kCancel);
    Upload();

    m_service.SetFaults({row.fault});
    // The fault is taken away while the message is still up, before OK is pressed. Cleared any
    // earlier, it might not show at all, and any later, the next attempt would fail as well.
    m_user.Do("read it", [=, this] {
      if (!m_user.Says(row.message)) return false;
      m_service.SetFaults({});
      return true;
    });
    m_user.Click(kOk);
    m_user.Do("see the albums", [this] { return IsWindowEnabled(m_user.Find(IDC_NEW_ALBUM)); });
    m_user.Click(kCancel);
    // Drops the calls of the first run. The steps above are queued and haven't made any yet.
    TakeCalls();
    Upload();
    // Compares the end alone, as the two faults strike at different points and the calls before
    // them may differ.
    EXPECT_TRUE(TakeCalls().ends_with("sign-in signed-in user albums")) << row.message;
  }
}

TEST_F(DialogsTest, WithoutItsAlbumNoPhotoIsSent) {
  AddPhoto("a.jpg");
  StoreToken(kTwoMonths);
  m_service.SetFaults({{.on = Call::NewAlbum, .status = 400, .body = kError}});
  NewAlbum("一");
  Answer("创建专辑失败。稍后重试。", kOk);
  // The page comes back with the name still in it, so the user can try again without typing.
  m_user.Do("see what was typed", [this] { return m_user.GetText(IDC_ALBUM_NAME) == "一"; });
  m_user.Click(kCancel);
  Upload();
  EXPECT_EQ(TakeCalls(), "user albums new-album");
}

TEST_F(DialogsTest, FilesThatAreNoPicturesStayAtHome) {
  constexpr char kMessage[] = "某些选中文件格式不受支持。这些文件将不被上传。";
  // Added by hand, since AddPhoto would make a real picture.
  m_photos.push_back(m_folder.path + "/photos/notes.txt");
  tests::WriteText(m_photos[0], "no picture");
  StoreToken(kTwoMonths);
  Answer(kMessage, kOk);
  // With no picture left, the message is all the user sees, and the service isn't called.
  EXPECT_EQ(Upload(), 0);
  EXPECT_EQ(TakeCalls(), "");

  AddPhoto("a.jpg");
  Answer(kMessage, kOk);
  WaitForSummary("1 项目被选中");
  m_user.Click(kCancel);
  Upload();
}

// Uses the base class, as there is no user script here. A file that is no picture makes the result
// false even when the picture beside it is uploaded.
TEST_F(ScenarioTest, WithoutAScreenTheDialogsRunByThemselves) {
  AddPhoto("a.jpg");
  std::string notes = m_folder.path + "/photos/notes.txt";
  tests::WriteText(notes, "no picture");
  CUploaderModule uploader(MODULE_FILE);
  EXPECT_TRUE(UploadInMemory(uploader, m_service, m_photos));
  EXPECT_FALSE(UploadInMemory(uploader, m_service, {notes}));
  EXPECT_FALSE(UploadInMemory(uploader, m_service, {notes, m_photos[0]}));
  // Two albums for three runs: the one with nothing but notes makes none.
  EXPECT_EQ(m_service.GetAlbums().size(), 2u);
}

// Whatever happens to a photo, the user hears of it, and no photo is sent twice.
// As Ctrl+C does it.
TEST_F(ScenarioTest, WhoEndsTheHostProgramFindsNoCopies) {
  // Ten photos, a to j, each wide enough to need a reduced copy.
  for (char name = 'a'; name < 'k'; ++name) AddPhoto(std::string{name} + ".jpg", {2100, 1400});
  const std::string home = "HOME=" + m_folder.path;
  // The list holds pointers into home and m_photos, so neither may change before the process is
  // started. It has to end with a null pointer.
  std::vector<const char*> arguments = {
      "env",        "-u",      "DISPLAY", "-u", "WAYLAND_DISPLAY", "XDG_DATA_HOME=", "XDG_CONFIG_HOME=",
      home.c_str(), PHOTO_HOST};
  for (const std::string& photo : m_photos) arguments.push_back(photo.c_str());
  arguments.push_back(nullptr);
  pid_t host = 0;
  ASSERT_EQ(posix_spawnp(&host, "env", nullptr, nullptr, const_cast<char**>(arguments.data()), environ), 0);
  auto hasCopies = [&] { return !std::filesystem::is_empty(m_folder.path + "/temporary"); };
  // Waits up to 10,000 times 1 ms for the first copy. Ending the host before that would prove
  // nothing.
  for (int i = 0; i < 10'000 && !hasCopies(); ++i) std::this_thread::sleep_for(1ms);
  EXPECT_TRUE(hasCopies());
  kill(host, SIGTERM);
  // The host clears up before it ends, so the folder may be judged only after it is gone.
  waitpid(host, nullptr, 0);
  EXPECT_FALSE(hasCopies());
}

TEST_F(DialogsTest, TwoHundredPhotosOnABadDay) {
  constexpr int kPhotos = 200;
  for (int i = 0; i < kPhotos; ++i) AddPhoto(std::to_string(i) + ".jpg", {i % 10 ? 32 : 2100, 32});
  StoreToken(kTwoMonths);
  // The fixed seed keeps the choice of faults from changing with each run.
  m_service.SetFaults({}, {.seed = 7, .refused = 10, .reset = 10, .failed = 10, .delayed = 10});
  NewAlbum("多");
  std::vector<std::string> failures;
  // Nobody knows beforehand how often the connection is lost, so a single step answers each
  // question as it comes up and ends at the summary. IDC_QUESTION is looked for first, because
  // other dialogs may have an OK button too.
  m_user.Do("go on until the end", [&] {
    // The question after a lost connection.
    if (HWND goOn = m_user.Find(IDC_QUESTION) ? m_user.Find(kOk) : nullptr) m_desktop.Click(goOn);
    if (!m_user.Find(IDC_SUMMARY)) return false;
    m_desktop.Click(m_user.Find(IDC_DETAILS));
    return true;
  });
  m_user.Do("read the list", [&] {
    HWND list = m_user.Find(IDC_FAILURES);
    if (!list) return false;
    char16_t line[500];
    // Past the last row LB_GETTEXT returns LB_ERR, which is negative and ends the loop.
    for (WPARAM i = 0; SendMessageW(list, LB_GETTEXT, i, reinterpret_cast<LPARAM>(line)) > 0; ++i)
      failures.push_back(platform::Utf8(line));
    return true;
  });
  m_user.Click(IDC_STOP);
  Upload();

  EXPECT_LE(std::ranges::count(m_service.TakeRequests(), Call::Photo, &ServiceRequest::call), kPhotos);
  std::set<std::string> sent;
  auto arrived = m_service.GetAlbums().back().photos;
  // The insertion reports false for a name that is already there, so a photo that arrived twice is
  // caught.
  for (const ServicePhoto& photo : arrived) EXPECT_TRUE(sent.insert(photo.name).second) << photo.name;
  EXPECT_GE(arrived.size(), 100u);
  EXPECT_GE(failures.size(), 20u);
  // Each photo has either arrived or is listed as failed. The two lower limits above make sure
  // that both really happened: 150 arrived and 50 listed would pass, 200 and 0 would not.
  EXPECT_EQ(arrived.size() + failures.size(), size_t{kPhotos});
}

}  // namespace
