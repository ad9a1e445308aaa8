// The driver's library, which is looked for when the first device is wanted, and a context for each of its
// devices. Contexts live as long as the process: ending them costs more than it gives back.
#pragma once

#include <vector>

namespace platform {

struct GlContext {
  void* display = nullptr;
  void* context = nullptr;
  bool isSoftware = false;
};

// One for each device that opens, in the driver's order; none where there is no driver, where threads can't
// be started, and in a child of the process that opened them.
const std::vector<GlContext>& GetGlContexts();

// A function of the driver's, by its name.
void* FindGlFunction(const char* name);

// While one of these lives, the context belongs to this thread, and calls to it from others wait. Several may
// nest. Whatever was current before comes back in the end.
class GlScope {
 public:
  explicit GlScope(const GlContext& context);
  ~GlScope();
  GlScope(const GlScope&) = delete;
  GlScope& operator=(const GlScope&) = delete;

  // Not in a forked child, nor while the process ends: nothing may be called then.
  explicit operator bool() const { return m_isCurrent; }

 private:
  struct Current {
    void *display, *context, *draw, *read;
    unsigned api;
  };

  bool m_isLocked = false, m_isCurrent = false, m_isChanged = false;
  void* m_display = nullptr;
  Current m_before = {};
};

}  // namespace platform
