/*
 * Keeps textures and shaders on an OpenGL context and draws with them. Public work first opens a
 * Scope, which makes the context current or throws; the private methods rely on it being current
 * already. A texture's pixels wait in ordinary memory, or as a single colour, until MoveToDevice
 * gives them a name on the device, and Draw does that for its inputs and its target. Names of
 * textures that are gone collect in m_idle, from which NewName takes them again, and m_bytes
 * counts living and idle ones together. State that the constructor sets up once, such as the
 * framebuffer and the constants' buffer, is presumed by everything after it.
 */
#include "platform/graphics/GlDevice.h"

#define GL_GLEXT_PROTOTYPES
#include <GL/glcorearb.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

#include "platform/graphics/Frames.h"
#include "platform/graphics/GraphicsSetup.h"
#include "platform/graphics/ShaderText.h"
#include "platform/system/Debug.h"
#include "platform/text/Unicode.h"

namespace platform {
namespace {

// What is kept ready: a fresh texture costs several times the drawing into it.
// Three pictures of 24 megapixels and 16 bits, their source and what they are drawn on fit.
constexpr size_t kIdleBytes = size_t{768} << 20;
// GiveNameBack adds a name before it drops any, so m_idle holds one more than this for a moment.
// The constructor reserves for that, and adding to the list in a destructor needs no memory.
constexpr size_t kIdleCount = 8;

// Each member takes its type from the header's prototype and its value from the driver by name.
// The prototypes serve only for their types, so nothing has to be linked against. A further
// function needs one more line here.
struct Gl {
#define GL_CALL(name) \
  decltype(&::gl##name) name = reinterpret_cast<decltype(&::gl##name)>(FindGlFunction("gl" #name))
  GL_CALL(ActiveTexture);
  GL_CALL(AttachShader);
  GL_CALL(BindBufferBase);
  GL_CALL(BindFramebuffer);
  GL_CALL(BindTexture);
  GL_CALL(BindVertexArray);
  GL_CALL(BlendFunc);
  GL_CALL(BufferData);
  GL_CALL(ClearBufferfv);
  GL_CALL(CompileShader);
  GL_CALL(CreateProgram);
  GL_CALL(CreateShader);
  GL_CALL(DeleteProgram);
  GL_CALL(DeleteShader);
  GL_CALL(DeleteTextures);
  GL_CALL(Disable);
  GL_CALL(DrawArrays);
  GL_CALL(Enable);
  GL_CALL(Finish);
  GL_CALL(FramebufferTexture2D);
  GL_CALL(GenBuffers);
  GL_CALL(GenFramebuffers);
  GL_CALL(GenTextures);
  GL_CALL(GenVertexArrays);
  GL_CALL(GetActiveUniformBlockiv);
  GL_CALL(GetError);
  GL_CALL(GetIntegerv);
  GL_CALL(GetProgramiv);
  GL_CALL(GetShaderInfoLog);
  GL_CALL(GetShaderiv);
  GL_CALL(GetString);
  GL_CALL(GetStringi);
  GL_CALL(GetUniformLocation);
  GL_CALL(LinkProgram);
  GL_CALL(PixelStorei);
  GL_CALL(ReadPixels);
  GL_CALL(ShaderSource);
  GL_CALL(TexImage2D);
  GL_CALL(TexParameteri);
  GL_CALL(TexSubImage2D);
  GL_CALL(Uniform1i);
  GL_CALL(Uniform1iv);
  GL_CALL(Uniform2i);
  GL_CALL(Uniform4f);
  GL_CALL(Uniform4iv);
  GL_CALL(UseProgram);
  GL_CALL(Viewport);
#undef GL_CALL
};
// Filled by the first call, which a device's constructor makes while its context is current, and
// shared by all devices from then on.
const Gl& TheGl() {
  static const Gl gl;
  return gl;
}

struct TexelInfo {
  size_t bytes;
  GLint layout;  // in the device's memory
  GLenum channels, type;
  GLint red, green, blue, alpha;  // which channel shaders see as these
  int order;                      // how shaders write, as the shaders' own `Order`
};
// InfoOf takes the row by the number of the TexelKind, so both must stay in the same order. Bgra8
// is stored with its bytes as they are: blue lies in the red channel, and red is read from the
// blue one. That swap holds for reading in shaders only; what is written has to be put in place by
// `order`.
constexpr TexelInfo kTexels[] = {
    {1, GL_R8, GL_RED, GL_UNSIGNED_BYTE, GL_ZERO, GL_ZERO, GL_ZERO, GL_RED, 2},
    {4, GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, GL_BLUE, GL_GREEN, GL_RED, GL_ALPHA, 1},
    {4, GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, GL_RED, GL_GREEN, GL_BLUE, GL_ALPHA, 0},
    {8, GL_RGBA16, GL_RGBA, GL_UNSIGNED_SHORT, GL_RED, GL_GREEN, GL_BLUE, GL_ALPHA, 0},
    {4, GL_R32F, GL_RED, GL_FLOAT, GL_RED, GL_RED, GL_RED, GL_ONE, 0},
    {16, GL_RGBA32F, GL_RGBA, GL_FLOAT, GL_RED, GL_GREEN, GL_BLUE, GL_ALPHA, 0},
    {16, GL_RGBA32F, GL_RGBA, GL_FLOAT, GL_RED, GL_GREEN, GL_BLUE, GL_ONE, 0},
};
const TexelInfo& InfoOf(TexelKind kind) { return kTexels[static_cast<size_t>(kind)]; }

// Goes through the names one by one, as core profiles no longer give them in one string. Whole
// names are compared, so a longer one with the same beginning doesn't count.
bool HasExtension(const Gl& gl, std::string_view name) {
  GLint count = 0;
  gl.GetIntegerv(GL_NUM_EXTENSIONS, &count);
  for (GLint i = 0; i < count; ++i)
    if (name == reinterpret_cast<const char*>(gl.GetStringi(GL_EXTENSIONS, static_cast<GLuint>(i))))
      return true;
  return false;
}

size_t MemoryOfMachine() {
  return static_cast<size_t>(sysconf(_SC_PHYS_PAGES)) * static_cast<size_t>(sysconf(_SC_PAGESIZE));
}

// Takes four texts at most, for that is what the arrays hold. Their sizes go along because a
// string_view needn't end with a zero.
GLuint Compile(const Gl& gl, GLenum kind, std::initializer_list<std::string_view> texts) {
  const char* starts[4];
  GLint sizes[4], count = 0;
  for (std::string_view text : texts) {
    starts[count] = text.data();
    sizes[count++] = static_cast<GLint>(text.size());
  }
  GLuint shader = gl.CreateShader(kind);
  gl.ShaderSource(shader, count, starts, sizes);
  gl.CompileShader(shader);
  GLint isCompiled = 0;
  gl.GetShaderiv(shader, GL_COMPILE_STATUS, &isCompiled);
  // A failure is only logged here. The broken shader is returned all the same, linking with it
  // fails, and GlDevice::Compile throws then.
  if (!isCompiled) {
    char log[1000] = {};
    gl.GetShaderInfoLog(shader, sizeof(log), nullptr, log);
    OutputDebugStringW((u"Shader: " + Utf16(log) + u"\n").c_str());
  }
  return shader;
}

}  // namespace

size_t BytesOf(TexelKind kind) { return InfoOf(kind).bytes; }

class Shader {
 public:
  GLuint program = 0;
  // Stays -1 for a uniform that the linked program doesn't use; OpenGL ignores values set there,
  // so Draw needn't ask.
  GLint places = -1, corner = -1, order = -1, frame = -1;
  size_t constants = 0;  // the bytes that it reads
};

Texture::~Texture() { m_device.GiveBack(*this); }

// Turns GlScope's silent refusal into an exception, so that code behind it can count on the
// context.
GlDevice::Scope::Scope(GlDevice& device) : GlScope(device.m_context) {
  if (!*this) throw GraphicsError{D2DERR_RECREATE_TARGET};
}

namespace {

// Opens the devices of both kinds at the first call: list 0 is hardware, list 1 software. They are
// never deleted, so a texture that dies late still finds the device to which it gives itself back.
const std::vector<GlDevice*>& AllDevices(bool isSoftware) {
  static const auto* devices = [] {
    auto* lists = new std::vector<GlDevice*>[2];
    for (const GlContext& context : GetGlContexts()) {
      try {
        lists[context.isSoftware].push_back(new GlDevice(context));
      } catch (const GraphicsError&) {  // one that opens but can't be used isn't there
      }
    }
    return lists;
  }();
  return devices[isSoftware];
}

}  // namespace

// The contexts are asked for every time, since a forked child inherits the finished list of
// devices but can't use them.
GlDevice* GlDevice::GetSoftware() {
  if (GetGlContexts().empty()) return nullptr;
  const auto& devices = AllDevices(true);
  return devices.empty() ? nullptr : devices.front();
}

std::vector<GlDevice*> GlDevice::GetHardware() {
  if (GetGlContexts().empty()) return {};
  std::vector<GlDevice*> devices = AllDevices(false);
  // Tries each context for a moment and leaves out those that can't become current. This works on
  // a copy of the list, so the next call tries them all again.
  std::erase_if(devices, [](const GlDevice* device) { return !GlScope(device->m_context); });
  return devices;
}

GlDevice::GlDevice(const GlContext& context) : m_context(context) {
  Scope scope(*this);
  const Gl& gl = TheGl();
  m_name = reinterpret_cast<const char*>(gl.GetString(GL_RENDERER));
  GLint maxSize = 0;
  gl.GetIntegerv(GL_MAX_TEXTURE_SIZE, &maxSize);
  m_maxSize = static_cast<uint32_t>(maxSize);
  constexpr GLenum kDedicatedKilobytes = 0x9047;
  // Without the extension the query would be an error, so m_memory stays 0 there.
  if (GLint kilobytes = 0; HasExtension(gl, "GL_NVX_gpu_memory_info")) {
    gl.GetIntegerv(kDedicatedKilobytes, &kilobytes);
    // Widened before the shift, as the bytes don't fit a GLint: 8388608 kilobytes are 8589934592
    // bytes.
    m_memory = static_cast<size_t>(kilobytes) << 10;
  }
  m_idle.reserve(kIdleCount + 1);  // textures give their names back while they are destroyed
  // The system would end the process before the rasteriser refuses.
  if (context.isSoftware) m_limit = MemoryOfMachine() / 2;

  // Core profiles refuse to draw without a vertex array, even though this one stays empty: Draw
  // hands over no vertex data.
  GLuint vertices = 0;
  gl.GenVertexArrays(1, &vertices);
  gl.BindVertexArray(vertices);
  gl.GenFramebuffers(1, &m_framebuffer);
  gl.BindFramebuffer(GL_FRAMEBUFFER, m_framebuffer);
  gl.GenBuffers(1, &m_constants);
  // This binds the buffer to the general GL_UNIFORM_BUFFER target as well, which is how BufferData
  // in Draw reaches it without another bind.
  gl.BindBufferBase(GL_UNIFORM_BUFFER, 0, m_constants);
  // By default rows start at multiples of four bytes. Three Alpha8 pixels take 3 bytes a row here,
  // and the second row would be looked for at byte 4.
  gl.PixelStorei(GL_UNPACK_ALIGNMENT, 1);
  gl.PixelStorei(GL_PACK_ALIGNMENT, 1);
  // For colours that are already multiplied by their alpha: 0.5 with alpha 0.5 over 1 gives 0.5 +
  // 0.5 * 1 = 1.
  gl.BlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
}

TextureRef GlDevice::NewTexture(D2D1_SIZE_U size, TexelKind kind) {
  if (!size.width || !size.height || size.width > m_maxSize || size.height > m_maxSize)
    throw GraphicsError{E_INVALIDARG};
  Scope scope(*this);
  auto texture = std::make_shared<Texture>(*this, size, kind);
  const size_t bytes = texture->GetBytes();
  // The setup's figure goes before the device's own; 0 in both means no limit.
  const size_t limit = GetGraphicsSetup().memory ? GetGraphicsSetup().memory : m_limit;
  auto isFull = [&] { return limit && m_bytes > limit; };
  m_bytes += bytes;  // the texture gives them back
  // Idle textures go before anything is refused. With a limit of 100 MB, 90 MB counted of which 30
  // are idle, and 20 wanted, 110 is too much; without the idle ones 80 remain, and the texture is
  // made. If none was idle, or it is still too much, this throws.
  if (isFull() && (!DropIdle(0, 0) || isFull())) throw GraphicsError{E_OUTOFMEMORY};
  if (!IsSoftware()) MoveToDevice(*texture);  // so that a full card is noticed now
  return texture;
}

// Uses GlScope and not Scope, because it runs in a destructor, from which no exception may come.
void GlDevice::GiveBack(const Texture& texture) {
  // The last reference may go in a child, or while the process ends; then there is nothing to give back.
  GlScope scope(m_context);
  if (!scope) return;
  // The texture's own share goes here; if it has a name, GiveNameBack counts the same bytes again
  // as idle.
  m_bytes -= texture.GetBytes();
  GiveNameBack(texture);
}

void GlDevice::GiveNameBack(const Texture& texture) {
  if (!texture.m_name) return;
  // The name leaves the texture, which from now on counts as not being on the device. Pixels under
  // that name are lost to it.
  m_idle.push_back({std::exchange(texture.m_name, 0), texture.m_size, texture.m_kind, texture.GetBytes()});
  m_bytes += texture.GetBytes();
  // The newest entry is looked at first, so one that exceeds kIdleBytes by itself is dropped at
  // once, and all older ones with it.
  DropIdle(kIdleBytes, kIdleCount);
}

// Looks for an idle name of the same size and kind, the newest first, and makes one only when
// there is none. Both must match because storage, filter and swizzle are set just once, when the
// name is made.
unsigned GlDevice::NewName(D2D1_SIZE_U size, TexelKind kind) {
  for (auto idle = m_idle.rbegin(); idle != m_idle.rend(); ++idle) {
    if (idle->size != size || idle->kind != kind) continue;
    unsigned name = idle->name;
    // The texture that takes the name was counted in NewTexture already, so the idle share must
    // go.
    m_bytes -= idle->bytes;
    // The base of a reverse iterator lies one element further on; that of the next one points at
    // the element found.
    m_idle.erase(std::next(idle).base());
    return name;
  }

  const Gl& gl = TheGl();
  const TexelInfo& info = InfoOf(kind);
  GLuint name = 0;
  gl.GenTextures(1, &name);
  gl.BindTexture(GL_TEXTURE_2D, name);
  const bool isTable = kind == TexelKind::Rgba8 || kind == TexelKind::Float1 || kind == TexelKind::Float4;
  const GLint filter = isTable ? GL_LINEAR : GL_NEAREST;  // pictures are read by their pixels
  const struct {
    GLenum name;
    GLint value;
  } parameters[] = {{GL_TEXTURE_MAX_LEVEL, 0},
                    {GL_TEXTURE_MIN_FILTER, filter},
                    {GL_TEXTURE_MAG_FILTER, filter},
                    {GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE},
                    {GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE}};
  for (auto& parameter : parameters) gl.TexParameteri(GL_TEXTURE_2D, parameter.name, parameter.value);
  gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_R, info.red);
  gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_G, info.green);
  gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_B, info.blue);
  gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_A, info.alpha);
  auto allocate = [&] {
    // Clears errors that earlier calls left behind, or they would be taken for a failure of the
    // allocation.
    while (gl.GetError() != GL_NO_ERROR) {
    }
    gl.TexImage2D(GL_TEXTURE_2D, 0, info.layout, static_cast<GLsizei>(size.width),
                  static_cast<GLsizei>(size.height), 0, info.channels, info.type, nullptr);
    return gl.GetError() == GL_NO_ERROR;
  };
  // Tries a second time only if dropping the idle textures freed something. The new name is
  // deleted before the throw, since no texture owns it yet.
  if (!allocate() && (!DropIdle(0, 0) || !allocate())) {
    gl.DeleteTextures(1, &name);
    throw GraphicsError{E_OUTOFMEMORY};
  }
  return name;
}

