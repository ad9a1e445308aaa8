// From a window or menu to the object that stands for it. On the windows' thread.
#pragma once

#include <memory>
#include <unordered_map>

template <class Handle, class Object, int (*IsThere)(Handle)>
class HandleObjects {
 public:
  void SetOwn(Handle handle, Object* object) { m_own[handle] = object; }
  void ForgetOwn(Handle handle) { m_own.erase(handle); }
  Object* FindOwn(Handle handle) const {
    auto found = m_own.find(handle);
    return found == m_own.end() ? nullptr : found->second;
  }

  // What has no object of its own is lent one, which lasts as long as it does.
  Object* Find(Handle handle, Handle Object::*member) {
    if (Object* own = FindOwn(handle)) return own;
    if (!IsThere(handle)) return nullptr;
    if (auto found = m_lent.find(handle); found != m_lent.end()) return found->second.get();
    std::erase_if(m_lent, [](const auto& one) { return !IsThere(one.first); });
    auto object = std::make_unique<Object>();
    (*object).*member = handle;
    return (m_lent[handle] = std::move(object)).get();
  }

 private:
  std::unordered_map<Handle, Object*> m_own;
  std::unordered_map<Handle, std::unique_ptr<Object>> m_lent;
};
