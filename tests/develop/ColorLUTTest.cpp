/*
 * Checks colour tables of one to eight inputs, from the layout of their nodes to the mapping of
 * whole rows of pixels. Most tests fill the nodes with values whose interpolation can be told by
 * hand, evaluate single colours and compare. The row mapper is then measured against the single
 * evaluation, so it relies on the tests before it.
 */
#include "develop/color/ColorLUT.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <random>

#include "develop/color/ColorLUTRows.h"
#include "platform/Setup.h"

namespace {

// Writes all values of a table in the order of memory, with the outputs of one node side by side.
// Strides count from the last input, so the highest one belongs to the first input, and multiplied
// by its points it gives the whole number: 2160 * 3 = 6480 for {3, 8, 9, 10} with 3 outputs. The
// table must not be empty.
template <class Value>
void FillNodes(TColorLUT<Value>& table, const std::function<Value(size_t)>& value) {
  const auto& params = table.GetParams();
  const size_t count = size_t{params.stride[params.inputs - 1]} * params.points[0];
  Value* nodes = table.GetNode({});
  for (size_t i = 0; i < count; ++i) nodes[i] = value(i);
}

TEST(ColorLUT, CountsStepsFromTheLastInput) {
  CColorLUT table({3, 8, 9, 10}, 3);
  ASSERT_FALSE(table.IsEmpty());
  // Each stride is the one before times the points of the input behind it: 3, 3 * 10, 30 * 9, 270
  // * 8. The places of inputs that do not exist stay 0.
  EXPECT_EQ(table.GetParams().stride, (std::array<uint32_t, 8>{3, 30, 270, 2160}));
  EXPECT_EQ(table.GetNode({2, 7, 8, 9}) - table.GetNode({}), 3 * 3 * 8 * 9 * 10 - 3);
}

TEST(ColorLUT, IsEmptyWhereThereIsNoSuchTable) {
  struct {
    const char* name;
    std::initializer_list<uint32_t> points;
    uint32_t outputs;
    const char16_t* message;
  } rows[] = {{"no input", {}, 3, u"Unsupported interpolation (0->3 channels)"},
              {"nine inputs", {2, 2, 2, 2, 2, 2, 2, 2, 2}, 3, u"Too many input channels (9 channels, max=8)"},
              {"many outputs", {2, 2, 2, 2}, 128, u"Unsupported interpolation (4->128 channels)"},
              {"no nodes", {8, 0, 8}, 3, u""},
              {"no outputs", {8, 8, 8}, 0, u""},
              {"beyond 32 bits", {65536, 65536}, 1, u""},
              {"far beyond", {4000000000, 4000000000, 4000000000}, 4000000000, u""}};
  for (auto& r : rows) {
    std::u16string said;
    platform::SetDebugSink([&](const std::u16string& text) { said += text; });
    EXPECT_TRUE(CColorLUT(r.points, r.outputs).IsEmpty()) << r.name;
    // The sink refers to a local text, so it has to go before that text does.
    platform::SetDebugSink(nullptr);
    // Every text starts with an empty one, hence the second condition: a row without a message
    // demands silence.
    EXPECT_TRUE(said.starts_with(r.message) && said.empty() == !*r.message) << r.name;
  }
}

// Who has nodes of his own reads them without a table of ours.
template <class Value>
void ExpectMiddle(std::array<Value, 2> nodes, Value half, Value expected) {
  const uint32_t points[] = {2};
  Value middle = 0;
  const auto params = CreateInterpolationParams<Value>(points, 1, nodes.data());
  ASSERT_TRUE(params);
  params->routine(&half, &middle, *params);
  EXPECT_FLOAT_EQ(middle, expected);
}
TEST(ColorLUT, ReadsNodesOfOthers) {
  // 32768 is half of the 16 bit scale, and half of the way from 1000 to 3000 is 2000.
  ExpectMiddle<uint16_t>({1000, 3000}, 32768, 2000);
  ExpectMiddle<float>({0.1F, 0.3F}, 0.5F, 0.2F);
}

// All that lies between nodes of a plane lies on it, too.
template <class Value>
void ExpectPlanes(double full, double tolerance) {
  const std::initializer_list<uint32_t> grids[] = {{5},
                                                   {5, 4},
                                                   {5, 4, 3},
                                                   {3, 5, 4, 3},
                                                   {2, 3, 5, 4, 3},
                                                   {2, 2, 3, 2, 4, 3},
                                                   {2, 1, 2, 3, 2, 2, 3},
                                                   {2, 2, 2, 2, 2, 3, 2, 3}};
  std::minstd_rand random(1);
  // The grids have one input more each time, since the number of inputs decides how the corners
  // are joined. The one with a single point along an input checks that such an input is left out
  // without a division by zero.
  for (auto& points : grids) {
    for (bool isTrilinear : {false, true}) {
      SCOPED_TRACE(testing::Message() << points.size() << " inputs, trilinear " << isTrilinear);
      TColorLUT<Value> table(points, 2, isTrilinear);
      ASSERT_FALSE(table.IsEmpty());
      const auto& params = table.GetParams();
      const auto inputs = static_cast<double>(points.size());
      // The first output is the mean of the inputs, the second falls along the first of them.
      FillNodes<Value>(table, [&](size_t i) {
        double sum = 0, first = 0;
        for (uint32_t input = 0; input < params.inputs; ++input) {
          // Takes the index of one input out of the running number. For {5, 4} with 2 outputs the
          // strides are 8 and 2, so value 27 has the indices 27 / 8 % 5 = 3 and 27 / 2 % 4 = 1.
          // That is 3/4 and 1/3 of the way, and being odd it is the second output, 1 - 3/4.
          const size_t index = i / params.stride[params.inputs - 1 - input] % params.points[input];
          const double place = params.domain[input] ? static_cast<double>(index) / params.domain[input] : 0;
          sum += place;
          if (input == 0) first = place;
        }
        return static_cast<Value>(full * (i % 2 ? 1 - first : sum / inputs));
      });
      for (int i = 0; i < 200; ++i) {
        Value input[8], output[2];
        double sum = 0;
        for (uint32_t k = 0; k < params.inputs; ++k) {
          // The first two rounds take the exact ends, 0 and 1 for all inputs, as random shares
          // would seldom meet them.
          const double share = i < 2 ? i : static_cast<double>(random() % 1001) / 1000;
          input[k] = static_cast<Value>(share * full);
          // An input with one node cannot change the result. It adds nothing to the sum but still
          // counts in the divisor, just as in the nodes.
          if (params.domain[k]) sum += input[k];
        }
        table.Evaluate(input, output);
        EXPECT_NEAR(output[0], sum / inputs, tolerance);
        EXPECT_NEAR(output[1], full - input[0], tolerance);
      }
    }
  }
}
TEST(ColorLUT, StaysOnPlanes) {
  // The 16 bit nodes are cut to whole levels before they are interpolated, so a few levels of
  // tolerance are needed.
  ExpectPlanes<uint16_t>(65535, 4);
  ExpectPlanes<float>(1, 1e-5);
}

// With light at the highest corner alone the ways to join the corners differ most.
TEST(ColorLUT, JoinsCornersByTheNumberOfInputs) {
  // Joining linearly along each input gives the product of the shares, while a tetrahedron gives
  // the smallest of them: 0.2 * 0.5 * 0.4 = 0.04 against 0.2 for three inputs. From four inputs
  // on, the last three form a tetrahedron and those before are joined linearly. Four give 0.2 *
  // min(0.5, 0.4, 0.8) = 0.08, and five give 0.2 * 0.5 * 0.3 even though trilinear is asked for.
  struct {
    std::initializer_list<uint32_t> points;
    bool isTrilinear;
    double value;
  } rows[] = {
      {{2}, false, 0.2},       {{2, 2}, false, 0.2 * 0.5},       {{2, 2, 2}, true, 0.2 * 0.5 * 0.4},
      {{2, 2, 2}, false, 0.2}, {{2, 2, 2, 2}, false, 0.2 * 0.4}, {{2, 2, 2, 2, 2}, true, 0.2 * 0.5 * 0.3}};
  const float inputs[] = {0.2F, 0.5F, 0.4F, 0.8F, 0.3F};
  for (auto& r : rows) {
    TColorLUT<float> floats(r.points, 1, r.isTrilinear);
    CColorLUT integers(r.points, 1, r.isTrilinear);
    // With two points per input and one output, the node where all inputs are highest has all bits
    // set, such as 7 for three inputs.
    const size_t last = (1 << r.points.size()) - 1;
    FillNodes<float>(floats, [&](size_t i) { return i == last ? 1.F : 0.F; });
    FillNodes<uint16_t>(integers, [&](size_t i) { return i == last ? 65535 : 0; });
    float value = 0;
    floats.Evaluate(inputs, &value);
    EXPECT_NEAR(value, r.value, 1e-6) << r.points.size();
    uint16_t levels[5], level = 0;
    for (int i = 0; i < 5; ++i) levels[i] = static_cast<uint16_t>(std::lrint(inputs[i] * 65535));
    integers.Evaluate(levels, &level);
    EXPECT_NEAR(level, r.value * 65535, 3) << r.points.size();
  }
}

TEST(ColorLUT, LimitsWhatLiesOutside) {
  const float kNoNumber = std::nanf("");
  for (std::initializer_list<uint32_t> points :
       {std::initializer_list<uint32_t>{4}, {4, 4}, {4, 4, 4}, {4, 4, 4, 4}}) {
    TColorLUT<float> table(points, 3);
    FillNodes<float>(table, [](size_t i) { return static_cast<float>(i); });
    // Each value is its own index, so the last node begins at 3 * 4^n - 3: for two inputs 45, with
    // 46 and 47 behind it. A NaN has to end at the first node like a number far below, never at an
    // index made from it.
    const float last = static_cast<float>(3 * std::pow(4, points.size()) - 3);
    for (auto& [input, first] : {std::pair(-1e30F, 0.F), {kNoNumber, 0.F}, {1.F, last}, {1e30F, last}}) {
      const float inputs[] = {input, input, input, input};
      float output[3];
      table.Evaluate(inputs, output);
      for (int i = 0; i < 3; ++i) EXPECT_EQ(output[i], first + static_cast<float>(i)) << points.size();
    }
  }
}

// Rows come out as pixel by pixel, whatever their length, also in place.
TEST(ColorLUT, MapsRows) {
  for (std::initializer_list<uint32_t> points :
       {std::initializer_list<uint32_t>{8, 8, 8}, {2, 9, 33}, {5, 1, 5}}) {
    CColorLUT table(points, 3);
    std::minstd_rand random(7);
    FillNodes<uint16_t>(table, [&](size_t) { return static_cast<uint16_t>(random() >> 8); });
    const ColorLUTRows rows(table);
    for (int count : {0, 1, 7, 8, 9, 10, 17, 18, 50000}) {
      // One pixel more than the row is kept in each vector, to show that nothing is written behind
      // the end.
      std::vector<Bgr24> from(count + 1), expected(count + 1);
      std::vector<Rgba64> from16(count + 1), expected16(count + 1);
      // A third of the levels are the highest one, since the upper end of a table has no next node
      // to go to.
      const auto draw = [&] { return random() % 3 ? static_cast<int>(random() >> 8 & 65535) : 65535; };
      for (int i = 0; i <= count; ++i) {
        // An 8 bit level stands for the middle of its 256 levels of 16 bits: 10 becomes 2687, and
        // narrowing gives 10 again.
        const auto widen = [](int level) { return static_cast<uint16_t>(level * 256 + 127); };
        const auto narrow = [](int level) { return static_cast<uint8_t>(level >> 8); };
        from[i] = expected[i] = {narrow(draw()), narrow(draw()), narrow(draw())};
        // The alpha holds the index of the pixel, so that a row which changes or shifts it is
        // found out.
        from16[i] = expected16[i] = {static_cast<uint16_t>(draw()), static_cast<uint16_t>(draw()),
                                     static_cast<uint16_t>(draw()), static_cast<uint16_t>(i)};
        if (i == count) break;  // behind the row
        const uint16_t input[] = {widen(from[i].red), widen(from[i].green), widen(from[i].blue)};
        uint16_t output[3];
        table.Evaluate(input, output);
        // The table speaks in red, green, blue, but the pixel begins with blue.
        expected[i] = {narrow(output[2]), narrow(output[1]), narrow(output[0])};
        // Reads and writes three neighbouring channels from red on; alpha is not touched.
        table.Evaluate(&from16[i].red, &expected16[i].red);
      }
      rows.Map(from.data(), from.data(), count);
      EXPECT_TRUE(from == expected) << count;
      rows.Map(from16.data(), from16.data(), count);
      EXPECT_TRUE(from16 == expected16) << count << " of 16 bits";
    }
  }
}

}  // namespace
