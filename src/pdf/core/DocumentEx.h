// The PDF document as a host holds it.
#pragma once

#include "platform/documents/Combiner.h"
#include "platform/documents/Document.h"

namespace QV::PDF {

class CDom;
class IArticles;
class IDocCollections;
class IDocProperties;
class IEmbeddedFilesEx;
class IFormFieldsEx;
class ILayersEx;
class INamedDestsEx;
class IOptimizer;
class IOutlineItem;
class IPagesEx;
class IPDFAMessages;
class IPortfolio;

/// Which number of a file that shows its first page early `LoadLinearized` is to find out.
enum class LinearizedPart : std::uint32_t { FirstPage = 0, FirstPageEnd = 1, FileLength = 2 };

enum class FileDamage : std::uint32_t {
    None = 0,
    /// Parts may be missing, though most such files lose nothing.
    Repaired = 1,
    /// Pages are known to be gone, or all or some of their content. Blank ones may stand in their places.
    PagesLost = 2,
};

/// Everything reached from a document belongs to what is loaded: after another load, a reset, or another revision it is
/// of no use any more, and raises 0x4008.
///
/// A load that fails leaves the document as it was, and so does a save; a save that fails also leaves the file on the
/// disk as it was. While pages are being appended nothing can be saved (0x4008), nor can a document without pages.
class IDocumentEx : public IBaseDocument {
public:
    /// The path that was loaded or last saved in full; empty for streams.
    virtual std::u16string GetFileName() const = 0;
    virtual IDocProperties& GetProperties() = 0;
    virtual IDocCollections& GetCollections() = 0;
    virtual ISmartPtr<IPagesEx> GetPages() = 0;
    /// The root above all bookmarks, whether there are any or not.
    virtual ISmartPtr<IOutlineItem> GetOutlines() = 0;
    virtual ISmartPtr<INamedDestsEx> GetNamedDests() = 0;
    virtual ISmartPtr<IFormFieldsEx> GetFormFields() = 0;
    virtual ISmartPtr<ILayersEx> GetLayers() = 0;
    virtual ISmartPtr<IEmbeddedFilesEx> GetEmbeddedFiles() = 0;
    virtual ISmartPtr<IArticles> GetArticles() = 0;
    /// Makes the document smaller, see `pdf/transform/cleaning/Optimizing.h`.
    virtual IOptimizer& GetOptimizer() = 0;
    /// Null when the document is none and `create` is not set.
    virtual ISmartPtr<IPortfolio> GetPortfolio(bool create) = 0;
    virtual void RemovePortfolio() = 0;
    /// The outline item for a page, else the nearest one before it, else null. Code 0x4007 for a page that isn't there.
    virtual ISmartPtr<IOutlineItem> FindOutlineItemForPage(std::uint32_t page) = 0;

    /// The stream stays in use and must not be changed. Code 0x4007 unless it is an `IStream`.
    virtual void LoadFromStream(const ISmartPtr<ISequentialStream>& stream) = 0;
    /// Files up to `memory_limit` bytes are read into memory; others stay open.
    virtual void LoadFromFile(std::u16string_view path, std::uint32_t memory_limit) = 0;
    /// The file can be replaced as soon as this returns, whatever its size.
    virtual void LoadFromFileCopy(std::u16string_view path, std::uint32_t memory_limit) = 0;
    /// For a file that is still arriving: loads its first page and answers 0, or answers how many bytes the first page
    /// or the whole file takes, and changes nothing. Nobody can save the document before all of it is loaded (code
    /// 0x4008). Codes: 0x4003 before the first page has arrived, 0x4008 for a file that isn't made for this, 0x4009 for
    /// one that contradicts itself.
    virtual std::uint64_t LoadLinearized(const ISmartPtr<ISequentialStream>& stream, LinearizedPart part) = 0;
    /// Shows the document as it was. Codes: 0x4003 for a revision that isn't there, 0x4008 when the document was
    /// changed or saved since it was loaded.
    virtual void SelectRevision(std::uint32_t revision) = 0;
    /// What has come to light so far, with all pages listed unless the document is locked. Objects are repaired when
    /// they are read: ask again after the work. A damaged file is better not replaced: other programs may get more out
    /// of it.
    virtual FileDamage GetDamage() = 0;

    /// Writes the whole document from the stream's start on and answers its size. Later updates need a new load.
    virtual std::uint64_t SaveToStream(const ISmartPtr<ISequentialStream>& stream) = 0;
    /// The same into a file. Both end the signatures that the document has: `SaveIncrementalToFile` keeps them.
    virtual void SaveToFile(std::u16string_view path) = 0;
    virtual bool CanSaveIncrementally() const = 0;
    /// The loaded file with the changes behind it.
    virtual std::uint64_t SaveIncrementalToStream(const ISmartPtr<ISequentialStream>& stream) = 0;
    /// Onto the document's own file this is a save, elsewhere a copy unless it is signed: then the changes go on
    /// waiting. Code 0x4008 without changes, too.
    virtual void SaveIncrementalToFile(std::u16string_view path) = 0;

    /// Chooses the document whose pages are copied here. `EndAppend` does the copying.
    virtual void BeginAppend(IBaseDocument& source, std::uint32_t options) = 0;
    virtual void AppendPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask) = 0;
    virtual void AppendPages(std::uint32_t target_index, std::uint32_t annotation_mask, ICombineProgress* progress) = 0;
    virtual void EndAppend() = 0;

    /// To PDF/A: the part in the high digit, 1 to 3, the conformance in the low one, 0xA, 0xB or 0xC for u. Code 0x4007
    /// for others. No bit of `options` has a meaning yet; `messages` may be null. Code 0x4009 for what can't be made
    /// PDF/A, such as a page that would take too long to go through.
    virtual void ConvertToPDFA(std::uint32_t level, std::uint32_t options, IPDFAMessages* messages) = 0;

    /// The way to the PDF objects, for those inside the library.
    virtual CDom& GetDOMService() = 0;
};

} // namespace QV::PDF
