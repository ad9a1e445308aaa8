/*
 * Draws an image, be it a bitmap or the output of nested effects, on a texture. AddImage follows
 * the image down to its bitmaps and puts the nodes that draw something into one list, inputs
 * first, working out each picture's frame on the way. DrawOn then passes over that list twice:
 * backwards, to find which part of each picture is needed, and forwards, to draw those parts and
 * let go of textures without readers left. Both passes rest on the order of the list. Graphs that
 * can't be drawn end in a GraphicsError.
 */
#include "platform/graphics/EffectGraph.h"

#include <algorithm>
#include <functional>

#include "platform/graphics/Effects.h"
#include "platform/graphics/Frames.h"
#include "platform/graphics/GraphicsBitmap.h"
#include "platform/graphics/MemoryDrawing.h"
#include "platform/graphics/ShaderText.h"

namespace platform {
namespace {

// One picture on the way: a bitmap, or what a node draws from others before it.
struct Step {
  TransformGraph::Node node;
  // Places in m_steps, each smaller than this step's own.
  std::vector<size_t> inputs;
  RECT frame = {};             // all of the picture
  RECT wanted = {};            // what the steps behind it need
  int readers = 0;             // that are still to come
  bool isReadInMemory = true;  // by all of them, and bytes are enough
  TextureRef texture;          // once it is drawn
  POINT corner = {};           // where that lies
};

// Serves a single drawing: the reader counts, wanted areas and textures in its steps are used up
// by DrawOn.
class Drawing {
 public:
  explicit Drawing(GlDevice& device) : m_device(device) {}

  // All graphs become one list, in which a step stands behind those that it reads.
  size_t AddImage(ID2D1Image* image);
  void DrawOn(size_t output, const Texture& target, const RECT& part);

 private:
  using InputSteps = std::function<size_t(size_t input)>;
  // Marks in place of a step's number: not reached yet, and reached but still waiting for its
  // inputs. Meeting an open one again means a cycle.
  static constexpr size_t kUnknown = SIZE_MAX, kOpen = SIZE_MAX - 1;
  // Bounds the recursion through effects, so that a very long chain fails with E_INVALIDARG
  // instead of running out of stack.
  static constexpr int kDeepest = 1000;

  size_t AddBitmap(const TextureRef& texture, const RECT& frame);
  size_t AddEffect(Effect& effect, const InputSteps& inputs);
  size_t AddNode(const TransformGraph& graph, size_t index, std::vector<size_t>& known,
                 const InputSteps& inputs);
  void FindFrame(Step& step);
  RECT FittedToDevice(const RECT& wanted) const;
  void FindWanted(size_t output, const RECT& target);
  void Draw(const Step& step, const Texture& target, POINT corner, bool isBlended);
  const TextureRef& Nothing();
  bool IsForMemory(const Step& step) const { return m_device.IsSoftware() && step.node.inMemory; }

