// The one table that gives out handles. A handle is a number from 0x10000 up that is never used again, so a
// stale one is a failed call and not somebody else's object.
#pragma once

#include <memory>

#include "platform/Errors.h"
#include "platform/Types.h"

namespace platform {

// What a handle stands for. Each kind is a class of its own; asking for another kind finds nothing.
class Object {
 public:
  virtual ~Object() = default;
  // Whether CloseHandle may end it: true for files, threads and semaphores, false for what has its own call.
  virtual bool IsKernelObject() const { return false; }
};

uint32_t AddObject(std::shared_ptr<Object> object);
std::shared_ptr<Object> FindObject(const void* handle);
// Takes the object out of the table; it lives on while another thread still uses it.
std::shared_ptr<Object> TakeObject(const void* handle);

template <class Handle = HANDLE>
Handle NewHandle(std::shared_ptr<Object> object) {
  return reinterpret_cast<Handle>(static_cast<uintptr_t>(AddObject(std::move(object))));
}

// The object behind a handle, or null with ERROR_INVALID_HANDLE as the last error.
template <class T>
std::shared_ptr<T> FromHandle(const void* handle) {
  auto object = std::dynamic_pointer_cast<T>(FindObject(handle));
  if (!object) SetLastError(ERROR_INVALID_HANDLE);
  return object;
}

}  // namespace platform

BOOL CloseHandle(HANDLE handle);
