// How a document is divided into parts, as hosts read and change it: the letters of one print run, the chapters of a
// book.
#pragma once

#include "pdf/core/DocumentEx.h"

#include <optional>
#include <vector>

namespace QV::PDF {

class IAssociatedFiles;
class IDictionary;
class IDocPart;
class IPageEx;
class IRawProps;

/// The pages of one part as a document, to be shown, searched, printed and copied. `Reset` leaves it without any.
class IPartDocument : public IBaseDocument {
public:
    virtual ISmartPtr<IDocumentEx> GetPDFDocument() const = 0;
    virtual ISmartPtr<IDocPart> GetDocPart() const = 0;
    /// Lets go of what the page keeps only to be faster. Code 0x4003 for a page that isn't there.
    virtual void ReleasePage(std::uint32_t page) = 0;
};

/// Parts form a tree. One has either parts below it or pages: a first one, and perhaps more up to a last one. No page
/// belongs to two parts. Children are numbered in the order of the document.
class IDocPart : public IRefObject {
public:
    /// 0 for the root.
    virtual std::uint32_t GetLevel() const = 0;
    virtual ISmartPtr<IDocPart> GetParent() const = 0;
    virtual ISmartPtr<IAssociatedFiles> GetAssociatedFiles() const = 0;

    // Null takes a page away, the last one first. Codes: 0x4007 for a page of another part or document, and for a last
    // page that isn't behind the first; 0x4008 for a part with others below it, and for a last page without a first.

    virtual ISmartPtr<IPageEx> GetStartPage() const = 0;
    virtual void SetStartPage(const IPageEx* page) = 0;
    /// Null for a part of one page.
    virtual ISmartPtr<IPageEx> GetEndPage() const = 0;
    virtual void SetEndPage(const IPageEx* page) = 0;

    // Code 0x4003 for an index that isn't there.

    virtual std::uint32_t GetChildCount() const = 0;
    virtual ISmartPtr<IDocPart> GetChild(std::uint32_t index) const = 0;
    ISmartPtr<IDocPart> AppendChild() { return InsertChild(GetChildCount()); }
    /// Code 0x4008 for a part with pages.
    virtual ISmartPtr<IDocPart> InsertChild(std::uint32_t index) = 0;
    /// With all below it. The pages stay, and belong to no part.
    virtual void RemoveChild(std::uint32_t index) = 0;
    virtual void RemoveAllChildren() = 0;

    /// What the document says of the part: the name on a letter, the number of a customer. Null when there is nothing
    /// and `create` is not set.
    virtual ISmartPtr<IRawProps> GetMetadataProps(bool create) = 0;
    /// Code 0x4007 for another document.
    virtual ISmartPtr<IPartDocument> CreatePartDocument(IDocumentEx& document) = 0;
};

class IDocParts : public IRefObject {
public:
    /// On which level a part stands for one record, such as a letter; -1 when the document doesn't say.
    virtual std::int32_t GetRecordLevel() const = 0;
    virtual void SetRecordLevel(std::int32_t level) = 0;
    /// What the parts of a level are called, such as "Chapter".
    virtual std::optional<std::u16string> GetNodeName(std::uint32_t level) const = 0;
    /// Code 0x4003 for a level that is too deep.
    virtual void SetNodeName(std::uint32_t level, std::u16string_view name) = 0;
    /// Null when there is none and `create` is not set.
    virtual ISmartPtr<IDocPart> GetRootNode(bool create) = 0;
};

// For the library

ISmartPtr<IDocPart> GetDocPart(IDictionary* part);
/// The indexes of its pages and of those below it, in the order of the parts; each once.
std::vector<std::uint32_t> ListPages(const IDocPart& part);
ISmartPtr<IPartDocument> CreatePartDocument(IDocumentEx& document, IDocPart& part);

} // namespace QV::PDF
