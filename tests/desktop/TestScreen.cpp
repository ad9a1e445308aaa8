/*
 * Starts a virtual X server for the test program, sends input to it through xdotool and reads its
 * pixels back through GDK. The environment's SetUp runs before the first test and sets DISPLAY,
 * which the child processes and GDK need to find the server. Use keeps this thread's windows
 * running while xdotool works, and UseAtOnce blocks them, so the choice decides whether input is
 * handled at once or piles up.
 */
#include "tests/desktop/TestScreen.h"

#include <gdk/gdk.h>
#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdlib>

#include "platform/desktop/Desktop.h"
#include "platform/dialog/ModalLoop.h"
#include "platform/window/Messages.h"
#include "platform/window/Windows.h"

#include <X11/Xlib.h>  // last: it takes words such as None for itself

using namespace std::chrono_literals;

// The browser's engine is too much for the leak check.
extern "C" int __lsan_is_turned_off();
int __lsan_is_turned_off() { return 1; }

namespace tests {

namespace {

// Takes the words by value because the argument array points into them and needs writable
// characters. The closing null pointer marks the end of the list.
pid_t Start(std::vector<std::string> words) {
  std::vector<char*> arguments;
  for (std::string& word : words) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  pid_t process = 0;
  EXPECT_EQ(posix_spawnp(&process, arguments[0], nullptr, nullptr, arguments.data(), environ), 0) << words[0];
  return process;
}

class Screen : public testing::Environment {
 public:
  void SetUp() override {
    // The server takes a free number and says which. It goes when we do.
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    m_server =
        Start({"Xvfb", "-displayfd", std::to_string(ends[1]), "-screen", "0", "1280x1024x24", "-terminate"});
    // Our copy of the writing end must go, or the read below would wait forever if the server
    // ended without a word.
    close(ends[1]);
    char number[16] = {};
    ASSERT_GT(read(ends[0], number, sizeof(number) - 1), 0) << "There is no Xvfb";
    close(ends[0]);
    // The number arrives with a line break, at which atoi stops: "99\n" becomes ":99".
    setenv("DISPLAY", (":" + std::to_string(std::atoi(number))).c_str(), 1);
    GiveKeysTo(u"相片");
  }
  void TearDown() override {
    if (m_server) kill(m_server, SIGTERM);
  }

 private:
  // A letter that no key has gets one from xdotool for the moment of typing, which is over before we look it
  // up.
  static void GiveKeysTo(std::u16string_view letters) {
    // The letters take consecutive key codes from here, one symbol each: two letters use 250 and
    // 251. X key codes end at 255, which leaves room for six.
    constexpr int kFirstFreeKey = 250;
    // X names a Unicode character by adding its code point to this base, so U+76F8 becomes
    // 0x10076F8. One char16_t per letter leaves no room for surrogate pairs.
    constexpr KeySym kUnicode = 0x1000000;
    std::vector<KeySym> names;
    for (char16_t letter : letters) names.push_back(kUnicode + letter);
    Display* keyboard = XOpenDisplay(nullptr);  // stays open: the server ends with its last visitor
    ASSERT_TRUE(keyboard);
    XChangeKeyboardMapping(keyboard, kFirstFreeKey, 1, names.data(), static_cast<int>(names.size()));
    // Requests are buffered on our side, so this waits until the server has handled the new
    // mapping before anybody types.
    XSync(keyboard, False);
  }

  pid_t m_server = 0;
};

[[maybe_unused]] auto* const s_screen = testing::AddGlobalTestEnvironment(new Screen);

}  // namespace

// Checks first, then handles at most one message before checking again. With an empty queue it
// waits at most about 20 ms at a time, so conditions that no message announces are noticed too.
bool WaitUntil(const std::function<bool()>& isSo) {
  auto end = std::chrono::steady_clock::now() + 20s;
  MSG message;
  while (!isSo()) {
    if (std::chrono::steady_clock::now() > end) return false;
    if (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE))
      platform::HandleMessage(message);
    else
      platform::GetDesktop()->Wait(std::chrono::steady_clock::now() + 20ms);
  }
  return true;
}

void Use(std::vector<std::string> orders) {
  orders.insert(orders.begin(), "xdotool");
  pid_t process = Start(std::move(orders));
  int status = -1;
  // Polls for the end of xdotool instead of blocking, so that windows can answer meanwhile. After
  // a timeout the status is still -1 and the check below fails.
  WaitUntil([&] { return waitpid(process, &status, WNOHANG) == process; });
  EXPECT_EQ(status, 0);
}

void UseAtOnce(std::vector<std::string> orders) {
  orders.insert(orders.begin(), "xdotool");
  int status = -1;
  waitpid(Start(std::move(orders)), &status, 0);
  EXPECT_EQ(status, 0);
}

void Click(HWND window) {
  RECT client = {};
  GetClientRect(window, &client);
  Click(window, {client.right / 2, client.bottom / 2});
}

void Click(HWND window, POINT place) {
  ClientToScreen(window, &place);
  Use({"mousemove", std::to_string(place.x), std::to_string(place.y), "click", "1"});
}

std::vector<uint32_t> ScreenRow(POINT start, int width) {
  std::vector<uint32_t> row;
  GdkPixbuf* picture = gdk_pixbuf_get_from_window(gdk_get_default_root_window(), start.x, start.y, width, 1);
  if (!picture) return row;
  const guchar* color = gdk_pixbuf_get_pixels(picture);
  // Steps by the picture's own channel count, since a pixel may carry alpha after its three
  // colours. With a single row, padding between rows doesn't matter.
  for (int x = 0; x < width; ++x, color += gdk_pixbuf_get_n_channels(picture))
    row.push_back(static_cast<uint32_t>(color[0] << 16 | color[1] << 8 | color[2]));
  g_object_unref(picture);
  return row;
}

// Zero stands for black and also for a place that could not be read.
uint32_t ScreenPixel(POINT place) {
  std::vector<uint32_t> row = ScreenRow(place, 1);
  return row.empty() ? 0 : row[0];
}

}  // namespace tests
