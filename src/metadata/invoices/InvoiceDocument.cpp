/*
 * Keeps a PDF and its invoice together as one document that can be opened, created, extended by
 * picture pages and saved. Opening passes through encryption, metadata, optional conversion,
 * attachment and XML, and the pair is kept only if all of them hold. Creating converts the PDF and
 * then embeds the invoice. Changes to the invoice and the metadata about it reach the PDF on
 * saving, which embeds the invoice anew, converts if pages were added, and writes the metadata
 * last.
 */
#include "metadata/invoices/InvoiceDocument.h"

#include "base/Guards.h"
#include "metadata/invoices/InvoiceAttachment.h"
#include "metadata/invoices/InvoiceStream.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/core/Doc.h"
#include "pdf/core/document/FileRef.h"
#include "pdf/core/security/Security.h"
#include "platform/App.h"
#include "platform/Log.h"
#include "platform/documents/DocumentProvider.h"
#include "platform/documents/PrintProvider.h"
#include "platform/documents/SearchProvider.h"

namespace QV::ZUGFeRD {

namespace {

/// Files up to this size are read into memory.
constexpr std::uint32_t MemoryLimit = 64 << 20;

/// Whether the logical structure leads to anything on a page. Screen readers trust a document that says so.
bool HasTaggedContent(PDF::CDocProps& properties)
{
    PDF::IDictionary* root = properties.GetCatalog().GetDictionary("StructTreeRoot");
    CVisitedSet<const PDF::IObject*> visited;
    // Without a structure tree the only entry is null; it is skipped and the result is false. The
    // explicit stack keeps deep trees from using up the call stack.
    std::vector<PDF::IObject*> pending{root ? root->Get("K") : nullptr};
    while (!pending.empty()) {
        PDF::IObject* item = pending.back();
        pending.pop_back();
        // Entering each object once ends the search even if the tree leads back into itself.
        if (!item || !visited.Enter(item)) continue;
        // A bare number under `K` is the identifier of marked content on a page, so the search is
        // over. An element with `K 0` is enough.
        if (PDF::As<PDF::INumeric>(item)) return true;
        const auto* list = PDF::As<PDF::IArray>(item);
        for (std::uint32_t index = 0; list && index < list->GetCount(); ++index) pending.push_back(list->Get(index));
        const auto* element = PDF::As<PDF::IDictionary>(item);
        // `MCID` marks a reference to marked content, `Obj` one to a whole object such as an
        // annotation. Other dictionaries are elements, whose own `K` is followed.
        if (element && (element->Get("MCID") || element->Get("Obj"))) return true;
        if (element) pending.push_back(element->Get("K"));
    }
    return false;
}

// Calls that go to the PDF throw while there is none, but `GetInvoice` then returns null.
class CInvoiceDocument final : public CBaseEventDocument<IInvoiceDocument> {
public:
    std::uint32_t GetKind() const override { return KindInvoiceDocument; }

    ISmartPtr<Viewer::IDocumentProvider> CreateViewable() override { return GetDocument().CreateViewable(); }
    ISmartPtr<ISearchProvider> CreateSearchProvider() override { return GetDocument().CreateSearchProvider(); }
    ISmartPtr<IPrintProvider> CreatePrintProvider(const SPrintTarget& target) override
    {
        return GetDocument().CreatePrintProvider(target);
    }
    void Reset() override { Take(nullptr, nullptr, false); }

    IInvoice* GetInvoice() override { return invoice_ ? invoice_->GetInvoice() : nullptr; }
    OptionalText GetTitle() override { return GetInfo(u"Title"); }
    void SetTitle(OptionalView text) override { SetInfo(u"Title", text); }
    OptionalText GetSubject() override { return GetInfo(u"Subject"); }
    void SetSubject(OptionalView text) override { SetInfo(u"Subject", text); }
    OptionalText GetAuthor() override { return GetInfo(u"Author"); }
    void SetAuthor(OptionalView text) override { SetInfo(u"Author", text); }
    OptionalText GetCreator() override { return GetInfo(u"Creator"); }
    void SetCreator(OptionalView text) override { SetInfo(u"Creator", text); }
    std::uint32_t GetConversionFlags() const override { return flags_; }
    void SetConversionFlags(std::uint32_t flags) override { flags_ = flags; }

    OpenStatus OpenStream(const ISmartPtr<ISequentialStream>& source, bool convert) override;
    OpenStatus OpenFile(std::u16string_view path, bool convert) override;
    void CreateFromStream(const ISmartPtr<ISequentialStream>& pdf) override { CreateFromStreams(pdf, nullptr); }
    void CreateFromStreams(const ISmartPtr<ISequentialStream>& pdf, const StreamPtr& invoice) override;
    void Attach(const ISmartPtr<IBaseDocument>& document, const StreamPtr& invoice) override;
    void AddImagePage(const ISmartPtr<Graphics::IBitmapDataEx>& picture) override;
    void SaveToStream(const ISmartPtr<ISequentialStream>& target) override;
    void SaveToFile(std::u16string_view path) override;

private:
    using DocumentPtr = ISmartPtr<PDF::CDoc>;
    using InvoicePtr = ISmartPtr<CInvoiceStream>;

