/*
 * Keeps each live object in one process-wide map under a number, and hands out that number in
 * place of a pointer. Lookups share the lock and return a shared_ptr, so an object found by one
 * thread outlives its removal by another. Adding and taking out hold the lock alone.
 */
#include "platform/Handles.h"

#include <mutex>
#include <shared_mutex>
#include <unordered_map>

namespace platform {
namespace {

struct HandleTable {
  std::shared_mutex lock;
  std::unordered_map<uint32_t, std::shared_ptr<Object>> objects;
  uint32_t next = 0x10000;
};

// Never destroyed: modules close their handles while the process ends.
HandleTable& Table() {
  static auto* table = new HandleTable;
  return *table;
}

uint32_t NumberOf(const void* handle) {
  auto value = reinterpret_cast<uintptr_t>(handle);
  // A value with high bits, such as INVALID_HANDLE_VALUE, must not be cut to 32 bits and match
  // somebody's number.
  return value >> 32 ? 0 : static_cast<uint32_t>(value);
}

}  // namespace

uint32_t AddObject(std::shared_ptr<Object> object) {
  HandleTable& table = Table();
  std::unique_lock guard(table.lock);
  uint32_t number = table.next;
  table.objects.emplace(number, std::move(object));
  table.next += 4;  // the low two bits stay clear, as callers know them
  return number;
}

std::shared_ptr<Object> FindObject(const void* handle) {
  HandleTable& table = Table();
  std::shared_lock guard(table.lock);
  auto found = table.objects.find(NumberOf(handle));
  return found == table.objects.end() ? nullptr : found->second;
}

std::shared_ptr<Object> TakeObject(const void* handle) {
  HandleTable& table = Table();
  std::unique_lock guard(table.lock);
  auto node = table.objects.extract(NumberOf(handle));
  return node ? std::move(node.mapped()) : nullptr;
}

}  // namespace platform

BOOL CloseHandle(HANDLE handle) {
  auto object = platform::FindObject(handle);
  if (!object || !object->IsKernelObject()) return platform::Fail(ERROR_INVALID_HANDLE, FALSE);
  // `object` still holds a reference, so the destructor can't run inside this call, while the
  // table is locked.
  platform::TakeObject(handle);
  return TRUE;
}
