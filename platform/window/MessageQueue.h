// The one queue: what was sent from other threads, what was posted or typed, and timers. Painting is no entry
// here: windows remember what is out of date.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <list>
#include <map>
#include <mutex>
#include <optional>
#include <variant>
#include <vector>

#include "platform/desktop/Desktop.h"
#include "platform/window/InputEvents.h"
#include "platform/window/Messages.h"

namespace platform {

struct KeyEvent {
  int key;
  bool isDown;
};
struct TextEvent {
  std::u16string text;
};
struct PlaceEvent {
  RECT picture;
};
struct CloseEvent {};
struct MinimizedEvent {
  bool isMinimized;
};
struct ActivationEvent {
  bool isActive;
};

// Done by the user, and not yet a message: which window gets it depends on what the messages before it do.
struct RawInput {
  HWND window;
  std::variant<MouseEvent, KeyEvent, TextEvent, PlaceEvent, MinimizedEvent, ActivationEvent, CloseEvent>
      event;
};

class MessageQueue {
 public:
  static MessageQueue& Get();

  // Makes the calling thread the windows' own, unless another one has windows already.
  bool TakeThread();
  bool IsMyThread() const;

  LRESULT Send(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
  // Runs it on the windows' thread, as a message that is sent; here when there are no windows yet. 0 when the
  // last window goes before it begins.
  LRESULT Run(std::function<LRESULT()> work);
  bool Post(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
  // Before everything else that was posted.
  void PostFirst(const MSG& message);
  void PostInput(RawInput input);
  void PostQuit(int code);

  bool SetTimer(HWND window, UINT_PTR id, UINT milliseconds);
  bool KillTimer(HWND window, UINT_PTR id);

  struct Filter {
    HWND window;
    UINT first, last;
    bool Accepts(const MSG& message) const;
  };
  // Runs what other threads sent, then looks for a message.
  std::optional<MSG> Next(const Filter& filter, bool remove);
  Desktop::Time NextTimer();

  void CountWindow();
  bool HasWindows();
  // The window is gone: nobody waits for its answer, and nothing comes for it any more.
  void Forget(HWND window);

 private:
  using Entry = std::variant<MSG, RawInput>;
  struct Sent {
    MSG message;
    std::function<LRESULT()> work = {};  // in place of the message
    LRESULT answer = 0;
    bool isDone = false;
  };
  LRESULT WaitFor(std::unique_lock<std::mutex>& guard, std::shared_ptr<Sent> sent);
  struct Timer {
    std::chrono::milliseconds period;
    Desktop::Time due;
  };

  void RunSent();
  std::optional<MSG> NextPosted(const Filter& filter, bool remove);
  std::optional<MSG> NextDueTimer(const Filter& filter);
  void Wake();

  std::mutex m_lock;
  std::condition_variable m_answered;
  std::atomic<DWORD> m_thread = 0;
  int m_windows = 0;
  std::deque<std::shared_ptr<Sent>> m_sent;
  std::list<std::shared_ptr<Sent>> m_running;
  std::deque<Entry> m_posted;
  std::map<std::pair<HWND, UINT_PTR>, Timer> m_timers;
  std::optional<int> m_quit;
};

// What the user's doing means as messages, none or several. Runs window procedures on the way.
std::vector<MSG> TranslateInput(const RawInput& input);

MSG MakeMessage(HWND window, UINT message, WPARAM wParam = 0, LPARAM lParam = 0);

}  // namespace platform
