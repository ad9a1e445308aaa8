// What clone and heal strokes have made of a picture, kept between two renders.
#pragma once

#include <string>
#include <vector>

#include "imaging/core/CountedRef.h"
#include "imaging/core/DIBHandle.h"

class CDevelopParams;

// Keeps the picture that clone and heal strokes have led to, and the texts of these strokes in their order,
// so that the next render only draws those that have come since.
class CCloneHealCacheMgr {
 public:
  virtual ~CCloneHealCacheMgr() = default;

  CDIBHandle GetImage() const { return m_image; }
  void SetImage(CDIBHandle image) { m_image = std::move(image); }

  int GetStrokeCount() const { return static_cast<int>(m_strokes.size()); }
  // Empty where there is none.
  std::u16string GetStroke(int index) const;
  void AddStroke(std::u16string text) { m_strokes.push_back(std::move(text)); }
  // The picture after further strokes. Both stay as they are when there is no memory.
  void AddStrokes(std::vector<std::u16string> texts, CDIBHandle image);

  void Clear();
  // Clears the cache unless the settings' strokes begin with those that it knows. Null changes nothing.
  void InvalidateIfStrokesChanged(const CDevelopParams* settings);

 private:
  CDIBHandle m_image;
  std::vector<std::u16string> m_strokes;
};

// Whether there is a cache that has all strokes of the settings and no others; capitals don't count.
bool IsCloneHealCacheValid(const CountedRef<CCloneHealCacheMgr>& cache, const CDevelopParams& settings);
