#include "xps/convert/LinksFromPDF.h"

#include "base/Ascii.h"
#include "base/Guards.h"
#include "base/Unicode.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/content/links/Destination.h"
#include "pdf/core/objects/ValueConversions.h"
#include "platform/documents/Combiner.h"
#include "xps/Limits.h"
#include "xps/Package.h"
#include "xps/pages/Links.h"

#include <algorithm>

namespace QV::XPS {

using namespace PDF;

CLinksFromPDF::CLinksFromPDF(CDocProps& source, CDocument& target, const Pages& pages)
    : source_(source),
      catalog_(source.GetCatalog()),
      target_(target)
{
    const std::vector<IDictionary*> dictionaries = source.GetPageList();
    // The host may have moved or removed some since.
    std::unordered_map<const CPage*, std::uint32_t> indexes;
    for (std::uint32_t index = 0; index < target.GetPageCount(); ++index)
        indexes.emplace(target.GetOwnPage(index).Get(), index);
    for (const auto& [number, page] : pages)
        if (const auto found = indexes.find(page.Get()); found != indexes.end() && number < dictionaries.size())
            pages_.push_back({number, page.Get(), found->second});
    for (const SCopiedPage& page : pages_) pages_by_object_.emplace(dictionaries[page.source], &page);
}

void CLinksFromPDF::Copy(std::uint32_t options)
{
    if (pages_.empty()) return;
    if (options & CombineFlag::Links)
        for (const SCopiedPage& page : pages_) ReadLinks(page);
    if (options & CombineFlag::Outline) ReadOutline();
    WriteLinks();
    WriteOutline();
}

// Reading

void CLinksFromPDF::ReadLinks(const SCopiedPage& page)
{
    const ISmartPtr<PDF::IPageEx> source = source_.GetPages()->GetPage(page.source);
    const IArray* annotations = source->GetDictionary().GetArray("Annots");
    const qv_matrix matrix = source->GetDisplayMatrix(1, 0, 0, 0, 96);
    for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
        IDictionary* annotation = annotations->GetDictionary(index);
        if (!annotation || GetAnnotTypeBit(*annotation) != AnnotationType::Link) continue;
        const CAnnotInfo info(*annotation);
        if (info.IsHidden() || !info.IsLayerVisible(OnExport)) continue;
        qv_rect area = info.GetRect(source->GetBoxRect());
        area.Transform(matrix);
        area.Intersect(page.page->GetArea());
        if (area.IsEmpty()) continue;
        if (STarget target = ReadTarget(*annotation)) links_.push_back({&page, area, std::move(target)});
    }
}

/// An item comes before its children, and these before the next item. Files have items in circles.
void CLinksFromPDF::ReadOutline()
{
    IDictionary* root = catalog_.GetDictionary("Outlines");
    CVisitedSet<const IDictionary*> visited;
    std::vector<std::pair<IDictionary*, std::int32_t>> pending{{root ? root->GetDictionary("First") : nullptr, 1}};
    while (!pending.empty()) {
        const auto [item, level] = pending.back();
        pending.pop_back();
        if (!item || !visited.Enter(item)) continue;
        const IString* title = item->GetString("Title");
        bookmarks_.push_back({level, title ? title->GetText() : std::u16string(), ReadTarget(*item),
                              item->Get("Dest") || item->Get("A")});
        pending.emplace_back(item->GetDictionary("Next"), level);
        pending.emplace_back(item->GetDictionary("First"), std::min(level + 1, std::int32_t(Limits::OutlineDepth)));
    }
}

/// Characters that no markup can hold go.
static std::u16string Clean(std::u16string text)
{
    std::erase_if(text, [](char16_t unit) { return unit < 0x20 || unit >= 0xFFFE; });
    return text;
}

std::u16string CLinksFromPDF::MakeUri(const IDictionary& action) const
{
    const IString* address = action.GetNameValue("S") == "URI" ? action.GetString("URI") : nullptr;
    if (!address) return {};
    std::u16string uri = Clean(DecodeName(address->GetBytes()));
    if (uri.empty() || uri.find(u':') != uri.npos) return uri;
    // In a package it would name a part.
    const IDictionary* settings = catalog_.GetDictionary("URI");
    const IString* base = settings ? settings->GetString("Base") : nullptr;
    std::u16string whole = (base ? Clean(DecodeName(base->GetBytes())) : std::u16string(u"http://")) + uri;
    return whole.find(u':') == whole.npos ? std::u16string() : whole;
}

CLinksFromPDF::STarget CLinksFromPDF::ReadTarget(IDictionary& owner)
{
    IObject* place = owner.Get("Dest");
    if (!As<IArray>(place)) {
        if (const IDictionary* address = owner.GetDictionary("PA"))
            if (std::u16string uri = MakeUri(*address); !uri.empty()) return {std::move(uri), {}};
        IObject* first = owner.Get("A");
        if (IArray* actions = As<IArray>(first)) first = actions->GetCount() ? actions->Get(0) : nullptr;
        if (const IDictionary* action = As<IDictionary>(first)) {
            if (std::u16string uri = MakeUri(*action); !uri.empty()) return {std::move(uri), {}};
            if (action->GetNameValue("S") == "GoTo") place = action->Get("D");
        }
    }
    return {{}, NamePlace(place)};
}

