#include "base/Exception.h"
#include "platform/graphics/ColorValue.h"

#include "TestTools.h"

#include <cmath>

using namespace QV;

namespace {

CColorValue Converted(const CColorValue& source, ColorKind kind)
{
    CColorValue target(kind);
    Graphics::GetColorService().Convert(source, target);
    return target;
}

constexpr ColorKind kinds[] = {ColorKind::Gray8, ColorKind::RGB8, ColorKind::RGBA8, ColorKind::CMYK8,
                               ColorKind::Gray,  ColorKind::RGB,  ColorKind::RGBA,  ColorKind::CMYK};

} // namespace

TEST(Color, GreysKeepTheirValuesInEveryKind)
{
    for (int level = 0; level < 256; ++level) {
        const std::uint8_t value = std::uint8_t(level);
        const CColorValue gray = CColorValue::FromBytes(ColorKind::Gray8, {value});
        for (const ColorKind kind : kinds) {
            const CColorValue there = Converted(gray, kind);
            EXPECT_EQ(Converted(there, ColorKind::Gray8).GetBytes()[0], level) << int(kind);
            EXPECT_EQ(there.ToRGB8().GetBytes()[1], level) << int(kind);
        }
        const CColorValue rgb = CColorValue::FromBytes(ColorKind::RGB8, {value, 0, 255});
        EXPECT_TRUE(Converted(Converted(rgb, ColorKind::RGB), ColorKind::RGB8).IsEqual(rgb)) << level;
        EXPECT_TRUE(Converted(Converted(rgb, ColorKind::CMYK8), ColorKind::RGB8).IsEqual(rgb)) << level;
    }
}

TEST(Color, ConvertsByItsRules)
{
    const struct {
        CColorValue source, result;
    } cases[] = {
        {CColorValue::FromBytes(ColorKind::RGB8, {255, 0, 0}),
         CColorValue::FromBytes(ColorKind::CMYK8, {0, 255, 255, 0})},
        {CColorValue::FromBytes(ColorKind::CMYK8, {0, 0, 0, 255}),
         CColorValue::FromBytes(ColorKind::RGBA8, {0, 0, 0, 255})},
        {CColorValue(ColorKind::Gray, {0.5f}), CColorValue::FromBytes(ColorKind::Gray8, {127})},
        {CColorValue(ColorKind::RGB, {-1, 2, std::nanf("")}), CColorValue::FromBytes(ColorKind::RGB8, {0, 255, 0})},
        {CColorValue(ColorKind::RGBA, {1, 0, 0.25f, 0.5f}),
         CColorValue::FromBytes(ColorKind::RGBA8, {255, 0, 63, 127})},
    };
    for (const auto& [source, result] : cases) EXPECT_TRUE(Converted(source, result.GetKind()).IsEqual(result));

    // The service adds inks, the value multiplies them.
    const CColorValue ink(ColorKind::CMYK, {0.5f, 0, 0, 0.7f});
    EXPECT_FLOAT_EQ(Converted(ink, ColorKind::RGB).GetFloats()[0], 0);
    EXPECT_FLOAT_EQ(ink.ToRGB().GetFloats()[0], 0.15f);

    EXPECT_EQ(Tools::CodeOf([&] { Converted(CColorValue(ColorKind::RGBA), ColorKind::CMYK); }), Error::InvalidParam);
    EXPECT_EQ(Tools::CodeOf([&] { Converted(ink.ToComponents(), ColorKind::RGB); }), Error::InvalidParam);
}

TEST(Color, StoredFormIsPacked)
{
    const CColorValue color(ColorKind::RGBA, {1, 0, 0.25f, 0.5f});
    const std::string packed = color.Pack();
    EXPECT_EQ(packed.size(), 17u);
    EXPECT_TRUE(CColorValue::Unpack(packed)->IsEqual(color));
    EXPECT_EQ(CColorValue::FromBytes(ColorKind::RGB8, {1, 2, 3}).Pack(), std::string("\2\1\2\3"));
    EXPECT_FALSE(CColorValue::Unpack(std::string_view(packed).substr(0, 16)));
    EXPECT_FALSE(CColorValue::Unpack("\7abcdefghijklmnopqrst"));
}
