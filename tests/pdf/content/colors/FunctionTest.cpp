#include "pdf/content/colors/Function.h"
#include "pdf/core/Dom.h"
#include "pdf/core/objects/ValueConversions.h"

#include "TestTools.h"

using namespace QV;
using namespace QV::PDF;

namespace {

class Function : public ::testing::Test {
protected:
    IArray* Numbers(std::vector<double> numbers) { return MakeNumberArray(make_, numbers); }
    IDictionary* MakeExponential(double end, double exponent)
    {
        IDictionary* function = make_.MakeDictionary();
        function->Set("FunctionType", make_.MakeNumber(2));
        function->Set("C1", Numbers({end}));
        function->Set("N", make_.MakeNumber(exponent));
        return function;
    }
    IStreamObject* MakeStream(double type, std::string_view data)
    {
        IStreamObject* function = make_.MakeStream(Tools::MakeStream(data));
        function->Set("FunctionType", make_.MakeNumber(type));
        return function;
    }
    /// Empty when the function can't answer.
    static FunctionNumbers Evaluate(IObject* object, FunctionNumbers inputs)
    {
        const auto function = CPDFFunction::Create(object);
        FunctionNumbers outputs;
        return function && function->Evaluate(inputs, outputs) ? outputs : FunctionNumbers();
    }

    CDom dom_;
    CObjectStorage& make_ = dom_.GetObjectStorage();
};

} // namespace

TEST_F(Function, Programs)
{
    const struct {
        const char* program;
        FunctionNumbers inputs, outputs;
    } cases[] = {
        {"{2 exch sub}", {0.5}, {1.5}},
        {"{dup 0.5 gt {pop 1} {2 mul} ifelse}", {0.7f}, {1}},
        {"{dup 0.5 gt{pop 1}{2 mul}ifelse}", {0.25}, {0.5}},
        // "not" turns results of comparisons, and the bits of numbers.
        {"{dup 5 gt not {pop 7} if}", {1}, {7}},
        {"{1 not exch pop}", {1}, {-2}},
        {"{3 1 roll}", {1, 2, 3}, {3, 1, 2}},
        {"{3 -1 roll}", {1, 2, 3}, {2, 3, 1}},
        {"{2 copy 1 index}", {1, 2}, {1, 2, 1, 2, 1}},
        {"{-7.5 round -7.9 cvi -2.7 truncate 1 -1 bitshift 1 3 bitshift}", {0}, {0, -7, -7, -2, 0, 8}},
        {"{0 1 atan 1 0 atan -1 0 atan}", {9}, {9, 0, 90, 270}},
        {"{-7 2 idiv -7 2 mod 2 10 exp}", {9}, {9, -3, -1, 1024}},
        {"{1 % 2 add\n add}", {1}, {2}},
        // What is unknown does nothing, what breaks off ends there.
        {"{1 Strange add", {1}, {2}},
        {"{1 0 idiv}", {1}, {}},
        {"{add}", {1}, {}},
        {"{1 index}", {1}, {}},
        {"no program", {1}, {}},
    };
    for (const auto& [program, inputs, outputs] : cases)
        EXPECT_EQ(Evaluate(MakeStream(4, program), inputs), outputs) << program;
    IStreamObject* limited = MakeStream(4, "{1 0 div}");
    limited->Set("Range", Numbers({0, 1, 0, 1}));
    EXPECT_EQ(Evaluate(limited, {0.5}), (FunctionNumbers{0.5, 1}));
    // Of too many results those on top count.
    EXPECT_EQ(Evaluate(limited, {0.25, 0.5}), (FunctionNumbers{0.5, 1}));
}

TEST_F(Function, SamplesOfEveryWidth)
{
    // The same ramp 0, 1/3, 2/3, 1 in all of them.
    const std::pair<int, std::string> cases[] = {{2, "\x1B"},
                                                 {4, "\x05\xAF"},
                                                 {8, {"\0\x55\xAA\xFF", 4}},
                                                 {12, {"\0\x05\x55\xAA\xAF\xFF", 6}},
                                                 {16, {"\0\0\x55\x55\xAA\xAA\xFF\xFF", 8}},
                                                 {32, {"\0\0\0\0\x55\x55\x55\x55\xAA\xAA\xAA\xAA\xFF\xFF\xFF\xFF", 16}},
                                                 {3, "\x1B"}};
    for (const auto& [bits, data] : cases) {
        IStreamObject* function = MakeStream(0, data);
        function->Set("BitsPerSample", make_.MakeNumber(bits));
        function->Set("Size", Numbers({4}));
        function->Set("Domain", Numbers({0, 1}));
        function->Set("Range", Numbers({0, 2}));
        for (const float input : {0.f, 0.25f, 1.f, 5.f}) {
            const FunctionNumbers outputs = Evaluate(function, {input});
            ASSERT_EQ(outputs.size(), bits == 3 ? 0u : 1u) << bits;
            if (bits != 3) {
                EXPECT_NEAR(outputs[0], 2 * std::min(input, 1.f), 1e-5) << bits;
            }
        }
    }
}

TEST_F(Function, PiecesMeetAtTheirBounds)
{
    IDictionary* function = make_.MakeDictionary();
    function->Set("FunctionType", make_.MakeNumber(3));
    IArray* pieces = make_.MakeArray();
    pieces->Add(MakeExponential(1, 1));
    pieces->Add(MakeExponential(4, 2));
    function->Set("Functions", pieces);
    function->Set("Bounds", Numbers({0.5}));
    // A missing domain and missing pairs are 0 and 1.
    function->Set("Encode", Numbers({1, 0}));
    const std::pair<float, float> cases[] = {{0, 1}, {0.25, 0.5}, {0.5, 0}, {0.75, 1}, {1, 4}, {2, 4}};
    for (const auto& [input, output] : cases) EXPECT_EQ(Evaluate(function, {input}), FunctionNumbers{output}) << input;

    // One that holds itself many times ends all the same.
    for (int copy = 0; copy < 100; ++copy) pieces->Add(make_.MakeReference(function));
    EXPECT_FALSE(Evaluate(function, {0.25}).empty());
}
