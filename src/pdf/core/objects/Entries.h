// The entries of a dictionary as typed values: a class lists its own as constants, and each getter and setter is a
// line.
//
//     constexpr CNumberEntry Width{"W", 1};
//     double GetWidth() const override { return Width.Get(style); }
//     void SetWidth(double width) override { Width.Set(GetObject(), "BS", width); }
//
// What is missing, or of another kind, reads as the default. Setters compare with that and write only what differs, so
// that nothing counts as changed without need.
#pragma once

#include "base/DateTime.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/objects/OwnParts.h"
#include "platform/graphics/ColorValue.h"

#include <algorithm>
#include <optional>
#include <span>

namespace QV::PDF {

/// Makes an entry lead to what a host holds as an object; for the codes see `GetDictionaryOf`.
void SetReference(IDictionary& owner, std::string_view key, const IRefObject& object);

/// What all entries share: `Derived` has `Get (const IDictionary*)` and `Write (IDictionary&, value)`.
template<class Derived, class Value, class Argument = Value>
struct CEntry {
    void Set(IDictionary& owner, Argument value) const
    {
        if (Self().Get(&owner) != value) Self().Write(owner, value);
    }
    /// In the dictionary under `inner`, which is made only when it is needed.
    void Set(IDictionary& owner, std::string_view inner, Argument value) const
    {
        if (Self().Get(owner.GetDictionary(inner)) == value) return;
        Check(owner.GetFactory(), value);
        Self().Write(EnsureOwnDictionary(owner, inner), value);
    }
    /// Refuses what can't be stored before a dictionary is made for it, which would stay behind.
    void Check(CObjectStorage& storage, Argument value) const { Self().Write(*storage.MakeDictionary(), value); }

private:
    const Derived& Self() const { return static_cast<const Derived&>(*this); }
};

struct CFlagEntry : CEntry<CFlagEntry, bool> {
    constexpr CFlagEntry(std::string_view name, bool value = false) : key(name), otherwise(value) {}
    bool Get(const IDictionary* owner) const;
    void Write(IDictionary& owner, bool value) const;

    std::string_view key;
    bool otherwise;
};

struct CNumberEntry : CEntry<CNumberEntry, double> {
    constexpr CNumberEntry(std::string_view name, double value = 0) : key(name), otherwise(value) {}
    double Get(const IDictionary* owner) const;
    /// Code 0x4007 for what is no finite number.
    void Write(IDictionary& owner, double value) const;

    std::string_view key;
    double otherwise;
};

/// Fractions are cut off, values beyond the range clamped. As an unsigned number a negative one reads as 0.
template<class Integer>
struct CIntegerEntry : CEntry<CIntegerEntry<Integer>, Integer> {
    constexpr CIntegerEntry(std::string_view name, Integer value = 0) : key(name), otherwise(value) {}
    Integer Get(const IDictionary* owner) const
    {
        const INumeric* number = owner ? owner->GetNumeric(key) : nullptr;
        if (!number) return otherwise;
        const std::int64_t lowest = std::numeric_limits<Integer>::min(), highest = std::numeric_limits<Integer>::max();
        return Integer(std::clamp(number->GetInteger64(), lowest, highest));
    }
    void Write(IDictionary& owner, Integer value) const
    {
        owner.Set(key, owner.GetFactory().MakeNumber(double(value)));
    }

    std::string_view key;
    Integer otherwise;
};

/// The names that a choice is stored under; XML forms of annotations use the same tables.
template<class Choice>
struct SChoiceName {
    std::string_view name;
    Choice value;
};
template<class Choice>
struct CChoiceEntry : CEntry<CChoiceEntry<Choice>, Choice> {
    /// With `by_first_letter` a name counts as that one of the table which begins alike.
    constexpr CChoiceEntry(std::string_view name, std::span<const SChoiceName<Choice>> table, Choice value,
                           bool by_first_letter = false)
        : key(name),
          names(table),
          otherwise(value),
          reads_first_letter(by_first_letter)
    {}
    Choice Get(const IDictionary* owner) const
    {
        return owner ? Find(owner->GetNameValue(key)).value_or(otherwise) : otherwise;
    }
    std::optional<Choice> Find(std::string_view name) const
    {
        const std::size_t length = reads_first_letter ? 1 : name.npos;
        for (const SChoiceName<Choice>& row : names)
            if (!name.empty() && row.name.substr(0, length) == name.substr(0, length)) return row.value;
        return {};
    }
    /// Code 0x4007 for what the table doesn't have.
    std::string_view GetName(Choice value) const
    {
        for (const SChoiceName<Choice>& row : names)
            if (row.value == value) return row.name;
        ThrowError(Error::InvalidParam);
    }
    void Write(IDictionary& owner, Choice value) const { owner.Set(key, owner.GetFactory().MakeName(GetName(value))); }

