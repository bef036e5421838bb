/*
 * Tells which resource an operator names, and whether a dictionary has everything that some
 * content needs. `Visit` hands over the operator in its own type, and overload resolution picks
 * the matching `GetResource`; the one for `IOperator` catches the rest. The names are views into
 * the operators' own memory, so a result must not outlive the content.
 */
#include "pdf/content/operators/NamedResources.h"

#include <algorithm>

namespace QV::PDF::Content {

namespace {

using NamedResource = std::optional<SNamedResource>;

bool IsDeviceSpace(std::string_view name)
{
    // `Pattern` is no device space, but it too may be chosen without an entry in the resources.
    return name == "DeviceGray" || name == "DeviceRGB" || name == "DeviceCMYK" || name == "Pattern";
}

NamedResource GetResource(const Operator_gs& op)
{
    return {{Resource::ExtGState, op.name}};
}
NamedResource GetResource(const Operator_sh& op)
{
    return {{Resource::Shading, op.name}};
}
NamedResource GetResource(const Operator_Do& op)
{
    return {{Resource::XObject, op.name}};
}
NamedResource GetResource(const Operator_Tf& op)
{
    return {{Resource::Font, op.font}};
}

NamedResource GetSpace(std::string_view name)
{
    return IsDeviceSpace(name) ? std::nullopt : NamedResource({Resource::ColorSpace, name});
}
NamedResource GetResource(const Operator_CS& op)
{
    return GetSpace(op.name);
}
NamedResource GetResource(const Operator_cs& op)
{
    return GetSpace(op.name);
}

template<OperatorId Id>
NamedResource GetResource(const ColorOperator<Id>& op)
{
    // Null data mean that no pattern was given, only a plain colour.
    return op.pattern.data() ? NamedResource({Resource::Pattern, op.pattern}) : std::nullopt;
}
template<OperatorId Id>
NamedResource GetResource(const MarkOperator<Id>& op)
{
    return op.properties_name.data() ? NamedResource({Resource::Properties, op.properties_name}) : std::nullopt;
}

NamedResource GetResource(const IOperator&)
{
    return {};
}

bool IsLayerMark(const IOperator& op)
{
    // The identifier is compared first, since the cast is valid for `BDC` alone.
    return op.GetId() == OperatorId::BDC && static_cast<const Operator_BDC&>(op).tag == "OC";
}

} // namespace

NamedResource GetNamedResource(const IOperator& op)
{
    return Visit(op, [](const auto& own) { return GetResource(own); });
}

bool HasAllResources(const CContentStream& content, const IDictionary* resources)
{
    if (!resources || !resources->GetCount()) return true;
    return std::ranges::all_of(content.GetOperators(), [&](const IOperator* op) {
        const NamedResource used = GetNamedResource(*op);
        // A `BDC` tagged "Span" passes even if its properties are nowhere to be found; one tagged
        // "OC" has to be looked up.
        if (!used || (used->category == Resource::Properties && !IsLayerMark(*op))) return true;
        return CContentResources::Find(resources, used->category, used->name) != nullptr;
    });
}

} // namespace QV::PDF::Content
