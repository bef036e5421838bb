#include "pdf/content/links/DestView.h"

#include "pdf/core/objects/Containers.h"

namespace QV::PDF {

static constexpr SDestLayout Layouts[] = {
    {"XYZ", 5, 2, 3, 0, 0, 4},  {"Fit", 2, 0, 0, 0, 0, 0},  {"FitH", 3, 0, 2, 0, 0, 0},  {"FitV", 3, 2, 0, 0, 0, 0},
    {"FitR", 6, 2, 5, 4, 3, 0}, {"FitB", 2, 0, 0, 0, 0, 0}, {"FitBH", 3, 0, 2, 0, 0, 0}, {"FitBV", 3, 2, 0, 0, 0, 0},
};

const SDestLayout& GetDestLayout(DestFit fit)
{
    const std::uint32_t index = std::uint32_t(fit) - 1;
    if (index >= std::size(Layouts)) ThrowError(Error::InvalidParam);
    return Layouts[index];
}

/// Names that begin like one of them are taken for it.
static DestFit ReadFit(std::string_view name)
{
    if (name.size() < 3) return DestFit::Unknown;
    if (name[0] == 'X') return DestFit::XYZ;
    if (name[0] != 'F') return DestFit::Unknown;
    if (name.size() == 3) return DestFit::Page;
    const bool is_content = name[3] == 'B';
    if (is_content && name.size() == 4) return DestFit::Content;
    switch (name[is_content ? 4 : 3]) {
    case 'H': return is_content ? DestFit::ContentWidth : DestFit::PageWidth;
    case 'V': return is_content ? DestFit::ContentHeight : DestFit::PageHeight;
    case 'R': return is_content ? DestFit::Unknown : DestFit::Rectangle;
    default: return DestFit::Unknown;
    }
}

SDestView ReadDestView(const IArray& destination)
{
    SDestView view;
    const IName* name = destination.GetCount() > 1 ? destination.GetName(1) : nullptr;
    view.fit = name ? ReadFit(name->GetName()) : DestFit::Unknown;
    if (view.fit == DestFit::Unknown) return view;
    const SDestLayout& layout = GetDestLayout(view.fit);
    const auto read = [&](std::uint32_t index) -> std::optional<double> {
        const INumeric* number = index && index < destination.GetCount() ? destination.GetNumeric(index) : nullptr;
        return number ? std::optional(number->GetValue()) : std::nullopt;
    };
    view.left = read(layout.left);
    view.top = read(layout.top);
    view.right = read(layout.right);
    view.bottom = read(layout.bottom);
    view.zoom = read(layout.zoom);
    return view;
}

} // namespace QV::PDF
