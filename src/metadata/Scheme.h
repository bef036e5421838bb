// What all schemes and structures have in common.
#pragma once

#include "metadata/Properties.h"

namespace QV::XMP {

// Common base that ties an interface to its `SchemeType` and passes the work on to `properties_`.
// The reading and writing operations of `IScheme` are left to derived classes.
template<class Interface, SchemeType Type>
class CScheme : public CRefCounter<Interface> {
public:
    SchemeType GetSchemeType() const override { return Type; }
    bool Exists() override { return properties_.Exists(); }
    void Remove() override { properties_.RemoveAll(); }

protected:
    // Relies on the numbering of `SchemeType`: `Invoice` (30) lies in the packet, `PDFAField`
    // (104) in a structure.
    static constexpr CProperties::Scope Scope =
        Type < SchemeType::CustomStructure ? CProperties::Scope::Packet : CProperties::Scope::Structure;

    /// `element` is the packet's rdf:RDF, or what holds the structure.
    CScheme(XML::Node& element, std::u16string_view uri, std::u16string_view prefix)
        : properties_(element, Scope, uri, prefix)
    {}

    OptionalText Get(std::u16string_view name) { return properties_.GetValue(name, Type); }
    void Set(std::u16string_view name, OptionalView value, ContainerKind kind = ContainerKind::None)
    {
        properties_.SetValue(name, value, kind, Type);
    }
    // For properties that can only be taken out: none removes, any text is refused before the
    // packet is touched.
    void SetNone(std::u16string_view name, OptionalView value)
    {
        if (value) ThrowError(Error::InvalidUse);
        Set(name, value);
    }
    // `create` empties a container that is there already. Lists of structures need `items`, as the
    // default is the scheme's own type.
    IRdfContainer* GetContainer(std::u16string_view name, bool create, ContainerKind kind, SchemeType items = Type)
    {
        return create ? properties_.MakeContainer(name, kind, items) : properties_.FindContainer(name, items);
    }

    CProperties properties_;
};

} // namespace QV::XMP
