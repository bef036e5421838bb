// Documents one behind the other, as a single one.
#pragma once

#include "platform/documents/Document.h"

namespace QV {

/// Members and pages that aren't there are code 0x4003.
class ICompositeDocument : public IBaseDocument {
public:
    virtual std::uint32_t GetMemberCount() const = 0;
    virtual ISmartPtr<IBaseDocument> GetMember(std::uint32_t index) const = 0;
    /// Takes PDF, XPS, pictures, selections and other sequences. Code 0x4007 for the rest, and for one that shows this
    /// document.
    virtual void InsertMember(const ISmartPtr<IBaseDocument>& document, std::uint32_t position) = 0;
    virtual void MoveMember(std::uint32_t from, std::uint32_t to) = 0;
    virtual void RemoveMember(std::uint32_t index) = 0;
    virtual std::uint32_t GetMemberOfPage(std::uint32_t page) = 0;
    virtual std::uint32_t GetPageInMember(std::uint32_t page) = 0;
    virtual std::uint32_t GetPageIndex(std::uint32_t member, std::uint32_t page_in_member) = 0;
    /// Lets go of what the page keeps only to be faster.
    virtual void ReleasePage(std::uint32_t page) = 0;
    /// So many pages keep it, those that were used last. 0 is no limit.
    virtual void SetCacheLimit(std::uint32_t count) = 0;
};

} // namespace QV
