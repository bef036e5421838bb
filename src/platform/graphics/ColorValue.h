// Colours as they travel between the subsystems.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace QV {

/// Settings and files store these numbers.
enum class ColorKind : std::uint8_t {
    None = 0,
    // Bytes.
    Gray8 = 1,
    RGB8 = 2,
    RGBA8 = 3,
    CMYK8 = 4,
    // Floats from 0 to 1.
    Gray = 33,
    RGB = 34,
    RGBA = 35,
    CMYK = 36,
    /// Up to 32 floats of a colour space that the value doesn't name.
    Components = 255
};

/// A colour of one of these kinds. 1 (or 255) is full light or full ink, and opaque. Copies move only what is in use.
/// Hosts make colours, too, so whatever that takes stands here.
class CColorValue {
public:
    static constexpr std::uint32_t MostComponents = 32;

    /// No colour.
    CColorValue() noexcept {}
    /// All components are 0: the target of a conversion.
    explicit CColorValue(ColorKind kind) noexcept : kind_(kind), count_(CountComponents(kind))
    {
        std::fill_n(floats_, 4, 0.0f);
    }
    /// Missing components are 0, surplus ones ignored.
    CColorValue(ColorKind kind, std::initializer_list<float> components) noexcept : CColorValue(kind)
    {
        if (!HasBytes()) std::copy_n(components.begin(), std::min<std::size_t>(components.size(), count_), floats_);
    }
    static CColorValue FromBytes(ColorKind kind, std::initializer_list<std::uint8_t> components) noexcept
    {
        CColorValue value(kind);
        if (value.HasBytes())
            std::copy_n(components.begin(), std::min<std::size_t>(components.size(), value.count_), value.bytes_);
        return value;
    }
    /// A component list; what goes beyond the 32nd is left out.
    static CColorValue FromComponents(std::span<const float> components) noexcept;

    CColorValue(const CColorValue& other) noexcept { Assign(other); }
    CColorValue& operator=(const CColorValue& other) noexcept
    {
        if (this != &other) Assign(other);
        return *this;
    }

    ColorKind GetKind() const noexcept { return kind_; }
    std::uint32_t GetCount() const noexcept { return count_; }
    /// Bytes or floats: the other one is empty.
    std::span<std::uint8_t> GetBytes() noexcept { return {bytes_, HasBytes() ? count_ : 0u}; }
    std::span<const std::uint8_t> GetBytes() const noexcept { return {bytes_, HasBytes() ? count_ : 0u}; }
    std::span<float> GetFloats() noexcept { return {floats_, HasBytes() ? 0u : count_}; }
    std::span<const float> GetFloats() const noexcept { return {floats_, HasBytes() ? 0u : count_}; }

    /// Same kind and exactly the same components.
    bool IsEqual(const CColorValue& other) const noexcept;

    // These multiply the inks with black, as pages on screens look best; `IColor::Convert` adds them.

    /// Kind RGB; black for what has no colour of its own.
    CColorValue ToRGB() const noexcept;
    /// Kind RGBA; what has no colour is transparent.
    CColorValue ToRGBA() const noexcept;
    /// Kind RGB8, fractions cut off.
    CColorValue ToRGB8() const noexcept;
    /// The floats without a name for their model: one for grey, three for RGB, four for CMYK. Alpha is dropped.
    CColorValue ToComponents() const noexcept;
    /// Kind RGB: 0 to 1 becomes `low` to `high`.
    CColorValue ScaleRGB(float low, float high) const noexcept;

    /// The kind, then the components as they stand in memory. Component lists have no stored form: empty.
    std::string Pack() const;
    /// Nothing for bytes that are no colour. Further bytes are ignored.
    static std::optional<CColorValue> Unpack(std::string_view packed) noexcept;

private:
    static constexpr std::uint8_t CountComponents(ColorKind kind) noexcept
    {
        switch (kind) {
        case ColorKind::Gray8:
        case ColorKind::Gray: return 1;
        case ColorKind::RGB8:
        case ColorKind::RGB: return 3;
        case ColorKind::RGBA8:
        case ColorKind::CMYK8:
        case ColorKind::RGBA:
        case ColorKind::CMYK: return 4;
        default: return 0;
        }
    }
    bool HasBytes() const noexcept { return kind_ < ColorKind::Gray; }
    std::size_t GetSize() const noexcept { return HasBytes() ? count_ : count_ * sizeof(float); }
    void Assign(const CColorValue& other) noexcept
    {
        kind_ = other.kind_;
        count_ = other.count_;
        std::memcpy(floats_, other.floats_, other.GetSize());
    }

    ColorKind kind_ = ColorKind::None;
    std::uint8_t count_ = 0;
    union {
        std::uint8_t bytes_[4];
        float floats_[MostComponents];
    };
};

namespace Graphics {

/// Converts between the kinds of colours, without profiles.
class IColor {
public:
    /// The target says which kind it wants. Fractions of bytes are cut off, but those of grey are rounded, so that
    /// greys keep their values. Code 0x4007, and the target unchanged, for component lists and from RGBA to CMYK.
    virtual void Convert(const CColorValue& source, CColorValue& target) const = 0;

protected:
    ~IColor() = default;
};

IColor& GetColorService();

} // namespace Graphics

} // namespace QV
