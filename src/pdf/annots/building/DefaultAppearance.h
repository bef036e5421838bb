// Font, size and colour of the text in fields and annotations: "/Helv 12 Tf 0 g".
#pragma once

#include "base/FontChoice.h"
#include "pdf/core/text/Font.h"
#include "platform/graphics/ColorValue.h"
#include "platform/text/TextAlignment.h"

#include <functional>
#include <optional>

namespace QV::PDF {

class IDOMService;

struct SDefaultAppearance {
    /// A name among the fonts of the document's form.
    std::string font = "Helv";
    /// 0 is the size that fits.
    double size = 0;
    /// Of kind Gray, RGB or CMYK.
    CColorValue color{ColorKind::Gray, {0}};
};

/// From the annotation or field, its parents, or the document's form, whichever says it first. With `for_symbols` the
/// font is "ZaDb" where nothing names one.
SDefaultAppearance ParseDefaultAppearance(IDictionary& owner, bool for_symbols = false);
/// What the first operators say, which may be overruled by later ones: nothing without any.
struct SFirstAppearance {
    std::optional<std::string> font;
    double size = 0;
    std::optional<CColorValue> color;
};
SFirstAppearance ParseFirstAppearance(IDictionary& owner);
/// Gives the owner a text of its own, whatever its parents say.
void WriteDefaultAppearance(IDictionary& owner, const SDefaultAppearance& appearance);
/// Of the entry "Q".
inline TextAlignment GetAlignment(std::int32_t quadding)
{
    return quadding == 1 ? TextAlignment::Center : quadding == 2 ? TextAlignment::Right : TextAlignment::Left;
}
/// Which part of a line lies to the left of the point at which it is aligned.
inline double GetPartBefore(TextAlignment alignment)
{
    return alignment == TextAlignment::Center ? 0.5 : alignment == TextAlignment::Right ? 1 : 0;
}

/// Such a text with the names that `get_name` answers for those of its fonts.
std::string RenameFonts(std::string_view appearance, const std::function<std::string(std::string_view name)>& get_name);

/// What such a name stands for: a font of the form, a standard font by its usual short name, or a family.
struct SDefaultFont {
    /// Null for one that the form doesn't list.
    ISmartPtr<IFontEx> listed;
    /// For letters that it lacks, and to write other texts in.
    SFontChoice face;

    /// To write with; null only where no font can be had at all.
    ISmartPtr<IFontEx> GetFont(IDOMService& service) const;
};
SDefaultFont FindDefaultFont(IDOMService& service, std::string_view name);
/// The same font among the form's alone.
ISmartPtr<IFontEx> GetFormFont(IDOMService& service, std::string_view name);
/// Lists a font of the document among those of its form, which is made when there is none. Answers its name there.
std::string AddDefaultFont(IFontEx& font);

} // namespace QV::PDF
