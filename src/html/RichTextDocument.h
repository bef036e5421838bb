// Web pages, plain text, pictures and drawings, laid out on pages.
//
// `IAppFactory::CreateRichTextDocument` makes an empty document. Each import adds pages behind those that are there.
// Once the last one is in, `ResolveLinks` lets links find their pages.
#pragma once

#include "platform/documents/SimpleDocument.h"
#include "platform/text/RichText.h"

namespace QV {

class IDocLoader;
namespace Content {
class IRichContent;
}

namespace XHTML {

/// In points.
struct SPageSetup {
    double left = 0, top = 0, right = 0, bottom = 0;
    double width = 595.3, height = 841.9;
};

/// What an import does with its source. They may be joined.
namespace ImportFlag {
/// Plain text: lines end at the column's edge. Web pages and books always do so.
constexpr std::uint32_t Wrap = 1;
/// Plain text: lines that end so are as wide as the column.
constexpr std::uint32_t Justify = 2;
constexpr std::uint32_t RightToLeft = 4;
/// Pictures and drawings by themselves: pages are as large as they need. With two columns it counts as
/// `ShrinkPictures`.
constexpr std::uint32_t PageFromPicture = 0x10;
/// Pictures that are larger than the column are made to fit.
constexpr std::uint32_t ShrinkPictures = 0x20;
/// The same, and smaller pictures by themselves fill the column.
constexpr std::uint32_t FitPictures = 0x40;
constexpr std::uint32_t NoLinks = 0x10000;
/// Every element with an "id" may be a link's target, not only anchors.
constexpr std::uint32_t IdTargets = 0x20000;
/// The title of each web page becomes an item of the outline.
constexpr std::uint32_t TitleOutline = 0x40000;
/// Text is black on white, whatever the source says.
constexpr std::uint32_t NoColors = 0x100000;
constexpr std::uint32_t NoFontFamilies = 0x200000;
/// What keeps its place in a browser's window stands on the first page; else it is left out.
constexpr std::uint32_t FixedBoxes = 0x400000;
} // namespace ImportFlag

/// They may be joined where a set is asked for.
enum class SourceKind : std::uint32_t {
    /// Found out by a look at the source: markup or a picture.
    Unknown = 0,
    PlainText = 1,
    Image = 2,
    SVG = 4,
    Markup = 8,
    MathML = 0x10,
    FB2 = 0x20
};

/// Imports a file or a web address, with the files that it shows and, on demand, those that it links to. Each of these
/// begins a new page. Files that can't be had are left out, with a line in the log.
class IImportProvider {
public:
    virtual bool GetFollowLinks() const = 0;
    virtual void SetFollowLinks(bool follow) = 0;
    /// Among links: whether files in the folder of the first one are taken.
    virtual bool GetFollowFolder() const = 0;
    virtual void SetFollowFolder(bool follow) = 0;
    /// Among links: how many folders below that one files may lie. None at first.
    virtual std::uint32_t GetMaxDepth() const = 0;
    virtual void SetMaxDepth(std::uint32_t depth) = 0;
    /// Bits: plain text 1, pictures 2, drawings 4, formulas 8. Markup is always taken.
    virtual std::uint32_t GetAcceptedKinds() const = 0;
    virtual void SetAcceptedKinds(std::uint32_t kinds) = 0;
    /// See `ImportFlag`.
    virtual std::uint32_t GetImportFlags() const = 0;
    virtual void SetImportFlags(std::uint32_t flags) = 0;
    /// Whatever fails with this first file is thrown. Code 0x4007 for an address.
    virtual void ImportFile(std::u16string_view path) = 0;
    /// By HTTP or HTTPS; anything else is code 0x4007. Name and password may be empty, or stand in the address. They go
    /// to its server only.
    virtual void ImportUrl(std::u16string_view address, std::u16string_view user, std::u16string_view password) = 0;

protected:
    ~IImportProvider() = default;
};

/// Imports raise 0x4007 without a source, and 0x4008 while there is an import provider. What was laid out before an
/// error stays. Code page 0 is found out. While an import goes on, its loader can't reset the document or drop the
/// provider (0x4008).
class IRichTextDocument : public ISimpleDocument {
public:
    /// The letters of plain text; web pages begin with them. Code 0x4008 while there is an import provider.
    virtual RichTextStylePtr GetImportProps() = 0;
    /// Made when `create` says so, and gone when it doesn't.
    virtual IImportProvider* GetImportProvider(bool create) = 0;
    /// A gap below 0 means one column. Code 0x4007, and the old values stay, when there is no room for content.
    virtual void SetPageSetup(const SPageSetup& setup, double column_gap) = 0;
    /// Of pages that say nothing themselves.
    virtual void SetBackgroundColor(const CColorValue& color) = 0;
    /// Where the sources find their files. It belongs to the caller; null removes it.
    virtual void SetLoader(IDocLoader* loader) = 0;
    /// Whether a text source holds a term; for the flags see `platform/documents/TextSearch.h`.
    virtual bool ContainsText(const StreamPtr& stream, std::u16string_view term, std::uint32_t code_page,
                              std::uint32_t search_flags) = 0;

    virtual void ImportText(const StreamPtr& stream, std::uint32_t code_page, std::uint32_t flags) = 0;
    /// Resolution 0: that of the picture.
    virtual void ImportImage(const StreamPtr& stream, std::uint32_t resolution, std::uint32_t flags) = 0;
    virtual void ImportMarkup(const StreamPtr& stream, std::uint32_t flags) = 0;
    virtual void ImportSVG(const StreamPtr& stream, std::uint32_t resolution, std::uint32_t flags) = 0;
    virtual void ImportMathML(const StreamPtr& stream, std::uint32_t resolution, std::uint32_t flags) = 0;

protected:
    ~IRichTextDocument() = default;
};

/// How markup is read.
namespace LayoutFlag {
/// As XML, not as browsers do.
constexpr std::uint32_t XML = 1;
constexpr std::uint32_t EPUB = 2;
constexpr std::uint32_t FB2 = 4;
constexpr std::uint32_t MOBI = 8;
} // namespace LayoutFlag

/// For packages of several files, such as books.
class IRichTextDocumentEx : public IRichTextDocument {
public:
    /// Any source, also while there is an import provider. `code_page` is a hint for markup.
    virtual void ImportSource(const StreamPtr& stream, std::uint32_t flags, SourceKind kind,
                              std::uint32_t code_page = 0) = 0;
    /// Links to this address lead to the file that its loader calls by the name.
    virtual void SetUrlAnchor(std::u16string_view name, std::u16string_view address) = 0;
    /// Title, author and the like; see `CRCDocProvider::GetProperties`. Empty values are passed over.
    virtual void SetProviderTextIfAny(std::u16string_view key, std::u16string_view value) = 0;
    /// A page of its own for a text, as long as it needs. Null for an empty text.
    virtual ISmartPtr<Content::IRichContent> LayoutRichText(IRichTextEx& text, double width, std::uint32_t flags) = 0;
    /// The longer side gets `size` pixels, 16 to 1024.
    virtual ISmartPtr<Graphics::IBitmapData> CreateThumbnail(std::uint32_t page, std::uint32_t size) = 0;
    virtual IDocLoader* GetLoader() const = 0;
    /// See `LayoutFlag`.
    virtual void SetLayoutFlags(std::uint32_t flags) = 0;
    virtual std::uint32_t GetLayoutFlags() const = 0;
    virtual bool HasTwoColumns() const = 0;

protected:
    ~IRichTextDocumentEx() = default;
};

} // namespace XHTML
} // namespace QV
