#include "base/ClearMemory.h"
#include "base/Guards.h"
#include "base/LifeMark.h"
#include "base/Matrix.h"
#include "base/Numbers.h"
#include "base/PixelRows.h"

#include <clocale>

using namespace QV;

namespace {

struct IAnimal : IRefObject {
    virtual int GetLegs() const = 0;
};
struct ISwimmer : IRefObject {
    virtual bool IsWet() const = 0;
};

int alive = 0;

class CDuck : public CRefCounter<IAnimal, ISwimmer> {
public:
    CDuck() { ++alive; }
    ~CDuck() override
    {
        // A listener may take and give back the object while it goes; that must not destroy it again.
        AddRef();
        Release();
        --alive;
    }
    int GetLegs() const override { return 2; }
    bool IsWet() const override { return true; }
    ISmartPtr<CDuck> next;
};

template<class Action>
std::uint32_t CodeOf(Action action)
{
    try {
        action();
    } catch (const CException& error) {
        return error.GetCode();
    }
    return 0;
}

} // namespace

TEST(RefObject, OneCountServesAllInterfaces)
{
    {
        ISmartPtr<IAnimal> animal = MakeRef<CDuck>();
        ISmartPtr<ISwimmer> swimmer = QueryInterface<ISwimmer>(animal);
        animal.Release();
        EXPECT_EQ(alive, 1);
        EXPECT_TRUE(swimmer->IsWet());
        swimmer->AddRef();
        EXPECT_EQ(swimmer->Release(), 1u);
    }
    EXPECT_EQ(alive, 0);
}

TEST(RefObject, AssigningWhatOnlyTheOldObjectHolds)
{
    ISmartPtr<CDuck> duck = MakeRef<CDuck>();
    duck->next = MakeRef<CDuck>();
    duck = duck->next;
    EXPECT_EQ(alive, 1);
    EXPECT_FALSE(duck->next);
}

TEST(Guards, BoundsHold)
{
    std::uint32_t depth = 0;
    {
        CDepthGuard first(depth, 2), second(depth, 2);
        EXPECT_EQ(CodeOf([&] { CDepthGuard third(depth, 2); }), Error::InvalidFormat);
    }
    EXPECT_EQ(depth, 0u);
    COutputBudget budget(10);
    budget.Take(10);
    EXPECT_EQ(CodeOf([&] { budget.Take(1); }), Error::InvalidFormat);
    EXPECT_EQ(CodeOf([] { MultiplySizes(1ull << 33, 1ull << 33); }), Error::InvalidParam);
}

TEST(Numbers, ClampingConversion)
{
    EXPECT_EQ(ClampTo<std::int32_t>(3e9), 2147483647);
    EXPECT_EQ(ClampTo<std::int32_t>(-3e9), -2147483647 - 1);
    EXPECT_EQ(ClampTo<std::uint8_t>(-0.5), 0);
    EXPECT_EQ(ClampTo<std::uint8_t>(255.9), 255);
    EXPECT_EQ(ClampTo<std::uint64_t>(1e30), ~std::uint64_t(0));
    EXPECT_EQ(ClampTo<std::int64_t>(std::nan("")), 0);
}

TEST(Numbers, IgnoreTheLocaleOfTheHost)
{
    std::setlocale(LC_ALL, "de_DE.UTF-8");
    EXPECT_EQ(FormatFixed(1234.5, 5), "1234.50000");
    EXPECT_EQ(ParseNumber<double>("+2.5 "), 2.5);
    EXPECT_EQ(ParseNumber<double>("-.5"), -0.5);
    EXPECT_EQ(ParseNumber<int>("x"), std::nullopt);
    for (const char* word : {"info", "-infinity", "nan", "+-1", "-", ""})
        EXPECT_EQ(ParseNumber<double>(word), std::nullopt) << word;
    std::setlocale(LC_ALL, "C");
}

TEST(Numbers, AreRoundedAsPeopleDoIt)
{
    const struct {
        double value;
        int decimals;
        const char* text;
    } cases[] = {
        {1.005, 2, "1.01"},      {2.675, 2, "2.68"},  {-0.5, 0, "-1"},     {9.995, 2, "10.00"},
        {0.05, 1, "0.1"},        {0.04, 1, "0.0"},    {-0.001, 2, "0.00"}, {1e21, 1, "1000000000000000000000.0"},
        {1234.5, 3, "1234.500"}, {5e-324, 2, "0.00"}, {12.3, -1, "12"},    {NAN, 1, "0.0"}};
    for (const auto& row : cases) EXPECT_EQ(FormatRounded(row.value, row.decimals), row.text) << row.value;
}

