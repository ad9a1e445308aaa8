/*
 * Makes effects from registered classes and keeps the graph of nodes that says how each is drawn;
 * nothing is drawn here. An Effect finds its class by id, has it create the implementation, and
 * lets that fill a TransformGraph with the help of an EffectContext. The context loads shaders and
 * makes textures, which a node's DrawInfo then refers to. So a shader has to be loaded before
 * SetPixelShader names it, and a node added before it can be connected or made the output.
 */
#include "platform/graphics/Effects.h"

#include <algorithm>

#include "platform/graphics/BlendEffects.h"
#include "platform/graphics/BlurEffects.h"
#include "platform/graphics/ColorEffects.h"
#include "platform/graphics/GraphEffects.h"
#include "platform/graphics/GraphicsBitmap.h"
#include "platform/graphics/MemoryDrawing.h"
#include "platform/graphics/PlacedPicture.h"

namespace platform {
namespace {

// Another effect as a node.
class EffectNode : public ComObject<ID2D1TransformNode> {
 public:
  explicit EffectNode(ComPtr<Effect> effect) : m_effect(std::move(effect)) {}
  uint32_t GetInputCount() const override { return m_effect->GetInputCount(); }
  const ComPtr<Effect>& GetEffect() const { return m_effect; }

 private:
  ComPtr<Effect> m_effect;
};

TexelKind KindOf(const D2D1_RESOURCE_TEXTURE_PROPERTIES& properties) {
  bool isFloat = properties.bufferPrecision == D2D1_BUFFER_PRECISION_32BPC_FLOAT;
  if (isFloat && properties.channelDepth == 1) return TexelKind::Float1;
  if (isFloat && properties.channelDepth == 4) return TexelKind::Float4;
  if (properties.bufferPrecision == D2D1_BUFFER_PRECISION_8BPC_UNORM && properties.channelDepth == 4)
    return TexelKind::Rgba8;
  throw GraphicsError{E_INVALIDARG};
}

}  // namespace

EffectClasses::EffectClasses() {
  Register(CLSID_D2D12DAffineTransform, Describe2DAffineTransform());
  Register(CLSID_D2D1ArithmeticComposite, DescribeArithmeticComposite());
  Register(CLSID_D2D1Blend, DescribeBlend());
  Register(CLSID_D2D1Border, DescribeBorder());
  Register(CLSID_D2D1Composite, DescribeComposite());
  Register(CLSID_D2D1DirectionalBlur, DescribeDirectionalBlur());
  Register(CLSID_D2D1DiscreteTransfer, DescribeDiscreteTransfer());
  Register(CLSID_D2D1GaussianBlur, DescribeGaussianBlur());
  Register(CLSID_D2D1Premultiply, DescribePremultiply());
  Register(CLSID_D2D1Scale, DescribeScale());
  Register(CLSID_D2D1Saturation, DescribeSaturation());
  Register(CLSID_D2D1TableTransfer, DescribeTableTransfer());
  Register(kPlacedPicture, DescribePlacedPicture());
}

// Registering an id again replaces its class for effects made later; those that exist keep the
// copy they took.
void EffectClasses::Register(const GUID& id, EffectClass effect) {
  std::lock_guard guard(m_lock);
  for (Row& row : m_rows)
    if (row.id == id) return void(row.effect = std::move(effect));
  m_rows.push_back({id, std::move(effect)});
}

// Returns a copy, because another thread may replace the row or make the vector move once the lock
// is released.
EffectClass EffectClasses::Find(const GUID& id) const {
  std::lock_guard guard(m_lock);
  for (const Row& row : m_rows)
    if (row.id == id) return row.effect;
  throw GraphicsError{E_INVALIDARG};
}

ResourceTexture::ResourceTexture(GlDevice& device, const D2D1_RESOURCE_TEXTURE_PROPERTIES& properties)
    : m_device(device) {
  // Checked first, because the next line reads a second extent.
  if (properties.dimensions != 2) throw GraphicsError{E_INVALIDARG};
  m_texture = device.NewTexture({properties.extents[0], properties.extents[1]}, KindOf(properties));
}

HRESULT ResourceTexture::Update(const uint32_t* minimumExtents, const uint32_t* maximumExtents,
                                const uint32_t* strides, uint32_t dimensions, const BYTE* data,
                                uint32_t size) {
  D2D1_SIZE_U own = m_texture->GetSize();
  size_t row = own.width * BytesOf(m_texture->GetKind());
  bool isWhole = dimensions == 2 && data && !minimumExtents[0] && !minimumExtents[1] &&
                 maximumExtents[0] == own.width && maximumExtents[1] == own.height;
  // The last row needs no padding: at 4 by 3 texels of 4 bytes and a stride of 20, 20 * 2 + 16 =
  // 56 bytes are enough. The stride is widened first so that the product isn't cut to 32 bits
  // where size_t is wider.
  if (!isWhole || strides[0] < row || size < size_t{strides[0]} * (own.height - 1) + row) return E_INVALIDARG;
  return Answer([&] {
    RECT all = {0, 0, static_cast<LONG>(own.width), static_cast<LONG>(own.height)};
    m_device.Write(*m_texture, all, data, strides[0]);
  });
}

HRESULT EffectContext::CreateEffect(const GUID& effectId, ID2D1Effect** effect) {
  *effect = nullptr;
  return Answer([&] { *effect = new Effect(m_home, effectId); });
}

HRESULT EffectContext::CreateTransformNodeFromEffect(ID2D1Effect* effect, ID2D1TransformNode** node) {
  *node = nullptr;
  auto* inner = dynamic_cast<Effect*>(effect);
  if (!inner) return E_INVALIDARG;
  *node = new EffectNode(ComPtr<Effect>::Share(inner));
  return S_OK;
}

HRESULT EffectContext::LoadPixelShader(const GUID& shaderId, const BYTE* shader, uint32_t size) {
  return Answer([&] {
    // Compiling comes first, so that if it throws, the shader loaded earlier under this id stays.
    // A DrawInfo that already took the earlier one shares it and keeps it until SetPixelShader is
    // called again.
    auto compiled = m_home.device.Compile({reinterpret_cast<const char*>(shader), size});
    std::erase_if(m_shaders, [&](const Loaded& loaded) { return loaded.id == shaderId; });
    m_shaders.push_back({shaderId, std::move(compiled)});
  });
}

HRESULT EffectContext::CreateResourceTexture(const GUID*, const D2D1_RESOURCE_TEXTURE_PROPERTIES* properties,
                                             const BYTE* data, const uint32_t* strides, uint32_t size,
                                             ID2D1ResourceTexture** texture) {
  *texture = nullptr;
  return Answer([&] {
    ComPtr<ResourceTexture> made(new ResourceTexture(m_home.device, *properties));
    constexpr uint32_t kFirst[] = {0, 0};
    if (data) Check(made->Update(kFirst, properties->extents, strides, 2, data, size));
    *texture = made.Detach();
  });
}

std::shared_ptr<const Shader> EffectContext::FindShader(const GUID& id) const {
  for (const Loaded& loaded : m_shaders)
    if (loaded.id == id) return loaded.shader;
  return nullptr;
}

HRESULT DrawInfo::SetPixelShaderConstantBuffer(const BYTE* buffer, uint32_t size) {
  // Null is accepted with size 0 and empties the constants. Otherwise the bytes are copied in
  // place of all earlier ones, so the caller may reuse the buffer.
  if (!buffer && size) return E_INVALIDARG;
  return Answer([&] { m_constants.assign(buffer, buffer + size); });
}

HRESULT DrawInfo::SetPixelShader(const GUID& shaderId, D2D1_PIXEL_OPTIONS) {
  auto shader = m_context->FindShader(shaderId);
  if (!shader) return E_INVALIDARG;
  m_shader = std::move(shader);
  return S_OK;
}

// Shaders themselves say how they read.
HRESULT DrawInfo::SetInputDescription(uint32_t index, D2D1_INPUT_DESCRIPTION) {
  return index < m_inputs ? S_OK : E_INVALIDARG;
}

HRESULT DrawInfo::SetResourceTexture(uint32_t index, ID2D1ResourceTexture* texture) {
  auto* table = dynamic_cast<ResourceTexture*>(texture);
  // Tables share their numbers with the inputs and come after them: with 2 inputs, 0 and 1 are
  // refused and 2 is the first that a table can have.
  if (!table || index < m_inputs || index >= GlDevice::kMaxInputs) return E_INVALIDARG;
  return Answer([&] { m_tables[index] = ComPtr<ResourceTexture>::Share(table); });
}

// Gives the nodes' count for a node that isn't in the graph, null included, so callers must test
// the result before they use it as an index.
size_t TransformGraph::Find(const ID2D1TransformNode* node) const {
  auto found =
      std::find_if(m_nodes.begin(), m_nodes.end(), [&](const Node& n) { return n.node.Get() == node; });
  return static_cast<size_t>(found - m_nodes.begin());
}

HRESULT TransformGraph::AddNode(ID2D1TransformNode* node) {
  if (!node || Find(node) < m_nodes.size() || node->GetInputCount() > GlDevice::kMaxInputs)
    return E_INVALIDARG;
  return Answer([&] {
    Node added = {.node = ComPtr<ID2D1TransformNode>::Share(node)};
    added.inputs.resize(node->GetInputCount());
    added.own = dynamic_cast<OwnDrawing*>(node);
    added.passing = dynamic_cast<PassingNode*>(node);
    added.inMemory = dynamic_cast<MemoryDrawing*>(node);
    if (auto* inner = dynamic_cast<EffectNode*>(node)) added.effect = inner->GetEffect();
    // What is left must offer ID2D1DrawTransform. If it doesn't, or refuses its DrawInfo, this
    // ends before the graph has changed.
    if (!added.own && !added.effect) {
      Check(node->QueryInterface(ID2D1DrawTransform::kIid, added.transform.PutVoid()));
      added.info = ComPtr<DrawInfo>(new DrawInfo(m_context, node->GetInputCount()));
      Check(added.transform->SetDrawInfo(added.info.Get()));
    }
    // No output is stored as the nodes' count, which grows with each node. In an empty graph
    // m_output is 0; after the first node it must become 1, or it would name that node. Once
    // SetOutputNode has chosen 0, a second node leaves it at 0.
    const bool hasOutput = m_output < m_nodes.size();
    m_nodes.push_back(std::move(added));  // may throw, and then nothing has changed
    if (!hasOutput) m_output = m_nodes.size();
  });
}

HRESULT TransformGraph::SetSingleTransformNode(ID2D1TransformNode* node) {
  Clear();
  HRESULT result = AddNode(node);
  if (FAILED(result)) return result;
  // Inputs pair up by number as far as both sides go: a node with 3 in an effect with 2 keeps its
  // third unconnected.
  for (uint32_t i = 0; i < std::min(node->GetInputCount(), m_effectInputs); ++i)
    ConnectToEffectInput(i, node, i);
  return SetOutputNode(node);
}

HRESULT TransformGraph::SetOutputNode(ID2D1TransformNode* node) {
  size_t index = Find(node);
  if (index == m_nodes.size()) return E_INVALIDARG;
  m_output = index;
  return S_OK;
}

HRESULT TransformGraph::Connect(ID2D1TransformNode* node, uint32_t nodeInput, Input input) {
  size_t index = Find(node);
  if (index == m_nodes.size() || nodeInput >= m_nodes[index].inputs.size()) return E_INVALIDARG;
  m_nodes[index].inputs[nodeInput] = input;
  return S_OK;
}

HRESULT TransformGraph::ConnectNode(ID2D1TransformNode* from, ID2D1TransformNode* to, uint32_t toInput) {
  // Connections name nodes by their place, which holds because nodes leave only all together, in
  // Clear.
  size_t source = Find(from);
  return source < m_nodes.size() ? Connect(to, toInput, {Input::From::Node, source}) : E_INVALIDARG;
}

HRESULT TransformGraph::ConnectToEffectInput(uint32_t effectInput, ID2D1TransformNode* node,
                                             uint32_t nodeInput) {
  if (effectInput >= m_effectInputs) return E_INVALIDARG;
  return Connect(node, nodeInput, {Input::From::EffectInput, effectInput});
}

void TransformGraph::Clear() {
  // Nodes may hold this graph and call it while they go.
  auto nodes = std::exchange(m_nodes, {});
  // With no nodes, 0 equals their count and so means no output. The nodes taken out are released
  // only after this.
  m_output = 0;
}

// m_inputs is sized from m_class, so m_class has to stay declared before it.
Effect::Effect(const EffectHome& home, const GUID& id)
    : m_class(home.classes->Find(id)), m_inputs(m_class.inputs) {
  ComPtr<EffectContext> context(new EffectContext(home));
  m_graph = ComPtr<TransformGraph>(new TransformGraph(context, m_class.inputs));
  ComPtr<IUnknown> object;
  Check(m_class.create(object.Put()));
  Check(object->QueryInterface(ID2D1EffectImpl::kIid, m_impl.PutVoid()));
  HRESULT result = m_impl->Initialize(context.Get(), m_graph.Get());
  // The destructor doesn't run when a constructor throws, so nodes that hold this graph must be
  // let go here, or they and the graph would keep each other alive.
  if (FAILED(result)) m_graph->Clear();
  Check(result);
}

// An effect may be a node of its own graph, and keep that.
Effect::~Effect() { m_graph->Clear(); }

HRESULT Effect::SetValue(uint32_t index, D2D1_PROPERTY_TYPE, const BYTE* data, uint32_t size) {
  if (index >= m_class.properties.size() || !data) return E_INVALIDARG;
  return m_class.properties[index].setFunction(m_impl.Get(), data, size);
}

HRESULT Effect::GetValue(uint32_t index, D2D1_PROPERTY_TYPE, BYTE* data, uint32_t size) const {
  if (index >= m_class.properties.size()) return E_INVALIDARG;
  return m_class.properties[index].getFunction(m_impl.Get(), data, size, nullptr);
}

void Effect::SetInput(uint32_t index, ID2D1Image* image, BOOL) {
  if (index < m_inputs.size()) m_inputs[index] = ComPtr<ID2D1Image>::Share(image);
}

// The image refers to the effect and holds no picture, so values and inputs set after this call
// still count when it is drawn.
void Effect::GetOutput(ID2D1Image** image) const {
  *image = new EffectOutput(ComPtr<Effect>::Share(const_cast<Effect*>(this)));
}

}  // namespace platform
