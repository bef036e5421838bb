// How layers of formatting come together: document defaults, styles, and what stands at the text itself.
#pragma once

#include <optional>
#include <tuple>
#include <type_traits>

namespace QV::OOXML::Word {

/// What a set of properties consists of: `GetMembers` lists its optional members. What `Whole` names isn't combined
/// value by value: the last layer that has it supplies all of it.
template<class T>
concept Mergeable = requires
{
    T::GetMembers();
};

template<class T, class Value>
struct SWholeMember {
    std::optional<Value> T::*member;
};
template<class T, class Value>
constexpr SWholeMember<T, Value> Whole(std::optional<Value> T::*member)
{
    return {member};
}

/// Every value that `layer` sets replaces the one in `target`.
template<Mergeable T>
void MergeFrom(T& target, const T& layer);

template<class T, class Base, class Value>
void MergeMember(T& target, const T& layer, SWholeMember<Base, Value> whole)
{
    if (layer.*whole.member) target.*whole.member = layer.*whole.member;
}

template<class T, class Base, class Member>
void MergeMember(T& target, const T& layer, Member Base::*member)
{
    Member& value = target.*member;
    const Member& next = layer.*member;
    if constexpr (requires { value.MergeFrom(next); }) {
        value.MergeFrom(next);
    } else if (next) {
        if constexpr (Mergeable<std::remove_cvref_t<decltype(*next)>>) {
            if (value) return MergeFrom(*value, *next);
        }
        value = next;
    }
}

template<Mergeable T>
void MergeFrom(T& target, const T& layer)
{
    std::apply([&](auto... members) { (MergeMember(target, layer, members), ...); }, T::GetMembers());
}

} // namespace QV::OOXML::Word
