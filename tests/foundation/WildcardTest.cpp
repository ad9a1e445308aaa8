/*
 * Runs tables of text, pattern and expected answer through two matchers, a plain one and one that
 * also knows sets and escapes. A failing row prints its text and pattern as UTF-8, as the tables
 * have no names for their rows.
 */
#include "foundation/text/Wildcard.h"

#include <gtest/gtest.h>

#include "platform/text/Unicode.h"

namespace {

struct Row {
  const char16_t *text, *pattern;
  BOOL matches;
};

TEST(Wildcard, StarsAndQuestionMarks) {
  const Row rows[] = {
      {u"a.jpg", u"*.jpg", 1}, {u"a.JPG", u"*.jpg", 0}, {u"abc", u"a?c", 1},     {u"ac", u"a?c", 0},
      {u"", u"*x", 1},         {u"", u"?", 0},          {u"", u"", 1},           {u"abc", u"abc*", 1},
      {u"abc", u"abc*x", 0},   {u"abab", u"*ab", 1},    {u"aXbXc", u"a*b*c", 1}, {u"aXbX", u"a*b*c", 0},
      {u"a[b", u"a[b", 1},     {u"a\\b", u"a\\b", 1},   {u"abc", u"ab", 0},
  };
  for (auto& r : rows)
    EXPECT_EQ(WildcardMatch(r.text, r.pattern), r.matches)
        << platform::Utf8(r.text) << " " << platform::Utf8(r.pattern);
}

TEST(Wildcard, SetsAndEscapes) {
  // A dash at either end of a set stands for itself, and so does the second one in [a-c-e]'s
  // neighbourhood without stopping e from matching. A set that is never closed and a lone
  // backslash don't match the letter a.
  const Row rows[] = {
      {u"dx", u"[!a-c]x", 1}, {u"bx", u"[!a-c]x", 0}, {u"-", u"[-a]", 1},     {u"a", u"[-a]", 1},
      {u"-", u"[a-]", 1},     {u"b", u"[a-]", 0},     {u"*", u"\\*", 1},      {u"a", u"\\*", 0},
      {u"a", u"[a", 0},       {u"a", u"\\", 0},       {u"xxb", u"*[a-c]", 1}, {u"e", u"[a-c-e]", 1},
  };
  for (auto& r : rows)
    EXPECT_EQ(WildcardMatchEx(r.text, r.pattern), r.matches)
        << platform::Utf8(r.text) << " " << platform::Utf8(r.pattern);
}

TEST(Wildcard, ManyStarsStayQuick) {
  // No b is in the text, so the answer is false, but a matcher that tried every split among the
  // fifty stars would hardly ever get there.
  std::u16string text(5000, u'a'), pattern;
  for (int i = 0; i < 50; ++i) pattern += u"*a";
  EXPECT_FALSE(WildcardMatch(text.c_str(), (pattern + u"*b").c_str()));
}

}  // namespace
