// Tables of contents of documents that are not PDF.
#pragma once

#include "base/Geometry.h"
#include "base/RefObject.h"

#include <string>

namespace QV {

/// Leads to a place in the document, to an address elsewhere, or nowhere.
class ILinkItem : public IRefObject {
public:
    virtual bool IsLocal() const = 0;
    /// Code 0x4008 unless the link is local, here and below.
    virtual std::uint32_t GetPageIndex() const = 0;
    virtual qv_point GetPoint() const = 0;
    /// Code 0x4008 unless it leads elsewhere.
    virtual std::u16string GetTarget() const = 0;
};

class IOutlineItem : public ILinkItem {
public:
    virtual std::u16string GetTitle() const = 0;
    /// Null when there is none.
    virtual ISmartPtr<IOutlineItem> GetFirstChild() const = 0;
    /// The one behind a child of this item; null behind the last one, and for what is no child.
    virtual ISmartPtr<IOutlineItem> GetNextChild(const IOutlineItem& child) const = 0;
};

} // namespace QV