// Whether any went.
bool GlDevice::DropIdle(size_t keptBytes, size_t keptCount) {
  // Walks from the newest entry back while both bounds hold, and drops all before that point. Idle
  // textures of 300, 200 and 400 MiB, the oldest first, against 768 MiB: 400 and 200 stay, and 300
  // would make it 900, so it goes. With bounds of 0 everything goes.
  size_t bytes = 0, count = 0;
  auto kept = m_idle.end();
  while (kept != m_idle.begin() && count < keptCount && bytes + std::prev(kept)->bytes <= keptBytes) {
    --kept;
    bytes += kept->bytes;
    ++count;
  }
  // Has to be asked before the erase, after which `kept` is no longer valid.
  bool any = kept != m_idle.begin();
  for (auto idle = m_idle.begin(); idle != kept; ++idle) {
    TheGl().DeleteTextures(1, &idle->name);
    m_bytes -= idle->bytes;
  }
  m_idle.erase(m_idle.begin(), kept);
  return any;
}

void GlDevice::MoveToDevice(const Texture& texture) {
  if (texture.m_name) return;
  // If this throws, the texture still has its rows or its colour and shows the same as before.
  texture.m_name = NewName(texture.m_size, texture.m_kind);
  if (texture.m_rows)
    WriteThere(texture, texture.GetRect(), texture.m_rows.get(), texture.GetPitch());
  else if (texture.m_color)
    ClearThere(texture, *texture.m_color);
  // Only after the upload, which has read the rows by the time it returns. Others who share the
  // block keep it.
  texture.m_rows.reset();
}

