// Lays out formulas as objects of a page.
#pragma once

#include "base/FontChoice.h"
#include "content/RichContent.h"
#include "import/vector/mathml/Context.h"

#include <vector>

namespace QV::SVG {

/// What a part of a formula takes up around the start of its baseline; y grows downwards.
struct SMathBox {
    /// Null for room without anything to see.
    Content::IRichObject* object = nullptr;
    double left = 0, right = 0;
    /// Of the letters' lines.
    double top = 0, bottom = 0;
    /// Of what is painted; equal where nothing is.
    double ink_top = 0, ink_bottom = 0;

    double GetWidth() const { return right - left; }
    bool HasInk() const { return ink_top < ink_bottom; }
    void IncludeInk(double top, double bottom);
    void Include(const SMathBox& other);
    SMathBox Moved(double dx, double dy) const;
};
/// Nothing for elements that take no room.
using MathBoxPtr = std::optional<SMathBox>;

/// Serves one formula.
class CMathMLConverter {
public:
    /// The content's y axis points down. `font` is that of all letters.
    CMathMLConverter(Content::CRichContent& content, const SFontChoice& font, double font_size);

    /// Nothing for an element that isn't "math", and for a formula that shows nothing.
    MathBoxPtr Convert(const XML::Node& math, double resolution);

private:
    class CGroup;
    using Collection = Content::IRichCollection;

    using Handler = MathBoxPtr (CMathMLConverter::*)(Collection& collection, const XML::Node& element,
                                                     const CMathContext& context);
    /// Null for what is no part of a formula.
    static Handler FindHandler(const XML::Node& element);
    MathBoxPtr ConvertElement(Collection& collection, const XML::Node& element, const CMathContext& context);
    SMathBox LayoutRow(Collection& collection, const XML::Node& element, const CMathContext& parent);
    /// Nothing for an empty text.
    MathBoxPtr AddText(Collection& collection, std::u16string_view text, const CMathContext& context);

    MathBoxPtr ConvertToken(Collection& collection, const XML::Node& element, const CMathContext& parent);
    MathBoxPtr ConvertStyle(Collection& collection, const XML::Node& element, const CMathContext& parent);
    MathBoxPtr ConvertRow(Collection& collection, const XML::Node& element, const CMathContext& parent);
    MathBoxPtr ConvertSpace(Collection& collection, const XML::Node& element, const CMathContext& parent);
    MathBoxPtr ConvertPhantom(Collection& collection, const XML::Node& element, const CMathContext& parent);
    MathBoxPtr ConvertSemantics(Collection& collection, const XML::Node& element, const CMathContext& parent);
    MathBoxPtr ConvertFenced(Collection& collection, const XML::Node& element, const CMathContext& parent);
    MathBoxPtr ConvertFraction(Collection& collection, const XML::Node& element, const CMathContext& parent);
    MathBoxPtr ConvertSqrt(Collection& collection, const XML::Node& element, const CMathContext& parent);
    MathBoxPtr ConvertRoot(Collection& collection, const XML::Node& element, const CMathContext& parent);
    /// The sign with a bar over the body, which stands in the group already. The pen moves behind both.
    void AddRadical(CGroup& group, const SMathBox* body, const CMathContext& context, double& pen);
    /// A pair of small parts beside another one, as far as they are there, and how far they stand from its baseline.
    struct SScripts {
        const XML::Node *lower, *upper;
        double drop, rise;
    };
    void AddScripts(CGroup& group, const SScripts& scripts, const CMathContext& context, bool is_before, double& pen);
    /// What stands beside its first part, lower and higher.
    MathBoxPtr ConvertScripts(Collection& collection, const XML::Node& element, const CMathContext& parent,
                              bool has_lower, bool has_upper);
    MathBoxPtr ConvertSub(Collection& collection, const XML::Node& element, const CMathContext& parent)
    {
        return ConvertScripts(collection, element, parent, true, false);
    }
    MathBoxPtr ConvertSup(Collection& collection, const XML::Node& element, const CMathContext& parent)
    {
        return ConvertScripts(collection, element, parent, false, true);
    }
    MathBoxPtr ConvertSubSup(Collection& collection, const XML::Node& element, const CMathContext& parent)
    {
        return ConvertScripts(collection, element, parent, true, true);
    }
    /// What stands below and above it.
    MathBoxPtr ConvertLimits(Collection& collection, const XML::Node& element, const CMathContext& parent,
                             bool has_lower, bool has_upper);
    MathBoxPtr ConvertUnder(Collection& collection, const XML::Node& element, const CMathContext& parent)
    {
        return ConvertLimits(collection, element, parent, true, false);
    }
    MathBoxPtr ConvertOver(Collection& collection, const XML::Node& element, const CMathContext& parent)
    {
        return ConvertLimits(collection, element, parent, false, true);
    }
    MathBoxPtr ConvertUnderOver(Collection& collection, const XML::Node& element, const CMathContext& parent)
    {
        return ConvertLimits(collection, element, parent, true, true);
    }
    MathBoxPtr ConvertTable(Collection& collection, const XML::Node& element, const CMathContext& parent);

    double GetAxis(const CMathContext& context) const;

    Content::CRichContent& content_;
    SFontChoice font_;
    double font_size_;
    std::uint32_t depth_ = 0;
};

} // namespace QV::SVG
