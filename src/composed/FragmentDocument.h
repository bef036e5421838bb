// Some pages of a document, as a document.
#pragma once

#include "platform/documents/Document.h"

namespace QV {

/// Pages that aren't there are code 0x4003.
class IFragmentDocument : public IBaseDocument {
public:
    /// Shows the pages that a text such as "1-3;7" names, in its order, and follows when the document gets more of
    /// them. A text with an error names none. Null empties the selection; code 0x4007 for a document that shows this
    /// one.
    virtual void SetSource(const ISmartPtr<IBaseDocument>& document, std::u16string_view pages) = 0;
    virtual ISmartPtr<IBaseDocument> GetSourceDocument() const = 0;
    virtual std::uint32_t GetSourcePageIndex(std::uint32_t page) = 0;
    /// The first page that shows it; code 0x4007 when none does.
    virtual std::uint32_t GetFragmentPageIndex(std::uint32_t source_page) = 0;
    /// Lets go of what the page keeps only to be faster.
    virtual void ReleasePage(std::uint32_t page) = 0;
    /// So many pages keep it, those that were used last. 0 is no limit.
    virtual void SetCacheLimit(std::uint32_t count) = 0;
};

} // namespace QV
