#include "pdf/core/writing/LinearizedLayout.h"

#include "pdf/core/Limits.h"

namespace QV::PDF {

namespace {

class CLayoutMaker {
public:
    CLayoutMaker(CSaveWalker& objects, IDictionary& trailer, const std::vector<IDictionary*>& pages)
        : objects_(objects.GetObjects()),
          trailer_(trailer),
          pages_(pages),
          uses_(objects_.size()),
          steps_(Limits::LinearizeSteps + Limits::LinearizeStepsPerObject * objects_.size())
    {}

    SLinearizedLayout Make()
    {
        for (const SaveObjectEntry& saved : objects_) {
            const IDictionary* dictionary = As<IDictionary>(saved.entry.object);
            if (dictionary && dictionary->GetNameValue("Type") == "Page") uses_[IndexOf(*dictionary)].is_closed = true;
        }
        for (IDictionary* page : pages_) {
            uses_[IndexOf(*page)].is_page = true;
            MarkNodesAbove(*page);
        }
        MarkDocument();
        std::vector<SLinearizedLayout::Part> needed;
        for (std::uint32_t page = 0; page < pages_.size(); ++page) needed.push_back(MarkPage(page));
        Sort(needed);
        return std::move(layout_);
    }

private:
    struct SUse {
        bool is_page = false;
        /// Links may still lead to pages that were removed. What these drew must not count as theirs.
        bool is_closed = false;
        /// Of the page tree, between catalog and pages.
        bool is_node = false;
        bool by_document = false;
        bool by_outlines = false;
        bool by_first_page = false;
        /// By something that belongs to no page.
        bool by_others = false;
        /// Later pages that need it; 2 stands for more.
        std::uint8_t page_count = 0;
        /// Number of the last walk that came by.
        std::uint32_t walk = 0;
    };
    using Part = SLinearizedLayout::Part;

    static std::uint32_t IndexOf(const IObject& object) { return object.GetObjectNumber() - 1; }

    void MarkNodesAbove(IDictionary& page)
    {
        for (IDictionary* node = page.GetDictionary("Parent"); node && node->HasFlag(ObjectFlag::Visited);
             node = node->GetDictionary("Parent")) {
            if (uses_[IndexOf(*node)].is_node) return;
            uses_[IndexOf(*node)].is_node = true;
        }
    }

    enum class From { Page, PageTree, LayerSettings, Elsewhere };

    static bool IsLayer(IObject* object)
    {
        const IDictionary* dictionary = As<IDictionary>(object);
        return dictionary && dictionary->GetNameValue("Type") == "OCG";
    }

    /// Objects that are reached from `root`, which is one of them if it is indirect. Pages are not entered, and the
    /// nodes above them only from the catalog: files refer to them from other places, too. The settings of layers are
    /// without the layers, which belong to the pages that use them.
    Part Walk(IObject* root, From from)
    {
        const bool is_page = from == From::Page;
        ++walk_;
        Part reached;
        std::vector<IObject*> pending = {root};
        const auto visit = [&](IObject* value) {
            if (value->GetType() == ObjectType::Indirect) value = static_cast<IIndirect*>(value)->GetLoadedTarget();
            if (value && (value->IsIndirect() || value->IsContainer())) pending.push_back(value);
        };
        while (!pending.empty()) {
            steps_.Take();
            IObject* object = pending.back();
            pending.pop_back();
            if (object->IsIndirect()) {
                SUse& use = uses_[IndexOf(*object)];
                const bool is_closed = use.is_page || use.is_closed || (use.is_node && from != From::PageTree);
                if (from == From::LayerSettings && IsLayer(object)) continue;
                if (use.walk == walk_ || (is_closed && (object != root || !is_page))) continue;
                use.walk = walk_;
                reached.push_back(IndexOf(*object));
            }
            const std::size_t first = pending.size();
            if (IArray* array = As<IArray>(object)) {
                for (IObject* value : array->GetElements()) visit(value);
            } else if (IDictionary* dictionary = AsDictionary(object)) {
                // The way up leads to all pages, and a thumbnail is no part of what the page shows.
                const bool is_top = is_page && object == root;
                for (const auto& entry : dictionary->GetEntries())
                    if (!is_top || (entry.key != "Parent" && entry.key != "Thumb")) visit(entry.value);
            }
            std::reverse(pending.begin() + std::ptrdiff_t(first), pending.end());
        }
        return reached;
    }