void GlDevice::WriteThere(const Texture& texture, const RECT& area, const void* pixels, size_t pitch) {
  const Gl& gl = TheGl();
  const TexelInfo& info = InfoOf(texture.m_kind);
  gl.BindTexture(GL_TEXTURE_2D, texture.m_name);
  auto write = [&](int y, int rows, const void* from) {
    gl.TexSubImage2D(GL_TEXTURE_2D, 0, area.left, y, area.right - area.left, rows, info.channels, info.type,
                     from);
  };
  // OpenGL counts a row's length in pixels, so the pitch must be a whole number of them: 1028
  // bytes of 4-byte pixels are 257. With 8-byte pixels and a pitch of 1004 that fails, and the
  // rows go one at a time.
  if (pitch % info.bytes == 0) {
    gl.PixelStorei(GL_UNPACK_ROW_LENGTH, static_cast<GLint>(pitch / info.bytes));
    write(area.top, area.bottom - area.top, pixels);
    gl.PixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    return;
  }
  auto* row = static_cast<const BYTE*>(pixels);
  for (int y = area.top; y < area.bottom; ++y, row += pitch) write(y, 1, row);
}

// The framebuffer stays bound for drawing and for reading, so changing what is attached to it
// serves Draw, ClearThere and ReadThere alike.
void GlDevice::SetTarget(const Texture& texture) {
  const Gl& gl = TheGl();
  gl.FramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture.m_name, 0);
}