    /// Code 0x4008 without one.
    PDF::CDoc& GetDocument() const;
    static PDF::CDocProps& GetProperties(PDF::CDoc& document) { return document.GetDOMService().GetDocProps(); }
    OptionalText GetInfo(std::u16string_view key) { return GetDocument().GetProperties().GetInfoText(key); }
    void SetInfo(std::u16string_view key, OptionalView text) { GetDocument().GetProperties().SetInfoText(key, text); }

    void Take(DocumentPtr document, InvoicePtr invoice, bool is_archivable);
    OpenStatus Open(const DocumentPtr& document, bool convert);
    void Create(const DocumentPtr& document, const StreamPtr& invoice);
    void Convert(PDF::CDoc& document) const;
    bool TryConvert(PDF::CDoc& document) const;
    void PrepareSave();

    DocumentPtr document_;
    InvoicePtr invoice_;
    /// Since its last change.
    bool is_archivable_ = false;
    // Read at each conversion, so it must be set before the call that converts. `Reset` leaves it
    // as it is.
    std::uint32_t flags_ = 0;
};

PDF::CDoc& CInvoiceDocument::GetDocument() const
{
    if (!document_) ThrowError(Error::InvalidUse);
    return *document_;
}

// Sets document and invoice together, so that both are there or neither is. `PrepareSave` relies
// on this: it checks for the document only and then uses the invoice.
void CInvoiceDocument::Take(DocumentPtr document, InvoicePtr invoice, bool is_archivable)
{
    invoice_ = std::move(invoice);
    document_ = std::move(document);
    is_archivable_ = is_archivable;
}

void CInvoiceDocument::Convert(PDF::CDoc& document) const
{
    PDF::CDocProps& properties = GetProperties(document);
    // 0x3A is asked for only when the flags allow tags and the tags lead to content. The flag is
    // tested first, which spares the walk through the tree.
    const std::uint32_t level = flags_ & WithoutTags || !HasTaggedContent(properties) ? 0x3B : 0x3A;
    document.ConvertToPDFA(level, 0, nullptr);
    // The level that the conversion left in the save options tells whether it succeeded; any other
    // than the one asked for is a failure. By then the document may have been changed.
    if (properties.GetSaveOptions().pdfa_level != level) ThrowError(Error::NonConform);
    properties.UpdateMetadata();
}

// Opening answers a failed conversion with a status, so the exception ends here. `Create` and
// `PrepareSave` call `Convert` directly and let it through.
bool CInvoiceDocument::TryConvert(PDF::CDoc& document) const
{
    try {
        Convert(document);
    } catch (const CException&) {
        Log::WriteLine(4, "Invalid PDF/A");
        return false;
    }
    Log::WriteLine(4, "Valid PDF/A");
    return true;
}

OpenStatus CInvoiceDocument::OpenStream(const ISmartPtr<ISequentialStream>& source, bool convert)
{
    // The old pair goes first, so after a failed opening there is no document. Exceptions from
    // loading reach the caller; later faults mostly become a status.
    Reset();
    const auto document = PDF::CDoc::Create();
    document->LoadFromStream(source);
    return Open(document, convert);
}

OpenStatus CInvoiceDocument::OpenFile(std::u16string_view path, bool convert)
{
    Reset();
    const auto document = PDF::CDoc::Create();
    document->LoadFromFileCopy(path, MemoryLimit);
    return Open(document, convert);
}

OpenStatus CInvoiceDocument::Open(const DocumentPtr& document, bool convert)
{
    PDF::CDocProps& properties = GetProperties(*document);
    if (properties.GetSecurity().GetLoadedSecurityKind() != PDF::SecurityKind::None) {
        Log::WriteLine(4, "Encrypted ZF");
        return OpenStatus::Encrypted;
    }
    std::uint32_t profile = 0;
    if (const OpenStatus status = CheckPacket(properties, profile); status != OpenStatus::Valid) return status;
    // Works on a document that isn't kept yet, so a failure here costs nothing but that copy.
    if (convert && !TryConvert(*document)) return OpenStatus::NotArchivable;
    ISmartPtr<PDF::IFileRef> file;
    try {
        file = FindAttachedInvoice(properties);
    } catch (const CException&) {
        // Files that can't be listed are none.
    }
    if (!file) {
        Log::WriteLine(4, "Inavlid embedding of ZF");
        return OpenStatus::NotAttached;
    }
    const auto invoice = MakeRef<CInvoiceStream>();
    // A file that can't be extracted and one that isn't a readable invoice give the same status.
    try {
        const StreamPtr data = CreateMemoryStream();
        file->WriteData(data);
        invoice->Load(data);
    } catch (const CException&) {
        Log::WriteLine(4, "Not ZF embedded");
        return OpenStatus::NotReadable;
    }
    // Metadata and XML must agree: COMFORT in the metadata gives 2, and an invoice of level 1 is
    // then refused.
    if (invoice->GetProfileLevel() != profile) {
        Log::WriteLine(4, "Different profiles");
        return OpenStatus::OtherProfile;
    }
    // Without `convert`, the true rests on the part 3 that `CheckPacket` found in the metadata. A
    // later save converts only if a page has been added.
    Take(document, invoice, true);
    return OpenStatus::Valid;
}

// Unlike opening, this doesn't reset first: if anything throws, the earlier pair is still held.
void CInvoiceDocument::CreateFromStreams(const ISmartPtr<ISequentialStream>& pdf, const StreamPtr& invoice)
{
    const auto document = PDF::CDoc::Create();
    document->LoadFromStream(pdf);
    Create(document, invoice);
}

void CInvoiceDocument::Attach(const ISmartPtr<IBaseDocument>& document, const StreamPtr& invoice)
{
    // This is the caller's own document, not a copy, so the conversion in `Create` changes it for
    // the caller too.
    const auto pdf = QueryInterface<PDF::CDoc>(document);
    if (!pdf) ThrowError(Error::InvalidParam);
    Create(pdf, invoice);
}

void CInvoiceDocument::Create(const DocumentPtr& document, const StreamPtr& invoice)
{
    // The conversion can't be taken back, so all that may fail comes before it.
    PDF::CDocProps& properties = GetProperties(*document);
    // Any embedded file with the invoice's name is refused, even one that isn't properly attached.
    if (HasInvoice(properties)) ThrowError(Error::InvalidParam);
    const auto stream = MakeRef<CInvoiceStream>();
    if (invoice)
        stream->Load(invoice);
    else
        stream->New();
    Convert(*document);
    EmbedInvoice(properties, *stream);
    // The metadata don't describe the invoice yet; `PrepareSave` adds that.
    Take(document, stream, true);
}

void CInvoiceDocument::AddImagePage(const ISmartPtr<Graphics::IBitmapDataEx>& picture)
{
    if (!picture) ThrowError(Error::InvalidParam);
    // The first picture can start a document: a new PDF with a new invoice, not yet archivable.
    if (!document_) {
        const auto invoice = MakeRef<CInvoiceStream>();
        invoice->New();
        Take(PDF::CDoc::Create(), invoice, false);
    }
    PDF::CDocProps& properties = GetProperties(*document_);
    const auto image = properties.CreateImageFromBitmap(picture, PDF::ImageFilter::Flate, 50);
    // PDF units are 72 to the inch, so a picture at 72 dpi gets the factor 1. A resolution of 0 or
    // less gives 1 too and is never divided by.
    const double scale = picture->GetResolution() > 0 ? 72 / picture->GetResolution() : 1;
    // Cleared before the page is added, so that the next save converts even if adding it throws
    // halfway.
    is_archivable_ = false;
    properties.GetPages()->AddPage()->PlaceXObject(*image, qv_matrix(scale, 0, 0, scale, 0, 0), false);
}

void CInvoiceDocument::PrepareSave()
{
    PDF::CDoc& document = GetDocument();
    // The invoice may have been changed through `GetInvoice` since it was last embedded, so this
    // is done at each save, and before the conversion.
    EmbedInvoice(GetProperties(document), *invoice_);
    if (!is_archivable_) Convert(document);
    // Reached only if `Convert` didn't throw; after a failure the next save tries again.
    is_archivable_ = true;
    // Comes last because `Convert` updates the metadata too.
    WritePacket(GetProperties(document), invoice_->GetProfileLevel());
}

void CInvoiceDocument::SaveToStream(const ISmartPtr<ISequentialStream>& target)
{
    // Tested before `PrepareSave`, so an unsuitable target leaves the document unchanged.
    if (!QueryInterface<IStream>(target)) ThrowError(Error::InvalidUse);
    PrepareSave();
    document_->SaveToStream(target);
}

void CInvoiceDocument::SaveToFile(std::u16string_view path)
{
    PrepareSave();
    // `PrepareSave` has thrown if there is no document, so the pointer is set here.
    document_->SaveToFile(path);
}

} // namespace

} // namespace QV::ZUGFeRD

namespace QV {

// The new object is empty. It needs a successful opening or creating call, or `AddImagePage`,
// before it can be shown, printed or saved.
ISmartPtr<ZUGFeRD::IInvoiceDocument> CAppFactory::CreateInvoiceDocument()
{
    return MakeRef<ZUGFeRD::CInvoiceDocument>();
}

} // namespace QV
