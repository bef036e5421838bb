#include "content/objects/MarkInfo.h"

#include "base/Numbers.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/Layers.h"
#include "pdf/core/objects/DocObject.h"

namespace QV::Content {

CMarkInfo& CMarkInfo::Create(CRichContent& content, std::u16string_view tag, ISmartPtr<IMarkPropertiesEx> properties)
{
    return *content.GetHeap().New<CMarkInfo>(content, content.InternString(tag), std::move(properties));
}

static bool IsLayer(const ISmartPtr<IMarkPropertiesEx>& properties)
{
    return properties && properties->GetOC();
}

ISmartPtr<IMarkPropertiesEx> CMarkInfo::GetProperties() const
{
    return IsLayer(properties_) ? nullptr : properties_;
}

std::int32_t CMarkInfo::GetMCID() const
{
    const ISmartPtr<IMarkPropertiesEx> properties = GetProperties();
    if (!properties || properties->GetType(u"MCID") != PDF::PropertyType::Number) return -1;
    return ClampTo<std::int32_t>(properties->GetNumber(u"MCID"));
}

void CMarkInfo::SetMCID(std::int32_t id)
{
    const ISmartPtr<IMarkPropertiesEx> properties = GetProperties();
    if (!properties) ThrowError(Error::InvalidUse);
    properties->SetNumber(u"MCID", id);
    content_.MarkModified();
}

ISmartPtr<PDF::ILayer> CMarkInfo::GetOC() const
{
    return properties_ ? properties_->GetOC() : nullptr;
}

void CMarkInfo::SetOC(PDF::ILayer* layer)
{
    if (properties_ && !IsLayer(properties_)) ThrowError(Error::InvalidUse);
    if (layer) {
        const auto* wrapper = QueryInterface<PDF::IDocObject>(layer);
        if (!wrapper) ThrowError(Error::InvalidParam);
        tag_ = content_.InternString(MarkTag::Layer);
        properties_ = PDF::CreateMarkProperties(wrapper->GetObject());
    } else if (properties_) {
        properties_ = nullptr;
    } else {
        return;
    }
    content_.MarkModified();
}

void CMarkInfo::CreateProperties(bool as_dictionary)
{
    PDF::IDOMService* document = content_.GetObjectsDocument();
    if (!document) ThrowError(Error::InvalidUse);
    properties_ = PDF::CreateMarkProperties(*document->GetObjectStorage().MakeDictionary(), !as_dictionary);
    content_.MarkModified();
}

void CMarkInfo::RemoveProperties()
{
    if (!properties_) return;
    properties_ = nullptr;
    content_.MarkModified();
}

CMarkInfo& CMarkInfo::CloneTo(CRichContent& target)
{
    const bool is_numbered = GetMCID() >= 0;
    if (&target == &content_ && !is_numbered) return *this;
    if (CMarkInfo* known = target.FindCopy(this)) return *known;
    if (is_numbered) {
        CMarkInfo& copy = Copy(target);
        if (copy.properties_) copy.properties_->GetDictionary()->Remove("MCID");
        if (copy.properties_ && !copy.properties_->GetDictionary()->GetCount()) copy.properties_ = nullptr;
        target.NoteCopy(this, &copy);
        return copy;
    }
    // A list in the content is this object's own, also within one document.
    if (properties_ && !properties_->IsInline()) {
        auto* dictionary = PDF::As<PDF::IDictionary>(target.TakeObject(properties_->GetDictionary()));
        CMarkInfo& copy = Create(target, *tag_, dictionary ? PDF::CreateMarkProperties(*dictionary) : nullptr);
        target.NoteCopy(this, &copy);
        return copy;
    }
    CMarkInfo& copy = Copy(target);
    target.NoteCopy(this, &copy);
    return copy;
}

CMarkInfo& CMarkInfo::Copy(CRichContent& target) const
{
    ISmartPtr<IMarkPropertiesEx> properties;
    PDF::IDOMService* document = properties_ ? target.GetObjectsDocument() : nullptr;
    if (document)
        if (auto* copy = PDF::As<PDF::IDictionary>(properties_->GetDictionary()->Clone(document->GetObjectStorage())))
            properties = PDF::CreateMarkProperties(*copy, properties_->IsInline());
    return Create(target, *tag_, std::move(properties));
}

} // namespace QV::Content
