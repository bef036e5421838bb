#include "pdf/core/FieldTypes.h"

#include "pdf/core/objects/DocObject.h"

namespace QV::PDF {

FieldType GetFieldType(IDictionary& node)
{
    const IName* type = GetInherited<IName>(&node, "FT");
    switch (type && !type->GetName().empty() ? type->GetName()[0] : 0) {
    case 'B': return FieldType::Button;
    case 'T': return FieldType::Text;
    case 'C': return FieldType::Choice;
    case 'S': return FieldType::Signature;
    default: return FieldType::None;
    }
}

std::uint32_t GetFieldFlags(IDictionary& field)
{
    const INumeric* flags = GetInherited<INumeric>(&field, "Ff");
    return flags ? std::uint32_t(flags->GetInteger64()) : 0;
}

ButtonType GetButtonType(IDictionary& field)
{
    const std::uint32_t flags = GetFieldFlags(field);
    return flags & FieldFlag::Radio        ? ButtonType::Radio
           : flags & FieldFlag::PushButton ? ButtonType::Push
                                           : ButtonType::CheckBox;
}

bool IsPushButton(IDictionary& field)
{
    return GetFieldType(field) == FieldType::Button && GetButtonType(field) == ButtonType::Push;
}

} // namespace QV::PDF
