/*
 * Keeps the notes of a package and the XML part that stores them in step. The constructor turns
 * stored elements into note objects, and creating or removing a note later changes the list and
 * the XML together. Searches share FindNext and removals share RemoveAllThat, each with a test
 * given by the caller. Notes hold their page as an object while the XML holds a number, so
 * UpdatePageNumbers has to run after pages have come, gone or moved and before the numbers are
 * relied on.
 */
#include "xps/notes/Annots.h"

#include "base/Unicode.h"
#include "pdf/content/text/TextOptions.h"
#include "platform/text/DateText.h"
#include "platform/xml/XmlFunctions.h"
#include "system/Random.h"
#include "xps/Document.h"
#include "xps/Package.h"
#include "xps/package/Dates.h"

namespace QV::XPS {

constexpr std::u16string_view notes_relationship = u"http://schemas.microsoft.com/xps/2005/06/annotations";

CAnnots::CAnnots(CPackage& package) : package_(package)
{
    // A package without this part has no notes yet; part_ then stays null until CreateAnnotation
    // needs it.
    part_ = FindReadablePart(package.GetOPCPackage(), package.GetDocuments().GetPartName(), notes_relationship);
    XML::Node* root = part_ ? part_->GetXmlDocument()->GetRoot() : nullptr;
    for (XML::Node* child = root ? root->GetFirstChild() : nullptr; child; child = child->GetNextSibling()) {
        if (child->GetType() != XML::NodeType::Element) continue;
        const CNoteMarkup markup(part_, *child);
        const std::uint32_t kind = markup.GetKind();
        const auto page = markup.GetPageNumber();
        // Those whose page is gone stay in the file as they are.
        if (page.value_or(0) >= package.GetPageCount()) continue;
        // A note of a known kind without a page number goes to the first page. One of an unknown
        // kind is kept only if it names a page, so that its number can follow that page and it can
        // go with it.
        if (kind)
            notes_.push_back(MakeNote(kind, GetPage(page.value_or(0)), markup));
        else if (page)
            foreign_notes_.push_back({GetPage(*page), markup});
    }
}

CAnnots::~CAnnots()
{
    // Notes were made with a reference to this object, and callers may still hold them through
    // smart pointers. They are detached before it is gone.
    for (const SNote& note : notes_) note.base->Detach();
}

ISmartPtr<CPage> CAnnots::GetPage(std::uint32_t index) const
{
    const ISmartPtr<IDocumentEx> document = package_.GetDocumentOfPage(index);
    return static_cast<CDocument&>(*document).GetOwnPage(index);
}

CAnnots::SNote CAnnots::MakeNote(std::uint32_t kind, const ISmartPtr<CPage>& page, const CNoteMarkup& markup)
{
    // Both members point to the same object: the first owns it, the second gives access to the
    // base without a cast. The base pointer is good only as long as the entry holds its
    // annotation.
    const auto make = [](const auto& note) { return SNote{note, note.Get()}; };
    if (kind == NoteKind::Text) return make(MakeRef<CTextStickyNote>(*this, page, markup));
    if (kind == NoteKind::Ink) return make(MakeRef<CInkStickyNote>(*this, page, markup));
    // Highlights end here, as does any other kind that isn't Text or Ink.
    return make(MakeRef<CTextMarkup>(*this, page, markup));
}

Graphics::CSelectionIndexes& CAnnots::GetPageText(CPage& page)
{
    const std::uint64_t change = page.GetXmlPart()->GetXmlDocument()->GetChangeNumber();
    // One page is kept at a time, and it is read again when another page is asked for or its XML
    // has changed. The returned reference is to this single store, so a call for another page
    // replaces what an earlier caller sees.
    if (text_page_ != &page || text_change_ != change) {
        text_.ExtractBounds(page.GetTextRegion(PDF::Content::TextOption::VisibleOnly).Get(), nullptr);
        text_page_ = &page;
        text_change_ = change;
    }
    return text_;
}

// Looking for notes

ISmartPtr<IAnnot> CAnnots::GetAnnotation(std::uint32_t index) const
{
    if (index >= notes_.size()) ThrowError(Error::OutOfRange);
    return notes_[index].annotation;
}

template<class Fits>
ISmartPtr<IAnnot> CAnnots::FindNext(std::uint32_t page, const IAnnot* after, Fits fits) const
{
    const ISmartPtr<CPage> wanted = GetPage(page);
    auto place = notes_.begin();
    // The search goes on behind the given note, so passing each result back in walks through all
    // matches until null. A note that isn't in the list, perhaps since removed, throws instead of
    // starting over.
    if (after) {
        place = std::find_if(place, notes_.end(), [&](const SNote& note) { return note.annotation.Get() == after; });
        if (place == notes_.end()) ThrowError(Error::InvalidParam);
        ++place;
    }
    place = std::find_if(place, notes_.end(), [&](const SNote& note) {
        // Compares page objects, not numbers, which may be out of date after pages were moved.
        return note.base->GetOwnPage().Get() == wanted.Get() && fits(*note.base);
    });
    return place == notes_.end() ? nullptr : place->annotation;
}

ISmartPtr<IAnnot> CAnnots::FindNextOnPage(std::uint32_t page, const IAnnot* after) const
{
    return FindNext(page, after, [](CNoteBase&) { return true; });
}

ISmartPtr<IAnnot> CAnnots::FindNextOnPageAtPoint(std::uint32_t page, const qv_point& point, const IAnnot* after) const
{
    return FindNext(page, after, [&](CNoteBase& note) { return note.HasPoint(point); });
}

std::vector<ISmartPtr<IAnnot>> CAnnots::ListOnPage(const CPage& page) const
{
    std::vector<ISmartPtr<IAnnot>> found;
    for (const SNote& note : notes_)
        if (note.base->GetOwnPage().Get() == &page) found.push_back(note.annotation);
    return found;
}

// Changes

void CAnnots::CreatePart()
{
    OPC::Package& parts = package_.GetOPCPackage();
    const std::string& sequence = package_.GetDocuments().GetPartName();
    std::string name = std::string(GetFolder(sequence)) + "Annotations.xml";
    if (parts.PartExists(name)) name = parts.MakeUniquePartName("Annotations#.xml").value();
    part_ = parts.CreateXmlPart(name);
    XML::Node& root = *part_->GetXmlDocument()->GetRoot(u"anc:Annotations");
    root.SetAttribute(u"xmlns:anc", NoteUri::Core);
    root.SetAttribute(u"xmlns:anb", NoteUri::Base);
    parts.SetPartType(name, "application/vnd.ms-package.annotations+xml");
    // The constructor looks for this same relationship from the same part. Without it the notes
    // would be written but not found at the next opening.
    parts.GetRelsPart(sequence, true)->SetRelationship(notes_relationship, AddSlash(name));
}

ISmartPtr<IAnnot> CAnnots::CreateAnnotation(std::uint32_t page, std::uint32_t kind)
{
    if (!kind) ThrowError(Error::InvalidParam);
    const ISmartPtr<CPage> annotated = GetPage(page);
    const std::u16string_view type = kind == NoteKind::Text        ? u"TextStickyNote"
                                     : kind == NoteKind::Highlight ? u"Highlight"
                                     : kind == NoteKind::Ink       ? u"InkStickyNote"
                                                                   : u"";
    // Unsupported kinds give null, before the part or an element is made, so nothing is left
    // behind in the package. The page is looked up earlier for the same reason.
    if (type.empty()) return nullptr;
    if (!part_) CreatePart();
    XML::Node& root = *part_->GetXmlDocument()->GetRoot();
    // Other programs may have declared them otherwise.
    for (const auto& [name, uri] : {std::pair(u"xmlns:anc", NoteUri::Core), std::pair(u"xmlns:anb", NoteUri::Base)})
        if (root.GetAttributeValue(name) != uri) root.SetAttribute(name, uri);
    CNoteMarkup markup(part_, *root.AddChild(u"anc:Annotation"));
    const std::u16string now = FormatW3CDTF(GetCurrentLocalTime());
    // The prefix stands inside a plain value, so it has a meaning only through the declaration
    // made sure of above.
    markup.SetText(u"Type", std::u16string(u"anb:").append(type));
    markup.SetText(u"Id", FromUtf8(OS::NewGuidText()));
    markup.SetText(u"CreationTime", now);
    markup.SetText(u"LastModificationTime", now);
    markup.SetPageNumber(page);
    notes_.push_back(MakeNote(kind, annotated, markup));
    return notes_.back().annotation;
}

template<class Fits>
void CAnnots::RemoveAllThat(Fits fits)
{
    // The test also does the removing, which works because erase_if asks exactly once for each
    // entry. The element is reached through the note, so it has to leave the XML before the note
    // is detached and the entry released.
    std::erase_if(notes_, [&](const SNote& note) {
        if (!fits(note)) return false;
        XML::Node& element = note.base->GetMarkup().GetElement();
        element.GetParent()->RemoveChild(element);
        note.base->Detach();
        return true;
    });
}

void CAnnots::RemoveAnnotation(IAnnot& annotation)
{
    // An annotation that isn't in the list changes nothing and raises no error.
    RemoveAllThat([&](const SNote& note) { return note.annotation.Get() == &annotation; });
}

void CAnnots::RemovePageAnnotations(std::uint32_t page)
{
    const ISmartPtr<CPage> cleared = GetPage(page);
    // Foreign notes stay, as they do in RemoveAll; only ForgetPage takes them too, because their
    // page itself goes.
    RemoveAllThat([&](const SNote& note) { return note.base->GetOwnPage().Get() == cleared.Get(); });
}

void CAnnots::ForgetPage(const CPage& page)
{
    RemoveAllThat([&](const SNote& note) { return note.base->GetOwnPage().Get() == &page; });
    std::erase_if(foreign_notes_, [&](const SForeignNote& note) {
        if (note.page.Get() != &page) return false;
        note.markup.GetElement().GetParent()->RemoveChild(note.markup.GetElement());
        return true;
    });
    // The pointer doesn't keep the page alive. A new page could later get the same address and be
    // taken for the one whose text is stored.
    if (text_page_ == &page) text_page_ = nullptr;
}

void CAnnots::RemoveAll()
{
    RemoveAllThat([](const SNote&) { return true; });
}

void CAnnots::UpdatePageNumbers()
{
    std::map<const CPage*, std::uint32_t> numbers;
    std::uint32_t number = 0;
    const CDocuments& documents = package_.GetDocuments();
    // Pages are counted through all documents: after one with 3 pages the next begins at 3.
    // Without a part there is nothing to number, and the loop doesn't run.
    for (std::uint32_t index = 0; part_ && index < documents.GetDocumentCount(); ++index) {
        const CDocument& document = *documents.GetOwnDocument(index);
        for (std::uint32_t page = 0; page < document.GetPageCount(); ++page)
            numbers[document.GetOwnPage(page).Get()] = number++;
    }
    const auto update = [&](const CPage* page, CNoteMarkup& markup) {
        // A page that is in no document any more leaves the number in the markup as it was.
        if (const auto found = numbers.find(page); found != numbers.end()) markup.SetPageNumber(found->second);
    };
    for (const SNote& note : notes_) update(note.base->GetOwnPage().Get(), note.base->GetMarkup());
    for (SForeignNote& note : foreign_notes_) update(note.page.Get(), note.markup);
}

} // namespace QV::XPS
