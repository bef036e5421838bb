// Settings that belong together: a struct for hosts, and the entries that hold its values.
//
//     struct SWindow { double width = 0; bool has_title = true; };
//     constexpr CEntryTable Window{SField{&SWindow::width, CNumberEntry{"W"}},
//                                  SField{&SWindow::has_title, CFlagEntry{"T", true}}};
//     Window.Write(dictionary, settings);
#pragma once

#include "pdf/core/objects/Entries.h"

#include <tuple>

namespace QV::PDF {

/// A choice that stands as its number. Numbers behind the last one read as `otherwise`.
template<class Choice>
struct CCodeEntry : CEntry<CCodeEntry<Choice>, Choice> {
    constexpr CCodeEntry(std::string_view name, Choice last_one, Choice value)
        : key(name),
          last(last_one),
          otherwise(value)
    {}
    Choice Get(const IDictionary* owner) const
    {
        const std::uint32_t code = CIntegerEntry<std::uint32_t>(key, std::uint32_t(otherwise)).Get(owner);
        return code <= std::uint32_t(last) ? Choice(code) : otherwise;
    }
    void Write(IDictionary& owner, Choice value) const
    {
        if (value > last && value != otherwise) ThrowError(Error::InvalidParam);
        owner.Set(key, owner.GetFactory().MakeNumber(double(value)));
    }

    std::string_view key;
    Choice last;
    Choice otherwise;
};

template<class Struct, class Value, class Entry>
struct SField {
    constexpr SField(Value Struct::*place, Entry kept) : member(place), entry(kept) {}
    Value Struct::*member;
    Entry entry;
};

template<class... Fields>
class CEntryTable {
public:
    constexpr explicit CEntryTable(Fields... fields) : fields_(fields...) {}

    /// What is missing gets its default; without an owner all does.
    template<class Struct>
    void Read(const IDictionary* owner, Struct& values) const
    {
        std::apply([&](const auto&... field) { ((values.*field.member = field.entry.Get(owner)), ...); }, fields_);
    }
    /// Only what differs.
    template<class Struct>
    void Write(IDictionary& owner, const Struct& values) const
    {
        std::apply([&](const auto&... field) { (field.entry.Set(owner, values.*field.member), ...); }, fields_);
    }
    /// In the dictionary under `inner`, which is made only when it is needed.
    template<class Struct>
    void Write(IDictionary& owner, std::string_view inner, const Struct& values) const
    {
        std::apply([&](const auto&... field) { (field.entry.Set(owner, inner, values.*field.member), ...); }, fields_);
    }
    /// As for a single entry.
    template<class Struct>
    void Check(CObjectStorage& storage, const Struct& values) const
    {
        Write(*storage.MakeDictionary(), values);
    }
    /// Defaults as well, for programs that have other ones.
    template<class Struct>
    void WriteAll(IDictionary& owner, const Struct& values) const
    {
        std::apply([&](const auto&... field) { (field.entry.Write(owner, values.*field.member), ...); }, fields_);
    }

private:
    std::tuple<Fields...> fields_;
};

} // namespace QV::PDF
