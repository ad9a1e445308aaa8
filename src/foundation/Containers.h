// Collections of heap objects: Table holds them in the order of adding, STable in that of their `<`, and
// Stack gives the last one back first. Not safe to share between threads without a lock of the caller's.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <type_traits>

#include "platform/Types.h"

template <class T>
class Table {
 public:
  explicit Table(int capacity = kCapacity)
      : m_pItems(std::make_unique<T*[]>(capacity)), m_nMaxIndex(capacity - 1) {}
  virtual ~Table() { DestroyItems(); }
  Table(const Table&) = delete;
  Table& operator=(const Table&) = delete;

  // Appends the item; null is ignored.
  void Add(T* item) {
    if (!item) return;
    if (m_nCount > m_nMaxIndex) {
      auto larger = std::make_unique<T*[]>(m_nMaxIndex + 1 + kGrowBy);
      std::copy_n(m_pItems.get(), m_nCount, larger.get());
      m_pItems = std::move(larger);
      m_nMaxIndex += kGrowBy;
    }
    m_pItems[m_nCount++] = item;
  }

  // Null for an index that holds nothing.
  T* GetAt(int index) const { return index >= 0 && index < m_nCount ? m_pItems[index] : nullptr; }

  void RemoveAt(int index) {
    if (index < 0 || index >= m_nCount) return;
    if (m_bOwnsItems) DeleteItem(m_pItems[index]);
    std::copy(m_pItems.get() + index + 1, m_pItems.get() + m_nCount, m_pItems.get() + index);
    m_pItems[--m_nCount] = nullptr;
  }

  // Empties the table. Whether it owns its items stays as it was.
  void DeleteAll() {
    DestroyItems();
    m_nCount = 0;
    m_pItems = std::make_unique<T*[]>(kCapacity);
    m_nMaxIndex = kCapacity - 1;
  }

  std::unique_ptr<T*[]> m_pItems;
  int m_nCount = 0;
  int m_nMaxIndex;
  BOOL m_bOwnsItems = FALSE;  // set it, and the table destroys its items

 private:
  static constexpr int kCapacity = 32, kGrowBy = 64;

  // Texts were made as arrays.
  static void DeleteItem(T* item) {
    if constexpr (std::is_same_v<T, char> || std::is_same_v<T, char16_t>)
      delete[] item;
    else
      delete item;
  }

  void DestroyItems() {
    if (m_bOwnsItems) std::for_each_n(m_pItems.get(), m_nCount, DeleteItem);
  }
};

// T has `<` and `==`. Find and Lookup need the items in order: put them in with Insert, or Sort once after
// Add.
template <class T>
class STable : public Table<T> {
 public:
  using Table<T>::Table;

  // For qsort and bsearch, which pass pointers to the slots.
  static int Compare(const void* left, const void* right) {
    const T& a = **static_cast<T* const*>(left);
    const T& b = **static_cast<T* const*>(right);
    return a < b ? -1 : a == b ? 0 : 1;
  }

  void Sort() { std::qsort(this->m_pItems.get(), this->m_nCount, sizeof(T*), Compare); }

  // Puts the item behind all that are equal to it, and answers where.
  int Insert(T* item) {
    this->Add(item);
    int at = this->m_nCount - 1;
    for (; at > 0 && *item < *this->m_pItems[at - 1]; --at) this->m_pItems[at] = this->m_pItems[at - 1];
    this->m_pItems[at] = item;
    return at;
  }

  // The index of an item equal to `key`, or -1.
  int Find(const T* key) const {
    T** slots = this->m_pItems.get();
    void* found = std::bsearch(&key, slots, this->m_nCount, sizeof(T*), Compare);
    return found ? static_cast<int>(static_cast<T**>(found) - slots) : -1;
  }

  T* Lookup(const T* key) const { return this->GetAt(Find(key)); }
};

// Holds copies of values, and owns them: nobody else could free them.
template <class T>
class Stack : public Table<T> {
 public:
  explicit Stack(int capacity = 32) : Table<T>(capacity) { this->m_bOwnsItems = TRUE; }

  bool IsEmpty() const { return this->m_nCount == 0; }

  void Push(const T& value) {
    auto copy = std::make_unique<T>(value);
    this->Add(copy.get());
    copy.release();
  }

  // Never on an empty stack.
  T Pop() {
    T value = *this->m_pItems[this->m_nCount - 1];
    this->RemoveAt(this->m_nCount - 1);
    return value;
  }
};