void GlDevice::ReadThere(const Texture& texture, const RECT& area, void* pixels, size_t pitch) {
  const Gl& gl = TheGl();
  const TexelInfo& info = InfoOf(texture.m_kind);
  SetTarget(texture);
  // There is no way by single rows here as in WriteThere: the pitch has to be a multiple of the
  // pixel's size.
  gl.PixelStorei(GL_PACK_ROW_LENGTH, static_cast<GLint>(pitch / info.bytes));
  gl.ReadPixels(area.left, area.top, area.right - area.left, area.bottom - area.top, info.channels, info.type,
                pixels);
  gl.PixelStorei(GL_PACK_ROW_LENGTH, 0);
}

void GlDevice::ClearThere(const Texture& texture, const D2D1_COLOR_F& c) {
  int order = InfoOf(texture.m_kind).order;
  // A clear writes the channels as they are stored, without the swizzle. Opaque red on Bgra8 has
  // order 1 and becomes {0, 0, 1, 1}, which lies in memory as blue 0, green 0, red 255, alpha 255.
  const float colors[][4] = {{c.r, c.g, c.b, c.a}, {c.b, c.g, c.r, c.a}, {c.a, c.a, c.a, c.a}};
  SetTarget(texture);
  TheGl().ClearBufferfv(GL_COLOR, 0, colors[order]);
}

