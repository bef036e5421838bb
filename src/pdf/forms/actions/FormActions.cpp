#include "pdf/forms/actions/FormActions.h"

#include "pdf/core/DocProps.h"

namespace QV::PDF {

static constexpr CIntegerEntry<std::uint32_t> Flags{"Flags"};

/// The strongest one first; FDF has none.
static constexpr struct {
    FormDataFormat format;
    std::uint32_t flag;
} Formats[] = {{FormDataFormat::PDF, 0x100}, {FormDataFormat::XFDF, 0x20}, {FormDataFormat::HTML, 0x4}};
static constexpr std::uint32_t FormatFlags = 0x124;

static constexpr struct {
    std::uint32_t option;
    std::uint32_t flag;
} Options[] = {
    {FormDataFlag::Exclude, 0x1},
    {FormDataFlag::IncludeNoValueFields, 0x2},
    {FormDataFlag::GetMethod, 0x8},
    {FormDataFlag::SubmitCoordinates, 0x10},
    {FormDataFlag::IncludeAppendSaves, 0x40},
    {FormDataFlag::IncludeAnnotations, 0x80},
    {FormDataFlag::ExclNonUserAnnots, 0x400},
    {FormDataFlag::ExclFKey, 0x800},
    {FormDataFlag::Reserved, 0x1000},
};

FormDataFormat CActionSubmitForm::GetFormat() const
{
    const std::uint32_t flags = Flags.Get(&GetObject());
    for (const auto& row : Formats)
        if (flags & row.flag) return row.format;
    return FormDataFormat::FDF;
}

void CActionSubmitForm::SetFormat(FormDataFormat format)
{
    const auto found = std::ranges::find(Formats, format, [](const auto& row) { return row.format; });
    const bool has_flag = found != std::end(Formats);
    if (!has_flag && format != FormDataFormat::FDF) ThrowError(Error::InvalidParam);
    Flags.Write(GetObject(), (Flags.Get(&GetObject()) & ~FormatFlags) | (has_flag ? found->flag : 0));
}

std::uint32_t CActionSubmitForm::GetOptions() const
{
    const std::uint32_t flags = Flags.Get(&GetObject());
    std::uint32_t options = 0;
    for (const auto& row : Options)
        if (flags & row.flag) options |= row.option;
    return options;
}

// Flags that are no options stay as they are.
void CActionSubmitForm::SetOptions(std::uint32_t options)
{
    std::uint32_t flags = Flags.Get(&GetObject());
    for (const auto& row : Options) flags = options & row.option ? flags | row.flag : flags & ~row.flag;
    Flags.Write(GetObject(), flags);
}

bool CActionResetForm::GetExclude() const
{
    return Flags.Get(&GetObject()) & 1;
}

void CActionResetForm::SetExclude(bool exclude)
{
    Flags.Set(GetObject(), (Flags.Get(&GetObject()) & ~1U) | exclude);
}

static constexpr SChoiceName<LayerStateValue> States[] = {
    {"OFF", LayerStateValue::Off}, {"ON", LayerStateValue::On}, {"Toggle", LayerStateValue::Toggle}};

static std::optional<LayerStateValue> ReadState(IObject* object)
{
    constexpr CChoiceEntry<LayerStateValue> names{"", States, LayerStateValue::Unknown};
    const IName* name = As<IName>(object);
    return name ? std::optional(names.Find(name->GetName()).value_or(LayerStateValue::Unknown)) : std::nullopt;
}

std::vector<CActionLayerState::SLayer> CActionLayerState::ListLayers() const
{
    std::vector<SLayer> layers;
    const IArray* list = GetObject().GetArray("State");
    LayerStateValue state = LayerStateValue::Unknown;
    for (std::uint32_t index = 0; list && index < list->GetCount(); ++index) {
        IObject* entry = list->Get(index);
        state = ReadState(entry).value_or(state);
        if (IDictionary* layer = As<IDictionary>(entry)) layers.push_back({layer, state});
    }
    return layers;
}

ISmartPtr<ILayer> CActionLayerState::GetLayer(std::uint32_t index) const
{
    const std::vector<SLayer> layers = ListLayers();
    if (index >= layers.size()) ThrowError(Error::InvalidParam);
    return GetService().GetDocProps().GetLayers()->GetLayerOf(*layers[index].layer);
}

LayerStateValue CActionLayerState::GetLayerState(const ILayer& layer) const
{
    const std::vector<SLayer> layers = ListLayers();
    const auto found = std::ranges::find(layers, &GetDictionaryOf(layer, GetObject()), &SLayer::layer);
    if (found == layers.end()) ThrowError(Error::InvalidParam);
    return found->state;
}

void CActionLayerState::AddLayer(const ILayer& layer, LayerStateValue state)
{
    const auto name = std::ranges::find(States, state, &SChoiceName<LayerStateValue>::value);
    if (name == std::end(States)) ThrowError(Error::InvalidParam);
    IObject* reference = ReferTo(layer, GetObject());
    const std::vector<SLayer> layers = ListLayers();
    if (std::ranges::find(layers, ResolveObject(reference), &SLayer::layer) != layers.end()) return;

    if (!GetObject().GetArray("State")) GetObject().Set("State", GetFactory().MakeArray());
    IArray& list = *GetObject().GetArray("State");
    for (std::uint32_t index = list.GetCount(); index > 0; --index)
        if (ReadState(list.Get(index - 1)) == state) return list.Insert(reference, index);
    list.Add(GetFactory().MakeName(name->name));
    list.Add(reference);
}

void CActionLayerState::RemoveStateEntry(std::uint32_t position)
{
    IArray* list = GetObject().GetArray("State");
    if (!list) ThrowError(Error::OutOfRange);
    list->Remove(position);
}

} // namespace QV::PDF