std::u16string CLinksFromPDF::NamePlace(IObject* destination)
{
    std::u16string text;
    if (const IString* string = As<IString>(destination)) text = string->GetText();
    if (const IName* name = As<IName>(destination)) text = DecodeName(name->GetName());
    if (const auto known = names_.find(text); !text.empty() && known != names_.end()) return known->second;
    std::u16string name;
    IArray* array = FindDestinationArray(catalog_, destination);
    IObject* page = array && array->GetCount() ? array->Get(0) : nullptr;
    const SCopiedPage* copy = nullptr;
    if (const INumeric* number = As<INumeric>(page)) {
        const auto found = std::find_if(pages_.begin(), pages_.end(), [&](const SCopiedPage& candidate) {
            return double(candidate.source) == number->GetValue();
        });
        if (found != pages_.end()) copy = &*found;
    } else if (const auto found = pages_by_object_.find(page); found != pages_by_object_.end()) {
        copy = found->second;
    }
    if (copy) {
        name = MakeFreeName(text);
        places_.push_back({name, copy->index, GetPoint(*array, copy->source)});
    }
    if (!text.empty()) names_.emplace(text, name);
    return name;
}

/// Behind "#" digits at the start are the number of a page, and other signs end the name.
std::u16string CLinksFromPDF::MakeFreeName(std::u16string_view text)
{
    std::u16string base(text.empty() ? u"Dest" : text);
    for (char16_t& unit : base)
        if (!Ascii::IsLetter(unit) && !Ascii::IsDigit(unit)) unit = u'_';
    if (Ascii::IsDigit(base.front())) base.insert(0, 1, u'_');
    std::u16string name = base;
    while (target_.GetNames().HasTarget(name) || !taken_names_.insert(name).second)
        name = base + FromUtf8(std::to_string(next_number_++));
    return name;
}

qv_point CLinksFromPDF::GetPoint(IArray& destination, std::uint32_t source) const
{
    const ISmartPtr<PDF::IPageEx> page = source_.GetPages()->GetPage(source);
    const SDestView view = ReadDestView(destination);
    const qv_matrix matrix = page->GetDisplayMatrix(1, 0, 0, 0, 96);
    // On a turned page that is another one.
    const qv_point upper_left = qv_point().Transformed(matrix.GetInverse());
    qv_rect shown(view.left.value_or(upper_left.x), view.top.value_or(upper_left.y), 0, 0);
    if (view.fit == DestFit::Rectangle) {
        shown.width = view.right.value_or(shown.x) - shown.x;
        shown.height = view.bottom.value_or(shown.y) - shown.y;
    }
    shown.Transform(matrix);
    const qv_size size = page->GetDisplaySize();
    return {std::clamp(shown.x, 0.0, size.width * 96 / 72), std::clamp(shown.y, 0.0, size.height * 96 / 72)};
}

// Writing

void CLinksFromPDF::WriteLinks()
{
    // All of a page at once, since it is read and packed again for them.
    std::stable_sort(places_.begin(), places_.end(),
                     [](const SPlace& left, const SPlace& right) { return left.page < right.page; });
    auto place = places_.begin();
    const auto write_places = [&](std::uint32_t end) {
        for (; place != places_.end() && place->page < end; ++place)
            target_.GetNames().AddTarget(place->name, place->page, place->point);
    };
    std::stable_sort(links_.begin(), links_.end(),
                     [](const SLink& left, const SLink& right) { return left.page->index < right.page->index; });
    for (const SLink& link : links_) {
        write_places(link.page->index + 1);
        // Some lead to places that don't have their names yet.
        const std::u16string uri =
            link.target.uri.empty()
                ? MakeRelativePath(target_.GetPartName(), link.page->page->GetFolder()) + u"#" + link.target.name
                : link.target.uri;
        link.page->page->GetOwnLinks().AddLink(uri, link.area);
    }
    write_places(UINT32_MAX);
}

void CLinksFromPDF::WriteOutline()
{
    if (bookmarks_.empty()) return;
    const std::string_view folder = target_.GetStructure(true)->GetFolder();
    std::vector<SOutlineEntry> entries;
    for (const SBookmark& bookmark : bookmarks_) {
        const STarget& target = bookmark.target;
        const std::u16string uri =
            target.name.empty() ? target.uri : target_.GetOwner().MakeLinkUri(target.name, target_, folder);
        entries.push_back({bookmark.level, Clean(bookmark.title), uri, bookmark.had_target});
    }
    AddOutlineEntries(target_, std::move(entries), *pages_.front().page, u"en-US");
}

} // namespace QV::XPS
