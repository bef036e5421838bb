#include "ebooks/FB2Package.h"

#include "ebooks/BookImport.h"
#include "html/source/BodyTextExtractor.h"
#include "html/source/BookXml.h"
#include "html/source/FB2Book.h"
#include "platform/App.h"
#include "platform/Log.h"
#include "platform/text/TextHelpers.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::FB {

namespace {

using XHTML::SourceKind;

XML::DocumentPtr Load(IStream& stream)
{
    return XHTML::LoadBookXml(stream, XML::LoadOption::WhiteSpace | XML::LoadOption::NamedCharacters);
}

std::u16string GetTrimmedText(const XML::Node* element)
{
    return element ? std::u16string(TrimLeft(TrimRight(XHTML::JoinBlanks(XML::GetInnerText(element)))))
                   : std::u16string();
}

void Join(std::u16string& text, std::u16string_view separator, std::u16string_view more)
{
    if (!text.empty() && !more.empty()) text += separator;
    text += more;
}

/// Its start, with all pictures: the first page needs no more.
StreamPtr CutBook(IStream& stream)
{
    constexpr std::size_t enough = 50'000;
    const XML::DocumentPtr book = Load(stream);
    XML::Node* root = book->GetRoot();
    XML::Node* body = root ? root->FindChild(u"body") : nullptr;
    std::size_t length = 0;
    for (XML::Node* node = body; node; node = XML::GetNextNode(*node, body)) {
        length += node->GetValue().size();
        if (length < enough) continue;
        for (; node != body; node = node->GetParent())
            while (XML::Node* next = node->GetNextSibling()) node->GetParent()->RemoveChild(*next);
        break;
    }
    const StreamPtr start = CreateMemoryStream();
    book->Save(*start);
    start->Rewind();
    return start;
}

class CFBPackage final : public CRefCounter<IPackage> {
public:
    OpenState GetOpenState() const override { return stream_ ? OpenState::Opened : OpenState::Closed; }
    std::u16string GetTitle() const override { return title_; }
    std::u16string GetAuthor() const override { return author_; }
    void Open(const StreamPtr& stream) override;
    ISmartPtr<Graphics::IBitmapData> CreateThumbnail(bool from_content, std::uint32_t size) override;
    bool ContainsText(std::u16string_view term, std::uint32_t search_flags) override;
    std::uint32_t Import(XHTML::IRichTextDocumentEx* document, std::uint32_t import_flags) override;

private:
    void RequireOpen() const
    {
        if (!stream_) ThrowError(Error::InvalidFormat);
    }
    void ReadDescription(const XML::Node& book);

    StreamPtr stream_;
    std::u16string title_, author_;
    /// Kept, since finding it means to read the whole book.
    StreamPtr cover_;
};

void CFBPackage::Open(const StreamPtr& stream)
{
    if (!stream) ThrowError(Error::InvalidParam);
    stream_ = nullptr;
    cover_ = nullptr;
    title_.clear();
    author_.clear();
    try {
        const StreamPtr source = TakeHostStream(stream);
        const XML::DocumentPtr book = Load(*source);
        const XML::Node* root = book->GetRoot();
        if (!root || root->GetLocalName() != u"FictionBook") ThrowError(Error::InvalidFormat);
        ReadDescription(*root);
        stream_ = source;
    } catch (const CException&) {
        Log::WriteLine(2, "This is no FB2 book");
    }
}

void CFBPackage::ReadDescription(const XML::Node& book)
{
    const XML::Node* description = book.FindChild(u"description");
    const XML::Node* info = description ? description->FindChild(u"title-info") : nullptr;
    std::u16string cover;
    for (const XML::Node* child = info ? info->GetFirstChild() : nullptr; child; child = child->GetNextSibling()) {
        if (child->GetType() != XML::NodeType::Element) continue;
        const std::u16string_view name = child->GetLocalName();
        if (name == u"book-title") {
            title_ = GetTrimmedText(child);
        } else if (name == u"author") {
            std::u16string author;
            for (const char16_t* part : {u"first-name", u"middle-name", u"last-name"})
                Join(author, u" ", GetTrimmedText(child->FindChild(part)));
            Join(author_, u", ", author);
        } else if (name == u"coverpage") {
            const XML::Node* image = child->FindChild(u"image");
            if (image && image->FindAttribute(GetLinkAttributeName(book)))
                cover = image->GetAttributeValue(GetLinkAttributeName(book));
        }
    }
    cover_ = OpenBinary(cover, book);
}

std::uint32_t CFBPackage::Import(XHTML::IRichTextDocumentEx* document, std::uint32_t import_flags)
{
    RequireOpen();
    if (!document) ThrowError(Error::InvalidParam);
    const ISmartPtr<CFBPackage> self(this);
    const ISmartPtr<XHTML::IRichTextDocumentEx> pages(document);
    const std::uint32_t before = pages->GetPageCount();
    Books::CloseEarlierBooks(*pages);
    if (cover_) Books::ImportCover(*pages, cover_, import_flags);
    try {
        pages->ImportSource(stream_, import_flags, SourceKind::FB2);
    } catch (const CException&) {
        Log::WriteLine(2, "Import FB2 is failed");
    }
    pages->SetProviderTextIfAny(u"Author", author_);
    pages->SetProviderTextIfAny(u"Title", title_);
    return pages->GetPageCount() - before;
}

ISmartPtr<Graphics::IBitmapData> CFBPackage::CreateThumbnail(bool from_content, std::uint32_t size)
{
    RequireOpen();
    if (!from_content) return Books::DecodeCover(cover_);
    return Books::CreateFirstPage({CutBook(*stream_), SourceKind::FB2}, nullptr, 0, size);
}

bool CFBPackage::ContainsText(std::u16string_view term, std::uint32_t search_flags)
{
    RequireOpen();
    if (term.empty()) ThrowError(Error::InvalidParam);
    return Books::ContainsTerm(*stream_, true, term, search_flags);
}

} // namespace

} // namespace QV::FB

namespace QV {

ISmartPtr<FB::IPackage> CAppFactory::CreateFB2Package()
{
    return MakeRef<FB::CFBPackage>();
}

} // namespace QV
