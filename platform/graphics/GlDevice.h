// A device that draws: textures, shaders, and the one way in which both come together. How the driver is
// spoken to stays in GlDevice.cpp.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/graphics/Direct2D.h"
#include "platform/graphics/GlContexts.h"

namespace platform {

// How everything below tells of failure; the callers of the layer get the number.
struct GraphicsError {
  HRESULT result;
};
inline void Check(HRESULT result) {
  if (FAILED(result)) throw GraphicsError{result};
}

// What a texture holds. Whatever it is, shaders see red, green, blue and alpha.
enum class TexelKind { Alpha8, Bgra8, Rgba8, Rgba16, Float1, Float4, Float4Opaque };
size_t BytesOf(TexelKind kind);

// Pixels in ordinary memory, each row `pitch` bytes behind the one before.
struct PixelRows {
  BYTE* first;
  size_t pitch;
  TexelKind kind;

  BYTE* At(LONG x, LONG y) const {
    return first + pitch * static_cast<size_t>(y) + BytesOf(kind) * static_cast<size_t>(x);
  }
};

// Memory for rows, not cleared. Throws when there is none.
std::shared_ptr<BYTE> NewBlock(size_t size);

class GlDevice;

// A picture of the device's. Its pixels lie on the device or in ordinary memory, and move to where they are
// wanted; what it shows stays the same then.
class Texture {
 public:
  Texture(GlDevice& device, D2D1_SIZE_U size, TexelKind kind)
      : m_device(device), m_size(size), m_kind(kind) {}
  ~Texture();
  Texture(const Texture&) = delete;
  Texture& operator=(const Texture&) = delete;

  D2D1_SIZE_U GetSize() const { return m_size; }
  RECT GetRect() const { return {0, 0, static_cast<LONG>(m_size.width), static_cast<LONG>(m_size.height)}; }
  TexelKind GetKind() const { return m_kind; }
  size_t GetPitch() const { return BytesOf(m_kind) * m_size.width; }  // of its rows in ordinary memory
  size_t GetBytes() const { return GetPitch() * m_size.height; }
  // Cleared to nothing and not drawn on since.
  bool IsBlank() const { return m_color && m_color->a == 0; }

 private:
  friend class GlDevice;

  GlDevice& m_device;
  D2D1_SIZE_U m_size;
  TexelKind m_kind;
  // The pixels lie in one of these, or in neither while their one colour tells all or nothing has been drawn.
  mutable unsigned m_name = 0;           // on the device
  mutable std::shared_ptr<BYTE> m_rows;  // in ordinary memory, without gaps and perhaps shared

  mutable std::optional<D2D1_COLOR_F> m_color;  // to which all was cleared, until something is drawn
};
using TextureRef = std::shared_ptr<Texture>;

// A picture somewhere in the plane on which all pictures of a drawing lie.
struct PlacedTexture {
  const Texture* texture;
  POINT corner;  // where its first pixel lies
};

class Shader;

struct GlDrawing {
  const Shader* shader;
  std::span<const PlacedTexture> inputs;  // at most kMaxInputs together with the tables behind them
  std::span<const BYTE> constants;
  RECT frame;  // all that the shader's picture covers; `area` is what is drawn of it
  RECT area;
  PlacedTexture target;
  bool isBlended = false;  // over what is there
};

class GlDevice {
 public:
  static constexpr size_t kMaxInputs = 8;

  // The devices of this machine, for the life of the process. Null without a software rasteriser. A card that
  // has been reset is lost: whatever is done with it fails, and it is left out here.
  static GlDevice* GetSoftware();
  static std::vector<GlDevice*> GetHardware();

  explicit GlDevice(const GlContext& context);

  const std::string& GetName() const { return m_name; }
  size_t GetMemory() const { return m_memory; }  // 0 where the driver doesn't tell
  uint32_t GetMaxSize() const { return m_maxSize; }

  // Each of these may be called from any thread.

  // The contents are undefined: textures that nobody holds any more are used again.
  TextureRef NewTexture(D2D1_SIZE_U size, TexelKind kind);
  // Rows of the texture's own pixels, `pitch` bytes apart. The area lies inside.
  void Write(const Texture& texture, const RECT& area, const void* pixels, size_t pitch);
  void Read(const Texture& texture, const RECT& area, void* pixels, size_t pitch);
  void Clear(const Texture& texture, const D2D1_COLOR_F& color);

  // Whether loops over rows are faster than shaders.
  bool IsSoftware() const { return m_context.isSoftware; }
  // The pixels in ordinary memory, for as long as a Scope is held and no shader has to do with them. Only
  // those who replace all of them, or change some, may write there.
  enum class Rows { Read, Change, Replace };
  PixelRows GetRows(const Texture& texture, Rows purpose);
  // All pixels as they are now, without gaps; they stay like that.
  std::shared_ptr<const BYTE> GetCopy(const Texture& texture);
  // The same picture twice; both have the same size and kind.
  void Copy(const Texture& from, const Texture& to);

  // A text that defines `vec4 Draw()`; what it can use stands in ShaderText.h. The same text is compiled
  // once.
  std::shared_ptr<const Shader> Compile(std::string_view text);
  void Draw(const GlDrawing& drawing);

  // Held over several calls, it keeps others from coming between.
  class Scope : public GlScope {
   public:
    explicit Scope(GlDevice& device);
  };

 private:
  friend class Texture;

  void GiveBack(const Texture& texture);
  bool DropIdle(size_t keptBytes, size_t keptCount);
  unsigned NewName(D2D1_SIZE_U size, TexelKind kind);
  void GiveNameBack(const Texture& texture);
  void SetTarget(const Texture& texture);

  // What the driver does with pixels that lie on the device.
  void MoveToDevice(const Texture& texture);
  void WriteThere(const Texture& texture, const RECT& area, const void* pixels, size_t pitch);
  void ReadThere(const Texture& texture, const RECT& area, void* pixels, size_t pitch);
  void ClearThere(const Texture& texture, const D2D1_COLOR_F& color);

  GlContext m_context;
  std::string m_name;
  size_t m_memory = 0;
  size_t m_limit = 0;  // what all textures may take; 0: the driver knows
  uint32_t m_maxSize = 0;

  struct Idle {
    unsigned name;
    D2D1_SIZE_U size;
    TexelKind kind;
    size_t bytes;
  };
  std::vector<Idle> m_idle;  // the oldest first
  size_t m_bytes = 0;        // of all textures, wherever they lie, and of idle ones
  unsigned m_framebuffer = 0, m_constants = 0;
  std::map<std::string, std::shared_ptr<const Shader>, std::less<>> m_shaders;
};

}  // namespace platform
