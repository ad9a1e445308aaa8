/*
 * Runs small effects of the test's own through the Direct2D effect graph and checks the pixels,
 * return codes and order of calls. A test describes an effect as a Script, Make() leaves that in
 * the static Probe::s_next, and the Probe that CreateEffect builds copies it and acts it out in
 * its callbacks. So s_next has to be set right before the effect that is to follow it is created.
 * DrawRow() then sends one row of greys through the effect. Living Probes are counted, and the
 * fixture expects none at its end.
 */
#include <functional>

#include "platform/ComObject.h"
#include "tests/platform/GraphicsTest.h"

namespace {

// Each Probe loads its own text under this one id, so an id has to be looked up per effect: where
// effects are nested, the outer and the inner shader differ but share it.
constexpr GUID kShader{1, 2, 3, {}};

class Probe;

// What an effect is to do.
struct Script {
  std::string shader = "vec4 Draw() { return Input(0); }";
  std::function<HRESULT(Probe&)> initialize = {};  // none: it draws alone
  std::function<void(Probe&)> prepare = {};
  // Node inputs are numbered below this. It is separate from the two inputs that Register()
  // declares for the effect.
  uint32_t inputs = 1;
  int reach = 0;  // how far it reads around a pixel
};

class Probe : public platform::ComObject<ID2D1EffectImpl, ID2D1DrawTransform> {
 public:
  static inline Script s_next;  // for the next one that is made
  static inline int s_alive = 0;

  // The cast picks one of the two interface bases. Each brings its own IUnknown, so a plain
  // conversion would be ambiguous.
  static HRESULT Create(IUnknown** effect) {
    *effect = static_cast<ID2D1EffectImpl*>(new Probe);
    return S_OK;
  }
  Probe() { ++s_alive; }
  ~Probe() override { --s_alive; }

  HRESULT Initialize(ID2D1EffectContext* with, ID2D1TransformGraph* on) override {
    context = ComPtr<ID2D1EffectContext>::Share(with);
    graph = ComPtr<ID2D1TransformGraph>::Share(on);
    // The result is kept, not returned: a shader that doesn't compile must not end Initialize, as
    // a test wants to see the failure later, when it draws.
    loaded = context->LoadPixelShader(kShader, reinterpret_cast<const BYTE*>(script.shader.data()),
                                      static_cast<uint32_t>(script.shader.size()));
    return script.initialize ? script.initialize(*this) : graph->SetSingleTransformNode(this);
  }
  HRESULT PrepareForRender(D2D1_CHANGE_TYPE) override {
    if (script.prepare) script.prepare(*this);
    return S_OK;
  }
  HRESULT SetGraph(ID2D1TransformGraph*) override { return E_NOTIMPL; }

  uint32_t GetInputCount() const override { return script.inputs; }
  // Asks for the same grown rectangle from each input. With a reach of 1, the output {0, 0, 3, 1}
  // needs {-1, -1, 4, 2}, which goes beyond the picture.
  HRESULT MapOutputRectToInputRects(const RECT* out, RECT* in, uint32_t count) const override {
    int r = script.reach;
    std::fill_n(in, count, RECT{out->left - r, out->top - r, out->right + r, out->bottom + r});
    return S_OK;
  }
  // The output is as large as input 0, whatever the others are, so an input that isn't there
  // doesn't shrink it.
  HRESULT MapInputRectsToOutputRect(const RECT* in, const RECT*, uint32_t, RECT* out, RECT*) override {
    *out = in[0];
    return S_OK;
  }
  HRESULT MapInvalidRect(uint32_t, RECT in, RECT* out) const override {
    *out = in;
    return S_OK;
  }
  // Runs when the node is added to a graph, so `info` is there as soon as AddNode has returned,
  // and is replaced if the node is added again.
  HRESULT SetDrawInfo(ID2D1DrawInfo* given) override {
    info = ComPtr<ID2D1DrawInfo>::Share(given);
    return info->SetPixelShader(kShader);
  }

