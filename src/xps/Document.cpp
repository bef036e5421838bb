/*
 * Keeps the page list of an XPS document in step with its markup: pages_ pairs each page with the
 * element that refers to it, and inserting, moving and removing change both. The package is
 * reached through GetOwner, which throws once Detach has cut the tie. Changes that renumber pages
 * call KeepPageNumbers before they touch the list. Named destinations, signature spots and the
 * structure are made when first asked for, and used_pages_ decides which page is unloaded when too
 * many are in use.
 */
#include "xps/Document.h"

#include "base/Unicode.h"
#include "platform/graphics/FrameChain.h"
#include "xps/Package.h"
#include "xps/notes/Annots.h"
#include "xps/package/Elements.h"

namespace QV::XPS {

CDocument::CDocument(CPackage& package, const ISmartPtr<OPC::XmlPart>& part) : package_(&package), part_(part)
{
    const XML::DocumentPtr markup = part->GetXmlDocument();
    // A part without a root becomes a document without pages, so GetRoot can rely on there being
    // one.
    if (!markup->GetRoot())
        markup->GetRoot(u"FixedDocument")->SetAttribute(u"xmlns", GetNamespace(package.GetFormat(), Word::Markup));
    const std::string_view folder = GetFolder(part->GetName());
    for (XML::Node* child = GetRoot().GetFirstChild(); child; child = child->GetNextSibling()) {
        // White space and comments between the references are nodes too.
        if (child->GetType() != XML::NodeType::Element) continue;
        const std::u16string_view source = child->GetAttributeValue(u"Source");
        pages_.push_back({MakeRef<CPage>(*this, GetResources().ResolvePartName(folder, source)), child});
    }
}

CDocument::~CDocument()
{
    Detach();
}

void CDocument::Detach()
{
    // Pages are counted references and may outlive the document, so they have to be told. The
    // destructor calls Detach again after an earlier call, so each step must bear repeating.
    for (const SEntry& entry : pages_) entry.page->Detach();
    used_pages_.clear();
    spots_ = nullptr;
    package_ = nullptr;
}

CPackage& CDocument::GetOwner() const
{
    // Methods that need the package fail here with InvalidUse after Detach, instead of using a
    // null pointer.
    if (!package_) ThrowError(Error::InvalidUse);
    return *package_;
}

IPackageEx& CDocument::GetPackage() const
{
    return GetOwner();
}

CResources& CDocument::GetResources() const
{
    return GetOwner().GetOwnResources();
}

IBaseDocEvents& CDocument::GetEvents()
{
    return HasAudience() ? static_cast<IBaseDocEvents&>(*this) : GetOwner();
}

// Pages

const ISmartPtr<CPage>& CDocument::GetOwnPage(std::uint32_t index) const
{
    if (index >= pages_.size()) ThrowError(Error::OutOfRange);
    return pages_[index].page;
}

ISmartPtr<IPageEx> CDocument::GetPage(std::uint32_t index)
{
    return GetOwnPage(index);
}

XML::Node& CDocument::GetPageContentNode(std::uint32_t index) const
{
    // Called just for its range check, which throws OutOfRange.
    GetOwnPage(index);
    return *pages_[index].reference;
}

bool CDocument::HasPagePart(std::string_view part_name) const
{
    return std::any_of(pages_.begin(), pages_.end(),
                       [&](const SEntry& entry) { return IsSamePart(entry.page->GetPartName(), part_name); });
}

std::int32_t CDocument::GetPageIndex(const IPageEx& page) const
{
    const auto found =
        std::find_if(pages_.begin(), pages_.end(), [&](const SEntry& entry) { return entry.page.Get() == &page; });
    return found == pages_.end() ? -1 : std::int32_t(found - pages_.begin());
}

std::string CDocument::MakePageName()
{
    const std::string folder(GetFolder(part_->GetName()));
    return GetOwner().GetOPCPackage().MakeUniquePartName(folder + "Pages/#.fpage").value();
}

ISmartPtr<IPageEx> CDocument::InsertNewPage(std::uint32_t index)
{
    // An index equal to the number of pages is allowed and appends.
    if (index > pages_.size()) ThrowError(Error::OutOfRange);
    OPC::Package& parts = GetOwner().GetOPCPackage();
    const std::string name = MakePageName();
    const ISmartPtr<OPC::XmlPart> part = parts.CreateXmlPart(name);
    parts.SetPartType(name, ContentType::Page);
    XML::Node* root = part->GetXmlDocument()->GetRoot(u"FixedPage");
    root->SetAttribute(u"xmlns", GetNamespace(GetOwner().GetFormat(), Word::Markup));
    root->SetAttribute(u"xml:lang", u"en-US");
    // The part has its type and root by now, so those who hear of the insertion find a complete
    // page.
    return InsertReference(name, index);
}

ISmartPtr<CPage> CDocument::InsertReference(const std::string& part_name, std::uint32_t index)
{
    // Behind all others no page gets another number.
    const CDocuments& documents = GetOwner().GetDocuments();
    const bool is_last = documents.GetOwnDocument(documents.GetDocumentCount() - 1).Get() == this;
    // Anywhere else later pages shift: with documents of 3 and 2 pages, appending to the first
    // turns page 4 of the package into page 5.
    if (!is_last || index < GetPageCount()) GetOwner().KeepPageNumbers();
    // The new element goes behind that of the page before it; index 0 has none, and null puts it
    // first.
    XML::Node* reference =
        GetRoot().InsertChild(index ? pages_[index - 1].reference : nullptr, GetNameIn(GetRoot(), u"PageContent"));
    reference->SetAttribute(u"Source", MakeRelativePath(part_name, GetFolder(part_->GetName())));
    const ISmartPtr<CPage> page = MakeRef<CPage>(*this, part_name);
    pages_.insert(pages_.begin() + index, {page, reference});
    GetEvents().FirePageEvent(DocEvent::PageInserted, page.Get());
    return page;
}

void CDocument::MovePage(std::uint32_t from, std::uint32_t to)
{
    if (from >= pages_.size() || to > pages_.size() || from == to) ThrowError(Error::OutOfRange);
    GetOwner().KeepPageNumbers();
    // The target counts places before the move, and taking the page out shifts those behind it.
    // With A B C D, moving 0 to 3 gives place 2 and the order B C A D: A lands in front of the
    // page that was at 3. A target equal to the page count means the end.
    const std::uint32_t place = to > from ? to - 1 : to;
    const SEntry entry = pages_[from];
    pages_.erase(pages_.begin() + from);
    pages_.insert(pages_.begin() + place, entry);
    // The list already has its new order, so the entry before the place is the right neighbour for
    // the element too.
    GetRoot().MoveAfter(place ? pages_[place - 1].reference : nullptr, *entry.reference);
    GetEvents().FirePageEvent(DocEvent::PageMoved, entry.page.Get());
}

// The entry must be out of pages_ before this is called, or the search for other uses of the part
// would find the entry itself and the part would stay.
void CDocument::RemoveEntry(const SEntry& entry)
{
    OPC::Package& parts = GetOwner().GetOPCPackage();
    const std::string& name = entry.page->GetPartName();
    // Some documents show one page twice.
    if (!GetOwner().GetDocuments().HasPagePart(name) && parts.PartExists(name)) {
        // Noted while the part is still there.
        GetOwner().GetLeftoverParts().Note(name);
        parts.DeletePart(name);
    }
    // These are plain pointers, so a page left in the list would dangle once its last reference is
    // gone.
    used_pages_.remove(entry.page.Get());
    if (names_) names_->ForgetPage(*entry.page);
    GetOwner().GetNotes().ForgetPage(*entry.page);
    GetRoot().RemoveChild(*entry.reference);
    entry.page->Detach();
}

void CDocument::RemovePage(std::uint32_t index)
{
    if (index >= pages_.size()) ThrowError(Error::InvalidParam);
    // A copy, so the page stays alive while listeners are told. They may change the list, which is
    // why the place is looked up again afterwards instead of using the index.
    const SEntry entry = pages_[index];
    GetEvents().FirePageEvent(DocEvent::PageIsRemoved, entry.page.Get());
    // Whoever heard of it may have done it.
    const std::int32_t place = GetPageIndex(*entry.page);
    if (place < 0) return;
    GetOwner().KeepPageNumbers();
    pages_.erase(pages_.begin() + place);
    RemoveEntry(entry);
}

void CDocument::Reset()
{
    GetOwner().KeepPageNumbers();
    // The list is emptied before the first entry is handled, so pages still waiting don't count as
    // users of a part. If two entries share a part, the first deletes it and PartExists keeps the
    // second from trying again.
    for (const SEntry& entry : std::exchange(pages_, {})) RemoveEntry(entry);
}

// What leads to pages

CNamedDests& CDocument::GetNames()
{
    // Called for its check: after Detach this throws, even if the names were made before.
    GetOwner();
    if (!names_) names_ = std::make_unique<CNamedDests>(*this);
    return *names_;
}

CSignatureSpots& CDocument::GetSpots()
{
    GetOwner();
    if (!spots_) spots_ = std::make_unique<CSignatureSpots>(*this);
    return *spots_;
}

// Only a structure that was found is remembered, so after a failure the next call searches again.
CDocStructure* CDocument::FindStructure()
{
    if (structure_) return structure_.get();
    const std::u16string_view type = GetNamespace(GetOwner().GetFormat(), Word::DocumentStructure);
    if (const ISmartPtr<OPC::XmlPart> part = FindReadablePart(GetOwner().GetOPCPackage(), GetPartName(), type))
        structure_ = std::make_unique<CDocStructure>(*this, part);
    return structure_.get();
}

CDocStructure* CDocument::GetStructure(bool create)
{
    if (structure_) return structure_.get();
    OPC::Package& parts = GetOwner().GetOPCPackage();
    // Without create, a document that has no relationships gets none just for being asked.
    const ISmartPtr<OPC::RelsPart> relationships = part_->GetRelsPart(create);
    if (!relationships) return nullptr;
    const std::u16string_view type = GetNamespace(GetOwner().GetFormat(), Word::DocumentStructure);
    const std::string known = relationships->GetPartByType(type);
    ISmartPtr<OPC::XmlPart> part;
    if (!known.empty()) {
        part = parts.GetXmlPart(known);
        // A relationship that leads to no readable part is an error here, whereas FindStructure
        // gives null.
        if (!part) ThrowError(Error::InvalidFormat);
    } else {
        if (!create) return nullptr;
        const std::string_view folder = GetFolder(part_->GetName());
        const std::string name =
            parts.MakeUniquePartName(std::string(folder) + "Structure/DocStructure_#.struct").value();
        part = parts.CreateXmlPart(name);
        parts.SetPartType(name, ContentType::Structure);
        // The target is written relative to the document's folder.
        relationships->AddRelationship(MakeRelativePath(name, folder), type);
        part->GetXmlDocument()->GetPrologNode()->ClearChildren();
        part->GetXmlDocument()->GetRoot(u"DocumentStructure")->SetAttribute(u"xmlns", type);
    }
    structure_ = std::make_unique<CDocStructure>(*this, part);
    return structure_.get();
}

// Memory

void CDocument::TouchPage(CPage& page)
{
    // With a limit of 0 pages aren't tracked, and nothing is unloaded here. The test of the last
    // entry spares a walk through the list when the same page is used repeatedly.
    if (cache_limit_ == 0 || (!used_pages_.empty() && used_pages_.back() == &page)) return;
    used_pages_.remove(&page);
    used_pages_.push_back(&page);
    // A call adds one page at most, so unloading one is enough. With the limit of 10, the eleventh
    // page pushes out the one at the front.
    if (used_pages_.size() <= cache_limit_) return;
    CPage* oldest = used_pages_.front();
    used_pages_.pop_front();
    oldest->Unload();
}

void CDocument::SetPageCacheLimit(std::uint32_t count)
{
    cache_limit_ = count;
    // Lowering the limit from 10 to 4 with a full list unloads the six used longest ago.
    while (used_pages_.size() > count) {
        CPage* oldest = used_pages_.front();
        used_pages_.pop_front();
        oldest->Unload();
    }
}

void CDocument::UnloadPages()
{
    // Goes through all pages, not used_pages_, as pages touched under a limit of 0 aren't in that
    // list.
    for (const SEntry& entry : pages_) entry.page->Unload();
    used_pages_.clear();
}

// As a whole

std::u16string CDocument::GetDocumentText(DocumentText text)
{
    return GetOwner().GetDocumentText(text);
}

ISmartPtr<Graphics::IBitmapDataEx> CDocument::RenderPages(const CColorValue& background, std::uint32_t resolution,
                                                          std::uint32_t flags, std::uint32_t first, std::int32_t last)
{
    // The last index is included, and -1 means up to the end. With 5 pages, first 1 and last 3
    // give the end 4 and three pictures. Another negative number such as -2 wraps to a huge end
    // and is refused below, as is any range of an empty document.
    const std::uint32_t end = last == -1 ? GetPageCount() : std::uint32_t(last) + 1;
    if (first >= end || end > GetPageCount()) ThrowError(Error::InvalidParam);
    Graphics::CFrameChain pictures;
    for (std::uint32_t index = first; index < end; ++index) {
        const ISmartPtr<CPage> page = GetOwnPage(index);
        const qv_matrix matrix = page->GetDisplayMatrix(1, 0, 0, 0, resolution);
        const ISmartPtr<Graphics::IBitmapDataEx> picture = page->CreateBitmap(background, &matrix, flags);
        picture->SetResolution(resolution);
        pictures.Add(picture);
    }
    return pictures.GetFirst();
}

void CDocument::CheckPages() const
{
    // What is loaded isn't used: it is asked for so that a failure shows before a conversion has
    // changed something.
    for (const SEntry& entry : pages_)
        if (const ISmartPtr<OPC::RelsPart> relationships = entry.page->GetXmlPart()->GetRelsPart(false))
            relationships->GetXmlDocument();
}

void CDocument::ConvertFormat(Format format)
{
    ConvertRoot(GetRoot(), format);
    if (const ISmartPtr<OPC::RelsPart> relationships = part_->GetRelsPart(false))
        for (const Word word :
             {Word::PrintTicket, Word::RestrictedFont, Word::DocumentStructure, Word::SignatureDefinitions})
            relationships->ReplaceType(GetOtherNamespace(format, word), GetNamespace(format, word));
    // FindStructure searches by the package's format, and the relationships carry the new types by
    // now, so the package must already report the new format.
    GetSpots().ConvertFormat(format);
    if (CDocStructure* structure = FindStructure()) structure->ConvertFlavour(format);
    for (const SEntry& entry : pages_) {
        RelativizeAttribute(*entry.reference, u"Source", GetFolder(part_->GetName()));
        entry.page->ConvertFlavour(format);
    }
}

} // namespace QV::XPS