TEST(Geometry, RectanglesThatTouchOverlapWithoutWidth)
{
    qv_rect rect(0, 0, 10, 10);
    EXPECT_EQ(rect.Intersect({10, 2, 5, 5}), qv_rect(10, 2, 0, 5));
    rect = {0, 0, 10, 10};
    EXPECT_EQ(rect.Intersect({11, 0, 5, 5}), qv_rect());
}

TEST(Geometry, MarginsAndTheirInverse)
{
    qv_rect rect(10, 10, 100, 100);
    rect.InflateByMargins(1, 2, 3, 4);
    EXPECT_EQ(rect, qv_rect(9, 6, 104, 106));
    double left, top, right, bottom;
    rect.GetMarginsTo({10, 10, 100, 100}, left, top, right, bottom);
    EXPECT_EQ((std::vector{left, top, right, bottom}), (std::vector{1.0, 2.0, 3.0, 4.0}));
}

TEST(Matrix, OrderOfComposition)
{
    const qv_matrix appended = qv_matrix::Translation(10, 0) * qv_matrix::Scaling(2, 2);
    EXPECT_EQ(qv_point(1, 1).Transformed(appended), qv_point(22, 2));
    qv_matrix prepended = qv_matrix::Translation(10, 0);
    prepended.Scale(2, 2, false);
    EXPECT_EQ(qv_point(1, 1).Transformed(prepended), qv_point(12, 2));
    qv_matrix around;
    around.RotateAt({1, 1}, 180, true);
    EXPECT_NEAR(qv_point(0, 0).Transformed(around).x, 2, 1e-12);
}

TEST(Matrix, RightAngles)
{
    EXPECT_TRUE(qv_matrix::Rotation(89.9999975).IsRightAngleRotation());
    EXPECT_TRUE(qv_matrix(0, 0.001, 0.001, 0, 5, 5).IsRightAngleRotation());
    EXPECT_FALSE(qv_matrix(1, 0, 0.5, 1, 0, 0).IsRightAngleRotation());
    EXPECT_FALSE(qv_matrix(0, 0, 0, 0, 0, 0).IsRightAngleRotation());
    EXPECT_TRUE(qv_matrix::Rotation(180).IsUpsideDown());
    EXPECT_FALSE(qv_matrix::Rotation(179).IsUpsideDown());
}

TEST(PixelRows, AllLengths)
{
    std::string bgra, rgb, bgr;
    for (int pixel = 0; pixel < 40; ++pixel) {
        const char blue = char(pixel * 3), green = char(pixel * 5 + 1), red = char(pixel * 7 + 2);
        EXPECT_EQ(bgra.size(), std::size_t(pixel) * 4);
        std::string packed(rgb.size(), '\0'), swapped(rgb.size(), '\0');
        PackPixels(reinterpret_cast<const std::uint8_t*>(bgra.data()), reinterpret_cast<std::uint8_t*>(packed.data()),
                   std::size_t(pixel));
        SwapRedAndBlue(reinterpret_cast<const std::uint8_t*>(rgb.data()),
                       reinterpret_cast<std::uint8_t*>(swapped.data()), std::size_t(pixel));
        EXPECT_EQ(packed, rgb);
        DropAlpha(reinterpret_cast<const std::uint8_t*>(bgra.data()), reinterpret_cast<std::uint8_t*>(packed.data()),
                  std::size_t(pixel));
        EXPECT_EQ(packed, bgr);
        EXPECT_EQ(swapped, bgr);
        bgra += {blue, green, red, char(255)};
        rgb += {red, green, blue};
        bgr += {blue, green, red};
    }
}

TEST(ClearMemory, BlocksThatComeBackAreClearToTheirEnd)
{
    std::size_t size = 0;
    {
        const ClearMemory used(5 << 20);
        size = used.GetSize();
        std::fill_n(used.GetData(), size, std::uint8_t(7));
    }
    const ClearMemory next((5 << 20) - 999);
    ASSERT_EQ(next.GetSize(), size);
    EXPECT_EQ(std::count(next.GetData(), next.GetData() + size, 0), std::ptrdiff_t(size));
}
