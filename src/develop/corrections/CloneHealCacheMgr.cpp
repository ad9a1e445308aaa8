#include "develop/corrections/CloneHealCacheMgr.h"

#include <algorithm>

#include "develop/settings/DevelopParams.h"
#include "platform/text/Strings.h"

std::u16string CCloneHealCacheMgr::GetStroke(int index) const {
  return index >= 0 && index < std::ssize(m_strokes) ? m_strokes[index] : std::u16string();
}

void CCloneHealCacheMgr::AddStrokes(std::vector<std::u16string> texts, CDIBHandle image) {
  m_strokes.reserve(m_strokes.size() + texts.size());
  for (std::u16string& text : texts) m_strokes.push_back(std::move(text));
  m_image = std::move(image);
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

bool IsCloneHealCacheValid(const CountedRef<CCloneHealCacheMgr>& cache, const CDevelopParams& settings) {
  const std::vector<std::u16string>& wanted = settings.CloneHeal.Strokes;
  if (!cache || cache->GetStrokeCount() != std::ssize(wanted)) return false;
  for (int i = 0; i < std::ssize(wanted); ++i)
    if (_wcsicmp(cache->GetStroke(i).c_str(), wanted[i].c_str()) != 0) return false;
  return true;
}
