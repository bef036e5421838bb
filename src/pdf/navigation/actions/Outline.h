// Bookmarks, as hosts read and change them.
#pragma once

#include "base/RefObject.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::PDF {

class IDest;
class IPDFActions;
class IPDFAContext;

/// A bookmark, or the root above all of them, which has neither a title nor a place to lead to. Items stay what they
/// are when they are moved or removed.
class IOutlineItem : public IRefObject {
public:
    virtual std::optional<std::u16string> GetTitle() const = 0;
    /// Codes: 0x4007 for an empty one, 0x4008 for the root.
    virtual void SetTitle(std::u16string_view title) = 0;

    /// The place that it leads to by a name; nothing when it has a place of its own, or none.
    virtual std::optional<std::u16string> GetDestName() const = 0;
    /// Code 0x4007 for a name that the document doesn't know, and for the root.
    virtual void SetDestName(std::u16string_view name) = 0;
    /// The place of its own; null for one that has a name.
    virtual ISmartPtr<IDest> GetDest() const = 0;
    /// A new one, which leads nowhere yet. Actions stay, and go first.
    virtual ISmartPtr<IDest> CreateDest() = 0;
    virtual ISmartPtr<IPDFActions> GetActions() = 0;

    virtual ISmartPtr<IOutlineItem> GetParent() const = 0;
    virtual ISmartPtr<IOutlineItem> GetFirstChild() const = 0;
    /// The one behind `previous`, or the first one; null at the end. Code 0x4007 for a child of another item.
    virtual ISmartPtr<IOutlineItem> GetNextChild(const IOutlineItem* previous) const = 0;
    /// In front of another child, or at the end. Code 0x4007 for a child of another item.
    virtual ISmartPtr<IOutlineItem> InsertChild(std::u16string_view title, const IOutlineItem* before = nullptr) = 0;
    /// With all below it. Code 0x4007 for a child of another item.
    virtual void RemoveChild(const IOutlineItem& child) = 0;
    /// With all below it. Codes: 0x4007 when it is there already, and when `before` is no child of the new parent;
    /// 0x4008 for the root, and for a place below itself.
    virtual void MoveTo(IOutlineItem& parent, const IOutlineItem* before = nullptr) = 0;

    /// Its part of a conversion of the whole document, with all below it.
    virtual void RepairForPDFA(IPDFAContext& context) = 0;
};

} // namespace QV::PDF
