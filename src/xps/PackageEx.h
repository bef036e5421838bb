// XPS and OpenXPS packages as hosts hold them: a sequence of documents, each with its pages.
#pragma once

#include "codecs/packages/OpcRelationships.h"
#include "platform/documents/Document.h"
#include "xps/Properties.h"
#include "xps/ResourcesEx.h"
#include "xps/package/Vocabulary.h"

namespace QV::XPS {

class IAnnots;
class IDocumentEx;
class IPackageEx;
class ISignatures;

namespace PackageEvent {
constexpr std::uint32_t DocumentAdded = 70;
constexpr std::uint32_t DocumentRemoved = 71;
} // namespace PackageEvent

/// The documents of a package in their order. Indexes that aren't there are code 0x4007.
class IDocumentsEx {
public:
    virtual std::uint32_t GetDocumentCount() const = 0;
    virtual ISmartPtr<IDocumentEx> GetDocument(std::uint32_t index) const = 0;
    /// An empty one at the end.
    virtual ISmartPtr<IDocumentEx> AddDocument() = 0;
    /// The document is number `to` afterwards. Code 0x4007 when it is already.
    virtual void MoveDocument(std::uint32_t from, std::uint32_t to) = 0;
    /// With its pages; what they shared stays.
    virtual void RemoveDocument(std::uint32_t index) = 0;
    /// By the name of its part; null when there is none.
    virtual ISmartPtr<IDocumentEx> FindDocument(std::string_view part_name) const = 0;
    virtual const std::string& GetPartName() const = 0;
    virtual IPackageEx& GetPackage() const = 0;

protected:
    ~IDocumentsEx() = default;
};

/// Where a link inside of a package leads.
struct SLinkTarget {
    /// Null when there is no such place.
    ISmartPtr<IDocumentEx> document;
    /// In that document; -1 when only the document is known.
    std::int32_t page = -1;
    /// The name behind "#"; empty for a page number.
    std::u16string name;

    explicit operator bool() const { return document != nullptr; }
};

/// Everything reached from a package belongs to what is loaded. After another load, or a reset, ask for sequence and
/// resources again; documents and pages raise 0x4008.
///
/// Nothing but the archive's directory is read before somebody asks. A load that fails leaves the package as it was.
class IPackageEx : public IBaseDocument {
public:
    /// The file that was loaded or saved last; empty for streams.
    virtual std::u16string GetPathText() const = 0;
    virtual bool IsModified() const = 0;
    /// Without documents and properties.
    virtual bool IsEmpty() const = 0;

    /// The stream stays in use and must not be changed. Code 0x4008 unless it is an `IStream`.
    virtual void Load(const ISmartPtr<ISequentialStream>& stream) = 0;
    virtual void LoadFile(std::u16string_view path) = 0;
    /// Writes from the stream's start on and answers its size. Code 0x4008 for a package without documents, too.
    virtual std::uint64_t Save(const ISmartPtr<ISequentialStream>& stream) = 0;
    virtual void SaveFile(std::u16string_view path) = 0;

    virtual Format GetFormat() = 0;
    /// Says the same in the words of the other family.
    virtual void ConvertFormat(Format format) = 0;

    /// Code 0x4005 for an archive that holds no pages of this kind.
    virtual IDocumentsEx& GetDocumentSequence() = 0;
    virtual IResourcesEx& GetResources() = 0;
    /// Null when the package has none.
    virtual ICoreProperties* GetCoreProperties() = 0;
    /// Drops all properties; unless `remove_only`, there are new ones afterwards, which are empty.
    virtual void ResetCoreProperties(bool remove_only) = 0;
    /// Null when there is none.
    virtual ISmartPtr<IImageEx> GetThumbnail() = 0;
    /// Draws the first page as large as it fits in there; without a size there is no picture afterwards.
    virtual void SetThumbnail(std::uint32_t width, std::uint32_t height) = 0;
    /// All pages of these documents as pictures in a chain. -1 for the last one.
    virtual ISmartPtr<Graphics::IBitmapDataEx> RenderDocuments(const CColorValue& background, std::uint32_t resolution,
                                                               std::uint32_t flags, std::uint32_t first,
                                                               std::int32_t last) = 0;

    virtual ISignatures& GetSignatures() = 0;
    virtual IAnnots& GetAnnotations() = 0;

    // Pages are also counted through all documents.

    virtual std::uint32_t GetPageCount() = 0;
    /// Code 0x4007 for a document of another package, and for a page that isn't there.
    virtual std::uint32_t GetPackagePageIndex(const IDocumentEx& document, std::uint32_t page) = 0;
    /// `page` becomes the number in the document; code 0x4003 behind the last one.
    virtual ISmartPtr<IDocumentEx> GetDocumentOfPage(std::uint32_t& page) = 0;

    /// What an address means in a part of this folder, which ends with "/": "FixedDoc.fdoc#chapter2", or "#3" for the
    /// third page of all; that page keeps its number until the next save, though others come before it. `own` is the
    /// document that the part belongs to.
    virtual SLinkTarget ResolveLinkUri(std::u16string_view uri, std::string_view folder, IDocumentEx* own) = 0;
    /// The address of a named place for a part of that folder; without one it counts from the root.
    virtual std::u16string MakeLinkUri(std::u16string_view name, IDocumentEx& document, std::string_view folder) = 0;
    /// The address of a page, counted through all documents.
    virtual std::u16string MakePageUri(std::uint32_t page, std::string_view folder) = 0;

    // Parts of the archive.

    virtual OPC::Package& GetOPCPackage() = 0;
    /// Null when there is none.
    ISmartPtr<OPC::Part> ReadPart(std::string_view name) { return GetOPCPackage().GetPart(name); }
};

} // namespace QV::XPS
