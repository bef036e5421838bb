#include "pdf/navigation/Layers.h"

#include "base/Unicode.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"
#include "pdf/navigation/Limits.h"

namespace QV::PDF {

ISmartPtr<ILayersEx> CDocProps::GetLayers()
{
    return layers_.Get<CLayers>(GetCatalog());
}

ISmartPtr<ILayersEx> CDoc::GetLayers()
{
    return dom_->GetDocProps().GetLayers();
}

bool IDOMService::IsLayerVisible(IDictionary* layer)
{
    const ISmartPtr<ILayer> found = GetOptionalContent(layer);
    return !found || found->IsVisible();
}

ISmartPtr<ILayer> IDOMService::GetOptionalContent(IDictionary* layer)
{
    const ISmartPtr<ILayersEx> layers = layer ? GetDocProps().GetLayers() : nullptr;
    return layers ? layers->GetLayerOf(*layer) : nullptr;
}

std::uint32_t CLayers::GetLayerCount() const
{
    const IArray* groups = GetObject().GetArray("OCGs");
    return groups ? groups->GetCount() : 0;
}

ISmartPtr<INamedLayer> CLayers::GetLayer(std::uint32_t index)
{
    const IArray* groups = GetObject().GetArray("OCGs");
    if (!groups) ThrowError(Error::OutOfRange);
    IDictionary* group = groups->GetDictionary(index);
    if (!group) ThrowError(Error::InvalidFormat);
    return GetWrapper<INamedLayer, CNamedLayer>(group, *this);
}

std::int32_t CLayers::FindLayer(std::u16string_view name) const
{
    const IArray* groups = GetObject().GetArray("OCGs");
    for (std::uint32_t index = 0; groups && index < groups->GetCount(); ++index) {
        const IDictionary* group = groups->GetDictionary(index);
        const IString* own_name = group ? group->GetString("Name") : nullptr;
        if (own_name && own_name->EqualsText(name)) return std::int32_t(index);
    }
    return -1;
}

ISmartPtr<ILayer> CLayers::GetLayerOf(IDictionary& dictionary)
{
    if (dictionary.GetNameValue("Type") == "OCMD") return GetWrapper<ILayer, CMembershipLayer>(&dictionary, *this);
    if (!GetState(dictionary)) return nullptr;
    return GetWrapper<ILayer, CNamedLayer>(&dictionary, *this);
}

void CLayers::TakeLayer(IDictionary& group, bool is_visible, bool is_locked)
{
    if (GetState(group)) return;
    CObjectStorage& storage = GetFactory();
    IDictionary& properties = GetObject();
    GetService().GetDocProps().PlaceCollection(properties);
    if (!properties.GetDictionary("D")) properties.Set("D", storage.MakeDictionary());
    IDictionary& configuration = *properties.GetDictionary("D");
    const auto add = [&](IDictionary& holder, std::string_view key) {
        if (!holder.GetArray(key)) holder.Set(key, storage.MakeArray());
        holder.GetArray(key)->Add(storage.MakeReference(&group));
    };
    add(properties, "OCGs");
    const bool is_visible_anyway = configuration.GetNameValue("BaseState") != "OFF";
    if (is_visible != is_visible_anyway) add(configuration, is_visible ? "ON" : "OFF");
    if (is_locked) add(configuration, "Locked");
    // Viewers list those alone.
    add(configuration, "Order");
}

std::optional<CLayers::SState> CLayers::GetState(const IDictionary& group)
{
    const std::uint64_t stamp = GetFactory().GetLifeMark().GetChangeNumber();
    if (states_stamp_ != stamp) ReadStates();
    states_stamp_ = stamp;
    const auto found = states_.find(&group);
    return found == states_.end() ? std::nullopt : std::optional(found->second);
}

void CLayers::ReadStates()
{
    const auto for_each = [](const IArray* groups, auto action) {
        for (std::uint32_t index = 0; groups && index < groups->GetCount(); ++index)
            if (const IDictionary* group = groups->GetDictionary(index)) action(group);
    };
    states_.clear();
    const IDictionary* configuration = GetObject().GetDictionary("D");
    const bool is_off = configuration && configuration->GetNameValue("BaseState") == "OFF";
    for_each(GetObject().GetArray("OCGs"), [&](const IDictionary* group) { states_[group].is_on = !is_off; });
    if (!configuration) return;
    for_each(configuration->GetArray(is_off ? "ON" : "OFF"), [&](const IDictionary* group) {
        if (const auto found = states_.find(group); found != states_.end()) found->second.is_on = is_off;
    });
    for_each(configuration->GetArray("Locked"), [&](const IDictionary* group) {
        if (const auto found = states_.find(group); found != states_.end()) found->second.is_locked = true;
    });
}

std::u16string CNamedLayer::GetName() const
{
    const IString* name = GetObject().GetString("Name");
    return name ? name->GetText() : std::u16string();
}

std::u16string CNamedLayer::GetIntent() const
{
    const std::string_view intent = GetObject().GetNameValue("Intent");
    return intent.empty() ? u"View" : DecodeName(intent);
}

namespace {

/// A visibility expression: [/And …], [/Or …] or [/Not …] over layers and further expressions. What can't be read
/// hides nothing.
class CVisibilityExpression {
public:
    explicit CVisibilityExpression(CLayers& layers) : layers_(layers) {}

