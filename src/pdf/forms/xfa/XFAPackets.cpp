#include "pdf/forms/xfa/XFAPackets.h"

#include "base/Unicode.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/forms/Limits.h"
#include "platform/Log.h"

namespace QV::PDFXFA {

using PDF::IArray;
using PDF::IObject;
using PDF::IStreamObject;

std::vector<const IObject*> CPackets::GetParts() const
{
    IObject* entry = form_->Get("XFA");
    std::vector<const IObject*> parts;
    if (entry) parts.push_back(entry);
    const IArray* list = PDF::As<IArray>(entry);
    const std::uint32_t count = list ? std::min(list->GetCount(), 2 * PDF::Limits::XFAPackets) : 0;
    for (std::uint32_t index = 0; index < count; ++index) parts.push_back(list->Get(index));
    return parts;
}

std::vector<IStreamObject*> CPackets::GetStreams() const
{
    IObject* entry = form_->Get("XFA");
    const IArray* list = PDF::As<IArray>(entry);
    if (list && list->GetCount() == 1) entry = list->Get(0);
    if (auto* stream = PDF::As<IStreamObject>(entry)) return {stream};
    std::vector<IStreamObject*> streams;
    for (std::uint32_t index = 1; list && index < list->GetCount(); index += 2) {
        if (streams.size() == PDF::Limits::XFAPackets) return {};
        streams.push_back(PDF::As<IStreamObject>(list->Get(index)));
    }
    return streams;
}

std::u16string CPackets::GetName(std::size_t packet) const
{
    const IArray* list = form_->GetArray("XFA");
    const PDF::IString* name = list && list->GetCount() > 1 ? list->GetString(std::uint32_t(2 * packet)) : nullptr;
    return name ? name->GetText() : std::u16string();
}

// Reading

CDocument* CPackets::GetDocument()
{
    std::vector<const IObject*> parts = GetParts();
    if (parts != parts_) {
        parts_ = std::move(parts);
        document_ = nullptr;
        ++number_;
        try {
            Load();
        } catch (const CException& error) {
            Log::WriteLine(1, "The XML form can't be read, error=", error.GetCode());
        }
    }
    return document_.Get();
}

void CPackets::Load()
{
    const std::vector<IStreamObject*> streams = GetStreams();
    if (streams.empty()) return;
    const XML::DocumentPtr xml = MakeRef<XML::Document>();
    using namespace XML::LoadOption;
    xml->SetLoadOptions(Comments | DocumentType | CDATA | WhiteSpace);
    packets_.clear();
    const XML::Node* last = nullptr;
    for (std::size_t index = 0; index < streams.size(); ++index) {
        const StreamPtr data = streams[index] ? streams[index]->GetDecodedData() : CreateMemoryStream();
        xml->LoadChunk(*data, index + 1 == streams.size());
        // A packet is known by the first element that begins in it.
        const XML::Node* begun = last ? last->GetNextSibling() : xml->GetRoot()->GetFirstChild();
        while (begun && begun->GetType() != XML::NodeType::Element) begun = begun->GetNextSibling();
        packets_.push_back({GetName(index), begun});
        last = xml->GetRoot()->GetLastChild();
    }
    document_ = MakeRef<CDocument>(*form_, xml);
}

// Writing

void CPackets::Release()
{
    document_ = nullptr;
    parts_.clear();
    ++number_;
}

void CPackets::WriteBack()
{
    if (!document_) return;
    if (GetParts() != parts_) return Release();
    XML::Document& xml = document_->GetXML();
    if (!xml.IsModified()) return;
    if (packets_.size() > 1) {
        WritePackets(xml);
    } else {
        const StreamPtr text = CreateMemoryStream();
        xml.Save(*text);
        IStreamObject* stream = PDF::WriteStreamData(form_->GetOwner(), text);
        form_->Set("XFA", form_->GetFactory().MakeReference(stream));
    }
    parts_ = GetParts();
}

void CPackets::WritePackets(XML::Document& xml)
{
    PDF::CObjectStorage& storage = form_->GetFactory();
    IArray* list = storage.MakeArray();
    StreamPtr text = CreateMemoryStream();
    std::u16string name = packets_.front().element ? u"preamble" : packets_.front().name;
    const auto finish = [&](std::u16string_view next_name) {
        list->Add(storage.MakeTextString(name));
        list->Add(storage.MakeReference(PDF::WriteStreamData(form_->GetOwner(), text)));
        text = CreateMemoryStream();
        name = next_name;
    };
    xml.SaveStartTag(*text, true);
    for (const XML::Node* node = xml.GetRoot()->GetFirstChild(); node; node = node->GetNextSibling()) {
        if (node->GetType() == XML::NodeType::Element) {
            const auto known = std::ranges::find(packets_, node, &SPacket::element);
            finish(known != packets_.end() ? std::u16string_view(known->name) : node->GetLocalName());
        }
        // Line ends between packets are written as references, with which no program could read a packet alone.
        const bool is_blank = node->GetType() == XML::NodeType::Text &&
                              node->GetValue().find_first_not_of(u" \t\r\n") == std::u16string_view::npos;
        if (!is_blank) xml.SaveNode(*text, *node);
    }
    finish(packets_.back().element ? u"postamble" : std::u16string_view(packets_.back().name));
    xml.SaveStartTag(*text, false);
    finish({});
    form_->Set("XFA", list);
}

// Packets by number

bool CPackets::Read(std::uint32_t index, IStream& target)
{
    WriteBack();
    if (!form_->Get("XFA")) ThrowError(Error::InvalidUse);
    const std::vector<IStreamObject*> streams = GetStreams();
    if (index >= streams.size()) ThrowError(Error::OutOfRange);
    if (streams[index]) {
        const StreamPtr data = streams[index]->GetDecodedData();
        data->Seek(0);
        data->CopyTo(target, data->GetSize());
    }
    return index + 1 < streams.size();
}

void CPackets::Write(std::uint32_t index, const StreamPtr& data)
{
    if (!data && index) ThrowError(Error::OutOfRange);
    // What undo brings back has all that was filled in.
    WriteBack();
    PDF::CObjectStorage& storage = form_->GetFactory();
    IArray* list = index ? form_->GetArray("XFA") : nullptr;
    const bool is_next = list && list->GetCount() == 2 * index;
    const bool is_known = list && list->GetCount() > 2 * index + 1 && list->GetStream(2 * index + 1);
    if (index && !is_next && !is_known) ThrowError(Error::InvalidUse);
    Release();
    if (!data) {
        form_->Remove("XFA");
        return;
    }
    data->Seek(0);
    IObject* stream = storage.MakeReference(PDF::WriteStreamData(form_->GetOwner(), data));
    if (is_known) return list->Set(2 * index + 1, stream);
    if (!index) list = storage.MakeArray();
    list->Add(storage.MakeTextString(FromUtf8(std::to_string(index + 1))));
    list->Add(stream);
    if (!index) form_->Set("XFA", list);
}

} // namespace QV::PDFXFA
