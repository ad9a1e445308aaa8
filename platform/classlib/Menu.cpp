#include "platform/classlib/Menu.h"

#include <memory>
#include <unordered_map>
#include <utility>

constinit const CRuntimeClass CMenu::classCMenu = {"CMenu", nullptr};

namespace {

struct Menus {
  std::unordered_map<HMENU, CMenu*> own;
  std::unordered_map<HMENU, std::unique_ptr<CMenu>> lent;
};

Menus& All() {
  static auto* menus = new Menus;
  return *menus;
}

}  // namespace

CMenu::~CMenu() {
  // Those that are lent have no menu to end.
  if (FromHandlePermanent(m_hMenu) == this) CMenu::DestroyMenu();
}

CMenu* CMenu::FromHandlePermanent(HMENU menu) {
  auto found = All().own.find(menu);
  return found == All().own.end() ? nullptr : found->second;
}

CMenu* CMenu::FromHandle(HMENU menu) {
  if (CMenu* own = FromHandlePermanent(menu)) return own;
  if (!IsMenu(menu)) return nullptr;
  auto& lent = All().lent;
  auto found = lent.find(menu);
  if (found != lent.end()) return found->second.get();
  std::erase_if(lent, [](const auto& one) { return !IsMenu(one.first); });
  auto object = std::make_unique<CMenu>();
  object->m_hMenu = menu;
  return (lent[menu] = std::move(object)).get();
}

BOOL CMenu::Attach(HMENU menu) {
  if (m_hMenu || !IsMenu(menu)) return FALSE;
  m_hMenu = menu;
  All().own[menu] = this;
  return TRUE;
}

HMENU CMenu::Detach() {
  All().own.erase(m_hMenu);
  return std::exchange(m_hMenu, nullptr);
}

BOOL CMenu::DestroyMenu() { return m_hMenu && ::DestroyMenu(Detach()); }
