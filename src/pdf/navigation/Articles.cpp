/*
 * Gives access to the articles of a document: the threads that the catalog lists, and for each the
 * circle of beads that readers follow. CArticles hands out threads, CArticle the beads of one, and
 * FindThread leads from a bead back to its thread. A CArticle copies the circle into a list, which
 * it uses as long as the document's change number stays the same. Every edit therefore calls
 * GetBeads first, changes links and list together through Link and Unlink, and closes with
 * EndEdit.
 */
#include "pdf/navigation/Articles.h"

#include "base/Guards.h"
#include "base/Unicode.h"
#include "pdf/content/Page.h"
#include "pdf/core/Doc.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/TextObject.h"
#include "pdf/core/objects/ValueConversions.h"
#include "pdf/navigation/KeptObject.h"
#include "platform/text/DateText.h"

namespace QV::PDF {

namespace {

constexpr CDateEntry CreationDate{"CreationDate"}, ModDate{"ModDate"};

class CArticlePage final : public CDocObjectT<IArticlePage> {
public:
    explicit CArticlePage(IDictionary* bead) : CDocObjectT(bead) {}

    ISmartPtr<IPageEx> GetPage() const override { return CPage::FromObject(GetObject().GetDictionary("P")); }
    ISmartPtr<IArticle> GetArticle() const override;
    qv_rect GetRect() const override { return ArrayToRect(GetObject().GetArray("R")); }
    void SetRect(const qv_rect& rect) override { GetObject().Set("R", RectToArray(GetFactory(), rect)); }
};

/// The beads stand in a circle, each with the next and the previous one. The thread knows the first.
class CArticle final : public CDocObjectT<IArticle>, public IArticleProperties {
public:
    explicit CArticle(IDictionary* thread) : CDocObjectT(thread) {}

    IArticleProperties& GetProperties() override { return *this; }
    std::uint32_t GetBeadCount() override { return std::uint32_t(GetBeads().size()); }
    ISmartPtr<IArticlePage> GetBead(std::uint32_t position) override
    {
        CheckPosition(position, GetBeads().size());
        return PDF::GetBead(beads_[position]);
    }
    ISmartPtr<IArticlePage> InsertBead(const IPageEx& page, std::uint32_t position) override;
    void MoveBead(std::uint32_t from, std::uint32_t to) override;
    void RemoveBead(std::uint32_t position) override;
    std::int32_t IndexOfBead(const IRefObject& bead) override;

    std::uint32_t GetCount() const override { return FindInfo() ? FindInfo()->GetCount() : 0; }
    std::u16string GetKey(std::uint32_t index) const override
    {
        if (!FindInfo()) ThrowError(Error::InvalidParam);
        return DecodeName(FindInfo()->GetKey(index));
    }
    std::optional<std::u16string> GetText(std::u16string_view key) const override
    {
        const IDictionary* info = FindInfo();
        return info ? CTextEntry(FindKeyOfText(*info, key)).Get(info) : std::nullopt;
    }
    void SetText(std::u16string_view key, std::optional<std::u16string_view> value) override
    {
        if (key.empty()) ThrowError(Error::InvalidParam);
        const IDictionary* info = FindInfo();
        const std::string name = info ? FindKeyOfText(*info, key) : EncodeName(key);
        CTextEntry(name).Set(GetObject(), "I", value);
    }
    std::optional<qv_datetime> GetCreationDate() const override { return CreationDate.Get(FindInfo()); }
    std::optional<qv_datetime> GetModDate() const override { return ModDate.Get(FindInfo()); }

    void SetDateToNow(const CDateEntry& date)
    {
        EnsureOwnDictionary(GetObject(), "I").Set(date.key, GetFactory().MakeString(FormatCurrentDateTime()));
    }

private:
    IDictionary* FindInfo() const { return GetObject().GetDictionary("I"); }
    static void CheckPosition(std::uint32_t position, std::size_t end)
    {
        if (position >= end) ThrowError(Error::OutOfRange);
    }
    // Has to run before anything reads or changes `beads_`, as the list may be out of date until
    // then. The reference leads to that same list, so a later edit changes it under the caller.
    const std::vector<IDictionary*>& GetBeads();
    void Link(IDictionary& bead, std::uint32_t position);
    IDictionary& Unlink(std::uint32_t position);
    void Join(IDictionary& bead, IDictionary& next);
    void UpdateFirst();
    void EndEdit();

