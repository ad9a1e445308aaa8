/*
 * Works out how strongly each pixel of a row is blended, from up to two masks and one opacity.
 * Find fills the buffer with the opacity when there is no mask; otherwise it joins two masks into
 * the buffer first and applies the opacity last. Joining and scaling go pixel by pixel, so a
 * joined row can be scaled in place.
 */
#include "imaging/compositing/RowOpacity.h"

#include "imaging/compositing/BlendFormulas.h"
#include "platform/Wide.h"

template <class Channel>
BLEND_INLINE void Scale(const Channel* from, Channel* to, int count, int opacity, int half) {
  using Wide = Wider<Channel>;
  for (int x = 0; x < count; ++x) {
    const Wide product = static_cast<Wide>(static_cast<Wide>(from[x]) * static_cast<Wide>(opacity) + half);
    to[x] = static_cast<Channel>(DivideByFull<Channel>(product));
  }
}
WIDE void ScaleMask(const uint8_t* from, uint8_t* to, int count, int opacity, bool rounds) {
  Scale(from, to, count, opacity, rounds ? 127 : 0);
}
WIDE void ScaleMask(const WORD* from, WORD* to, int count, int opacity, bool rounds) {
  Scale(from, to, count, opacity, rounds ? 32767 : 0);
}

// Two full masks let one less than all through, except that greys of 8 bits are exact.
WIDE void JoinMasks(const uint8_t* a, const uint8_t* b, uint8_t* to, int count, bool isGrey) {
  if (isGrey)
    for (int x = 0; x < count; ++x)
      to[x] = static_cast<uint8_t>(DivideByFull<uint8_t>(static_cast<uint16_t>(a[x] * b[x] + 127)));
  else
    for (int x = 0; x < count; ++x) to[x] = static_cast<uint8_t>(a[x] * b[x] >> 8);
}
WIDE void JoinMasks(const WORD* a, const WORD* b, WORD* to, int count, bool) {
  // Multiplied as unsigned 32-bit values, since 65535 * 65535 would overflow an int.
  for (int x = 0; x < count; ++x) to[x] = static_cast<WORD>(uint32_t{a[x]} * b[x] >> 16);
}

template <class Channel>
const Channel* RowOpacity<Channel>::Find(int start, int count, Channel* buffer) const {
  const Channel* mask = first ? first : second;
  if (!mask) {
    std::fill_n(buffer, count, static_cast<Channel>(opacity));
    return buffer;
  }
  mask += start;
  if (first && second) {
    JoinMasks(mask, second + start, buffer, count, isGrey);
    mask = buffer;
  }
  // At full opacity a single mask is handed out itself, not copied, so callers must read the
  // returned pointer and not the buffer.
  if (opacity >= kChannelFull<Channel>) return mask;
  ScaleMask(mask, buffer, count, opacity, isGrey);
  return buffer;
}

template struct RowOpacity<uint8_t>;
template struct RowOpacity<WORD>;