std::shared_ptr<const Shader> GlDevice::Compile(std::string_view text) {
  Scope scope(*this);
  if (auto known = m_shaders.find(text); known != m_shaders.end()) return known->second;
  const Gl& gl = TheGl();
  auto shader = std::make_shared<Shader>();
  shader->program = gl.CreateProgram();
  for (GLuint part : {platform::Compile(gl, GL_VERTEX_SHADER, {kVertexShader}),
                      platform::Compile(gl, GL_FRAGMENT_SHADER, {kShaderHead, text, kShaderTail})}) {
    gl.AttachShader(shader->program, part);
    gl.DeleteShader(part);  // lives on with the program
  }
  gl.LinkProgram(shader->program);
  GLint isLinked = 0;
  gl.GetProgramiv(shader->program, GL_LINK_STATUS, &isLinked);
  // A text that fails isn't remembered, so the next call compiles it again.
  if (!isLinked) {
    gl.DeleteProgram(shader->program);
    throw GraphicsError{E_FAIL};
  }

  // Uniforms are set on the program in use. The units of the pictures stay with the program, so
  // Draw needn't set them again.
  gl.UseProgram(shader->program);
  constexpr GLint kUnits[kMaxInputs] = {0, 1, 2, 3, 4, 5, 6, 7};
  gl.Uniform1iv(gl.GetUniformLocation(shader->program, "Pictures"), kMaxInputs, kUnits);
  shader->places = gl.GetUniformLocation(shader->program, "Places");
  shader->corner = gl.GetUniformLocation(shader->program, "Corner");
  shader->order = gl.GetUniformLocation(shader->program, "Order");
  shader->frame = gl.GetUniformLocation(shader->program, "Frame");
  GLint blocks = 0, size = 0;
  gl.GetProgramiv(shader->program, GL_ACTIVE_UNIFORM_BLOCKS, &blocks);
  // Only the first block is looked at. Its binding is 0 unless set otherwise, which is where the
  // constructor bound m_constants. A text without a block leaves the size at 0.
  if (blocks) gl.GetActiveUniformBlockiv(shader->program, 0, GL_UNIFORM_BLOCK_DATA_SIZE, &size);
  shader->constants = static_cast<size_t>(size);
  m_shaders.emplace(text, shader);
  return shader;
}

