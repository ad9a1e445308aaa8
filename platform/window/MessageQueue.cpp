/*
 * Hands messages to the one thread that has the windows and lets other threads wait for answers
 * from it. Next sets the order: sent messages are run first, then come posted ones and input, then
 * quitting, then painting, then timers. m_lock guards the lists and is let go before a window
 * procedure or other work runs, because these may call the queue again. Whatever is added wakes
 * the desktop, on which GetMessageW sleeps between two looks at the queue.
 */
#include "platform/window/MessageQueue.h"

#include <algorithm>

#include "platform/system/Time.h"
#include "platform/threads/Threads.h"
#include "platform/window/Input.h"
#include "platform/window/WindowObject.h"

using namespace std::chrono;

namespace platform {

MessageQueue& MessageQueue::Get() {
  // Never deleted, so that threads still running while the process ends find a queue that works.
  static auto* queue = new MessageQueue;
  return *queue;
}

MSG MakeMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  return {window, message, wParam, lParam, GetTickCount(), {0, 0}};
}

// The role can move to another thread as long as there are no windows. Once CountWindow has
// counted one, it stays where it is until Forget has brought the count back to 0.
bool MessageQueue::TakeThread() {
  DWORD me = GetCurrentThreadId();
  if (m_thread == me) return true;
  std::lock_guard guard(m_lock);
  if (m_windows > 0) return false;
  m_thread = me;
  return true;
}

bool MessageQueue::IsMyThread() const { return m_thread == GetCurrentThreadId(); }

void MessageQueue::Wake() {
  if (Desktop* desktop = GetDesktop()) desktop->Wake();
}

LRESULT MessageQueue::Send(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  // The windows' thread calls the procedure directly: waiting for itself, it would never get to
  // RunSent.
  if (IsMyThread()) {
    auto target = FindWindowObject(window);
    return target ? Call(*target, message, wParam, lParam) : 0;
  }
  auto sent = std::make_shared<Sent>(Sent{MakeMessage(window, message, wParam, lParam)});
  std::unique_lock guard(m_lock);
  // Asked under the same lock under which WaitFor adds the entry. A Forget that comes later
  // therefore finds the entry and lets the sender go.
  if (!IsWindow(window)) return Fail(ERROR_INVALID_WINDOW_HANDLE, 0);
  return WaitFor(guard, std::move(sent));
}

// The caller holds the lock, and the wait gives it up meanwhile. Every answer wakes all senders,
// so each checks its own isDone. If Forget ended the wait, the answer is still the 0 it began
// with.
LRESULT MessageQueue::WaitFor(std::unique_lock<std::mutex>& guard, std::shared_ptr<Sent> sent) {
  m_sent.push_back(sent);
  Wake();
  m_answered.wait(guard, [&] { return sent->isDone; });
  return sent->answer;
}

LRESULT MessageQueue::Run(std::function<LRESULT()> work) {
  std::unique_lock guard(m_lock);
  // The count is read and the entry added under one lock, so the last window can't go unnoticed in
  // between. Work that is done here runs without the lock, as it may use the queue itself.
  if (m_windows > 0 && !IsMyThread())
    return WaitFor(guard, std::make_shared<Sent>(Sent{{}, std::move(work)}));
  guard.unlock();
  return work();
}

bool MessageQueue::Post(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  std::lock_guard guard(m_lock);
  if (!IsWindow(window)) return Fail(ERROR_INVALID_WINDOW_HANDLE, false);
  m_posted.push_back(MakeMessage(window, message, wParam, lParam));
  Wake();
  return true;
}

void MessageQueue::PostFirst(const MSG& message) {
  std::lock_guard guard(m_lock);
  m_posted.push_front(message);
  Wake();
}

void MessageQueue::PostInput(RawInput input) {
  auto isMove = [](const RawInput* raw) {
    const auto* mouse = raw ? std::get_if<MouseEvent>(&raw->event) : nullptr;
    return mouse && mouse->action == MouseAction::Move;
  };
  std::lock_guard guard(m_lock);
  // Only the last place of a moving mouse counts.
  auto* last = m_posted.empty() ? nullptr : std::get_if<RawInput>(&m_posted.back());
  // Only neighbours in the queue are joined. Moves to 10 and 11, a press and a move to 12 leave
  // the move to 11, the press and the move to 12, so the press keeps its place.
  if (isMove(&input) && isMove(last) && last->window == input.window)
    *last = std::move(input);
  else
    m_posted.push_back(std::move(input));
  Wake();
}