    std::string_view key;
    std::span<const SChoiceName<Choice>> names;
    Choice otherwise;
    bool reads_first_letter;
};

/// Nothing takes the text away.
struct CTextEntry : CEntry<CTextEntry, std::optional<std::u16string>, std::optional<std::u16string_view>> {
    constexpr CTextEntry(std::string_view name) : key(name) {}
    std::optional<std::u16string> Get(const IDictionary* owner) const;
    void Write(IDictionary& owner, std::optional<std::u16string_view> text) const;

    std::string_view key;
};

/// A name that stands for itself, such as an intent. Code 0x4007 for an empty one.
struct CNameEntry : CEntry<CNameEntry, std::optional<std::u16string>, std::u16string_view> {
    constexpr CNameEntry(std::string_view name) : key(name) {}
    std::optional<std::u16string> Get(const IDictionary* owner) const;
    void Write(IDictionary& owner, std::u16string_view name) const;

    std::string_view key;
};

/// Nothing for a text that is no date.
struct CDateEntry {
    constexpr CDateEntry(std::string_view name) : key(name) {}
    std::optional<qv_datetime> Get(const IDictionary* owner) const;
    void Set(IDictionary& owner, const qv_datetime& date) const;

    std::string_view key;
};

/// Of kind Gray, RGB, CMYK, or None, which takes the entry away. What is no number counts as 0, as a grey as 1.
struct CColorEntry {
    constexpr CColorEntry(std::string_view name) : key(name) {}
    CColorValue Get(const IDictionary* owner) const;
    void Set(IDictionary& owner, const CColorValue& color) const;
    void Set(IDictionary& owner, std::string_view inner, const CColorValue& color) const;

    std::string_view key;
};

/// The entries of an array that are dictionaries, as objects that `Wrapper` is for, or has a function `Find` for. Hosts
/// go through them with `GetNext`.
template<class I, class Wrapper>
struct CListEntry {
    constexpr CListEntry(std::string_view name) : key(name) {}

    std::uint32_t GetCount(const IDictionary* owner) const
    {
        const IArray* list = owner ? owner->GetArray(key) : nullptr;
        return list ? list->GetCount() : 0;
    }
    /// Null for an entry that isn't there, and for one that is something else.
    ISmartPtr<I> Get(const IDictionary* owner, std::uint32_t index) const
    {
        return index < GetCount(owner) ? Wrap(owner->GetArray(key)->GetDictionary(index)) : nullptr;
    }
    /// -1 for what isn't in the list.
    std::int32_t Find(const IDictionary* owner, const IDictionary& item) const
    {
        return FindIn(owner ? owner->GetArray(key) : nullptr, item);
    }
    /// The one behind `previous`, or the first one; null at the end. Code 0x4007 for one that isn't in the list:
    /// whoever has just removed it would take null for the end.
    ISmartPtr<I> GetNext(const IDictionary* owner, const IDictionary* previous) const
    {
        const std::int32_t last = previous ? Find(owner, *previous) : -1;
        if (previous && last < 0) ThrowError(Error::InvalidParam);
        for (std::uint32_t index = std::uint32_t(last + 1); index < GetCount(owner); ++index)
            if (ISmartPtr<I> item = Get(owner, index)) return item;
        return nullptr;
    }
    ISmartPtr<I> Add(IDictionary& owner, IDictionary& item) const
    {
        IObject* reference = owner.GetFactory().MakeReference(&item);
        EnsureOwnArray(owner, key).Add(reference);
        return Wrap(&item);
    }
    /// Code 0x4007 for what isn't in the list. An empty list goes as well.
    void Remove(IDictionary& owner, const IDictionary& item) const
    {
        const std::int32_t index = Find(&owner, item);
        if (index < 0) ThrowError(Error::InvalidParam);
        GetOwn<IArray>(owner, key)->Remove(std::uint32_t(index));
        if (!GetCount(&owner)) owner.Remove(key);
    }

    std::string_view key;

private:
    static ISmartPtr<I> Wrap(IDictionary* item)
    {
        if constexpr (requires { Wrapper::Find(item); })
            return Wrapper::Find(item);
        else
            return GetWrapper<I, Wrapper>(item);
    }
};

} // namespace QV::PDF
