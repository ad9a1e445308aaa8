#include "develop/corrections/CloneHealCacheMgr.h"

#include <algorithm>

#include "develop/DevelopParams.h"

std::u16string CCloneHealCacheMgr::GetStroke(int index) const {
  return index >= 0 && index < std::ssize(m_strokes) ? m_strokes[index] : std::u16string();
}

void CCloneHealCacheMgr::Clear() {
  m_image.Release();
  m_strokes.clear();
}

void CCloneHealCacheMgr::InvalidateIfStrokesChanged(const CDevelopParams* settings) {
  if (!settings) return;
  const std::vector<std::u16string>& wanted = settings->CloneHeal.Strokes;
  if (m_strokes.size() > wanted.size() || !std::equal(m_strokes.begin(), m_strokes.end(), wanted.begin()))
    Clear();
}