    void MarkDocument()
    {
        IDictionary& catalog = *trailer_.GetDictionary("Root");
        uses_[IndexOf(catalog)].by_document = true;
        layout_.document.push_back(IndexOf(catalog));
        IDictionary* outlines = catalog.GetDictionary("Outlines");
        if (outlines && outlines->IsIndirect() && outlines != &catalog && !uses_[IndexOf(*outlines)].is_page)
            layout_.outlines.push_back(IndexOf(*outlines));
        layout_.shows_outlines = catalog.GetNameValue("PageMode") == "UseOutlines";
        const auto mark = [&](IObject* value, bool SUse::*by, From from = From::Elsewhere) {
            if (value->GetType() == ObjectType::Indirect) value = static_cast<IIndirect*>(value)->GetLoadedTarget();
            if (!value) return;
            for (const std::uint32_t index : Walk(value, from)) uses_[index].*by = true;
        };
        for (const auto& entry : catalog.GetEntries()) {
            const bool is_needed_at_once = entry.key == "AcroForm" || entry.key == "OpenAction" ||
                                           entry.key == "Threads" || entry.key == "ViewerPreferences" ||
                                           entry.key == "PageMode";
            mark(entry.value,
                 is_needed_at_once         ? &SUse::by_document
                 : entry.key == "Outlines" ? &SUse::by_outlines
                                           : &SUse::by_others,
                 entry.key == "Pages" ? From::PageTree : From::Elsewhere);
            // Or the first page would show what is hidden.
            if (entry.key == "OCProperties") mark(entry.value, &SUse::by_document, From::LayerSettings);
        }
        if (IObject* information = trailer_.GetRaw("Info")) mark(information, &SUse::by_others);
    }

    Part MarkPage(std::uint32_t page)
    {
        Part needed = Walk(pages_[page], From::Page);
        for (const std::uint32_t index : needed) {
            SUse& use = uses_[index];
            if (page == 0)
                use.by_first_page = true;
            else
                use.page_count = std::min(use.page_count + 1, 2);
        }
        return needed;
    }

    bool IsOfDocument(const SUse& use) const { return use.by_document || use.by_outlines; }
    /// Outlines arrive last, unless they are shown: what the first page draws must not wait for them.
    bool ArrivesWithOutlines(const SUse& use) const
    {
        return use.by_outlines && (layout_.shows_outlines || !use.by_first_page);
    }
    bool IsShared(const SUse& use) const { return !IsOfDocument(use) && !use.by_first_page && use.page_count > 1; }

    void Sort(const std::vector<Part>& needed)
    {
        layout_.pages.resize(pages_.size());
        layout_.borrowed.resize(pages_.size());
        layout_.tied.resize(pages_.size());
        for (std::uint32_t page = 0; page < pages_.size(); ++page) {
            for (const std::uint32_t index : needed[page]) {
                const SUse& use = uses_[index];
                const bool is_own = page == 0 || (!use.by_first_page && use.page_count == 1 && !use.by_others);
                // Outlines that are shown count to the first page.
                if (page && use.by_outlines && layout_.shows_outlines && index != layout_.document.front())
                    layout_.borrowed[page].push_back(index);
                if (IsOfDocument(use)) continue;
                if (is_own || index == IndexOf(*pages_[page]))
                    layout_.pages[page].push_back(index);
                else if (use.by_first_page || IsShared(use))
                    layout_.borrowed[page].push_back(index);
                else
                    layout_.tied[page].push_back(index);
            }
        }
        const std::uint32_t catalog = layout_.document.front();
        const std::uint32_t outlines = layout_.outlines.empty() ? catalog : layout_.outlines.front();
        for (std::uint32_t index = 0; index < uses_.size(); ++index) {
            const SUse& use = uses_[index];
            if (use.is_page || index == catalog || index == outlines) continue;
            if (ArrivesWithOutlines(use))
                layout_.outlines.push_back(index);
            else if (IsOfDocument(use))
                layout_.document.push_back(index);
            else if (IsShared(use))
                layout_.shared.push_back(index);
            else if (!use.by_first_page && use.page_count == 0)
                layout_.others.push_back(index);
        }
    }

    const std::vector<SaveObjectEntry>& objects_;
    IDictionary& trailer_;
    const std::vector<IDictionary*>& pages_;
    std::vector<SUse> uses_;
    CStepBudget steps_;
    std::uint32_t walk_ = 0;
    SLinearizedLayout layout_;
};

} // namespace

SLinearizedLayout MakeLinearizedLayout(CSaveWalker& objects, IDictionary& trailer,
                                       const std::vector<IDictionary*>& pages)
{
    return CLayoutMaker(objects, trailer, pages).Make();
}

CInheritedAttributes::CInheritedAttributes(const std::vector<IDictionary*>& pages)
{
    for (IDictionary* page : pages) CopyInheritedAttributes(*page);
    CVisitedSet<const IDictionary*> seen;
    for (IDictionary* page : pages) {
        for (IDictionary* node = page->GetDictionary("Parent"); node && seen.Enter(node);
             node = node->GetDictionary("Parent")) {
            for (const std::string_view key : InheritedKeys)
                if (IObject* value = node->GetRaw(key)) taken_.push_back({node, key, value});
        }
    }
    for (const STaken& one : taken_) one.node->GetEntries().Remove(one.key);
}

CInheritedAttributes::~CInheritedAttributes()
{
    for (const STaken& one : taken_) one.node->GetEntries().Set(one.node->GetFactory(), one.key, one.value);
}

} // namespace QV::PDF