    std::vector<IDictionary*> beads_;
    /// The document's change number when they were read.
    std::optional<std::uint64_t> stamp_;
};

const std::vector<IDictionary*>& CArticle::GetBeads()
{
    const std::uint64_t stamp = GetFactory().GetLifeMark().GetChangeNumber();
    if (stamp_ == stamp) return beads_;
    beads_.clear();
    CVisitedSet<const IDictionary*> visited;
    // The last bead leads back to the first, so meeting a bead again is the normal end: A, B, C, A
    // gives three. A chain that breaks off ends at null.
    for (IDictionary* bead = GetObject().GetDictionary("F"); bead && visited.Enter(bead);
         bead = bead->GetDictionary("N"))
        beads_.push_back(bead);
    stamp_ = stamp;
    return beads_;
}

// Writes both directions at once, so that "N" of one bead and "V" of the next always agree after
// an edit.
void CArticle::Join(IDictionary& bead, IDictionary& next)
{
    bead.Set("N", GetFactory().MakeReference(&next));
    next.Set("V", GetFactory().MakeReference(&bead));
}

void CArticle::UpdateFirst()
{
    // Without beads there is no "F" at all. Otherwise a new first bead also gets "T", because
    // FindThread has to meet that entry on its way back from the others.
    if (beads_.empty()) {
        GetObject().Remove("F");
    } else if (GetObject().Get("F") != beads_[0]) {
        GetObject().Set("F", GetFactory().MakeReference(beads_[0]));
        beads_[0]->Set("T", GetFactory().MakeReference(&GetObject()));
    }
}

// Puts the bead in front of the one at `position`, or at the end when that is the count. With
// three beads, positions 0 and 3 both give it the neighbours 2 and 0; only the list, and through
// it "F", tells front from end. A lone bead is joined to itself.
void CArticle::Link(IDictionary& bead, std::uint32_t position)
{
    const std::size_t count = beads_.size();
    IDictionary& next = count ? *beads_[position % count] : bead;
    Join(count ? *beads_[(position + count - 1) % count] : bead, bead);
    Join(bead, next);
    beads_.insert(beads_.begin() + position, &bead);
}

IDictionary& CArticle::Unlink(std::uint32_t position)
{
    const std::size_t count = beads_.size();
    IDictionary& bead = *beads_[position];
    // Of two beads the one that remains is both neighbours, and so gets joined to itself. The bead
    // taken out keeps its old links until Link writes new ones.
    if (count > 1) Join(*beads_[(position + count - 1) % count], *beads_[(position + 1) % count]);
    beads_.erase(beads_.begin() + position);
    return bead;
}

/// The beads that are listed are still those of the document: nobody else has changed it.
void CArticle::EndEdit()
{
    UpdateFirst();
    SetDateToNow(ModDate);
    // Taken last, because the writes above may change the number too. With an older one the next
    // GetBeads would read the whole circle again.
    stamp_ = GetFactory().GetLifeMark().GetChangeNumber();
}

ISmartPtr<IArticlePage> CArticle::InsertBead(const IPageEx& page, std::uint32_t position)
{
    // One more than the count, since a bead may also go behind the last.
    CheckPosition(position, GetBeads().size() + 1);
    // Comes before anything is made, so that a page of another document is refused with the
    // article unchanged.
    IDictionary& page_object = GetDictionaryOf(page, GetObject());
    IDictionary* bead = GetFactory().MakeDictionary();
    bead->Set("Type", GetFactory().MakeName("Bead"));
    bead->Set("P", GetFactory().MakeReference(&page_object));
    Link(*bead, position);
    EnsureOwnArray(page_object, "B").Add(GetFactory().MakeReference(bead));
    EndEdit();
    return PDF::GetBead(bead);
}

void CArticle::MoveBead(std::uint32_t from, std::uint32_t to)
{
    CheckPosition(std::max(from, to), GetBeads().size());
    if (from == to) return;
    // With the bead out, those behind it move up by one. In A B C D, moving 0 to 2 leaves B C D
    // and links A at 1, in front of C as asked. Moving 2 to 0 needs no correction.
    Link(Unlink(from), from < to ? to - 1 : to);
    EndEdit();
}

void CArticle::RemoveBead(std::uint32_t position)
{
    CheckPosition(position, GetBeads().size());
    const IDictionary& bead = Unlink(position);
    IDictionary* page = bead.GetDictionary("P");
    IArray* beads_of_page = page ? GetOwn<IArray>(*page, "B") : nullptr;
    // Goes from the end, so that a removal doesn't shift entries still to be looked at. A bead
    // that is listed twice goes twice.
    for (std::uint32_t index = beads_of_page ? beads_of_page->GetCount() : 0; index-- > 0;)
        if (beads_of_page->Get(index) == &bead) beads_of_page->Remove(index);
    EndEdit();
}

std::int32_t CArticle::IndexOfBead(const IRefObject& bead)
{
    // Compares dictionaries, not wrappers. Both branches call GetBeads, so that `beads_` below is
    // the list just searched.
    const auto* wrapper = QueryInterface<const IDocObject>(&bead);
    const auto found = wrapper ? std::ranges::find(GetBeads(), &wrapper->GetObject()) : GetBeads().end();
    return found == beads_.end() ? -1 : std::int32_t(found - beads_.begin());
}

ISmartPtr<IArticle> CArticlePage::GetArticle() const
{
    return PDF::GetArticle(FindThread(&GetObject()));
}

class CArticles final : public CRefCounter<IArticles> {
public:
    explicit CArticles(IDictionary& catalog) : catalog_(&catalog) {}