  // A copy made at construction, so a Probe may change s_next for others while it runs its own
  // script.
  Script script = s_next;
  HRESULT loaded = E_FAIL;
  ComPtr<ID2D1EffectContext> context;
  ComPtr<ID2D1TransformGraph> graph;
  ComPtr<ID2D1DrawInfo> info;
};

class EffectGraphTest : public GraphicsTest {
 protected:
  // s_next outlives the test, and its functions may refer to locals of the test that are gone, so
  // it is emptied. The count is checked while the base class still has its members: releasing the
  // effects has to be enough to free the Probes.
  ~EffectGraphTest() override {
    Probe::s_next = {};
    EXPECT_EQ(Probe::s_alive, 0);
  }

  // The number becomes the first part of the class id, so a test can register the same Probe under
  // several ids.
  static HRESULT Register(ID2D1Factory1& factory, uint32_t number) {
    return factory.RegisterEffectFromString(
        {number, 0, 0, {}}, u"<Effect><Inputs><Input name='a'/><Input name='b'/></Inputs></Effect>", nullptr,
        0, Probe::Create);
  }
  // Registers id 1 on each call, so registering the same effect again must succeed too.
  ComPtr<ID2D1Effect> Make(const Script& script) {
    ComPtr<ID2D1Effect> effect;
    Probe::s_next = script;
    EXPECT_EQ(Register(*factory.Get(), 1), S_OK);
    EXPECT_EQ(context->CreateEffect({1, 0, 0, {}}, effect.Put()), S_OK);
    return effect;
  }
  // What the effect makes of this row of opaque greys, which is its input 0.
  std::vector<int> DrawRow(ID2D1Effect& effect, const std::vector<uint32_t>& greys) {
    std::vector<uint32_t> pixels;
    // Repeats the grey in three bytes: 20 is 0x14 and becomes 0xFF141414.
    for (uint32_t grey : greys) pixels.push_back(0xFF000000 | grey * 0x10101);
    D2D1_SIZE_U size = {static_cast<uint32_t>(greys.size()), 1};
    effect.SetInput(0, Upload(size, pixels).Get());
    ComPtr<ID2D1Image> output;
    effect.GetOutput(output.Put());
    std::vector<int> drawn;
    // Keeps the lowest byte, which is blue. For greys it stands for the other channels too.
    for (uint32_t pixel : Draw(size, output.Get())) drawn.push_back(pixel & 0xFF);
    return drawn;
  }
};

using Row = std::vector<int>;

TEST_F(EffectGraphTest, NeighboursInputsAndPlacesAreRead) {
  struct {
    const char* name;
    Script script;
    Row expected;
  } rows[] = {
      {"the neighbour",
       {.shader = "vec4 Draw() { return InputAt(0, ivec2(1, 0)); }", .reach = 1},
       {20, 30, 30}},
      {"far outside",
       {.shader = "vec4 Draw() { return InputAt(0, ivec2(-9, 5)); }", .reach = 9},
       {10, 10, 10}},
      {"nothing there",
       {.shader = "vec4 Draw() { return Input(0) + Input(1); }",
        .initialize =
            [](Probe& p) {
              // Input 1 of the node stays unconnected. It has to read as zero, so that the sum is
              // input 0 alone.
              p.graph->AddNode(&p);
              p.graph->ConnectToEffectInput(0, &p, 0);
              return p.graph->SetOutputNode(&p);
            },
        .inputs = 2},
       {10, 20, 30}},
      {"the frame",
       {.shader = "vec4 Draw() { return vec4(vec3(Frame.z * Position.x) / 127.5, 1.0); }"},
       {3, 9, 15}},
      {"constants",
       {.shader =
            "layout(std140) uniform Constants { float R, G, B; }; vec4 Draw() { return vec4(R, G, B, 1.0); }",
        .prepare =
            [](Probe& p) {
              // The floats fill R, G and B in order. 0.2 * 255 is 51, seen in the blue byte that
              // DrawRow() returns.
              float blue[] = {0, 0, 0.2f};
              p.info->SetPixelShaderConstantBuffer(reinterpret_cast<BYTE*>(blue), sizeof(blue));
            }},
       {51, 51, 51}},
      {"a table",
       {.shader = "vec4 Draw() { return vec4(Table(1, vec2(0.5, 0.0)).rgb, 1.0); }",
        .prepare =
            [](Probe& p) {
              // The shader reads at 0.5, midway between the two texels: (0 + 0.4) / 2 = 0.2, which
              // is 51. The one channel has to show up in blue as well.
              const float values[] = {0, 0.4f};
              const uint32_t size[] = {2, 1}, stride = 8;
              D2D1_RESOURCE_TEXTURE_PROPERTIES kind = {size, 2,  D2D1_BUFFER_PRECISION_32BPC_FLOAT,
                                                       1,    {}, nullptr};
              ComPtr<ID2D1ResourceTexture> table;
              p.context->CreateResourceTexture(nullptr, &kind, reinterpret_cast<const BYTE*>(values), &stride,
                                               8, table.Put());
              // Start and end are the same corner {2, 1}, so the update spans no texel.
              EXPECT_EQ(table->Update(size, size, &stride, 2, reinterpret_cast<const BYTE*>(values), 8),
                        E_INVALIDARG);
              // Slot 0 belongs to the one input. Tables come behind the inputs, and 1 is the
              // number the shader uses.
              EXPECT_EQ(p.info->SetResourceTexture(0, table.Get()), E_INVALIDARG);
              EXPECT_EQ(p.info->SetResourceTexture(1, table.Get()), S_OK);
            }},
       {51, 51, 51}},
  };
  for (auto& row : rows) EXPECT_EQ(DrawRow(*Make(row.script).Get(), {10, 20, 30}), row.expected) << row.name;
}

// The outer effect rebuilds its graph when it is prepared: the input times two, twice.
TEST_F(EffectGraphTest, EffectsAreBuiltOfOthers) {
  std::string order;
  Script inner = {.shader = "vec4 Draw() { return Input(0) * 2.0; }",
                  .prepare = [&](Probe&) { order += 'i'; }};
  Script outer = {.initialize = [](Probe&) { return S_FALSE; },  // counts as success
                  .prepare =
                      [&](Probe& p) {
                        order += 'o';
                        // Without this, nodes from an earlier preparation would still be in the
                        // graph if the effect is prepared again.
                        p.graph->Clear();
                        Probe::s_next = inner;
                        ComPtr<ID2D1TransformNode> nodes[2];
                        for (auto& node : nodes) {
                          // Released at the end of each round, so the node alone has to keep its
                          // effect alive.
                          ComPtr<ID2D1Effect> effect;
                          EXPECT_EQ(p.context->CreateEffect({1, 0, 0, {}}, effect.Put()), S_OK);
                          EXPECT_EQ(p.context->CreateTransformNodeFromEffect(effect.Get(), node.Put()), S_OK);
                          EXPECT_EQ(p.graph->AddNode(node.Get()), S_OK);
                        }
                        // Input, first node, second node, output: 10 becomes 20 and then 40.
                        EXPECT_EQ(p.graph->ConnectToEffectInput(0, nodes[0].Get(), 0), S_OK);
                        EXPECT_EQ(p.graph->ConnectNode(nodes[0].Get(), nodes[1].Get(), 0), S_OK);
                        EXPECT_EQ(p.graph->SetOutputNode(nodes[1].Get()), S_OK);
                      }};
  auto effect = Make(outer);
  EXPECT_EQ(DrawRow(*effect.Get(), {10, 20, 30}), Row({40, 80, 120}));
  // The inner effects are prepared after the outer one, since they don't exist before it has run.
  EXPECT_EQ(order, "oii");
  // The same effect must follow its new input and not repeat the earlier picture. 60 * 4 = 240
  // still fits a channel.
  EXPECT_EQ(DrawRow(*effect.Get(), {1, 2, 60}), Row({4, 8, 240}));

  // In a row they do the same.
  auto first = Make(inner), second = Make(inner);
  first->SetInput(0, Upload({1, 1}, {0xFF0A0A0A}).Get());
  ComPtr<ID2D1Image> middle, end;
  first->GetOutput(middle.Put());
  second->SetInput(0, middle.Get());
  second->GetOutput(end.Put());
  EXPECT_EQ(Draw({1, 1}, end.Get())[0], 0xFF282828);
}

TEST_F(EffectGraphTest, WhatCannotBeIsRefused) {
  Make({.initialize = [&](Probe& p) {
    ComPtr<ID2D1TransformNode> stranger(new Probe);
    EXPECT_EQ(p.graph->AddNode(nullptr), E_INVALIDARG);
    EXPECT_EQ(p.graph->AddNode(&p), S_OK);
    ID2D1DrawInfo* first = p.info.Get();
    EXPECT_EQ(p.graph->AddNode(&p), E_INVALIDARG);
    // The effect has inputs 0 and 1 and the Probe has input 0, so 2 and 1 are the first numbers
    // too large.
    EXPECT_EQ(p.graph->ConnectToEffectInput(2, &p, 0), E_INVALIDARG);
    EXPECT_EQ(p.graph->ConnectToEffectInput(0, &p, 1), E_INVALIDARG);
    EXPECT_EQ(p.graph->ConnectNode(stranger.Get(), &p, 0), E_INVALIDARG);
    EXPECT_EQ(p.graph->SetOutputNode(stranger.Get()), E_INVALIDARG);
    EXPECT_EQ(p.graph->SetOutputNode(nullptr), E_INVALIDARG);
    EXPECT_EQ(p.info->SetPixelShader({9, 9, 9, {}}), E_INVALIDARG);
    EXPECT_EQ(p.info->SetInputDescription(1, {}), E_INVALIDARG);
    // Holds the old object, so that the new one can't get the same address, which would spoil the
    // comparison with `first`.
    ComPtr<ID2D1DrawInfo> kept = p.info;
    p.graph->Clear();
    EXPECT_EQ(p.graph->AddNode(&p), S_OK);
    EXPECT_NE(p.info.Get(), first);      // a new one, and at once
    return Register(*factory.Get(), 2);  // while the effect is made
  }});
}

TEST_F(EffectGraphTest, AFailureIsKeptUntilTheDrawingEnds) {
  HRESULT loaded = S_OK;
  auto remember = [&](Probe& p) {
    loaded = p.loaded;
    return S_OK;
  };
  // Initialize returns S_OK despite the shader, so Make() passes and the failure has to come out
  // in the drawing.
  auto broken = Make({.shader = "vec4 Draw() { return nonsense; }", .initialize = remember});
  EXPECT_TRUE(FAILED(loaded));
  // A circle inside one graph: the node is its own input. `itself` below closes one between
  // effects, through its output image.
  auto circle = Make({.initialize = [](Probe& p) {
    p.graph->AddNode(&p);
    p.graph->ConnectNode(&p, &p, 0);
    return p.graph->SetOutputNode(&p);
  }});
  auto itself = Make({});
  ComPtr<ID2D1Image> outputs[3];
  broken->GetOutput(outputs[0].Put());
  circle->GetOutput(outputs[1].Put());
  itself->GetOutput(outputs[2].Put());
  itself->SetInput(0, outputs[2].Get());
  auto target = Upload({1, 1}, {0});
  for (auto& output : outputs) {
    context->BeginDraw();
    context->SetTarget(target.Get());
    context->DrawImage(output.Get());
    // A later call that would succeed must not wipe out the failure. Flush reports it and leaves
    // it for EndDraw, which reports it once more and forgets it, so the second EndDraw succeeds.
    context->Clear();
    EXPECT_TRUE(FAILED(context->Flush()));
    EXPECT_TRUE(FAILED(context->EndDraw()));
    EXPECT_EQ(context->EndDraw(), S_OK);
  }
  // With the circle opened, the same effect has to draw again: the failure isn't remembered in it.
  itself->SetInput(0, nullptr);
  EXPECT_EQ(DrawRow(*itself.Get(), {7}), Row({7}));
}

}  // namespace