void MessageQueue::PostQuit(int code) {
  std::lock_guard guard(m_lock);
  m_quit = code;
  Wake();
}

bool MessageQueue::SetTimer(HWND window, UINT_PTR id, UINT milliseconds_) {
  // A period of 0 becomes 10 milliseconds. Setting a timer that exists already replaces its period
  // and starts it anew.
  auto period = milliseconds(std::clamp(milliseconds_, 10u, 0x7FFFFFFFu));
  std::lock_guard guard(m_lock);
  if (!IsWindow(window)) return Fail(ERROR_INVALID_WINDOW_HANDLE, false);
  m_timers[{window, id}] = {period, steady_clock::now() + period};
  Wake();
  return true;
}

bool MessageQueue::KillTimer(HWND window, UINT_PTR id) {
  std::lock_guard guard(m_lock);
  return m_timers.erase({window, id}) > 0;
}

void MessageQueue::CountWindow() {
  std::lock_guard guard(m_lock);
  ++m_windows;
}

bool MessageQueue::HasWindows() {
  std::lock_guard guard(m_lock);
  return m_windows > 0;
}

void MessageQueue::Forget(HWND window) {
  std::lock_guard guard(m_lock);
  // Counted down first, because isFor below must see 0 when this was the last window. Work belongs
  // to no window and is given up only then.
  --m_windows;
  auto isFor = [&](const auto& sent) { return sent->work ? m_windows == 0 : sent->message.hwnd == window; };
  // Work that has begun is left out: it still finishes, and RunSent delivers its answer. The
  // sender of a running message is let go at once, with 0.
  for (const auto& sent : m_running)
    if (!sent->work && isFor(sent)) sent->isDone = true;
  // Marked before they are erased, since the queue can't reach them afterwards and their senders
  // would wait for good.
  for (const auto& sent : m_sent)
    if (isFor(sent)) sent->isDone = true;
  std::erase_if(m_sent, isFor);
  std::erase_if(m_posted, [&](const Entry& entry) {
    return std::visit(
        [&](const auto& one) {
          if constexpr (std::is_same_v<std::decay_t<decltype(one)>, MSG>)
            return one.hwnd == window;
          else
            return one.window == window;
        },
        entry);
  });
  std::erase_if(m_timers, [&](const auto& timer) { return timer.first.first == window; });
  m_answered.notify_all();
}

// Goes on until nothing is left, including what arrives meanwhile. A procedure may fetch messages
// itself and so enter this again; the inner call then takes the entries that follow.
void MessageQueue::RunSent() {
  std::unique_lock guard(m_lock);
  while (!m_sent.empty()) {
    auto sent = m_sent.front();
    // Forget looks for running messages here. In a list, this iterator stays good while nested
    // calls add and remove their own entries.
    auto running = m_running.insert(m_running.end(), sent);
    m_sent.pop_front();
    guard.unlock();
    // Takes the lock again and keeps it, as the loop's condition reads m_sent next.
    auto end = [&](LRESULT answer) {
      guard.lock();
      m_running.erase(running);
      // When the window went meanwhile, its sender has left with 0.
      if (sent->isDone) return;
      sent->answer = answer;
      sent->isDone = true;
      m_answered.notify_all();
    };
    const MSG& m = sent->message;
    // Looked up only now, because the window may have gone since the message was sent; the answer
    // is 0 then.
    auto target = sent->work ? nullptr : FindWindowObject(m.hwnd);
    LRESULT answer = 0;
    try {
      answer = sent->work ? sent->work() : target ? Call(*target, m.message, m.wParam, m.lParam) : 0;
    } catch (...) {
      end(0);  // nobody else would answer
      throw;
    }
    end(answer);
  }
}