  GlDevice& m_device;
  std::vector<Step> m_steps;
  std::map<const void*, size_t> m_images;  // bitmaps and effects that have been reached
  // Kept apart from m_images, since an effect inside another's graph can be reached several times
  // with different inputs, yet is prepared once.
  std::vector<const Effect*> m_prepared;
  TextureRef m_nothing;
  int m_depth = 0;
};

// Stands for inputs without a picture.
const TextureRef& Drawing::Nothing() {
  if (!m_nothing) {
    m_nothing = m_device.NewTexture({1, 1}, TexelKind::Bgra8);
    m_device.Clear(*m_nothing, {});
  }
  return m_nothing;
}

// A step that has its texture from the start counts as drawn, so both passes skip it.
size_t Drawing::AddBitmap(const TextureRef& texture, const RECT& frame) {
  m_steps.push_back({.frame = frame, .texture = texture});
  return m_steps.size() - 1;
}

size_t Drawing::AddImage(ID2D1Image* image) {
  // The empty frame keeps this picture from ever being wanted.
  if (!image) return AddBitmap(Nothing(), {});
  auto* output = dynamic_cast<EffectOutput*>(image);
  auto* bitmap = dynamic_cast<GraphicsBitmap*>(image);
  if (!output && (!bitmap || !bitmap->GetTexture())) throw GraphicsError{E_INVALIDARG};
  // The effect is the key, not its output object, so whatever reads the effect shares one step.
  const void* key = output ? static_cast<const void*>(&output->GetEffect()) : bitmap;
  if (auto known = m_images.find(key); known != m_images.end()) {
    if (known->second == kOpen) throw GraphicsError{E_INVALIDARG};  // an effect that reads itself
    return known->second;
  }
  if (bitmap) return m_images[key] = AddBitmap(bitmap->GetTexture(), bitmap->GetTexture()->GetRect());
  // Has to be set before the inputs are followed, or a cycle would go unnoticed until the depth
  // ran out.
  m_images[key] = kOpen;
  Effect& effect = output->GetEffect();
  size_t step = AddEffect(effect, [&](size_t input) { return AddImage(effect.GetInput(input)); });
  return m_images[key] = step;
}

size_t Drawing::AddEffect(Effect& effect, const InputSteps& inputs) {
  if (m_depth == kDeepest) throw GraphicsError{E_INVALIDARG};
  ++m_depth;
  if (std::find(m_prepared.begin(), m_prepared.end(), &effect) == m_prepared.end()) {
    m_prepared.push_back(&effect);
    effect.Prepare();
  }
  const TransformGraph& graph = effect.GetGraph();
  // An output number equal to the count of nodes means that no output was set.
  if (graph.GetOutput() == graph.GetNodes().size()) throw GraphicsError{E_FAIL};
  // Made anew for each call, because the same inner effect gives other pictures when its inputs
  // differ.
  std::vector<size_t> known(graph.GetNodes().size(), kUnknown);
  size_t step = AddNode(graph, graph.GetOutput(), known, inputs);
  --m_depth;
  return step;
}

size_t Drawing::AddNode(const TransformGraph& graph, size_t index, std::vector<size_t>& known,
                        const InputSteps& inputs) {
  if (known[index] == kOpen) throw GraphicsError{E_INVALIDARG};  // a node that reads itself
  if (known[index] != kUnknown) return known[index];
  known[index] = kOpen;
  const TransformGraph::Node& node = graph.GetNodes()[index];
  // Finds the step behind one of this node's inputs: a picture from outside the graph, another
  // node, or nothing.
  InputSteps read = [&](size_t i) {
    using From = TransformGraph::Input::From;
    const TransformGraph::Input& input = node.inputs[i];
    if (input.from == From::EffectInput) return inputs(input.number);
    return input.from == From::Node ? AddNode(graph, input.number, known, inputs) : AddImage(nullptr);
  };
  // An inner effect adds its own steps to the same list; when it asks for an input, it gets what
  // this node reads there.
  if (node.effect) return known[index] = AddEffect(*node.effect.Get(), read);
  // Such a node draws nothing, so its readers are led straight to the step of its input 0.
  if (node.passing && node.passing->PassesInputOn()) return known[index] = read(0);

  Step step = {.node = node};
  // Inputs add their steps first, which gives the list its order.
  for (size_t i = 0; i < node.inputs.size(); ++i) step.inputs.push_back(read(i));
  FindFrame(step);
  m_steps.push_back(std::move(step));
  return known[index] = m_steps.size() - 1;
}

void Drawing::FindFrame(Step& step) {
  // The opaque rectangles stay empty, so no input is claimed to be opaque.
  std::vector<RECT> frames, opaque(step.inputs.size());
  for (size_t input : step.inputs) frames.push_back(m_steps[input].frame);
  RECT opaqueFrame;
  if (step.node.own) {
    // A node that computes its picture itself needs at least one input, and its result is as large
    // as that.
    step.frame = frames[0];
  } else {
    Check(step.node.transform->MapInputRectsToOutputRect(
        frames.data(), opaque.data(), static_cast<uint32_t>(frames.size()), &step.frame, &opaqueFrame));
  }
}

// A picture as large as the device allows ends a little farther when it was made smaller and large again.
// Nobody misses these few pixels; a picture without more of them would be wrong.
RECT Drawing::FittedToDevice(const RECT& wanted) const {
  // With a largest size of 1000, few is 10: from -2 to 1003 is 1005 long and ends at 998 instead,
  // while a length of 1011 stays as it is.
  const auto largest = static_cast<LONG>(m_device.GetMaxSize()), few = largest / 100;
  auto fitted = [&](LONG first, LONG end) {
    return end - first <= largest + few ? std::min(end, first + largest) : end;
  };
  return {wanted.left, wanted.top, fitted(wanted.left, wanted.right), fitted(wanted.top, wanted.bottom)};
}

void Drawing::FindWanted(size_t output, const RECT& target) {
  m_steps[output].wanted = Common(m_steps[output].frame, target);
  // From the back, all readers of a step have added their areas before the step passes its own
  // needs on.
  for (auto step = m_steps.rbegin(); step != m_steps.rend(); ++step) {
    if (IsRectEmpty(&step->wanted) || step->texture) continue;
    std::vector<RECT> areas(step->inputs.size());
    step->wanted = FittedToDevice(step->node.own ? step->frame : step->wanted);
    if (step->node.own) {
      areas[0] = step->frame;
    } else {
      Check(step->node.transform->MapOutputRectToInputRects(&step->wanted, areas.data(),
                                                            static_cast<uint32_t>(areas.size())));
    }
    for (size_t i = 0; i < areas.size(); ++i) {
      Step& input = m_steps[step->inputs[i]];
      // Counts places, not steps: who reads a picture twice counts twice, and DrawOn counts down
      // in the same way.
      ++input.readers;
      // One reader that needs a shader or more than bytes settles it for the picture.
      input.isReadInMemory = input.isReadInMemory && IsForMemory(*step) && step->node.inMemory->IsForBytes();
      if (!IsRectEmpty(&input.frame)) input.wanted = Joined(input.wanted, Nearest(areas[i], input.frame));
    }
  }
}

void Drawing::DrawOn(size_t output, const Texture& target, const RECT& part) {
  const RECT shown = Common(target.GetRect(), part);
  FindWanted(output, shown);
  Step& last = m_steps[output];
  if (IsRectEmpty(&last.wanted)) return;
  for (Step& step : m_steps) {
    if (step.texture || IsRectEmpty(&step.wanted)) continue;
    // What computes its picture itself makes all of it.
    bool fits =
        !step.node.own || (target.IsBlank() && step.wanted == target.GetRect() && step.wanted == shown);
    // The last picture goes straight onto the target where it can, which saves a texture and the
    // copy below. Places in picture and target are the same, hence the corner 0, 0.
    if (&step == &last && fits) return Draw(step, target, {0, 0}, !target.IsBlank());
    // An input that was never drawn, because nothing of it is wanted, has no texture and makes
    // this false.
    const bool isFromBytes = std::all_of(step.inputs.begin(), step.inputs.end(), [&](size_t input) {
      const TextureRef& read = m_steps[input].texture;
      return read && read->GetKind() == TexelKind::Bgra8;
    });
    // Row loops take bytes. On the way to bytes a shader's picture may be of them, too.
    const bool isOfBytes = m_device.IsSoftware() && step.isReadInMemory &&
                           (target.GetKind() == TexelKind::Bgra8 || (IsForMemory(step) && isFromBytes));
    // Only the wanted part gets a texture: for 40, 30 to 140, 90 it is 100 by 60, with its corner
    // at 40, 30. Where bytes won't do, 16 bits a channel keep rounding small between steps.
    TextureRef texture =
        m_device.NewTexture(SizeOf(step.wanted), isOfBytes ? TexelKind::Bgra8 : TexelKind::Rgba16);
    Draw(step, *texture, {step.wanted.left, step.wanted.top}, false);
    step.texture = std::move(texture);
    step.corner = {step.wanted.left, step.wanted.top};
    for (size_t input : step.inputs)
      if (--m_steps[input].readers == 0) m_steps[input].texture.reset();
  }
  // Comes here when the image is a bare bitmap, or when its last node computes all of its picture
  // and that doesn't match the target.
  PlacedTexture picture = {last.texture.get(), last.corner};
  m_device.Draw({.shader = m_device.Compile(kCopyShader).get(),
                 .inputs = {&picture, 1},
                 .frame = last.frame,
                 .area = Common(last.wanted, shown),
                 .target = {&target, {0, 0}},
                 .isBlended = !target.IsBlank()});
}

void Drawing::Draw(const Step& step, const Texture& target, POINT corner, bool isBlended) {
  std::vector<PlacedTexture> inputs;
  for (size_t input : step.inputs) {
    const Step& read = m_steps[input];
    inputs.push_back({read.texture ? read.texture.get() : Nothing().get(), read.corner});
  }
  // Gets neither corner nor blending, so DrawOn must hand it a target that is blank and exactly as
  // large as the picture.
  if (step.node.own) return step.node.own->Draw(m_device, *inputs[0].texture, target);

  const DrawInfo& info = *step.node.info.Get();
  if (!info.GetShader()) throw GraphicsError{E_FAIL};
  for (auto& [index, table] : info.GetTables()) {
    // Tables take the input slots that the shader expects. With one picture and a table at 2, the
    // list grows to three and slot 1 holds the empty picture.
    inputs.resize(std::max<size_t>(inputs.size(), index + 1), {Nothing().get(), {}});
    inputs[index].texture = table->GetTexture().get();
  }
  const GlDrawing drawing = {.shader = info.GetShader(),
                             .inputs = inputs,
                             .constants = info.GetConstants(),
                             .frame = step.frame,
                             .area = step.wanted,
                             .target = {&target, corner},
                             .isBlended = isBlended};
  // Row loops can't blend here, and they may decline by returning false; the shader then draws the
  // same thing.
  if (!isBlended && IsForMemory(step) && step.node.inMemory->DrawInMemory(m_device, drawing)) return;
  m_device.Draw(drawing);
}

}  // namespace

void DrawImageOn(GlDevice& device, ID2D1Image* image, const Texture& target, const RECT& part) {
  // Declared before the drawing, so that the drawing's textures are released while the scope still
  // holds, also when an error is thrown.
  GlDevice::Scope scope(device);
  Drawing drawing(device);
  drawing.DrawOn(drawing.AddImage(image), target, part);
}

}  // namespace platform
