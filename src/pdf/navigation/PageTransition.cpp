#include "pdf/navigation/PageTransition.h"

#include "base/Numbers.h"
#include "pdf/content/Page.h"
#include "pdf/core/objects/OwnParts.h"

#include <cmath>

namespace QV::PDF {

namespace {

using namespace TransitionOption;
constexpr std::uint32_t Dimension = Horizontal | Vertical, Motion = Inward | Outward;

struct SStyle {
    std::string_view name;
    std::uint32_t options;
};
/// In the order of `TransitionStyle`.
constexpr SStyle Styles[] = {
    {"", 0},
    {"Split", Dimension | Motion},
    {"Blinds", Dimension},
    {"Box", Motion},
    {"Wipe", DirectionMask},
    {"Dissolve", 0},
    {"Glitter", DirectionMask},
    {"R", 0},
    {"Fly", DirectionMask | Motion},
    {"Push", DirectionMask},
    {"Cover", DirectionMask},
    {"Uncover", DirectionMask},
    {"Fade", 0},
};

/// Names are told apart by their first letters.
TransitionStyle ReadStyle(std::string_view name)
{
    if (name.empty()) return TransitionStyle::Replace;
    const std::size_t letters = name[0] == 'B' || name[0] == 'F' ? 2 : 1;
    for (std::size_t index = 1; index < std::size(Styles); ++index)
        if (name.size() >= letters && name.substr(0, letters) == Styles[index].name.substr(0, letters))
            return letters == 2 && name.size() < 3 ? TransitionStyle::Replace : TransitionStyle(index);
    return letters == 2 ? TransitionStyle::Replace : TransitionStyle::Unknown;
}

class CPageTransition final : public CRefCounter<IPageTransition> {
public:
    explicit CPageTransition(IDictionary& page) : page_(&page) {}

    std::uint32_t GetDuration() const override { return ClampTo<std::uint32_t>(page_->GetNumber("Dur", 0)); }
    void SetDuration(std::uint32_t seconds) override { page_->Set("Dur", page_->GetFactory().MakeNumber(seconds)); }
    std::uint32_t GetEffectDuration() const override
    {
        const IDictionary* effect = Find();
        return effect ? ClampTo<std::uint32_t>(effect->GetNumber("D", 1)) : 1;
    }
    void SetEffectDuration(std::uint32_t seconds) override
    {
        EnsureOwnDictionary(*page_, "Trans").Set("D", page_->GetFactory().MakeNumber(seconds));
    }
    TransitionStyle GetStyle() const override
    {
        const IDictionary* effect = Find();
        return effect ? ReadStyle(effect->GetNameValue("S")) : TransitionStyle::Replace;
    }
    void SetStyle(TransitionStyle style) override
    {
        const std::size_t index = std::size_t(style);
        if (index == 0 || index >= std::size(Styles)) ThrowError(Error::InvalidParam);
        if (style == TransitionStyle::Replace)
            page_->Remove("Trans");
        else
            SetName("S", Styles[index].name);
    }
    std::uint32_t GetOptions() const override;
    void SetOptions(std::uint32_t options) override;

private:
    IDictionary* Find() const { return page_->GetDictionary("Trans"); }
    void SetName(std::string_view key, std::string_view name)
    {
        EnsureOwnDictionary(*page_, "Trans").Set(key, page_->GetFactory().MakeName(name));
    }
    void Remove(std::string_view key)
    {
        if (IDictionary* effect = GetOwn<IDictionary>(*page_, "Trans")) effect->Remove(key);
    }
    /// An entry for the one option of two that is chosen; none takes it away.
    void SetChoice(std::string_view key, std::uint32_t first, std::uint32_t second, std::uint32_t options,
                   std::string_view names)
    {
        if (options & (first | second))
            SetName(key, names.substr(options & second ? 1 : 0, 1));
        else
            Remove(key);
    }

    CObjectHandle<IDictionary> page_;
};

std::uint32_t ReadDirection(const IDictionary& effect, bool may_miss)
{
    constexpr double full_turn = 360, step = 45;
    if (may_miss && effect.GetNameValue("Di") == "None") return 0;
    double degrees = std::fmod(effect.GetNumber("Di", 0), full_turn);
    if (!(degrees > -full_turn)) degrees = 0;
    if (degrees < 0) degrees += full_turn;
    return (std::uint32_t(degrees / step) % 8 + 1) << 4;
}

std::uint32_t CPageTransition::GetOptions() const
{
    const IDictionary* effect = Find();
    const TransitionStyle style = GetStyle();
    const std::uint32_t known = Styles[std::size_t(style)].options;
    if (!effect) return 0;
    const bool is_fly = style == TransitionStyle::Fly, is_outward = effect->GetNameValue("M") == "O";
    std::uint32_t options = known & DirectionMask ? ReadDirection(*effect, is_fly) : 0;
    if (known & Dimension) options |= effect->GetNameValue("Dm") == "V" ? Vertical : Horizontal;
    if (known & Motion && is_outward) options |= Outward;
    if (known & Motion && !is_outward && !is_fly) options |= Inward;
    return options;
}

void CPageTransition::SetOptions(std::uint32_t options)
{
    const TransitionStyle style = GetStyle();
    const std::uint32_t known = Styles[std::size_t(style)].options;
    const bool is_fly = style == TransitionStyle::Fly;
    if (options == 0 && style == TransitionStyle::Replace) {
        page_->Remove("Trans");
        return;
    }
    const bool has_direction = options & DirectionMask;
    // A direction comes alone, or with the motion of those that have both; other options are passed over then.
    const std::uint32_t refused = has_direction ? ~known & DirectionMask : options & ~(known & ~DirectionMask);
    if (refused || (options == 0 && !is_fly)) ThrowError(Error::InvalidParam);
    if (has_direction) {
        constexpr double step = 45;
        IObject* degrees = page_->GetFactory().MakeNumber((((options & DirectionMask) >> 4) - 1) * step);
        EnsureOwnDictionary(*page_, "Trans").Set("Di", degrees);
        options &= is_fly ? Motion : 0;
    } else if (options == 0) {
        SetName("Di", "None");
    } else if (!is_fly) {
        Remove("Di");
    }
    SetChoice("M", Inward, Outward, options, "IO");
    SetChoice("Dm", Horizontal, Vertical, options, "HV");
}

} // namespace

ISmartPtr<IPageTransition> CreatePageTransition(IDictionary& owner)
{
    return MakeRef<CPageTransition>(owner);
}

ISmartPtr<IPageTransition> CPage::GetTransition()
{
    return CreatePageTransition(GetObject());
}

} // namespace QV::PDF
