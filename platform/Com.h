// Components: the base of every interface, the memory that crosses interfaces, and making an object by its
// class.
#pragma once

#include <utility>

#include "platform/Errors.h"
#include "platform/Types.h"

// Each interface carries its identifier as kIid. Objects end themselves with their last reference, so nobody
// deletes one through an interface.
struct IUnknown {
  static constexpr GUID kIid{0x00000000, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
  virtual HRESULT QueryInterface(const GUID& iid, void** object) = 0;
  virtual ULONG AddRef() = 0;
  virtual ULONG Release() = 0;

 protected:
  ~IUnknown() = default;
};
inline constexpr GUID IID_IUnknown = IUnknown::kIid;

struct IMalloc : IUnknown {
  static constexpr GUID kIid{0x00000002, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
  virtual void* Alloc(size_t size) = 0;
  virtual void Free(void* block) = 0;
};

inline constexpr DWORD CLSCTX_INPROC_SERVER = 1;
inline constexpr DWORD CLSCTX_LOCAL_SERVER = 4;
inline constexpr HRESULT CO_E_CLASSSTRING = static_cast<HRESULT>(0x800401F3);
inline constexpr HRESULT REGDB_E_CLASSNOTREG = static_cast<HRESULT>(0x80040154);
inline constexpr HRESULT CLASS_E_NOAGGREGATION = static_cast<HRESULT>(0x80040110);

HRESULT CoCreateInstance(const GUID& classId, IUnknown* outer, DWORD context, const GUID& iid, void** object);

// The class behind a program's name for it; only the browser has one here.
HRESULT CLSIDFromString(const char16_t* name, GUID* classId);

// The shell's allocator; CoTaskMemFree frees its blocks as well.
HRESULT SHGetMalloc(IMalloc** allocator);
void CoTaskMemFree(void* block);

namespace platform {

// Owns one reference to an object.
template <class T>
class ComPtr {
 public:
  ComPtr() = default;
  explicit ComPtr(T* object) : m_object(object) {}  // takes the caller's reference over
  ComPtr(const ComPtr& other) : m_object(other.m_object) {
    if (m_object) m_object->AddRef();
  }
  ComPtr(ComPtr&& other) noexcept : m_object(other.Detach()) {}
  ComPtr& operator=(ComPtr other) noexcept {
    std::swap(m_object, other.m_object);
    return *this;
  }
  ~ComPtr() { Reset(); }

  // A reference of its own to an object that the caller keeps.
  static ComPtr Share(T* object) {
    if (object) object->AddRef();
    return ComPtr(object);
  }

  T* operator->() const { return m_object; }
  T* Get() const { return m_object; }
  explicit operator bool() const { return m_object; }

  // Where a call writes the object that it hands out: as T** or, for calls that take an identifier, as
  // void**.
  T** Put() {
    Reset();
    return &m_object;
  }
  void** PutVoid() { return reinterpret_cast<void**>(Put()); }

  T* Detach() {
    T* object = m_object;
    m_object = nullptr;
    return object;
  }
  void Reset() {
    if (T* object = Detach()) object->Release();
  }

 private:
  T* m_object = nullptr;
};

}  // namespace platform
