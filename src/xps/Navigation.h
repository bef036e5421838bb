// What leads to places in a package: links on pages, names of places, the table of contents.
//
// Links and entries are also places that a viewer can be told to show.
#pragma once

#include "platform/documents/HotSpot.h"
#include "xps/DocumentEx.h"

namespace QV::XPS {

/// One link on a page. Dead ones lead nowhere: no document, page -1.
class ILinkEx : public Viewer::IHotSpotLocalLink {
public:
    /// As the page has it.
    virtual const std::u16string& GetUri() const = 0;
    /// Stays within the package.
    virtual bool IsInternal() const = 0;
    /// On the page.
    virtual const qv_rect& GetRect() const = 0;
    virtual ISmartPtr<IDocumentEx> GetTargetDocument() = 0;
    /// In that document.
    virtual std::int32_t GetPageIndex() = 0;
    /// Empty for a link to a page.
    virtual std::u16string GetTargetName() const = 0;
    /// The address of a link that leaves the package, else empty.
    virtual std::u16string GetExternalUri() const = 0;
};

/// The links of one page, from the lowest to the topmost. Code 0x4003 for an index that isn't there.
class ILinksEx {
public:
    virtual std::uint32_t GetCount() const = 0;
    virtual ISmartPtr<ILinkEx> GetLink(std::uint32_t index) const = 0;
    /// The topmost one at a point of the page, or the next below the one found before; null for none.
    virtual ISmartPtr<ILinkEx> FindLinkAt(const qv_point& point, const ILinkEx* after = nullptr) const = 0;
    /// The page counts through the whole package.
    virtual void AddLinkToPage(std::uint32_t page, const qv_rect& rect) = 0;
    /// Code 0x4007 for a name that the document doesn't have.
    virtual void AddLinkToTarget(std::u16string_view name, const qv_rect& rect, IDocumentEx& document) = 0;
    virtual void AddLink(std::u16string_view uri, const qv_rect& rect) = 0;
    virtual void RemoveLink(std::uint32_t index) = 0;

protected:
    ~ILinksEx() = default;
};

/// The names that links use for places in a document. They compare exactly.
class INamedDestsEx {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// Sorted; code 0x4003 for an index that isn't there.
    virtual std::u16string GetName(std::uint32_t index) const = 0;
    virtual bool HasTarget(std::u16string_view name) const = 0;
    /// Code 0x4007 for an unknown name, here and below.
    virtual std::uint32_t GetTargetPage(std::u16string_view name) const = 0;
    /// The same with the place on the page: its corner when nothing there has the name.
    virtual std::uint32_t GetTarget(std::u16string_view name, qv_point& point) = 0;
    /// Code 0x4007 for a name that is there already, too, and for a page that isn't.
    virtual void AddTarget(std::u16string_view name, std::uint32_t page, const qv_point& point) = 0;
    /// Nothing happens to an unknown one.
    virtual void RemoveTarget(std::u16string_view name) = 0;

protected:
    ~INamedDestsEx() = default;
};

/// An entry of the table of contents, or the root above all of them, which can't be changed (code 0x4008) and leads
/// nowhere. Arguments that can't be are code 0x4007.
class IOutlineItem : public Viewer::IHotSpotLocalLink {
public:
    virtual std::u16string GetDescription() const = 0;
    virtual void SetDescription(std::u16string_view text) = 0;

    virtual bool IsLocalTarget() const = 0;
    /// Null for none.
    virtual ISmartPtr<IDocumentEx> GetTargetDocument() = 0;
    /// In that document; -1 for none.
    virtual std::int32_t ResolveTargetPage() = 0;
    /// Empty for an entry that names a page.
    virtual std::u16string GetTargetName() const = 0;
    /// The address when it leaves the package, else empty.
    virtual std::u16string GetExternalTarget() const = 0;
    /// A name that the document has.
    virtual void SetTargetName(std::u16string_view name, IDocumentEx& document) = 0;
    virtual void SetTarget(std::u16string_view uri) = 0;

    /// Null for the root, and for an entry that was removed.
    virtual IOutlineItem* GetParentItem() const = 0;
    virtual ISmartPtr<IOutlineItem> GetFirstChild() = 0;
    /// The one behind a child of this entry, or null.
    virtual ISmartPtr<IOutlineItem> GetNextChild(const IOutlineItem& child) = 0;
    /// In front of a child, or at the end.
    virtual ISmartPtr<IOutlineItem> InsertChild(std::u16string_view description, const IOutlineItem* before) = 0;
    /// With all below it.
    virtual void RemoveChild(IOutlineItem& child) = 0;
    /// With all below it. Code 0x4008 into itself.
    virtual void MoveTo(IOutlineItem& parent, const IOutlineItem* before) = 0;
};

/// What a document says of its structure.
class IDocStructureEx {
public:
    /// The root of the table of contents; null when there is none. With a language it is made then; code 0x4007 when
    /// there is one already.
    virtual ISmartPtr<IOutlineItem> GetOutline(std::u16string_view language = {}) = 0;
    /// Of the table of contents; may be empty.
    virtual std::u16string GetLanguage() const = 0;
    /// The entry that leads to this page or to the nearest one before; null when there is none.
    virtual ISmartPtr<IOutlineItem> FindItemForPage(std::uint32_t page) = 0;

protected:
    ~IDocStructureEx() = default;
};

} // namespace QV::XPS