    bool Evaluate(const IArray& expression)
    {
        const IName* name = expression.GetCount() ? expression.GetName(0) : nullptr;
        const std::string_view operation = name ? name->GetName() : std::string_view();
        if (depth_ == Limits::VisibilityDepth) return true;
        const CDepthGuard guard(depth_, Limits::VisibilityDepth);
        if (operation == "Not") return expression.GetCount() < 2 || !GetOperand(expression, 1).value_or(false);
        if (operation != "And" && operation != "Or") return true;
        const bool deciding = operation == "Or";
        for (std::uint32_t index = 1; index < expression.GetCount(); ++index)
            if (GetOperand(expression, index) == deciding) return deciding;
        return !deciding;
    }

private:
    std::optional<bool> GetOperand(const IArray& expression, std::uint32_t index)
    {
        // Expressions may share parts, so that a few lines stand for more steps than anybody can wait for.
        if (!steps_.TryTake()) return std::nullopt;
        if (const IArray* inner = expression.GetArray(index)) return Evaluate(*inner);
        const IDictionary* group = expression.GetDictionary(index);
        const auto state = group ? layers_.GetState(*group) : std::nullopt;
        return state ? std::optional(state->is_on) : std::nullopt;
    }

    CLayers& layers_;
    std::uint32_t depth_ = 0;
    CStepBudget steps_{Limits::VisibilitySteps};
};

} // namespace

bool CMembershipLayer::IsVisible()
{
    const std::uint64_t stamp = GetFactory().GetLifeMark().GetChangeNumber();
    if (stamp_ == stamp) return is_visible_;
    const IArray* expression = GetObject().GetArray("VE");
    is_visible_ = expression ? CVisibilityExpression(*layers_).Evaluate(*expression) : EvaluatePolicy();
    stamp_ = stamp;
    return is_visible_;
}

bool CMembershipLayer::EvaluatePolicy()
{
    const std::string_view policy = GetObject().GetNameValue("P");
    const bool wants_all = policy == "AllOn" || policy == "AllOff", wants_on = policy != "AllOff" && policy != "AnyOff";
    // One that is as wanted decides for "any", one that isn't for "all".
    const bool deciding = wants_all != wants_on;
    const auto get_state = [&](const IDictionary* group) { return group ? layers_->GetState(*group) : std::nullopt; };
    const IArray* groups = GetObject().GetArray("OCGs");
    if (!groups) {
        const auto state = get_state(GetObject().GetDictionary("OCGs"));
        return !state || state->is_on == wants_on;
    }
    bool has_any = false;
    for (std::uint32_t index = 0; index < groups->GetCount(); ++index) {
        const auto state = get_state(groups->GetDictionary(index));
        if (state && state->is_on == deciding) return !wants_all;
        has_any |= state.has_value();
    }
    // Layers that are gone say nothing.
    return wants_all || !has_any;
}

} // namespace QV::PDF
