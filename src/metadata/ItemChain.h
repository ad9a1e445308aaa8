// A chain of items that grows at its head and finds them by key; of several with one key, the first.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <utility>

template <class Item>
class ItemChain {
 public:
  ItemChain() = default;
  ~ItemChain() { Free(Release()); }
  ItemChain(const ItemChain&) = delete;

  // Copies those of the items, in their order, that are to be kept.
  template <class Keep>
  void Assign(const Item* source, const Keep& keep) {
    Item* chain = nullptr;
    for (Item** link = &chain; source; source = source->next) {
      if (!keep(*source)) continue;
      *link = new Item(*source);
      link = &(*link)->next;
    }
    Adopt(chain);
  }
  // Takes a whole chain over.
  void Adopt(Item* chain) {
    Free(Release());
    m_head = chain;
    for (; chain; chain = chain->next)
      if (!m_items.emplace(chain->GetKey(), chain).second) m_doubles.emplace(chain->GetKey(), chain);
  }

  Item* Find(uint32_t key) const {
    auto found = m_items.find(key);
    return found == m_items.end() ? nullptr : found->second;
  }
  // Gives all items of this key the value, since readers differ in which one they take; a new one comes
  // first.
  void Set(const Item& value) {
    Item* item = Find(value.GetKey());
    if (!item) return AddFirst(new Item(value));
    *item = value;
    auto [first, end] = m_doubles.equal_range(value.GetKey());
    for (; first != end; ++first) *first->second = value;
  }
  // Takes the item over.
  void AddFirst(Item* item) {
    item->next = std::exchange(m_head, item);
    Item*& place = m_items[item->GetKey()];
    if (place) m_doubles.emplace(item->GetKey(), place);
    place = item;
  }

  Item* GetFirst() const { return m_head; }
  // Gives the items to the caller.
  Item* Release() {
    m_items.clear();
    m_doubles.clear();
    return std::exchange(m_head, nullptr);
  }

 private:
  static void Free(Item* chain) {
    while (chain) delete std::exchange(chain, chain->next);
  }

  Item* m_head = nullptr;
  std::unordered_map<uint32_t, Item*> m_items;
  std::unordered_multimap<uint32_t, Item*> m_doubles;  // those behind the first of their key
};