void GlDevice::Draw(const GlDrawing& drawing) {
  Scope scope(*this);
  const Gl& gl = TheGl();
  const Shader& shader = *drawing.shader;
  const Texture& target = *drawing.target.texture;
  const RECT &area = drawing.area, &frame = drawing.frame;
  // All moves come before the loop that binds the inputs, because they bind textures themselves
  // and would push an input off its unit.
  for (auto& input : drawing.inputs) MoveToDevice(*input.texture);
  // When everything is replaced, the old rows or colour are dropped first, which saves uploading
  // or clearing what would be covered anyhow.
  if (!drawing.isBlended && SizeOf(area) == target.m_size) {  // nothing of it stays
    target.m_rows.reset();
    target.m_color.reset();
  }
  MoveToDevice(target);
  // Not before the move, which may still need the colour to fill what lies around `area`.
  target.m_color.reset();
  gl.UseProgram(shader.program);

  GLint places[kMaxInputs][4] = {};
  for (size_t i = 0; i < drawing.inputs.size(); ++i) {
    const auto& [texture, corner] = drawing.inputs[i];
    gl.ActiveTexture(static_cast<GLenum>(GL_TEXTURE0 + i));
    gl.BindTexture(GL_TEXTURE_2D, texture->m_name);
    // The corner, then the last pixel's column and row, not the size: 100 by 50 pixels at (10, 20)
    // give {10, 20, 99, 49}.
    GLint place[] = {corner.x, corner.y, static_cast<GLint>(texture->m_size.width) - 1,
                     static_cast<GLint>(texture->m_size.height) - 1};
    std::copy_n(place, 4, places[i]);
  }
  // NewName and WriteThere bind on whichever unit is active; this makes it the first again.
  gl.ActiveTexture(GL_TEXTURE0);
  gl.Uniform4iv(shader.places, static_cast<GLsizei>(drawing.inputs.size()), places[0]);
  gl.Uniform2i(shader.corner, drawing.target.corner.x, drawing.target.corner.y);
  gl.Uniform1i(shader.order, InfoOf(target.m_kind).order);
  auto real = [](LONG value) { return static_cast<GLfloat>(value); };
  gl.Uniform4f(shader.frame, real(frame.left), real(frame.top), real(frame.right), real(frame.bottom));

  // A shader may read more than it was given; that is 0.
  std::vector<BYTE> constants(std::max(shader.constants, drawing.constants.size()));
  std::copy(drawing.constants.begin(), drawing.constants.end(), constants.begin());
  if (!constants.empty())
    gl.BufferData(GL_UNIFORM_BUFFER, static_cast<GLsizeiptr>(constants.size()), constants.data(),
                  GL_STREAM_DRAW);

  SetTarget(target);
  // From the plane into the target's own pixels: an area from 110 to 210 on a target whose corner
  // is at 100 starts at 10 and is 100 wide.
  gl.Viewport(area.left - drawing.target.corner.x, area.top - drawing.target.corner.y, area.right - area.left,
              area.bottom - area.top);
  drawing.isBlended ? gl.Enable(GL_BLEND) : gl.Disable(GL_BLEND);
  // Three corners without any data: the vertex shader has to make them from their numbers, and the
  // viewport confines what is drawn.
  gl.DrawArrays(GL_TRIANGLES, 0, 3);
}

}  // namespace platform
