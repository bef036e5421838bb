// What pages show by name: pictures and forms, and what both have in common.
#pragma once

#include "pdf/content/images/Pictures.h"
#include "pdf/core/Layers.h"
#include "pdf/core/document/AssociatedFiles.h"
#include "pdf/core/objects/DocObject.h"
#include "platform/Kinds.h"

namespace QV::PDF {

/// The wrapper of a stream that pages can show: a picture when it has a width, else a form. Null for no stream, and for
/// one that is in use as something else.
ISmartPtr<IImageObject> GetXObject(IObject* object);

/// Base of both, over their own interfaces.
template<class Interface>
class CXObjectT : public CDocObjectT<Interface> {
public:
    std::uint32_t GetKind() const final { return KindXObject; }

    ISmartPtr<ILayer> GetOptionalContent() const final
    {
        return this->GetService().GetOptionalContent(this->GetObject().GetDictionary("OC"));
    }
    void SetOptionalContent(ILayer* layer) final
    {
        if (const IDocObject* wrapper = QueryInterface<IDocObject>(layer))
            this->GetObject().Set("OC", this->GetFactory().MakeReference(&wrapper->GetObject()));
        else
            this->GetObject().Remove("OC");
    }

    std::int32_t GetStructParent() const final
    {
        for (const std::string_view key : {"StructParent", "StructParents"})
            if (const INumeric* parent = GetInherited<INumeric>(&this->GetObject(), key)) return parent->GetInteger();
        return -1;
    }
    void SetStructParent(std::int32_t key) final { SetPlace("StructParent", "StructParents", key); }

    ISmartPtr<IAssociatedFiles> GetAssociatedFiles() const final { return CreateAssociatedFiles(this->GetObject()); }

protected:
    explicit CXObjectT(IStreamObject* stream) : CDocObjectT<Interface>(stream) {}

    /// What is tagged as a whole has one entry, what has tagged parts the other.
    void SetPlace(std::string_view entry, std::string_view other, std::int32_t key)
    {
        this->GetObject().Remove(other);
        if (key == -1)
            this->GetObject().Remove(entry);
        else if (key != GetStructParent())
            this->GetObject().Set(entry, this->GetFactory().MakeNumber(key));
    }
    IStreamObject& GetStreamObject() const { return static_cast<IStreamObject&>(this->GetObject()); }
};

} // namespace QV::PDF
