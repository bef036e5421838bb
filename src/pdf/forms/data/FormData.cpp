#include "pdf/forms/data/FormData.h"

#include "base/Unicode.h"
#include "pdf/core/Dom.h"
#include "pdf/forms/FieldTree.h"
#include "pdf/forms/FieldValues.h"
#include "pdf/forms/FieldsList.h"
#include "pdf/forms/data/FdfData.h"
#include "pdf/forms/data/XfdfData.h"
#include "pdf/navigation/KeptObject.h"
#include "platform/web/Http.h"
#include "platform/web/UrlText.h"

#include <ranges>

namespace QV::PDF {

namespace {

/// As a web form sends them: a pair for each value.
std::string MakeWebForm(CDocProps& document, IFieldsList* list, const SFormDataOptions& options)
{
    std::u16string text;
    for (IDictionary* field : ListExportedFields(document, list, options.flags)) {
        const std::u16string name = OS::UrlEscapeValue(GetFullName(*field).value_or(u""));
        if (name.empty()) continue;
        std::vector<std::u16string> values = ReadExportedValues(*field);
        IObject* stored = values.empty() ? FindFieldValue(*field, "V") : nullptr;
        if (values.empty() && (!stored || As<IString>(stored))) values.emplace_back();
        for (const std::u16string& value : values | std::views::reverse)
            text += name + u'=' + OS::UrlEscapeValue(value) + u'&';
    }
    const ISmartPtr<IFormNode> named = document.GetFormFields()->FindNode(options.named_field);
    const bool is_excluded =
        named && options.flags & FormDataFlag::Exclude && list && !list->IsAllFields() && list->Contains(*named);
    if (named && named->IsField() && !is_excluded) text += OS::UrlEscapeValue(options.named_field) + u'=';
    return ToUtf8(text);
}

std::u16string_view GetContentType(FormDataFormat format)
{
    switch (format) {
    case FormDataFormat::FDF: return u"Content-Type: application/vnd.fdf";
    case FormDataFormat::PDF: return u"Content-Type: application/pdf";
    case FormDataFormat::XFDF: return u"Content-Type: application/vnd.adobe.xfdf";
    case FormDataFormat::HTML: return u"Content-Type: application/x-www-form-urlencoded";
    default: return {};
    }
}

/// Files may begin with something else.
bool IsFDF(IStream& data)
{
    char start[1024];
    data.Rewind();
    const std::string_view read(start, data.Read(start, sizeof start));
    data.Rewind();
    return read.find("%FDF-") != read.npos;
}

StreamPtr TakeStream(const ISmartPtr<ISequentialStream>& stream)
{
    const StreamPtr own = TakeHostStream(QueryInterface<IStream>(stream));
    if (!own) ThrowError(Error::InvalidParam);
    return own;
}

class CFormData final : public CRefCounter<IFormData> {
public:
    explicit CFormData(IDictionary& catalog) : catalog_(&catalog) {}

    void Import(const ISmartPtr<ISequentialStream>& data, std::uint32_t flags) override
    {
        const StreamPtr stream = TakeStream(data);
        IsFDF(*stream) ? ImportFDF(GetDocument(), stream, flags) : ImportXFDF(GetDocument(), stream, flags);
    }
    ISmartPtr<IFieldsList> GetFieldsList(bool create) override
    {
        CheckFields();
        if (!list_ && create) list_ = MakeRef<CFieldsList>(*catalog_->GetFactory().MakeDictionary());
        return list_;
    }
    void SetFieldsList(ISmartPtr<IFieldsList> list) override
    {
        CheckFields();
        list_ = std::move(list);
    }
    void Export(const ISmartPtr<ISequentialStream>& target, const SFormDataOptions& options) override
    {
        if (options.format != FormDataFormat::FDF && options.format != FormDataFormat::XFDF)
            ThrowError(Error::InvalidParam);
        Write(TakeStream(target), options);
    }
    void Submit(std::u16string_view address, const SFormDataOptions& options) override;

private:
    CDocProps& GetDocument() const { return catalog_->GetOwner().GetDocProps(); }
    void CheckFields() const
    {
        if (GetDocument().GetFormFields()->GetFieldDictionaries().empty()) ThrowError(Error::InvalidUse);
    }
    void Write(const StreamPtr& target, const SFormDataOptions& options);

    CObjectHandle<IDictionary> catalog_;
    ISmartPtr<IFieldsList> list_;
};

void CFormData::Write(const StreamPtr& target, const SFormDataOptions& options)
{
    switch (options.format) {
    case FormDataFormat::FDF: WriteFDF(GetDocument(), list_.Get(), options, target); break;
    case FormDataFormat::XFDF: WriteXFDF(GetDocument(), list_.Get(), options, target); break;
    // Only documents have forms.
    case FormDataFormat::PDF: static_cast<CDom&>(catalog_->GetOwner()).WriteCopy(target); break;
    case FormDataFormat::HTML: {
        CheckFields();
        const std::string text = MakeWebForm(GetDocument(), list_.Get(), options);
        target->Write(text.data(), std::uint32_t(text.size()));
        break;
    }
    }
}

void CFormData::Submit(std::u16string_view address, const SFormDataOptions& options)
{
    if (address.empty()) ThrowError(Error::InvalidParam);
    const StreamPtr data = CreateMemoryStream();
    Write(data, options);
    data->Rewind();
    const bool is_query = options.format == FormDataFormat::HTML && options.flags & FormDataFlag::GetMethod;
    if (!OS::SubmitData(data, !is_query, address, {}, false, GetContentType(options.format)))
        ThrowError(Error::InternetConnect);
}

} // namespace

ISmartPtr<IFormData> CDocProps::GetFormData()
{
    return GetKeptObject<CFormData>(*this);
}

} // namespace QV::PDF