    std::uint32_t GetCount() const override { return List.GetCount(catalog_.Get()); }
    ISmartPtr<IArticle> GetThread(std::uint32_t index) const override
    {
        if (index >= GetCount()) ThrowError(Error::OutOfRange);
        return List.Get(catalog_.Get(), index);
    }
    ISmartPtr<IArticle> AddThread(std::optional<std::u16string_view> title) override
    {
        IDictionary* thread = catalog_->GetFactory().MakeDictionary();
        thread->Set("Type", catalog_->GetFactory().MakeName("Thread"));
        const ISmartPtr<IArticle> article = List.Add(*catalog_, *thread);
        article->GetProperties().SetText(u"Title", title);
        // The cast relies on `List` wrapping its entries as CArticle.
        for (const CDateEntry& date : {CreationDate, ModDate}) static_cast<CArticle&>(*article).SetDateToNow(date);
        return article;
    }
    void RemoveThread(std::uint32_t index) override
    {
        if (index >= GetCount()) ThrowError(Error::OutOfRange);
        catalog_->GetArray(List.key)->Remove(index);
    }

private:
    static constexpr CListEntry<IArticle, CArticle> List{"Threads"};

    CObjectHandle<IDictionary> catalog_;
};

} // namespace

ISmartPtr<IArticles> CDocProps::GetArticles()
{
    return GetKeptObject<CArticles>(*this);
}

ISmartPtr<IArticles> CDoc::GetArticles()
{
    return dom_->GetDocProps().GetArticles();
}

ISmartPtr<IArticlePage> GetBead(IDictionary* bead)
{
    return GetWrapper<IArticlePage, CArticlePage>(bead);
}

ISmartPtr<IArticle> GetArticle(IDictionary* thread)
{
    return GetWrapper<IArticle, CArticle>(thread);
}

/// Only the first bead of a thread has to name it.
IDictionary* FindThread(IDictionary* bead)
{
    CVisitedSet<const IDictionary*> visited;
    // Steps back until a bead has "T": from C in A B C it looks at C, B and A. A circle without
    // any "T" ends once a bead comes up again.
    while (bead && visited.Enter(bead)) {
        if (IDictionary* thread = bead->GetDictionary("T")) return thread;
        bead = bead->GetDictionary("V");
    }
    return nullptr;
}

} // namespace QV::PDF
