// What fields take from form data, and give to them.
#include "pdf/core/objects/TextObject.h"
#include "pdf/forms/FieldValues.h"
#include "pdf/forms/Widget.h"

namespace QV::PDF {

/// The flags that the data want. Nothing when they say nothing, or the same.
static std::optional<std::int64_t> MergeFlags(const IDictionary& data, std::string_view key, std::int64_t flags)
{
    const std::string name(key);
    const INumeric* all = data.GetNumeric(name);
    const INumeric* set = data.GetNumeric("Set" + name);
    const INumeric* clear = data.GetNumeric("Clr" + name);
    const std::int64_t merged =
        all ? all->GetInteger64() : (flags | (set ? set->GetInteger64() : 0)) & ~(clear ? clear->GetInteger64() : 0);
    return merged == flags ? std::nullopt : std::optional(merged);
}

namespace {

/// What form data can change of a field that shows.
struct SFieldContent {
    explicit SFieldContent(IDictionary& field) : flags(GetFieldFlags(field)), formatted(ReadTextObject(field.Get("RV")))
    {
        const FieldType type = GetFieldType(field);
        if (type == FieldType::Text) texts.push_back(ReadFieldText(field).value_or(u""));
        if (type != FieldType::Choice) return;
        const CChoiceOptions options(field);
        selection = options.GetSelection();
        texts.push_back(options.GetTypedText().value_or(u""));
        for (std::uint32_t index = 0; index < options.GetCount(); ++index)
            texts.push_back(options.GetText(index, false).value_or(u""));
    }
    bool operator==(const SFieldContent&) const = default;

    std::uint32_t flags;
    std::optional<std::u16string> formatted;
    std::vector<std::u16string> texts;
    std::vector<bool> selection;
};

} // namespace

void CFieldBase::ImportFromFDF(IDictionary& data)
{
    IDictionary& field = GetFieldDictionary();
    CObjectStorage& storage = field.GetFactory();
    const SFieldContent before(field);
    if (const auto flags = MergeFlags(data, "Ff", GetFieldFlags(field))) field.Set("Ff", storage.MakeNumber(*flags));
    for (IDictionary* widget : GetWidgets(field)) {
        const INumeric* old = widget->GetNumeric("F");
        if (const auto flags = MergeFlags(data, "F", old ? old->GetInteger64() : 0))
            widget->Set("F", storage.MakeNumber(*flags));
    }
    ImportValue(data);
    // What stays the same keeps the look that another program may have given it. Buttons see to that by themselves.
    const bool shows_change = GetFieldType(field) == FieldType::Button || SFieldContent(field) != before;
    for (IDictionary* widget : GetWidgets(field))
        if (const ISmartPtr<IWidget> object = CreateWidgetObject(widget);
            object && (shows_change || !widget->Get("AP")))
            object->BuildFieldAppearance(false);
}

void CFieldBase::ExportToFDF(IDictionary& data)
{
    IDictionary& field = GetFieldDictionary();
    CObjectStorage& storage = data.GetFactory();
    if (IObject* value = FindFieldValue(field, "V"))
        if (IObject* copy = data.GetOwner().Import(value)) data.Set("V", storage.MakeValue(copy));
    if (GetInherited<INumeric>(&field, "Ff")) data.Set("Ff", storage.MakeNumber(GetFieldFlags(field)));
    const INumeric* flags = IsMergedWithWidget(field) ? field.GetNumeric("F") : nullptr;
    if (flags) data.Set("F", storage.MakeNumber(flags->GetInteger()));
    ExportOptions(data);
}

} // namespace QV::PDF
