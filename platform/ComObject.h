// What the components of the layer share: counting, finding interfaces, and how they hand out texts and
// errors.
#pragma once

#include <atomic>
#include <string_view>

#include "platform/Com.h"

namespace platform {

// The thread's last error as a failure.
HRESULT LastErrorAsResult();

// A copy in shell memory, or null.
char16_t* NewShellText(std::u16string_view text);

// Whether an object with this interface answers for the identifier: its own or, where it names the interface
// that it extends as Base, that one's.
template <class Interface>
constexpr bool AnswersFor(const GUID& iid) {
  if (iid == Interface::kIid) return true;
  if constexpr (requires { typename Interface::Base; }) return AnswersFor<typename Interface::Base>(iid);
  return false;
}

// A component with these interfaces, the first of which stands for its identity. It starts with one
// reference.
template <class First, class... Others>
class ComObject : public First, public Others... {
 public:
  HRESULT QueryInterface(const GUID& iid, void** object) override {
    if (!object) return E_POINTER;
    *object = nullptr;
    if (iid == IID_IUnknown || AnswersFor<First>(iid)) *object = static_cast<First*>(this);
    ((AnswersFor<Others>(iid) ? void(*object = static_cast<Others*>(this)) : void()), ...);
    if (!*object) return E_NOINTERFACE;
    AddRef();
    return S_OK;
  }
  ULONG AddRef() override { return ++m_references; }
  ULONG Release() override {
    ULONG left = --m_references;
    if (!left) delete this;
    return left;
  }

 protected:
  virtual ~ComObject() = default;

 private:
  std::atomic<ULONG> m_references = 1;
};

}  // namespace platform
