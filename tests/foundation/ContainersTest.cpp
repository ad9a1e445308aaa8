/*
 * Checks the plain table, the sorted table and the stack. The tables hold pointers, so addresses
 * show the order of the items, and an item that logs its name when destroyed shows what a table
 * deletes and when.
 */
#include "foundation/Containers.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Writes its name into a log when it goes.
struct Item {
  int key;
  char name;
  // Must outlive the item, whose destructor writes to it.
  std::string* log;
  ~Item() { *log += name; }
  // Only the key counts, so equal items can still be told apart by their names.
  bool operator<(const Item& other) const { return key < other.key; }
  bool operator==(const Item& other) const { return key == other.key; }
};

TEST(Containers, GrowsAndKeepsItsItemsInOrder) {
  int numbers[97];
  Table<int> table;
  for (int& number : numbers) {
    table.Add(&number);
    table.Add(nullptr);
  }
  // Adding null is ignored, so half of the 194 calls leave no trace.
  EXPECT_EQ(table.m_nCount, 97);
  for (int i = 0; i < 97; ++i) ASSERT_EQ(table.GetAt(i), &numbers[i]) << i;
  EXPECT_EQ(table.GetAt(-1), nullptr);
  EXPECT_EQ(table.GetAt(97), nullptr);

  // One past the last index: nothing is removed, and the count falls to 96 through the next call
  // alone.
  table.RemoveAt(97);
  table.RemoveAt(0);
  EXPECT_EQ(table.m_nCount, 96);
  EXPECT_EQ(table.GetAt(0), &numbers[1]);
  EXPECT_EQ(table.GetAt(95), &numbers[96]);
}

TEST(Containers, DestroysExactlyWhatItOwns) {
  std::string log;
  Item kept{0, 'x', &log};
  {
    Table<Item> borrowed, owned;
    borrowed.Add(&kept);
    borrowed.RemoveAt(0);
    borrowed.Add(&kept);
    EXPECT_EQ(log, "");

    owned.m_bOwnsItems = TRUE;
    for (char name : {'a', 'b', 'c'}) owned.Add(new Item{0, name, &log});
    owned.RemoveAt(1);
    EXPECT_EQ(log, "b");
    EXPECT_EQ(owned.GetAt(1)->name, 'c');
    owned.DeleteAll();
    EXPECT_EQ(log, "bac");
    EXPECT_EQ(owned.m_nCount, 0);
    // A table can be filled again after DeleteAll; this item is left for the destructor, which
    // adds the d to the log.
    owned.Add(new Item{0, 'd', &log});
  }
  EXPECT_EQ(log, "bacd");
}

// The address sanitizer sees a text freed as a single character.
TEST(Containers, TextsAreFreedAsArrays) {
  Table<char> narrow;
  Table<char16_t> wide;
  narrow.m_bOwnsItems = wide.m_bOwnsItems = TRUE;
  narrow.Add(new char[3]{"ab"});
  wide.Add(new char16_t[3]{u"ab"});
  EXPECT_STREQ(narrow.GetAt(0), "ab");
}

TEST(Containers, SortedTableInsertsBehindEqualItems) {
  std::string log;
  Item a{5, 'a', &log}, b{3, 'b', &log}, c{5, 'c', &log}, d{9, 'd', &log}, e{5, 'e', &log};
  STable<Item> table;
  EXPECT_EQ(table.Find(&a), -1);
  EXPECT_EQ(table.Lookup(&a), nullptr);
  EXPECT_EQ(table.Insert(&a), 0);
  EXPECT_EQ(table.Insert(&b), 0);
  EXPECT_EQ(table.Insert(&c), 2);
  EXPECT_EQ(table.Insert(&d), 3);
  // With keys 5, 3, 5, 9, 5, b goes before a, c behind a, d to the end, and e behind c but before
  // d, at index 3.
  EXPECT_EQ(table.Insert(&e), 3);
  std::string order;
  for (int i = 0; i < table.m_nCount; ++i) order += table.GetAt(i)->name;
  EXPECT_EQ(order, "baced");
}

TEST(Containers, SortedTableFindsAfterSort) {
  int numbers[] = {7, 1, 9, 3, 5};
  STable<int> table;
  for (int& number : numbers) table.Add(&number);
  // The numbers are added unsorted, and Find is used only once Sort has run. The even keys must
  // miss: 0 lies below the smallest number, the others in the gaps.
  table.Sort();
  for (int i = 0; i < 5; ++i) {
    int key = 2 * i + 1, missing = 2 * i;
    EXPECT_EQ(table.Find(&key), i);
    EXPECT_EQ(*table.Lookup(&key), key);
    EXPECT_EQ(table.Find(&missing), -1);
  }
}

TEST(Containers, StackGivesTheLastValueFirst) {
  Stack<std::string> stack;
  for (auto text : {"one", "two", "three"}) stack.Push(text);
  EXPECT_EQ(stack.Pop(), "three");
  EXPECT_EQ(stack.Pop(), "two");
  EXPECT_FALSE(stack.IsEmpty());
  EXPECT_EQ(stack.Pop(), "one");
  EXPECT_TRUE(stack.IsEmpty());
}

}  // namespace
