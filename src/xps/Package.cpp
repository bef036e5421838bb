/*
 * Holds one package: its parts, and the objects that are made over them on first use, such as
 * documents, notes, signatures and properties. Loading reads into a fresh set of parts and swaps
 * it in through `Replace`, which drops everything made over the old set. The sequence is opened by
 * the first call that needs it, and this also settles the format. Saving first brings pending
 * edits into the parts and then writes them. Pages are counted through all documents in order, and
 * links, notes and thumbnails rely on that count.
 */
#include "xps/Package.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "base/Unicode.h"
#include "graphics/printing/PrintProvider.h"
#include "platform/App.h"
#include "platform/documents/TextSearch.h"
#include "platform/files/FileSystem.h"
#include "platform/graphics/FrameChain.h"
#include "platform/web/UrlText.h"
#include "xps/Document.h"
#include "xps/Limits.h"
#include "xps/Navigation.h"
#include "xps/convert/PackageParts.h"
#include "xps/notes/Annots.h"
#include "xps/pages/Page.h"
#include "xps/signatures/Signatures.h"

namespace QV {

ISmartPtr<XPS::IPackageEx> CAppFactory::CreateXPSPackage()
{
    return MakeRef<XPS::CPackage>();
}

} // namespace QV

namespace QV::XPS {

CPackage::CPackage()
{
    // From here on there are always parts and resources, so the other methods use them without a
    // check.
    Replace(std::make_unique<OPC::Package>());
}

CPackage::~CPackage()
{
    // Listeners hear of it while everything is still in place.
    FireDocEvent(DocEvent::Destroyed);
    notes_ = nullptr;
    signatures_ = nullptr;
    documents_ = nullptr;
    properties_ = nullptr;
    object_parts_ = nullptr;
    // The parts have this package as their event sink, so the link is cut before the members go.
    parts_->SetEventSink(nullptr);
}

// Loading and saving

void CPackage::Replace(std::unique_ptr<OPC::Package> parts)
{
    // Whatever was made over the old parts goes before them: the leftover parts refer to the
    // resources, and the resources to the parts. New ones are then built in the opposite order.
    // Pointers and references to notes, signatures or properties that were handed out earlier are
    // invalid after this.
    path_.clear();
    page_numbers_ = CPageNumbers(*this);
    notes_ = nullptr;
    signatures_ = nullptr;
    documents_ = nullptr;
    properties_ = nullptr;
    object_parts_ = nullptr;
    leftover_parts_ = nullptr;
    resources_ = nullptr;
    parts_ = std::move(parts);
    parts_->SetEventSink(this);
    parts_->SetTextWeight(Limits::MarkupWeight);
    resources_ = std::make_unique<CResources>(*this, *parts_);
    leftover_parts_ = std::make_unique<CLeftoverParts>(*resources_);
}

void CPackage::Reset()
{
    FireDocEvent(DocEvent::Reset);
    Replace(std::make_unique<OPC::Package>());
    // Lets `OpenSequence` make a new sequence again, which it refuses for a loaded package.
    is_loaded_ = false;
}

void CPackage::LoadParts(const StreamPtr& stream)
{
    auto parts = std::make_unique<OPC::Package>();
    FireDocEvent(DocEvent::ContentIsReplaced);
    // Reading goes into a separate object, so the old content stays when this throws. Whether
    // there is a usable sequence isn't checked here; that shows in the first call of
    // `GetDocuments`.
    parts->Load(stream);
    FireDocEvent(DocEvent::Reset);
    Replace(std::move(parts));
    is_loaded_ = true;
    FireDocEvent(DocEvent::ContentWasReplaced);
}

static StreamPtr TakeStream(const ISmartPtr<ISequentialStream>& stream)
{
    // A stream that offers nothing but sequential access is refused with InvalidUse.
    const StreamPtr whole = QueryInterface<IStream>(stream);
    if (!whole) ThrowError(Error::InvalidUse);
    return TakeHostStream(whole);
}

void CPackage::Load(const ISmartPtr<ISequentialStream>& stream)
{
    LoadParts(TakeStream(stream));
}

void CPackage::LoadFile(std::u16string_view path)
{
    // A copy, because the view may point into `path_`, which `Replace` clears before the name is
    // needed again.
    const std::u16string own(path);
    LoadParts(OS::CFileSystem::Instance().OpenFile(own, OS::OpenMode::Existing));
    // Set after loading for the same reason: `Replace` would clear it.
    path_ = own;
}

void CPackage::SaveParts(StreamPtr stream)
{
    // Refused before any event is fired, so listeners don't hear of a save that can't begin.
    if (GetDocuments().GetDocumentCount() == 0) ThrowError(Error::InvalidUse);
    FireDocEvent(DocEvent::SaveBegins);
    // The order matters: page edits, the page numbers of notes and those of links have to be in
    // the parts before leftovers are dropped and the rest is written. A change made after that
    // would not be in the file.
    CommitPages();
    GetNotes().UpdatePageNumbers();
    page_numbers_.Update();
    leftover_parts_->Remove();
    parts_->Save(stream);
    FireDocEvent(DocEvent::SaveHasEnded);
}

std::uint64_t CPackage::Save(const ISmartPtr<ISequentialStream>& stream)
{
    const StreamPtr target = TakeStream(stream);
    SaveParts(target);
    // The package has no path after this, even when it came from a file.
    path_.clear();
    return target->GetSize();
}

void CPackage::SaveFile(std::u16string_view path)
{
    const std::u16string own(path);
    OS::SaveToFile(own, [&](const StreamPtr& stream) { SaveParts(stream); });
    // Reached when the file has been written; a save that throws leaves the old path.
    path_ = own;
}

// The sequence

bool CPackage::IsEmpty() const
{
    // Once the sequence is open the package doesn't count as empty, even without documents.
    // Otherwise the relationships of the package decide, and asking neither creates them nor opens
    // the sequence.
    if (documents_) return false;
    const ISmartPtr<OPC::RelsPart> relationships = parts_->GetRelsPart({}, false);
    return !relationships || relationships->GetCount() == 0;
}

CDocuments& CPackage::GetDocuments()
{
    // When opening throws, `documents_` stays null and the next call tries again.
    if (documents_) return *documents_;
    is_opening_ = true;
    // Clears the flag on every way out, also when `OpenSequence` throws. Left set, it would make
    // `GetFormat` answer without opening the sequence.
    const struct Opened {
        ~Opened() { is_opening = false; }
        bool& is_opening;
    } opened{is_opening_};
    OpenSequence();
    return *documents_;
}

void CPackage::OpenSequence()
{
    const ISmartPtr<OPC::RelsPart> relationships = parts_->GetRelsPart({}, true);
    // A sequence is made up just for a new package that has no relationships yet. A loaded one
    // without any falls through to InvalidFormat. Callers that add relationships to the package
    // therefore have to open the documents first.
    if (relationships->GetCount() == 0 && !is_loaded_) {
        constexpr std::string_view name = "FixedDocSeq.fdseq";
        const ISmartPtr<OPC::XmlPart> part = parts_->CreateXmlPart(name);
        parts_->SetPartType(name, ContentType::Sequence);
        relationships->AddRelationship(FromUtf8(name), GetNamespace(format_, Word::FixedRepresentation));
        documents_ = std::make_unique<CDocuments>(*this, part);
        return;
    }
    // XPS is tried first and wins when both kinds are there. A relationship whose part can't be
    // opened doesn't end the search.
    for (const Format format : {Format::XPS, Format::OpenXPS}) {
        const std::string name = relationships->GetPartByType(GetNamespace(format, Word::FixedRepresentation));
        const ISmartPtr<OPC::XmlPart> part = name.empty() ? nullptr : parts_->OpenXmlPart(name);
        if (!part) continue;
        // Set before the documents are built, because they may ask for the format while
        // `documents_` is still null.
        format_ = format;
        documents_ = std::make_unique<CDocuments>(*this, part);
        return;
    }
    ThrowError(Error::InvalidFormat);
}

Format CPackage::GetFormat()
{
    // The sequence asks while it is being opened.
    if (!documents_ && !is_opening_) GetDocuments();
    return format_;
}

void CPackage::ConvertFormat(Format format)
{
    CDocuments& documents = GetDocuments();
    if (format_ == format) return;
    // Nobody reads a package in two languages, so nothing changes unless all parts are there.
    for (std::uint32_t index = 0; index < documents.GetDocumentCount(); ++index)
        documents.GetOwnDocument(index)->CheckPages();
    const ISmartPtr<OPC::RelsPart> relationships = parts_->GetRelsPart({}, true);
    // Looked up while `format_` is still the old one, since the type of the relationship depends
    // on it.
    const std::string discarded = relationships->GetPartByType(GetNamespace(format_, Word::DiscardControl));
    format_ = format;
    documents.ConvertFormat(format);
    if (const ISmartPtr<OPC::XmlPart> part = discarded.empty() ? nullptr : parts_->GetXmlPart(discarded))
        if (XML::Node* root = part->GetXmlDocument()->GetRoot())
            root->SetAttribute(u"xmlns", GetNamespace(format, Word::DiscardControl));
    // The relationships of the package change last, after the parts that they lead to.
    for (const Word word : {Word::FixedRepresentation, Word::DiscardControl})
        relationships->ReplaceType(GetOtherNamespace(format, word), GetNamespace(format, word));
}

// Pages of all documents

std::uint32_t CPackage::GetPageCount()
{
    std::uint32_t count = 0;
    const CDocuments& documents = GetDocuments();
    for (std::uint32_t index = 0; index < documents.GetDocumentCount(); ++index)
        count += documents.GetOwnDocument(index)->GetPageCount();
    return count;
}

// Adds up the pages of the documents in front: with documents of 3 and 5 pages, page 2 of the
// second is 3 + 2 = 5. A document that isn't in this package, or a page beyond its end, throws
// InvalidParam.
std::uint32_t CPackage::GetPackagePageIndex(const IDocumentEx& document, std::uint32_t page)
{
    const CDocuments& documents = GetDocuments();
    std::uint32_t before = 0;
    for (std::uint32_t index = 0; index < documents.GetDocumentCount(); ++index) {
        const CDocument& candidate = *documents.GetOwnDocument(index);
        if (&candidate == &document && page < candidate.GetPageCount()) return before + page;
        before += candidate.GetPageCount();
    }
    ThrowError(Error::InvalidParam);
}

// The way back from `GetPackagePageIndex`; `page` goes in as the index in the package and comes
// out as the index in the document. With 3 and 5 pages, 5 isn't below 3, so it becomes 2 and the
// second document is returned. Documents without pages are passed over. When it throws, `page` has
// already been reduced.
ISmartPtr<IDocumentEx> CPackage::GetDocumentOfPage(std::uint32_t& page)
{
    const CDocuments& documents = GetDocuments();
    for (std::uint32_t index = 0; index < documents.GetDocumentCount(); ++index) {
        const ISmartPtr<CDocument>& document = documents.GetOwnDocument(index);
        if (page < document->GetPageCount()) return document;
        page -= document->GetPageCount();
    }
    ThrowError(Error::OutOfRange);
}

SSourcePage CPackage::GetSourcePage(std::uint32_t page)
{
    // Turns `page` into the index within the document, which the result then carries.
    const ISmartPtr<IDocumentEx> document = GetDocumentOfPage(page);
    return {document, page};
}

std::optional<std::uint32_t> CPackage::FindPage(const IBaseDocument& document, std::uint32_t page, std::uint32_t)
{
    const auto* own = dynamic_cast<const CDocument*>(&document);
    // Documents of other kinds give no value, but one of another XPS package throws InvalidParam.
    return own ? std::optional(GetPackagePageIndex(*own, page)) : std::nullopt;
}

// Links

SLinkTarget CPackage::ResolveLinkUri(std::u16string_view uri, std::string_view folder, IDocumentEx* own)
{
    // In `/Documents/1/FixedDoc.fdoc#Intro` the mark is at 26 and the place is `Intro`. Without a
    // mark, or with nothing behind it, the link is dead.
    const std::size_t mark = uri.find(u'#');
    if (mark == uri.npos || mark + 1 == uri.size()) return {};
    const std::u16string_view place = uri.substr(mark + 1);
    // A place that begins with a digit is taken for a page number before any names are looked at.
    if (Ascii::IsDigit(place.front())) return page_numbers_.Find(ParsePageNumber(place));
    SLinkTarget target;
    target.name = place;
    const auto try_document = [&](IDocumentEx& document) {
        // The name as written comes first, then the unescaped one, so `My%20Place` also finds `My
        // Place`.
        for (const std::u16string& name : {std::u16string(place), OS::UrlUnescape(place)}) {
            if (!document.GetNamedDestinations().HasTarget(name)) continue;
            target.name = name;
            target.document = ISmartPtr<IDocumentEx>(&document);
            target.page = std::int32_t(document.GetNamedDestinations().GetTargetPage(name));
            return true;
        }
        return false;
    };
    const CDocuments& documents = GetDocuments();
    // An address that begins with the mark names no part; it is looked for in the document of the
    // link and then in all others.
    std::string name = mark ? resources_->ResolvePartName(folder, uri.substr(0, mark)) : std::string();
    // Some count their documents from another folder: the name of the place is still right.
    if (!parts_->PartExists(name)) name.clear();
    if (name.empty() && own && try_document(*own)) return target;
    if (const ISmartPtr<IDocumentEx> document = name.empty() ? nullptr : documents.FindDocument(name))
        return try_document(*document) ? target : SLinkTarget();
    // An address behind the sequence may mean any of them.
    if (!name.empty() && name != documents.GetPartName()) return {};
    // When several documents have the name, the first one in their order wins.
    for (std::uint32_t index = 0; index < documents.GetDocumentCount(); ++index)
        if (try_document(*documents.GetOwnDocument(index))) return target;
    return {};
}

std::u16string CPackage::MakeLinkUri(std::u16string_view name, IDocumentEx& document, std::string_view folder)
{
    if (!document.GetNamedDestinations().HasTarget(name)) ThrowError(Error::InvalidParam);
    return MakeRelativePath(document.GetPartName(), folder).append(u"#").append(name);
}

std::u16string CPackage::MakePageUri(std::uint32_t page, std::string_view folder)
{
    if (page >= GetPageCount()) ThrowError(Error::OutOfRange);
    // The address is that of the sequence, since the number counts through the package. Numbers in
    // links begin at 1: if `GetNumber` gives 4, the address ends in `#5`.
    return MakeRelativePath(GetDocuments().GetPartName(), folder) + u"#" +
           FromUtf8(std::to_string(page_numbers_.GetNumber(page) + 1));
}

void CPackage::RequirePages()
{
    if (GetPageCount() == 0) ThrowError(Error::InvalidUse);
}

ISmartPtr<Viewer::IDocumentProvider> CPackage::CreateViewable()
{
    RequirePages();
    std::uint32_t page = 0;
    const ISmartPtr<IDocumentEx> first = GetDocumentOfPage(page);
    // If one document holds all the pages, its own provider is enough. With documents of 0, 7 and
    // 0 pages, page 0 is in the second, and 7 equals the total. Otherwise the provider maps pages
    // through this package.
    if (first->GetPageCount() == GetPageCount()) return first->CreateViewable();
    return MakeRef<Viewer::CMappedViewable>(*this);
}

ISmartPtr<ISearchProvider> CPackage::CreateSearchProvider()
{
    // Searching and printing both go through `CreateViewable`, so a package without pages throws
    // InvalidUse for them too.
    return MakeRef<CSearchProvider>(CreateViewable());
}

ISmartPtr<IPrintProvider> CPackage::CreatePrintProvider(const SPrintTarget& target)
{
    return MakeRef<Print::CPrintProvider>(CreateViewable(), target);
}

// Properties

/// The type of the relationship that leads to them; empty when there is none. Older programs named it wrongly.
static std::u16string_view FindPropertiesType(const OPC::RelsPart* relationships)
{
    if (relationships)
        for (const std::u16string_view type : {CorePropertiesRelationship, CorePropertiesNamespace})
            if (!relationships->GetPartByType(type).empty()) return type;
    return {};
}

ICoreProperties* CPackage::GetCoreProperties()
{
    // Kept once found. When there are none, or the part can't be read, nothing is kept and the
    // next call looks again.
    if (properties_) return properties_.get();
    const ISmartPtr<OPC::RelsPart> relationships = parts_->GetRelsPart({}, false);
    const std::u16string_view type = FindPropertiesType(relationships.Get());
    if (type.empty()) return nullptr;
    const ISmartPtr<OPC::XmlPart> part = FindReadablePart(*parts_, {}, type);
    if (part) properties_ = std::make_unique<CCoreProps>(part);
    return properties_.get();
}

std::u16string CPackage::GetDocumentText(DocumentText text)
{
    const ICoreProperties* properties = GetCoreProperties();
    if (!properties) return {};
    switch (text) {
    // A missing entry gives the same empty text as missing properties.
    case DocumentText::Title: return properties->GetTitle().value_or(u"");
    case DocumentText::Subject: return properties->GetSubject().value_or(u"");
    case DocumentText::Author: return properties->GetCreator().value_or(u"");
    }
    return {};
}

void CPackage::ResetCoreProperties(bool remove_only)
{
    // Opened first, because `OpenSequence` makes a sequence for a new package while that has no
    // relationships. One for properties, added earlier, would make it throw InvalidFormat.
    GetDocuments();
    const ISmartPtr<OPC::RelsPart> relationships = parts_->GetRelsPart({}, true);
    // It was made over the part that is deleted below, so it goes first.
    properties_ = nullptr;
    // Repeats until neither type is left, so properties under both names are removed.
    for (std::u16string_view type; !(type = FindPropertiesType(relationships.Get())).empty();) {
        const std::string old = relationships->GetPartByType(type);
        relationships->RemoveByType(type);
        // The relationship may lead to a part that isn't there, or that an earlier round has
        // deleted.
        if (parts_->PartExists(old)) parts_->DeletePart(old);
    }
    if (remove_only) return;
    const std::string name = parts_->MakeUniquePartName("props/core#.xml").value();
    const ISmartPtr<OPC::XmlPart> part = parts_->CreateXmlPart(name);
    parts_->SetPartType(name, ContentType::CoreProperties);
    relationships->SetRelationship(CorePropertiesRelationship, AddSlash(name));
    properties_ = std::make_unique<CCoreProps>(part);
}

// Signatures and notes

ISignatures& CPackage::GetSignatures()
{
    // A package without a usable sequence fails here, before there is an object for signatures.
    GetDocuments();
    if (!signatures_) signatures_ = std::make_unique<CSignatures>(*this);
    return *signatures_;
}

IAnnots& CPackage::GetAnnotations()
{
    return GetNotes();
}

void CPackage::KeepPageNumbers()
{
    // Called for its effect: the notes are made, if they aren't there yet, while the pages are
    // still in the old order.
    GetNotes();
    page_numbers_.Keep();
}

CAnnots& CPackage::GetNotes()
{
    GetDocuments();
    if (!notes_) notes_ = std::make_unique<CAnnots>(*this);
    return *notes_;
}

// Pictures

bool CPackage::IsModified() const
{
    // Edits of pages reach the parts with `CommitPages`; until then `object_parts_` alone knows of
    // them, so both are asked.
    return parts_->IsModified() || (object_parts_ && object_parts_->HasPendingEdits());
}

void CPackage::CommitPages()
{
    // Without `object_parts_` there is nothing pending, and none are made for this.
    if (object_parts_) object_parts_->CommitPages();
}

CPackageParts& CPackage::GetObjectParts()
{
    if (!object_parts_) object_parts_ = std::make_unique<CPackageParts>(*resources_);
    return *object_parts_;
}

ISmartPtr<IImageEx> CPackage::GetThumbnail()
{
    const ISmartPtr<OPC::RelsPart> relationships = parts_->GetRelsPart({}, false);
    const std::string name = relationships ? relationships->GetPartByType(ThumbnailRelationship) : std::string();
    return name.empty() ? nullptr : resources_->GetImage(name);
}

void CPackage::SetThumbnail(std::uint32_t width, std::uint32_t height)
{
    RequirePages();
    const ISmartPtr<OPC::RelsPart> relationships = parts_->GetRelsPart({}, true);
    // Remembered before the relationship changes, because afterwards nothing here would lead to
    // the old picture.
    const std::string old = relationships->GetPartByType(ThumbnailRelationship);
    ISmartPtr<IImageEx> picture;
    if (width && height) {
        // The first page of the package, which need not be in the first document when that one is
        // empty.
        std::uint32_t index = 0;
        const ISmartPtr<IDocumentEx> document = GetDocumentOfPage(index);
        const ISmartPtr<IPageEx> page = document->GetPage(index);
        const qv_size size(page->GetWidth(), page->GetHeight());
        // Written as a negation so that a size that is not a number is refused along with zero and
        // negative ones.
        if (!(size.width > 0 && size.height > 0)) ThrowError(Error::InvalidUse);
        // The smaller ratio keeps the shape and fits both sides: a page of 816 by 1056 in 256 by
        // 256 gives min(0.314, 0.242), so about 198 by 256.
        const double scale = std::min(width / size.width, height / size.height);
        const qv_matrix matrix = qv_matrix::Scaling(scale, scale);
        picture = resources_->AddBitmap(page->CreateBitmapOnWhite(&matrix, 0), Graphics::ImageContainer::PNG, {});
        relationships->SetRelationship(ThumbnailRelationship, AddSlash(picture->GetName()));
    } else {
        relationships->RemoveByType(ThumbnailRelationship);
    }
    // Done after the relationship has changed, or it would itself count as a reference. A picture
    // that something else uses stays.
    if (!old.empty() && parts_->PartExists(old) && !IsPartReferred(*parts_, old)) parts_->DeletePart(old);
}

ISmartPtr<Graphics::IBitmapDataEx> CPackage::RenderDocuments(const CColorValue& background, std::uint32_t resolution,
                                                             std::uint32_t flags, std::uint32_t first,
                                                             std::int32_t last)
{
    const CDocuments& documents = GetDocuments();
    // `first` and `last` count documents here, not pages. With 3 documents, 1 and -1 give an end
    // of 3, so the second and third are drawn. Other negative values become huge and fail the
    // check below.
    const std::uint32_t end = last == -1 ? documents.GetDocumentCount() : std::uint32_t(last) + 1;
    if (first >= end || end > documents.GetDocumentCount()) ThrowError(Error::InvalidParam);
    Graphics::CFrameChain pictures;
    for (std::uint32_t index = first; index < end; ++index) {
        const ISmartPtr<CDocument>& document = documents.GetOwnDocument(index);
        if (document->GetPageCount() == 0) continue;
        // Each picture has the next one as its attachment. The chain of each document is followed
        // to its end and its pictures are added to a single one for all documents.
        for (auto page = document->RenderPages(background, resolution, flags, 0, -1); page;
             page = QueryInterface<Graphics::IBitmapDataEx>(page->GetAttachment()))
            pictures.Add(page);
    }
    return pictures.GetFirst();
}

} // namespace QV::XPS
