/*
 * Reads the links and named places of a page from its markup, and adds or removes them there and
 * in the lists held in memory. A walker stops at paths and glyphs that have a link or a name, and
 * offers their area to a callback, which decides whether the walk goes on. Read fills the lists
 * this way; removing walks again to find the element that belongs to an entry. New links and names
 * become clear paths at the end of the page. Links that leave the list are detached, since others
 * may still hold them.
 */
#include "xps/pages/Links.h"

#include "base/Ascii.h"
#include "graphics/text/GlyphsMeasure.h"
#include "platform/text/TextBuilder.h"
#include "xps/Document.h"
#include "xps/Package.h"
#include "xps/markup/Brushes.h"
#include "xps/markup/Geometries.h"
#include "xps/markup/Pens.h"
#include "xps/package/Elements.h"
#include "xps/pages/ContentWalker.h"
#include "xps/pages/TextMeasure.h"

namespace QV::XPS {

namespace {

constexpr std::u16string_view LinkAttribute = u"FixedPage.NavigateUri", NameAttribute = u"Name";

/// Visits the elements that have a link or a name, with the areas that they take on the page.
class CPageNav final : public CContentWalker {
public:
    /// False ends the walk.
    using Visit = std::function<bool(SMarkup element, const std::function<qv_rect()>& get_area)>;

    CPageNav(CPage& page, Visit visit) : CPageNav(page, page.GetXmlPart(), std::move(visit)) {}

    /// Nobody sees it: it is there for its link or name alone.
    static bool IsInvisible(const CResourceStack& scope, SMarkup path)
    {
        // A property is either an attribute or an element of its own below the path.
        const auto has = [&](std::u16string_view property) {
            return path.Has(property) || FindPropertyElement(*path.node, property);
        };
        if (has(u"Stroke") && GetBrushAlpha(scope, path, u"Stroke") != 0) return false;
        // A path without any fill doesn't count as invisible, so it loses just the attribute on
        // removal.
        return has(u"Fill") && GetBrushAlpha(scope, path, u"Fill") == 0;
    }
    /// Takes a link or name away, with a path that was there only for it.
    void Remove(SMarkup element, std::u16string_view attribute)
    {
        // A path that has both a link and a name stays until the second of them goes. The element
        // may be gone after this call, so callbacks have to end the walk then.
        const std::u16string_view other = attribute == LinkAttribute ? NameAttribute : LinkAttribute;
        if (element.node->GetLocalName() == u"Path" && !element.Has(other) && IsInvisible(GetScope(), element))
            element.node->GetParent()->RemoveChild(*element.node);
        else
            element.node->RemoveAttribute(attribute);
    }

private:
    CPageNav(CPage& page, const ISmartPtr<OPC::XmlPart>& markup, Visit visit)
        : CContentWalker(CResourceStack(page.GetResources()), {markup->GetXmlDocument()->GetRoot(), page.GetFolder()}),
          markup_(markup),
          measure_(MakeRef<CTextMeasure>(page.GetResources())),
          visit_(std::move(visit))
    {}

    bool OnPath(SMarkup element) override
    {
        return Meet(element, [&] {
            const SGeometry shape = ReadGeometry(GetScope(), element);
            return shape ? shape.area->GetBounds() : qv_rect();
        });
    }
    bool OnGlyphs(SMarkup element) override
    {
        return Meet(element, [&] {
            qv_rect bounds;
            // The area of a text is what the boxes of its characters cover together.
            for (const Graphics::CharacterBox& character : measure_->Measure(element))
                bounds.UnionNonEmpty(character.box);
            return bounds;
        });
    }
    template<class Measure>
    bool Meet(SMarkup element, Measure&& measure)
    {
        if (!element.Has(LinkAttribute) && !element.Has(NameAttribute)) return true;
        // Measuring waits until the callback asks, so a search by name costs no text measuring.
        // The function works only during the visit: it refers to the element and the transform of
        // that moment.
        return visit_(element, [&] {
            qv_rect area = measure();
            area.Transform(GetTransform());
            return area;
        });
    }

