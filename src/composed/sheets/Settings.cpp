/*
 * Carries settings between fields and XML attributes, in the direction that is_loading_ picks, so
 * a provider lists its settings once for both. Numbers, flags and texts have attributes of their
 * own, while sizes, rectangles, matrices, margins and colours pass through VisitList as numbers
 * with commas. Decorations are stored by name through CDecoNames, which must know them before
 * settings that refer to them are loaded, and which has gathered them once the settings are
 * written.
 */
#include "composed/sheets/Settings.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "platform/text/TextBuilder.h"
#include "system/Random.h"

namespace QV::Layout {

const std::u16string& CDecoNames::GetName(const DecoPtr& decoration)
{
    // Looked up by address. The entry made by Add holds the decoration, so its address can't pass
    // to another one while the name is in use. The answered reference stays good, as a map doesn't
    // move its entries.
    const auto [found, is_new] = names_.try_emplace(decoration.Get());
    if (is_new) {
        found->second = FromUtf8(OS::NewGuidText());
        Add(found->second, decoration);
    }
    return found->second;
}

DecoPtr CDecoNames::Find(std::u16string_view name) const
{
    const auto found = decorations_.find(name);
    return found == decorations_.end() ? nullptr : found->second;
}

void CSettings::Visit(std::u16string_view name, double& value)
{
    if (!is_loading_) return node_.SetAttributeDouble(name, value);
    value = node_.GetAttributeDouble(name);
    if (!std::isfinite(value)) ThrowError(Error::InvalidFormat);
}

void CSettings::Visit(std::u16string_view name, std::uint32_t& value)
{
    if (is_loading_)
        value = std::uint32_t(node_.GetAttributeInt(name));
    else
        node_.SetAttributeInt(name, std::int32_t(value));
}

void CSettings::Visit(std::u16string_view name, bool& value)
{
    std::uint32_t number = value;
    Visit(name, number);
    value = number != 0;
}

void CSettings::Visit(std::u16string_view name, std::u16string& value)
{
    if (!is_loading_) return node_.SetAttribute(name, value);
    if (const XML::Attribute* attribute = node_.FindAttribute(name)) value = attribute->GetValue();
}

void CSettings::VisitList(std::u16string_view name, std::span<double> values)
{
    if (!is_loading_) {
        CTextBuilder text;
        text.AppendNumbers(values, u',');
        return node_.SetAttribute(name, text.GetText());
    }
    const XML::Attribute* attribute = node_.FindAttribute(name);
    if (!attribute) return;
    const std::string text = ToUtf8(attribute->GetValue());
    std::string_view rest = text;
    for (double& value : values) {
        // An empty item is 0, as are those behind the end of the text, and surplus ones are
        // ignored: "10,,30" read as four margins gives 10, 0, 30 and 0. Other text that isn't a
        // number throws.
        const std::size_t end = std::min(rest.find(','), rest.size());
        const std::optional<double> number = ParseNumber<double>(rest.substr(0, end));
        if (!number && end != 0) ThrowError(Error::InvalidFormat);
        value = number.value_or(0);
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
}

void CSettings::Visit(std::u16string_view name, qv_size& value)
{
    // Filled with the present value first, because VisitList leaves the array alone when the
    // attribute is missing.
    double numbers[] = {value.width, value.height};
    VisitList(name, numbers);
    value = {numbers[0], numbers[1]};
}

void CSettings::Visit(std::u16string_view name, qv_rect& value)
{
    double numbers[] = {value.x, value.y, value.width, value.height};
    VisitList(name, numbers);
    value = {numbers[0], numbers[1], numbers[2], numbers[3]};
}

void CSettings::Visit(std::u16string_view name, qv_matrix& value)
{
    double numbers[] = {value.a, value.b, value.c, value.d, value.e, value.f};
    VisitList(name, numbers);
    value = qv_matrix(numbers);
}

void CSettings::Visit(std::u16string_view name, SMargins& value)
{
    double numbers[] = {value.left, value.top, value.right, value.bottom};
    VisitList(name, numbers);
    value = {numbers[0], numbers[1], numbers[2], numbers[3]};
}

void CSettings::VisitSheet(std::u16string_view size_name, qv_size& size, SMargins& margins)
{
    if (is_loading_) {
        // Both names are tried, and a missing one changes nothing. If a file has both, the second
        // one read wins.
        Visit(u"SheetSize", size);
        Visit(u"ShitSize", size);
    } else {
        Visit(size_name, size);
    }
    Visit(u"SheetMargin", margins);
}

/// Files have colours as floats only: the kind, then always four of them.
void CSettings::Visit(std::u16string_view name, CColorValue& value)
{
    double numbers[5] = {};
    if (!is_loading_ && value.GetKind() != ColorKind::None) {
        const CColorValue components = value.ToComponents();
        const std::uint32_t count = components.GetCount();
        numbers[0] = double(count == 3 ? ColorKind::RGB : count == 4 ? ColorKind::CMYK : ColorKind::Gray);
        // An RGB colour fills three of the four places behind the kind and leaves the last at 0;
        // the bound keeps the copy inside the array.
        std::copy_n(components.GetFloats().begin(), std::min(count, 4u), numbers + 1);
    }
    VisitList(name, numbers);
    // Without the attribute the zeros from above would pass for a colour of no kind, so the
    // present colour is kept instead.
    if (!is_loading_ || !node_.FindAttribute(name)) return;
    const auto kind = ColorKind(ClampTo<std::uint8_t>(numbers[0]));
    const auto get = [&](int index) { return float(numbers[index]); };
    switch (kind) {
    case ColorKind::None: value = {}; break;
    case ColorKind::Gray:
    case ColorKind::RGB:
    case ColorKind::CMYK: value = CColorValue(kind, {get(1), get(2), get(3), get(4)}); break;
    default: ThrowError(Error::InvalidFormat);
    }
}

void CSettings::Visit(std::u16string_view name, DecoPtr& value)
{
    if (!is_loading_) {
        // A null decoration writes no attribute, so loading leaves the field as it was. A name
        // that isn't known makes it null.
        if (value) node_.SetAttribute(name, decorations_.GetName(value));
    } else if (const XML::Attribute* attribute = node_.FindAttribute(name)) {
        value = decorations_.Find(attribute->GetValue());
    }
}

} // namespace QV::Layout
