// Colour spaces: how the numbers of a colour become red, green and blue.
#pragma once

#include "codecs/images/ColorProfile.h"
#include "pdf/content/colors/ColorFamily.h"
#include "pdf/core/objects/Containers.h"

#include <optional>
#include <span>

namespace QV::PDF {

using Encoders::RenderingIntent;

ColorSpaceFamily ColorSpaceFamilyFromName(std::string_view name);
/// Relative colorimetric for an unknown name.
RenderingIntent IntentFromName(std::string_view name);
std::string_view GetIntentName(RenderingIntent intent);

/// Components of a colour; files have up to 32 of them.
constexpr std::size_t MostComponents = 32;

class ICSTransformer;

/// The colours of an indexed space, as its base has them: one byte a component.
struct IndexedColors {
    const ICSTransformer& base;
    std::span<const std::uint8_t> entries;
};

class ICSTransformer : public IRefObject {
public:
    virtual ColorSpaceFamily GetFamily() const = 0;
    virtual std::uint32_t GetComponentCount() const = 0;
    /// One colour, 0 to 1 each way. Missing components count as the space's initial ones, surplus ones are ignored.
    virtual void Convert(std::span<const float> components, float (&rgb)[3], RenderingIntent intent) const = 0;
    /// Whole pixels with one byte a component; three bytes each come out.
    virtual void ConvertBuffer(const std::uint8_t* input, std::uint8_t* output, std::uint32_t pixels,
                               RenderingIntent intent) const = 0;
    /// What a colour is before one is set; 0 where nothing else is stated.
    virtual void GetInitialColor(std::span<float> components) const;
    /// Where the samples of a picture lie without "Decode": 0 and 1, but for Lab and indexed spaces.
    virtual void GetDefaultDecode(std::uint32_t bits, std::span<float> pairs) const;
    /// Of a pattern space: what uncoloured patterns are painted in. Else null.
    virtual ICSTransformer* GetAlternate() const { return nullptr; }
    virtual std::optional<IndexedColors> GetIndexedColors() const { return std::nullopt; }
    /// Inks that no printer has: nothing in such a colour leaves a mark.
    virtual bool LeavesNoMarks() const { return false; }
};

using ColorSpacePtr = ISmartPtr<ICSTransformer>;

/// For a name, or an array with its parameters; null for what is no colour space. The document service keeps what it
/// makes: ask `IDOMService::GetColorSpace`.
ColorSpacePtr CreateColorSpaceTransformer(IObject* object);
/// An indexed space whose colours belong to another space than its array says.
ColorSpacePtr CreateIndexedSpace(IArray& array, const ColorSpacePtr& base);
/// DeviceCMYK where inks are numbers that say how light something is, in masks: black is all dark there, while on
/// screen it is as dark as ink.
const ColorSpacePtr& GetPlainInkSpace();
/// One of the three device spaces; each exists once a thread.
const ColorSpacePtr& GetDeviceColorSpace(ColorSpaceFamily family);
/// The one that fits so many components: grey for less than three.
const ColorSpacePtr& GetDeviceColorSpace(std::uint32_t components);

} // namespace QV::PDF
