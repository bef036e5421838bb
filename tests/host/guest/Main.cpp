// A host as small as can be. It is built from the library's headers and linked with what the library exports, so it
// also shows that no host needs more than that.
#include "metadata/XMPDocument.h"
#include "metadata/invoices/Invoice.h"
#include "pdf/annots/icons/Icons.h"
#include "pdf/annots/marks/Marks.h"
#include "pdf/annots/shapes/Shapes.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/DocumentEx.h"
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

/// Puts one annotation of each kind onto a page, saves them, and reads them again.
void WriteAnnotations(IApplication& application)
{
    const ISmartPtr<PDF::IDocumentEx> document = application.GetFactory().CreatePDFDocument();
    const ISmartPtr<PDF::IPageEx> page = document->GetPages()->AddPage();
    page->SetMediaBox({0, 0, 600, 800});
    const ISmartPtr<PDF::IAnnotsEx> annotations = page->GetAnnots();
    for (std::uint32_t type = 1; type < PDF::AnnotationType::Reply; type <<= 1) {
        if (type & (PDF::AnnotationType::Popup | PDF::AnnotationType::Widget)) continue;
        const ISmartPtr<PDF::IAnnot> annotation = annotations->CreateItem(type);
        annotation->SetRect({10, 10, 50, 20});
        annotation->SetContents(u"Größe");
        if (const auto markup = QueryInterface<PDF::IMarkupAnnot>(annotation)) markup->SetAuthor(u"Ada");
        if (const auto mark = QueryInterface<PDF::ITextMarkup>(annotation))
            mark->SetQuadPoints({{{100, 212}, {200, 212}, {100, 200}, {200, 200}}});
        if (const auto note = QueryInterface<PDF::IStickyNote>(annotation)) note->UpdateAppearance();
        const auto line = QueryInterface<PDF::ILine>(annotation);
        if (!line) continue;
        line->SetStartPoint({100, 100});
        line->SetEndPoint({200, 100});
        line->SetEndEnding(PDF::LineEnding::ClosedArrow);
        line->UpdateAppearance();
    }
    document->SaveToFile(u"annotations.pdf");
    const ISmartPtr<PDF::IDocumentEx> saved = application.GetFactory().CreatePDFDocument();
    saved->LoadFromFile(u"annotations.pdf", 1 << 20);
    const ISmartPtr<PDF::IAnnotsEx> read = saved->GetPages()->GetPage(0)->GetAnnots();
    std::uint32_t authors = 0, texts = 0, pictures = 0;
    for (std::uint32_t index = 0; index < read->GetCount(); ++index) {
        const ISmartPtr<PDF::IAnnot> annotation = read->GetItem(index);
        texts += annotation->GetContents() == u"Größe";
        pictures += bool(annotation->GetAppearance());
        if (const auto markup = QueryInterface<PDF::IMarkupAnnot>(annotation)) authors += markup->GetAuthor() == u"Ada";
        if (const auto line = QueryInterface<PDF::ILine>(annotation))
            std::printf("%g %u\n", annotation->GetRect()->width, std::uint32_t(line->GetEndEnding()));
    }
    std::printf("%u %u %u\n", texts, authors, pictures);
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
    WriteAnnotations(application);
    WriteInvoice(application);
}