bool MessageQueue::Filter::Accepts(const MSG& m) const {
  // A filter without a window takes messages for all of them, one with a window also those of its
  // children.
  if (window && m.hwnd != window && !IsChild(window, m.hwnd)) return false;
  return (first == 0 && last == 0) || (m.message >= first && m.message <= last);
}

std::optional<MSG> MessageQueue::NextPosted(const Filter& filter, bool remove) {
  std::unique_lock guard(m_lock);
  for (size_t i = 0; i < m_posted.size();) {
    if (const auto* raw = std::get_if<RawInput>(&m_posted[i])) {
      // Copied, since the pointer leads into the queue and the entry is erased next. Erasing it
      // before the lock is let go also keeps a nested call from translating it a second time.
      RawInput input = *raw;
      m_posted.erase(m_posted.begin() + static_cast<ptrdiff_t>(i));
      guard.unlock();
      std::vector<MSG> messages = TranslateInput(input);
      guard.lock();
      // Windows were asked on the way and may have taken other messages out.
      auto place = m_posted.begin() + static_cast<ptrdiff_t>(std::min(i, m_posted.size()));
      // The messages take the place of the input, and i stays: if input at 2 gives two messages,
      // they stand at 2 and 3 and the filter sees 2 next. If it gives none, the following entry
      // has moved up to i.
      m_posted.insert(place, messages.begin(), messages.end());
      continue;
    }
    MSG message = std::get<MSG>(m_posted[i]);
    if (filter.Accepts(message)) {
      if (remove) m_posted.erase(m_posted.begin() + static_cast<ptrdiff_t>(i));
      return message;
    }
    ++i;
  }
  return std::nullopt;
}

std::optional<MSG> MessageQueue::NextDueTimer(const Filter& filter) {
  std::lock_guard guard(m_lock);
  auto now = steady_clock::now();
  auto earliest = m_timers.end();
  for (auto timer = m_timers.begin(); timer != m_timers.end(); ++timer) {
    // Of several due timers the one that has waited longest goes first, so a quick timer can't
    // hold back a slow one.
    bool isSooner = earliest == m_timers.end() || timer->second.due < earliest->second.due;
    if (timer->second.due <= now && isSooner &&
        filter.Accepts(MakeMessage(timer->first.first, WM_TIMER, timer->first.second)))
      earliest = timer;
  }
  if (earliest == m_timers.end()) return std::nullopt;
  // Counted from now, so that missed rounds are not made up for. With a period of 10, due at 100
  // and seen at 135, there is one message and the next is due at 145.
  earliest->second.due = now + earliest->second.period;
  return MakeMessage(earliest->first.first, WM_TIMER, earliest->first.second);
}

Desktop::Time MessageQueue::NextTimer() {
  std::lock_guard guard(m_lock);
  // Without timers this remains the latest time there is, and GetMessageW sleeps until it is
  // woken.
  auto next = Desktop::Time::max();
  for (const auto& [key, timer] : m_timers) next = std::min(next, timer.due);
  return next;
}

std::optional<MSG> MessageQueue::Next(const Filter& filter, bool remove) {
  RunSent();
  auto message = NextPosted(filter, remove);
  // The filter's own window is put in so that only the range of messages decides. Quitting waits
  // until no posted message fits, so what was posted before is still handled.
  if (!message && filter.Accepts(MakeMessage(filter.window, WM_QUIT))) {
    std::lock_guard guard(m_lock);
    if (m_quit) {
      message = MakeMessage(nullptr, WM_QUIT, static_cast<WPARAM>(*m_quit));
      if (remove) m_quit.reset();
    }
  }
  // Nothing is taken out here, whatever `remove` says: the message is made anew as long as
  // FindOutdated finds a window.
  if (!message && filter.Accepts(MakeMessage(filter.window, WM_PAINT))) {
    auto start = filter.window ? FindWindowObject(filter.window) : nullptr;
    if (auto outdated = FindOutdated(start ? *start : Screen()))
      message = MakeMessage(outdated->handle, WM_PAINT);
  }
  return message ? message : NextDueTimer(filter);
}

}  // namespace platform

using platform::MessageQueue;

