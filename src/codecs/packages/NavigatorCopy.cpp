/*
 * Fills an empty navigator from another one, working only through the `INavigator` interfaces, so
 * source and target may be of different kinds. The checks come before the first write, so a
 * refused copy sets nothing in the target. Texts, languages, fields and resources follow in turn,
 * and what the target's setters would refuse or has no value is mostly filtered out or replaced on
 * the way.
 */
#include "codecs/packages/Navigator.h"
#include "platform/Kinds.h"

#include <algorithm>
#include <vector>

namespace QV::NAV {

namespace {

class CNavigatorCopy {
public:
    CNavigatorCopy(INavigator& source, INavigator& target) : source_(source), target_(target) {}

    void Run()
    {
        if (&source_ == &target_) ThrowError(Error::InvalidParam);
        // Must be read before `CopyTexts`, which gives the target a program itself: a second run
        // into the same target ends here.
        const bool has_all = source_.GetSrc() && source_.GetLocales()->GetCount();
        if (!has_all || target_.GetSrc() || target_.GetLocales()->GetCount()) ThrowError(Error::InvalidUse);
        CopyTexts();
        CopyLocales();
        CopyFields();
        CopyResources();
    }

private:
    // Takes a getter and its matching setter as member pointers. A text that is absent is not set
    // at all, while an empty one is passed on.
    void CopyText(std::optional<std::u16string> (INavigator::*get)() const,
                  void (INavigator::*set)(std::u16string_view))
    {
        if (const std::optional<std::u16string> text = (source_.*get)()) (target_.*set)(*text);
    }
    void CopyTexts()
    {
        CopyText(&INavigator::GetName, &INavigator::SetName);
        CopyText(&INavigator::GetDescription, &INavigator::SetDescription);
        CopyText(&INavigator::GetID, &INavigator::SetID);
        CopyText(&INavigator::GetVersion, &INavigator::SetVersion);
        CopyText(&INavigator::GetAPIVersion, &INavigator::SetAPIVersion);
        // `Other` becomes `Default`, because `SetLoadType` refuses `Other` with code 0x4007.
        target_.SetLoadType(source_.GetLoadType() == LoadType::Module ? LoadType::Module : LoadType::Default);
        CopyText(&INavigator::GetSrc, &INavigator::SetSrc);
        CopyText(&INavigator::GetIcon, &INavigator::SetIcon);
    }

    void CopyLocale(const ILocale& locale)
    {
        const ISmartPtr<ILocale> copy = target_.GetLocales()->AddLocale(locale.GetLocaleName());
        for (std::uint32_t index = 0; index < locale.GetStringCount(); ++index) {
            const std::u16string name = locale.GetStringName(index);
            // A string without a name or without a text is left out; the rest of the language is
            // still copied.
            const std::optional<std::u16string> text = name.empty() ? std::nullopt : locale.GetString(name);
            if (text) copy->SetString(name, *text);
        }
    }
    void CopyLocales()
    {
        const ISmartPtr<ILocales> locales = source_.GetLocales();
        if (target_.GetKind() == KindPortfolioNavigator) {
            // The one that was chosen may be gone.
            const ISmartPtr<ILocale> current = locales->GetCurrentLocale();
            // Index 0 exists here, since `Run` has refused a source without languages.
            CopyLocale(current ? *current : *locales->GetLocaleAt(0));
            return;
        }
        for (std::uint32_t index = 0; index < locales->GetCount(); ++index) CopyLocale(*locales->GetLocaleAt(index));
    }

    void CopyFields()
    {
        struct SField {
            std::u16string name;
            ISmartPtr<IField> field;
        };
        std::vector<SField> fields;
        const ISmartPtr<IFields> list = source_.GetFields();
        for (std::uint32_t index = 0; index < list->GetCount(); ++index) {
            const std::u16string name = list->GetFieldName(index);
            const ISmartPtr<IField> field = name.empty() ? nullptr : list->GetField(name);
            // `AddField` would throw for `Other`, so such fields are dropped before places are
            // given out.
            if (field && field->GetType() != FieldType::Other) fields.push_back({name, field});
        }
        // Stable, so fields with equal indexes stay in list order: indexes 5, 2, 5 get places 1,
        // 0, 2. The new places run from 0 without gaps.
        std::ranges::stable_sort(fields, {}, [](const SField& item) { return item.field->GetIndex(); });
        for (std::uint32_t place = 0; place < fields.size(); ++place) {
            const IField& field = *fields[place].field;
            const ISmartPtr<IField> copy = target_.GetFields()->AddField(fields[place].name, field.GetType());
            const std::optional<std::u16string> name = field.GetDisplayName();
            if (name && !name->empty()) copy->SetDisplayName(*name);
            copy->SetVisible(field.IsVisible());
            copy->SetEditable(field.IsEditable());
            copy->SetIndex(place);
        }
    }

    void CopyResources()
    {
        const ISmartPtr<IResources> resources = source_.GetResources();
        for (std::uint32_t index = 0; index < resources->GetCount(); ++index) {
            const std::u16string name = resources->GetName(index);
            // A resource without a stream is skipped, as `AddResource` would answer it with code
            // 0x4007 and end the copy.
            if (const StreamPtr data = resources->GetResource(name)) target_.GetResources()->AddResource(name, data);
        }
    }

    INavigator& source_;
    INavigator& target_;
};

} // namespace

void CopyNavigator(INavigator& source, INavigator& target)
{
    CNavigatorCopy(source, target).Run();
}

} // namespace QV::NAV
