/*
 * Searches the tree under the catalog's `StructTreeRoot` for elements of one type, or for whatever
 * has one mark. Setting a filter drops the earlier results; the first `GetNext` then walks the
 * whole tree, and later calls only step through what was found.
 */
#include "base/Guards.h"
#include "base/Unicode.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/navigation/structure/LogObject.h"

namespace QV::PDF {

namespace {

constexpr CNameEntry Type{"S"};

/// Notes all that it finds before it hands anything out, so that the tree may be changed meanwhile.
class CObjectFinder final : public CRefCounter<IObjectFinder> {
public:
    explicit CObjectFinder(IDictionary& catalog) : catalog_(&catalog) {}

    void SetTypeFilter(std::u16string_view type) override
    {
        if (type.empty()) ThrowError(Error::InvalidParam);
        Begin(type, -1);
    }
    void SetMCIDFilter(std::int32_t mark) override
    {
        if (mark == -1) ThrowError(Error::InvalidParam);
        Begin({}, mark);
    }
    ISmartPtr<ILogObject> GetNext() override;

private:
    void Begin(std::u16string_view type, std::int32_t mark)
    {
        type_ = type;
        mark_ = mark;
        found_.clear();
        next_ = 0;
        has_searched_ = false;
    }
    void Search(IObject* kids);
    bool Matches(const IDictionary& item) const;

    CObjectHandle<IDictionary> catalog_;
    std::u16string type_;
    std::int32_t mark_ = -1;
    /// Null for a mark that stands alone.
    std::vector<IDictionary*> found_;
    std::size_t next_ = 0;
    bool has_searched_ = false;
};

ISmartPtr<ILogObject> CObjectFinder::GetNext()
{
    // An empty type and -1 stand for no filter here, which is why the setters refuse them.
    if (type_.empty() && mark_ == -1) ThrowError(Error::InvalidUse);
    const IDictionary* root = catalog_->GetDictionary("StructTreeRoot");
    // The flag is set even when there is no root, so a structure made later is seen only after a
    // filter is set again.
    if (!std::exchange(has_searched_, true) && root) Search(root->Get("K"));
    while (next_ < found_.size()) {
        IDictionary* item = found_[next_++];
        // Files use some dictionaries for something else as well.
        if (ISmartPtr<ILogObject> object = item ? LogObjectFromDictionary(item) : CreateLogMark(mark_)) return object;
    }
    return nullptr;
}

bool CObjectFinder::Matches(const IDictionary& item) const
{
    if (mark_ != -1) return GetLogMark(item) == mark_;
    return GetLogKind(item) == LogKind::Element && Type.Get(&item) == type_;
}

void CObjectFinder::Search(IObject* kids)
{
    // Keeps loops in a damaged tree from running forever; an element that hangs in two places is
    // found once. Numbers are handled before this check.
    CVisitedSet<const IObject*> visited;
    // The last one is next.
    std::vector<IObject*> pending{kids};
    while (!pending.empty()) {
        IObject* item = pending.back();
        pending.pop_back();
        if (const auto* mark = As<INumeric>(item)) {
            if (mark_ != -1 && mark->GetInteger() == mark_) found_.push_back(nullptr);
        } else if (!item || !visited.Enter(item)) {
            continue;
        } else if (const auto* list = As<IArray>(item)) {
            // Pushed from the back, so that [A B] gives A, then what hangs from A, then B.
            for (std::uint32_t index = list->GetCount(); index-- > 0;) pending.push_back(list->Get(index));
        } else if (auto* dictionary = As<IDictionary>(item)) {
            if (Matches(*dictionary)) found_.push_back(dictionary);
            // The mark of an element that has nothing else is the element's own.
            const bool has_kids = GetLogKind(*dictionary) == LogKind::Element && !dictionary->GetNumeric("K");
            // For an element whose `K` is 5, `Matches` has found the element already; following
            // the 5 would report the same mark twice.
            if (has_kids) pending.push_back(dictionary->Get("K"));
        }
    }
}

} // namespace

ISmartPtr<IObjectFinder> CreateLogFinder(IDictionary& catalog)
{
    return MakeRef<CObjectFinder>(catalog);
}

} // namespace QV::PDF
