/*
 * Joins documents into one row of pages and translates between page numbers of the whole and pages
 * of the members. The translation rests on a table of first pages, which is built when first
 * needed and built again when a member that isn't a picture changes its page count. Changes to the
 * list of members drop the table through `Forget`. Methods that read `starts_` directly first call
 * one that goes through `GetStarts`, which brings it up to date.
 */
#include "composed/CompositeDocument.h"

#include "composed/MappedDocument.h"
#include "platform/App.h"

namespace QV {

namespace {

bool IsAccepted(std::uint32_t kind)
{
    constexpr std::uint32_t accepted[] = {KindPDFDocument,   KindXPSPackage,       KindXPSDocument,
                                          KindImageDocument, KindFragmentDocument, KindCompositeDocument};
    return std::ranges::find(accepted, kind) != std::end(accepted);
}

class CCompositeDocument final : public CMappedDocument<ICompositeDocument> {
public:
    std::uint32_t GetKind() const override { return KindCompositeDocument; }
    void Reset() override
    {
        members_.clear();
        Forget();
    }

    // Members

    std::uint32_t GetMemberCount() const override { return std::uint32_t(members_.size()); }
    ISmartPtr<IBaseDocument> GetMember(std::uint32_t index) const override
    {
        CheckMember(index);
        return members_[index].document;
    }
    void InsertMember(const ISmartPtr<IBaseDocument>& document, std::uint32_t position) override
    {
        if (position > members_.size()) ThrowError(Error::OutOfRange);
        CheckShown(document);
        if (!IsAccepted(document->GetKind())) ThrowError(Error::InvalidParam);
        // The viewable is made before the list changes, so when that fails the members stay as
        // they were.
        members_.insert(members_.begin() + position, {document, document->CreateViewable()});
        Forget();
    }
    void MoveMember(std::uint32_t from, std::uint32_t to) override
    {
        if (from == to) return;
        CheckMember(from);
        CheckMember(to);
        // `to` is the place the member has in the end, as it is taken out first. Moving 0 to 2 in
        // A B C D gives B C A D.
        SMember member = std::move(members_[from]);
        members_.erase(members_.begin() + from);
        members_.insert(members_.begin() + to, std::move(member));
        Forget();
    }
    void RemoveMember(std::uint32_t index) override
    {
        CheckMember(index);
        members_.erase(members_.begin() + index);
        Forget();
    }
    std::vector<ISmartPtr<IBaseDocument>> ListShownDocuments() const override
    {
        std::vector<ISmartPtr<IBaseDocument>> documents;
        for (const SMember& member : members_) documents.push_back(member.document);
        return documents;
    }

    // Pages

    std::uint32_t GetPageCount() override { return GetStarts().back(); }
    std::uint32_t GetMemberOfPage(std::uint32_t page) override
    {
        const std::vector<std::uint32_t>& starts = GetStarts();
        // Without members the table is just {0}, so every page is out of range.
        if (page >= starts.back()) ThrowError(Error::OutOfRange);
        // Finds the last member that starts at or before the page, which passes over empty ones.
        // Members of 3, 0 and 2 pages start at 0, 3 and 3, with 5 as the end; page 3 finds the 5
        // at index 3 and so belongs to member 2.
        return std::uint32_t(std::ranges::upper_bound(starts, page) - starts.begin()) - 1;
    }
    std::uint32_t GetPageInMember(std::uint32_t page) override { return page - starts_[GetMemberOfPage(page)]; }
    std::uint32_t GetPageIndex(std::uint32_t member, std::uint32_t page_in_member) override
    {
        CheckMember(member);
        const std::uint32_t start = GetStarts()[member];
        // `member + 1` exists even for the last member, because the table ends with the number of
        // all pages.
        if (page_in_member >= starts_[member + 1] - start) ThrowError(Error::OutOfRange);
        return start + page_in_member;
    }
    void ReleasePage(std::uint32_t page) override
    {
        const std::uint32_t member = GetMemberOfPage(page);
        members_[member].viewable->ReleasePage(page - starts_[member]);
    }

    // IPageMap

    SSourcePage GetSourcePage(std::uint32_t page) override
    {
        const std::uint32_t index = GetMemberOfPage(page);
        return {members_[index].document, page - starts_[index], members_[index].viewable};
    }
    // `page` counts within the member that shows `from`; the document isn't looked at. With starts
    // 0, 3, 5 and `from` 4, page 1 is found at 4, while page 2 is beyond that member and gives
    // nothing.
    std::optional<std::uint32_t> FindPage(const IBaseDocument&, std::uint32_t page, std::uint32_t from) override
    {
        const std::uint32_t member = GetMemberOfPage(from), start = starts_[member];
        return page < starts_[member + 1] - start ? std::optional(start + page) : std::nullopt;
    }
    std::uint32_t GetUnitsPerInch() override
    {
        // Called for what it refreshes: `picture_units_` and `changing_` are only valid after it.
        GetStarts();
        std::uint32_t units = picture_units_;
        for (const std::uint32_t member : changing_)
            units = std::max(units, members_[member].viewable->GetUnitsPerInch());
        return units;
    }
    bool IsNumbered(std::uint32_t page) override { return IsPicture(*members_[GetMemberOfPage(page)].document); }

private:
    struct SMember {
        ISmartPtr<IBaseDocument> document;
        ISmartPtr<Viewer::IDocumentProvider> viewable;
    };

    void CheckMember(std::uint32_t index) const
    {
        if (index >= members_.size()) ThrowError(Error::OutOfRange);
    }
    // Has to follow every change to `members_`. It leaves `changing_` with outdated indexes, which
    // does no harm as long as `starts_` is empty. The usage goes too, since page numbers may now
    // mean other pages.
    void Forget()
    {
        starts_.clear();
        usage_.Clear();
    }
    /// The first page of each member, and the number of all pages.
    const std::vector<std::uint32_t>& GetStarts()
    {
        // The test for an empty table must come first, as it keeps outdated indexes in `changing_`
        // from being used. Then only members that aren't pictures are asked for their page count.
        const bool is_known = !starts_.empty() && std::ranges::all_of(changing_, [this](std::uint32_t member) {
            return members_[member].viewable->GetPageCount() == starts_[member + 1] - starts_[member];
        });
        if (!is_known) CountPages();
        return starts_;
    }
    void CountPages()
    {
        Forget();
        changing_.clear();
        picture_units_ = 0;
        // Filled apart and moved in at the end. If a member fails to count its pages, `starts_`
        // stays empty and the next call counts again.
        std::vector<std::uint32_t> starts = {0};
        for (std::uint32_t index = 0; index < members_.size(); ++index) {
            const SMember& member = members_[index];
            if (IsPicture(*member.document))
                picture_units_ = std::max(picture_units_, member.viewable->GetUnitsPerInch());
            else
                changing_.push_back(index);
            starts.push_back(starts.back() + member.viewable->GetPageCount());
        }
        starts_ = std::move(starts);
    }

    std::vector<SMember> members_;
    /// Empty until they are asked for. Pictures, of which there may be thousands, never get more pages.
    std::vector<std::uint32_t> starts_;
    // Indexes of the members that aren't pictures. Their page counts and units are asked for anew
    // each time.
    std::vector<std::uint32_t> changing_;
    // The highest units among the pictures, so that they needn't all be asked again.
    std::uint32_t picture_units_ = 0;
};

} // namespace

ISmartPtr<ICompositeDocument> CAppFactory::CreateCompositeDocument()
{
    return MakeRef<CCompositeDocument>();
}

} // namespace QV