    // Holds the markup while the walk goes through its nodes.
    ISmartPtr<OPC::XmlPart> markup_;
    ISmartPtr<CTextMeasure> measure_;
    Visit visit_;
};

} // namespace

std::u16string GetFragmentName(std::u16string_view uri)
{
    const std::size_t mark = uri.find(u'#');
    // A digit after the mark means a page, not a name: "#Intro" gives "Intro", while "#3" and a
    // bare "#" give nothing.
    if (mark == uri.npos || mark + 1 == uri.size() || Ascii::IsDigit(uri[mark + 1])) return {};
    return std::u16string(uri.substr(mark + 1));
}

std::int32_t GetPlace(const SLinkTarget& target, qv_point& point)
{
    // The caller gets the page's origin unless a named place fills in something else.
    point = {};
    if (target && !target.name.empty()) target.document->GetNamedDestinations().GetTarget(target.name, point);
    return target.page;
}

// Links

SLinkTarget CLink::Resolve() const
{
    // A link without a page, or one that leads outside, has no target here.
    if (!page_ || !IsInternal()) return {};
    IDocumentEx& document = page_->GetDocument();
    return document.GetPackage().ResolveLinkUri(uri_, page_->GetFolder(), &document);
}

std::u16string CLink::GetTargetName() const
{
    return IsInternal() ? GetFragmentName(uri_) : std::u16string();
}

void CLinks::Read()
{
    CPageNav(page_, [&](SMarkup element, const std::function<qv_rect()>& get_area) {
        // Measured once, since one element can be both a link and a place.
        const qv_rect area = get_area();
        if (element.Has(LinkAttribute))
            links_.push_back(MakeRef<CLink>(page_, std::u16string(element.Get(LinkAttribute)), area));
        // If a name occurs twice on the page, the first element in the markup wins.
        if (element.Has(NameAttribute))
            places_.try_emplace(std::u16string(element.Get(NameAttribute)), area.GetOrigin());
        return true;
    }).Walk();
}

CLinks::~CLinks()
{
    Clear();
}

void CLinks::Clear()
{
    // Callers may keep a link longer than this list does, so each one is told before it is
    // dropped.
    for (const ISmartPtr<CLink>& link : links_) link->Detach();
    links_.clear();
    places_.clear();
}

void CLinks::ChangeAddresses(const std::function<std::optional<std::u16string>(const std::u16string& uri)>& change)
{
    std::erase_if(links_, [&](const ISmartPtr<CLink>& link) {
        // No value leaves the link as it is, an empty one takes it off the list, and any other
        // becomes its new address.
        const std::optional<std::u16string> uri = change(link->GetUri());
        if (!uri) return false;
        if (uri->empty())
            link->Detach();
        else
            link->SetUri(*uri);
        return uri->empty();
    });
}

ISmartPtr<ILinkEx> CLinks::GetLink(std::uint32_t index) const
{
    if (index >= links_.size()) ThrowError(Error::OutOfRange);
    return links_[index];
}

ISmartPtr<ILinkEx> CLinks::FindLinkAt(const qv_point& point, const ILinkEx* after) const
{
    // Goes from last to first, because later elements lie on top. Passing the last result finds
    // the next link below it; a link that is no longer listed ends the search.
    auto place = links_.rbegin();
    if (after) {
        place = std::find_if(place, links_.rend(), [&](const ISmartPtr<CLink>& link) { return link.Get() == after; });
        if (place == links_.rend()) return nullptr;
        ++place;
    }
    const auto found = std::find_if(place, links_.rend(), [&](const ISmartPtr<CLink>& link) {
        // Links without an area are listed, but can't be hit.
        return !link->GetRect().IsEmpty() && link->GetRect().ContainsPoint(point);
    });
    return found == links_.rend() ? nullptr : *found;
}

/// A clear rectangle on top of the page.
void CLinks::AddPath(const qv_rect& rect, std::u16string_view attribute, std::u16string_view value)
{
    CTextBuilder data;
    const auto add = [&](std::u16string_view command, double x, double y) {
        data.AppendText(command);
        const qv_point point(x, y);
        data.AppendPoints({&point, 1}, true);
    };
    add(u"M ", rect.x, rect.y);
    add(u"L ", rect.x, rect.GetMaxY());
    add(u"L ", rect.GetMaxX(), rect.GetMaxY());
    add(u"L ", rect.GetMaxX(), rect.y);
    data.AppendText(u"Z");
    const ISmartPtr<OPC::XmlPart> markup = page_.GetXmlPart();
    XML::Node& root = *markup->GetXmlDocument()->GetRoot();
    // The last child is drawn last, so the path lies above the rest of the page.
    XML::Node& path = *root.AddChild(GetNameIn(root, u"Path"));
    path.SetAttribute(u"Data", data.GetText());
    // With this fill IsInvisible knows the path again, and removing its link or name takes out the
    // whole element.
    path.SetAttribute(u"Fill", u"#00000000");
    path.SetAttribute(attribute, value);
}

void CLinks::AddLink(std::u16string_view uri, const qv_rect& rect)
{
    AddPath(rect, LinkAttribute, uri);
    // Goes to the end like its path in the markup, so FindLinkAt meets it first.
    links_.push_back(MakeRef<CLink>(page_, std::u16string(uri), rect));
}

void CLinks::AddLinkToPage(std::uint32_t page, const qv_rect& rect)
{
    AddLink(page_.GetDocument().GetPackage().MakePageUri(page, page_.GetFolder()), rect);
}

void CLinks::AddLinkToTarget(std::u16string_view name, const qv_rect& rect, IDocumentEx& document)
{
    AddLink(page_.GetDocument().GetPackage().MakeLinkUri(name, document, page_.GetFolder()), rect);
}

void CLinks::RemoveLink(std::uint32_t index)
{
    // Markup holds rounded numbers.
    constexpr double tolerance = 0.001;
    if (index >= links_.size()) ThrowError(Error::OutOfRange);
    // Held here because the list gives up its reference before the search, which still needs
    // address and area.
    const ISmartPtr<CLink> link = links_[index];
    links_.erase(links_.begin() + index);
    // The callback refers to the walker that is being made with it. That works because it isn't
    // called before Walk.
    CPageNav search(page_, [&](SMarkup element, const std::function<qv_rect()>& get_area) {
        // Several links may share an address, so the area decides: 10.0004 in the list still
        // matches 10 in the markup. Addresses are compared first, which spares measuring the
        // others.
        if (element.Get(LinkAttribute) != link->GetUri() || !get_area().IsEqual(link->GetRect(), tolerance))
            return true;
        search.Remove(element, LinkAttribute);
        // Ends after one element, so a second link of the same address and area keeps its own.
        return false;
    });
    search.Walk();
    link->Detach();
}

// Names

void CLinks::AddNamedArea(std::u16string_view name, const qv_point& point)
{
    // The size only gives the path an area; Read takes the origin of the rectangle, which is the
    // point again.
    AddPath({point, 1, 1}, NameAttribute, name);
    // A name that is already listed gets the new point.
    places_.insert_or_assign(std::u16string(name), point);
}

void CLinks::RemoveNamedArea(std::u16string_view name)
{
    // Takes the first element of that name and needs no area for it.
    CPageNav search(page_, [&](SMarkup element, const std::function<qv_rect()>&) {
        if (element.Get(NameAttribute) != name) return true;
        search.Remove(element, NameAttribute);
        return false;
    });
    search.Walk();
    places_.erase(std::u16string(name));
}

} // namespace QV::XPS
