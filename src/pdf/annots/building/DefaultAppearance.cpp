#include "pdf/annots/building/DefaultAppearance.h"

#include "base/Unicode.h"
#include "pdf/annots/Widgets.h"
#include "pdf/annots/building/TextLines.h"
#include "pdf/content/operators/ContentStream.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/text/FontRequest.h"
#include "pdf/core/text/TextString.h"
#include "platform/App.h"

namespace QV::PDF {

using namespace Content;

namespace {

/// Fields have the form's own as their last default.
IString* FindText(IDictionary& owner)
{
    if (auto* text = GetInherited<IString>(&owner, "DA")) return text;
    const bool is_field = GetInherited<IName>(&owner, "FT");
    return is_field ? owner.GetOwner().GetDocProps().GetFormDefaults().appearance : nullptr;
}

ISmartPtr<CContentStream> ReadOperators(std::string_view text)
{
    return MakeRef<CContentStream>(CreateMemoryStream(text.data(), text.size()), nullptr);
}

ISmartPtr<CContentStream> ReadOperators(IDictionary& owner)
{
    const IString* text = FindText(owner);
    return text ? ReadOperators(text->GetBytes()) : MakeRef<CContentStream>();
}

std::string WriteInOneLine(const CContentStream& content)
{
    std::string text = ReadWholeStream(*content.Write());
    std::replace(text.begin(), text.end(), '\n', ' ');
    while (text.ends_with("  ")) text.pop_back();
    return text;
}

std::optional<CColorValue> GetFillColor(const IOperator& op)
{
    switch (op.GetId()) {
    case OperatorId::g: return CColorValue(ColorKind::Gray, {static_cast<const Operator_g&>(op).gray});
    case OperatorId::rg: {
        const auto& color = static_cast<const Operator_rg&>(op);
        return CColorValue(ColorKind::RGB, {color.r, color.g, color.b});
    }
    case OperatorId::k: {
        const auto& color = static_cast<const Operator_k&>(op);
        return CColorValue(ColorKind::CMYK, {color.c, color.m, color.y, color.k});
    }
    default: return {};
    }
}

/// What forms call the standard fonts, whether they list them or not.
struct SShortName {
    std::string_view name;
    std::u16string_view family;
    StyleWord style;
};
constexpr StyleWord BoldItalicStyle = BoldStyle | ItalicStyle;
constexpr SShortName ShortNames[] = {
    {"Helv", u"Helvetica", RegularStyle},   {"HeBo", u"Helvetica", BoldStyle},
    {"HeOb", u"Helvetica", ItalicStyle},    {"HeBO", u"Helvetica", BoldItalicStyle},
    {"Cour", u"Courier", RegularStyle},     {"CoBo", u"Courier", BoldStyle},
    {"CoOb", u"Courier", ItalicStyle},      {"CoBO", u"Courier", BoldItalicStyle},
    {"TiRo", u"Times-Roman", RegularStyle}, {"TiBo", u"Times-Roman", BoldStyle},
    {"TiIt", u"Times-Roman", ItalicStyle},  {"TiBI", u"Times-Roman", BoldItalicStyle},
    {"Symb", u"Symbol", RegularStyle},      {"ZaDb", u"ZapfDingbats", RegularStyle},
};

} // namespace

SDefaultAppearance ParseDefaultAppearance(IDictionary& owner, bool for_symbols)
{
    SDefaultAppearance appearance;
    if (for_symbols) appearance.font = "ZaDb";
    const ISmartPtr<CContentStream> content = ReadOperators(owner);
    for (const IOperator* op : content->GetOperators()) {
        if (const auto color = GetFillColor(*op)) appearance.color = *color;
        if (op->GetId() != OperatorId::Tf) continue;
        appearance.font = static_cast<const Operator_Tf&>(*op).font;
        appearance.size = static_cast<const Operator_Tf&>(*op).size;
    }
    return appearance;
}

SFirstAppearance ParseFirstAppearance(IDictionary& owner)
{
    SFirstAppearance appearance;
    const ISmartPtr<CContentStream> content = ReadOperators(owner);
    for (const IOperator* op : content->GetOperators()) {
        if (!appearance.color) appearance.color = GetFillColor(*op);
        if (appearance.font || op->GetId() != OperatorId::Tf) continue;
        appearance.font = static_cast<const Operator_Tf&>(*op).font;
        appearance.size = static_cast<const Operator_Tf&>(*op).size;
    }
    return appearance;
}

void WriteDefaultAppearance(IDictionary& owner, const SDefaultAppearance& appearance)
{
    const auto content = MakeRef<CContentStream>();
    content->Add<Operator_Tf>(appearance.font, appearance.size);
    const CColorValue color = appearance.color.ToComponents();
    const std::span<const float> parts = color.GetFloats();
    if (parts.size() == 1) content->Add<Operator_g>(parts[0]);
    if (parts.size() == 3) content->Add<Operator_rg>(parts[0], parts[1], parts[2]);
    if (parts.size() == 4) content->Add<Operator_k>(parts[0], parts[1], parts[2], parts[3]);
    const std::string text = WriteInOneLine(*content);
    const IString* old = owner.GetString("DA");
    if (!old || old->GetBytes() != text) owner.Set("DA", owner.GetFactory().MakeString(text));
    InvalidateButtonAppearance(owner);
}

// Fonts

std::string RenameFonts(std::string_view appearance, const std::function<std::string(std::string_view name)>& get_name)
{
    const ISmartPtr<CContentStream> content = ReadOperators(appearance);
    const auto renamed = MakeRef<CContentStream>();
    renamed->KeepAlive(*content);
    bool has_changed = false;
    for (IOperator* op : content->GetOperators()) {
        const auto* font = op->GetId() == OperatorId::Tf ? static_cast<const Operator_Tf*>(op) : nullptr;
        const std::string name = font ? get_name(font->font) : std::string();
        if (font && name != font->font) {
            renamed->Add<Operator_Tf>(name, font->size);
            has_changed = true;
        } else {
            renamed->GetOperators().push_back(op);
        }
    }
    return has_changed ? WriteInOneLine(*renamed) : std::string(appearance);
}

ISmartPtr<IFontEx> GetFormFont(IDOMService& service, std::string_view name)
{
    const IDictionary* resources = service.GetDocProps().GetFormDefaults().resources;
    const IDictionary* fonts = resources ? resources->GetDictionary("Font") : nullptr;
    return fonts ? IFontEx::FromObject(fonts->GetDictionary(name)) : nullptr;
}

static const SShortName* FindShortName(std::string_view name)
{
    const auto found = std::ranges::find(ShortNames, name, &SShortName::name);
    return found == std::end(ShortNames) ? nullptr : found;
}

SDefaultFont FindDefaultFont(IDOMService& service, std::string_view name)
{
    if (const ISmartPtr<IFontEx> font = GetFormFont(service, name)) return {font, GetFaceOf(*font)};
    // Not what the machine has in their place: readers know the standard fonts by these names.
    if (const SShortName* known = FindShortName(name)) return {nullptr, {std::u16string(known->family), known->style}};
    const std::optional<SFontChoice> face = CApp::Instance().FindCustomFont(FromUtf8(name), false);
    return {nullptr, face.value_or(SFontChoice{u"Helvetica"})};
}

ISmartPtr<IFontEx> SDefaultFont::GetFont(IDOMService& service) const
{
    return listed ? listed : service.CreateFont({face});
}

std::string AddDefaultFont(IFontEx& font)
{
    IDictionary& object = QueryInterface<IDocObject>(&font)->GetObject();
    CObjectStorage& storage = object.GetFactory();
    IDictionary& catalog = object.GetOwner().GetDocProps().GetCatalog();
    IDictionary& form = EnsureDictionary(catalog, "AcroForm", true);
    EnsureArray(form, "Fields");
    IDictionary& fonts = EnsureDictionary(EnsureDictionary(form, "DR", false), "Font", false);
    for (const auto& entry : fonts.GetEntries())
        if (ResolveObject(entry.value) == &object) return std::string(entry.key);
    const std::string base = ToUtf8(font.GetName());
    std::string name = base;
    for (std::uint32_t number = 1; name.empty() || fonts.Get(name); ++number) name = base + std::to_string(number);
    fonts.Set(name, storage.MakeReference(&object));
    return name;
}

} // namespace QV::PDF
