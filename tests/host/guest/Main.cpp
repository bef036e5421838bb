// A host as small as can be. It is built from the library's headers and linked with what the library exports, so it
// also shows that no host needs more than that.
#include "Annotations.h"
#include "Drawing.h"
#include "metadata/XMPDocument.h"
#include "metadata/invoices/Invoice.h"
#include "platform/AppFactory.h"
#include "platform/Application.h"
#include "platform/text/FontFile.h"
#include "platform/xml/XmlDocument.h"

#include <algorithm>
#include <cstdio>
#include <set>
#include <string>
#include <thread>
#include <vector>

using namespace QV;

namespace {

std::size_t CountApplications()
{
    std::vector<IApplication*> found(8);
    std::vector<std::thread> threads;
    for (IApplication*& place : found) threads.emplace_back([&place] { place = EntryPoint(); });
    for (std::thread& thread : threads) thread.join();
    return std::set<IApplication*>(found.begin(), found.end()).size();
}

/// A stream of the host's own.
class CTextStream final : public CRefCounter<IStream> {
public:
    explicit CTextStream(std::string text) : text_(std::move(text)) {}

    std::uint64_t GetSize() override { return text_.size(); }
    void Rewind() override { position_ = 0; }
    std::uint32_t Read(void* buffer, std::uint32_t count) override
    {
        const std::size_t length = text_.copy(static_cast<char*>(buffer), count, position_);
        position_ += length;
        return std::uint32_t(length);
    }
    std::uint32_t Write(const void*, std::uint32_t) override { ThrowError(Error::AccessDenied); }
    std::uint64_t GetPosition() override { return position_; }
    void Seek(std::uint64_t distance, SeekOrigin) override { position_ = std::min<std::size_t>(distance, GetSize()); }
    void SetSize(std::uint64_t) override { ThrowError(Error::AccessDenied); }
    void CopyTo(IStream& target, std::uint64_t) override { target.Write(text_.data(), std::uint32_t(text_.size())); }
    std::uint8_t* GetDirectBuffer(std::uint32_t& length, std::uint64_t) override
    {
        length = 0;
        return nullptr;
    }

private:
    std::string text_;
    std::size_t position_ = 0;
};

/// Sorts the books of a list by their titles, and marks those without a year.
std::string ChangeXml(IApplication& application)
{
    const StreamPtr text = MakeRef<CTextStream>("<books><book title='B'/><book title='A' year='1'/><note/></books>");
    const ISmartPtr<XML::Document> document = application.CreateXmlDocument();
    document->Load(*text);
    XML::Node& books = *document->GetRoot();
    books.RemoveChild(*books.FindChild(u"note"));
    books.SortChildren(u"title");
    for (XML::Node* book = books.GetFirstChild(); book; book = book->GetNextSibling())
        if (book->GetAttributeInt(u"year") == 0) book->AddChild(u"no-year")->AppendText(u"<ä>");
    const StreamPtr stream = application.GetFactory().CreateMemoryStream();
    document->Save(*stream);
    std::string saved(std::size_t(stream->GetSize()), '\0');
    stream->Rewind();
    stream->Read(saved.data(), std::uint32_t(saved.size()));
    return saved;
}

/// Elements and schemes have most of their operations in the header.
void WriteInvoice(IApplication& application)
{
    const ISmartPtr<ZUGFeRD::IInvoiceStream> stream = application.GetFactory().CreateInvoiceStream();
    stream->New();
    ZUGFeRD::IHeader* header = stream->GetInvoice()->GetHeader(true);
    header->GetName(true)->SetValue(u"INVOICE");
    header->SetTypeCode(0x333830);
    const ISmartPtr<XMP::IDocument> packet = application.GetFactory().CreateXMPDocument();
    packet->CreateEmpty();
    const auto scheme = QueryInterface<XMP::IDublinCoreScheme>(packet->GetScheme(XMP::SchemeType::DublinCore));
    scheme->SetTitle(header->GetName(false)->GetValue());
    std::printf("%x %zu\n", header->GetTypeCode(), scheme->GetTitle()->size());
}

} // namespace

int main()
{
    std::printf("%zu\n", CountApplications());
    IApplication& application = *EntryPoint();
    std::puts(ChangeXml(application).c_str());
    SFontChoice face{u"Arial Narrow", BoldStyle};
    const bool is_replaced = application.GetFontSubstitution(face);
    std::printf("%d %zu %d\n", is_replaced, face.family.size(), bool(application.CreateTrueTypeFont(face, false)));
    try {
        application.GetFactory().OpenFileForReading(u"/no/such/file");
    } catch (const CException& error) {
        std::printf("%u %s\n", error.GetCode(), error.what());
    }
    PDF::WriteAnnotations(application);
    WriteInvoice(application);
    DrawPicture(application);
}