LRESULT SendMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  return MessageQueue::Get().Send(window, message, wParam, lParam);
}

BOOL PostMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  return MessageQueue::Get().Post(window, message, wParam, lParam);
}

LRESULT SendDlgItemMessageW(HWND parent, int id, UINT message, WPARAM wParam, LPARAM lParam) {
  return SendMessageW(GetDlgItem(parent, id), message, wParam, lParam);
}

BOOL PeekMessageW(MSG* message, HWND window, UINT first, UINT last, UINT remove) {
  if (!MessageQueue::Get().IsMyThread()) return FALSE;
  auto next = MessageQueue::Get().Next({window, first, last}, remove == PM_REMOVE);
  if (next) {
    // The place of the mouse is that of the fetching, not of the posting; MakeMessage left it at
    // 0, 0.
    GetCursorPos(&next->pt);
    *message = *next;
  } else {
    // Only when nothing is left to fetch do the changes go to the desktop, so that many small ones
    // are shown together.
    platform::PresentChanges();
  }
  return next.has_value();
}

// Gives 0 for WM_QUIT alone and -1 on failure, so a loop that only tests for not 0 would go on
// after an error.
BOOL GetMessageW(MSG* message, HWND window, UINT first, UINT last) {
  platform::Desktop* desktop = platform::GetDesktop();
  if (!desktop || !MessageQueue::Get().IsMyThread() || (window && !IsWindow(window)))
    return platform::Fail(ERROR_INVALID_WINDOW_HANDLE, -1);
  // Whoever posts without end, or has a timer that is always due, must not keep the user waiting.
  static platform::Desktop::Time s_nextLook;
  if (auto now = std::chrono::steady_clock::now(); now >= s_nextLook) {
    desktop->Look();
    s_nextLook = now + std::chrono::milliseconds(10);
  }
  // Waking promises no message that fits, so the queue is asked again each time.
  while (!PeekMessageW(message, window, first, last, PM_REMOVE))
    desktop->Wait(MessageQueue::Get().NextTimer());
  return message->message != WM_QUIT;
}

BOOL WaitMessage() {
  platform::Desktop* desktop = platform::GetDesktop();
  if (!desktop || !MessageQueue::Get().IsMyThread())
    return platform::Fail(ERROR_INVALID_WINDOW_HANDLE, FALSE);
  desktop->Wait(platform::Desktop::Time::max());
  return TRUE;
}

BOOL TranslateMessage(const MSG* message) {
  int key = static_cast<int>(message->wParam);
  // Digits count as letters here. Without Control neither makes a WM_CHAR, because typed text
  // arrives by PostText and would come twice.
  bool isLetter = (key >= 'A' && key <= 'Z') || (key >= '0' && key <= '9');
  UINT kind = WM_CHAR;
  if (message->message == WM_SYSKEYDOWN && isLetter)
    kind = WM_SYSCHAR;
  else if (message->message != WM_KEYDOWN)
    return FALSE;
  else if (isLetter && key >= 'A' && GetKeyState(VK_CONTROL) < 0)
    key -= 'A' - 1;
  else if (key != VK_RETURN && key != VK_ESCAPE && key != VK_TAB && key != VK_BACK)
    return FALSE;
  // Put first, so that the character follows its key before anything that is waiting already.
  MessageQueue::Get().PostFirst(
      platform::MakeMessage(message->hwnd, kind, static_cast<WPARAM>(key), message->lParam));
  return TRUE;
}

LRESULT DispatchMessageW(const MSG* message) {
  return message->hwnd ? SendMessageW(message->hwnd, message->message, message->wParam, message->lParam) : 0;
}

void PostQuitMessage(int code) { MessageQueue::Get().PostQuit(code); }

UINT_PTR SetTimer(HWND window, UINT_PTR id, UINT milliseconds, void*) {
  if (!MessageQueue::Get().SetTimer(window, id, milliseconds)) return 0;
  // 0 would mean failure, so a timer with the identifier 0 is reported as 1.
  return id ? id : 1;
}

BOOL KillTimer(HWND window, UINT_PTR id) { return MessageQueue::Get().KillTimer(window, id); }
