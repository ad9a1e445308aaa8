// What an image on the way was made from. It serves a later render only where nothing of that differs.
//   RenderKey key;
//   key.Add(params.Exposure, image->GetSize());
//   if (m_developed.Expect(key)) return m_developed.image;
#pragma once

#include <string>
#include <type_traits>
#include <vector>

#include "develop/settings/DevelopFields.h"
#include "imaging/core/DIBHandle.h"

class RenderKey {
 public:
  template <class... Values>
  RenderKey& Add(const Values&... values) {
    (AddOne(values), ...);
    return *this;
  }
  bool operator==(const RenderKey&) const = default;

 private:
  template <class Value>
  void AddOne(const Value& value) {
    if constexpr (std::is_same_v<Value, CDIBHandle>) {
      m_images.push_back(value);
    } else if constexpr (std::is_same_v<Value, LocalAdjustmentGroup>) {
      AddMasks(value);
    } else if constexpr (std::is_trivially_copyable_v<Value>) {
      Value copy = value;
#if __has_builtin(__builtin_clear_padding)  // elsewhere some images are made once too often
      __builtin_clear_padding(&copy);
#endif
      m_bytes.append(reinterpret_cast<const char*>(&copy), sizeof copy);
    } else if constexpr (requires { value.begin(); }) {
      AddOne(value.size());
      for (const auto& each : value) AddOne(each);
    } else {
      AllFields(value, [this](const auto&, const auto& each) {
        AddOne(each);
        return true;
      });
    }
  }

  // Whoever changes the pixels of a mask hands over a new image.
  void AddMasks(const LocalAdjustmentGroup& group) {
    Add(group.Active, group.MaskColor, group.UpdateRect, group.MaskRect, group.FastExposure,
        group.SelectedEntry, group.MaskState);
    for (const LocalAdjustment& entry : group.Entries)
      Add(static_cast<const LocalAdjustmentValues&>(entry), entry.Mask, entry.Enabled, entry.Active);
  }

  std::string m_bytes;
  std::vector<CDIBHandle> m_images;  // held, or another one might get the same address
};

// An image with its key.
struct KeptImage {
  CDIBHandle image;
  RenderKey key;

  // Whether there is one that was made from this. What was made from something else goes.
  bool Expect(RenderKey now) {
    if (now != key) image.Release(), key = std::move(now);
    return !image.IsNull();
  }
  void Release() { *this = {}; }
};
