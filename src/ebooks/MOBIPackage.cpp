#include "ebooks/MOBIPackage.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "base/Unicode.h"
#include "codecs/packages/ZipArchive.h"
#include "content/documents/DocProvider.h"
#include "ebooks/BookImport.h"
#include "ebooks/MobiReader.h"
#include "html/StyleSheetCache.h"
#include "html/source/BodyTextExtractor.h"
#include "platform/App.h"
#include "platform/Log.h"
#include "platform/documents/TextSearch.h"
#include "platform/streams/StreamReaders.h"
#include "platform/text/TextHelpers.h"
#include "platform/web/Uri.h"

namespace QV::PALM {

namespace {

using XHTML::SourceKind;

/// Files of the book lie below it: a letter for their kind, and their number. Links name fragments ("p?12") where they
/// mean a place in a part ("h?3").
constexpr std::u16string_view Root = u"\\\\qv\\mobi";
constexpr char16_t Part = u'h', Flow = u'f', Resource = u'e', Fragment = u'p';

std::u16string MakePath(char16_t kind, std::size_t number)
{
    std::u16string path(Root);
    path += u'\\';
    path += kind;
    path += u'?';
    return path.append(WidenString(std::to_string(number)));
}

std::optional<std::uint32_t> ReadNumber(std::u16string_view text)
{
    return ParseNumber<std::uint32_t>(ToUtf8(text));
}

bool IsMarkup(IStream& text)
{
    const std::string start = ReadStreamPart(text, 0, 1024);
    const std::size_t tag = start.find_first_not_of(" \t\r\n");
    if (tag == start.npos || start[tag] != '<' || start.find('>') == start.npos) return false;
    const char next = start[tag + 1];
    return Ascii::IsLetter(next) || next == '!' || next == '?' || next == '/';
}

class CPackage final : public CRefCounter<IPackage>, public IDocLoader {
public:
    // IPackage

    BookFormat GetFormat() const override { return reader_.GetFormat(); }
    std::uint16_t GetEncryptionType() const override { return 0; }
    std::u16string GetTitle() const override { return reader_.GetTitle(); }
    std::u16string GetAuthor() const override { return reader_.GetAuthor(); }
    void Open(const StreamPtr& stream) override;
    ISmartPtr<Graphics::IBitmapData> CreateThumbnail(bool from_content, std::uint32_t size) override;
    bool ContainsText(std::u16string_view term, std::uint32_t search_flags) override;
    std::uint32_t Import(XHTML::IRichTextDocumentEx* document, std::uint32_t import_flags,
                         std::uint32_t options) override;
    StreamPtr GetTextStream() override;
    StreamPtr Export(ExportMode mode) override;

    // IDocLoader

    StreamPtr OpenFile(std::u16string_view path, std::u16string_view mime_type) override;
    ILoadProvider* FindFile(std::u16string_view path) override
    {
        return sheets_.FindFile(Resolve(path).ToString(true));
    }
    std::u16string GetDocumentPath() const override { return path_; }
    std::u16string GetDocumentId() const override { return id_; }
    bool IsLocalLink(std::u16string_view path) override
    {
        Log::WriteLine(5, "mobi link: ", path);
        return true;
    }
    bool Continue(std::uint32_t page_count) override { return !import_ || import_->Continue(page_count); }

private:
    /// All that the layout may ask for; nothing when the book has no text.
    struct SFiles {
        SFiles(const CMobiReader& reader, bool kf8);
        bool HasText() const { return !flows.empty() && flows.front(); }

        std::vector<StreamPtr> flows;
        CMobiReader::SParts parts;
        std::vector<StreamPtr> resources;
    };
    /// The files are there as long as this is. Code 0x4008 for a host that asks for something else meanwhile.
    class CFilesScope;

    void RequireBook() const
    {
        if (GetFormat() == BookFormat::None) ThrowError(Error::InvalidFormat);
    }
    bool IsText() const { return GetFormat() == BookFormat::PalmDoc; }
    static CUri Resolve(std::u16string_view path)
    {
        const CUri base{Root};
        return CUri(path, &base);
    }
    StreamPtr OpenPart(const CUri& address) const;
    /// Null for a damaged one, too.
    StreamPtr OpenCover() const;
    /// What the layout gets, one after the other: parts, or the whole text where there are none.
    std::vector<std::u16string> ListPages() const;

    Books::SText OpenPalmText() const;
    void ImportPalmText(std::uint32_t import_flags);
    void ImportPages(std::uint32_t import_flags);
    void FixLinks();
    void AddOutline(const std::vector<NavNode>& nodes, CRCOutline& parent) const;
    /// Empty for a fragment that isn't there.
    std::u16string GetPlace(std::uint32_t fragment, std::uint32_t offset) const;

    CMobiReader reader_;
    std::unique_ptr<SFiles> files_;
    XHTML::CStyleSheetCache sheets_;
    Books::CImportScope* import_ = nullptr;
    // Of the file that is being laid out.
    std::u16string path_;
    std::u16string id_;
};

CPackage::SFiles::SFiles(const CMobiReader& reader, bool kf8) : flows(reader.GetFlows(kf8))
{
    if (!HasText()) return;
    try {
        parts = reader.GetParts(flows.front(), kf8);
    } catch (const CException&) {
        Log::WriteLine(2, "mobi parts are wrong: all words come in one");
    }
    resources = reader.GetResources();
}

class CPackage::CFilesScope {
public:
    CFilesScope(CPackage& package, bool kf8) : package_(package)
    {
        if (package.files_) ThrowError(Error::InvalidUse);
        package.files_ = std::make_unique<SFiles>(package.reader_, kf8);
        // Both books of a file number their sheets alike.
        package.sheets_ = {};
    }
    ~CFilesScope() { package_.files_ = nullptr; }
    CFilesScope(const CFilesScope&) = delete;
    CFilesScope& operator=(const CFilesScope&) = delete;

private:
    CPackage& package_;
};

void CPackage::Open(const StreamPtr& stream)
{
    if (GetFormat() != BookFormat::None) ThrowError(Error::InvalidUse);
    if (!stream) ThrowError(Error::InvalidParam);
    reader_.Open(TakeHostStream(stream));
}

// What the layout asks for.

StreamPtr CPackage::OpenPart(const CUri& address) const
{
    const std::u16string kind = address.GetLastSegment();
    const auto number = ReadNumber(address.GetQuery());
    if (!files_ || kind.size() != 1 || !number || address.GetRoot() != Root) return nullptr;
    const std::vector<StreamPtr>* files = kind[0] == Part       ? &files_->parts.files
                                          : kind[0] == Flow     ? &files_->flows
                                          : kind[0] == Resource ? &files_->resources
                                                                : nullptr;
    if (!files || *number >= files->size() || !(*files)[*number]) return nullptr;
    (*files)[*number]->Rewind();
    return (*files)[*number];
}

StreamPtr CPackage::OpenFile(std::u16string_view path, std::u16string_view mime_type)
{
    const CUri address = Resolve(path);
    const std::u16string key = address.ToString(true);
    if (mime_type == u"text/css") {
        Log::WriteLine(5, "mobi css: ", key);
        return sheets_.OpenFile(key, address, [&] { return OpenPart(address); });
    }
    Log::WriteLine(5, "mobi img: ", key, " = ", mime_type);
    return OpenPart(address);
}

StreamPtr CPackage::OpenCover() const
{
    try {
        return reader_.GetCover();
    } catch (const CException&) {
        return nullptr;
    }
}

std::vector<std::u16string> CPackage::ListPages() const
{
    std::vector<std::u16string> pages;
    for (std::size_t part = 0; part < files_->parts.files.size(); ++part) pages.push_back(MakePath(Part, part));
    if (pages.empty()) pages.push_back(MakePath(Flow, 0));
    return pages;
}

// Importing.

std::uint32_t CPackage::Import(XHTML::IRichTextDocumentEx* document, std::uint32_t import_flags, std::uint32_t options)
{
    RequireBook();
    const ISmartPtr<CPackage> self(this);
    const Books::CImportScope import(document, *this, reader_.GetFileSize(), XHTML::LayoutFlag::MOBI, import_);
    try {
        if (IsText()) {
            ImportPalmText(import_flags);
        } else {
            const bool kf8 = (options & ImportOption::Kf8) && GetFormat() == BookFormat::Kf8;
            const CFilesScope files(*this, kf8);
            if (!files_->HasText()) ThrowError(Error::InvalidFormat);
            ImportPages(import_flags);
            if (!import.IsStopped()) {
                FixLinks();
                AddOutline(reader_.GetNavigation(CMobiReader::Navigation::Contents, kf8),
                           import.GetPages().GetOutline());
            }
        }
    } catch (const CException&) {
        Log::WriteLine(2, "Import mobi is failed");
    }
    document->SetProviderTextIfAny(u"Author", GetAuthor());
    document->SetProviderTextIfAny(u"Title", GetTitle());
    return import.GetAddedPages();
}

Books::SText CPackage::OpenPalmText() const
{
    constexpr std::uint32_t western = 1252;
    const StreamPtr text = reader_.GetText(false);
    if (IsMarkup(*text)) return {text};
    return {text, SourceKind::PlainText, XHTML::ImportFlag::Wrap, western};
}

void CPackage::ImportPalmText(std::uint32_t import_flags)
{
    const Books::SText text = OpenPalmText();
    if (text.stream->GetSize() == 0) ThrowError(Error::InvalidFormat);
    path_ = u"\\\\qv\\palm\\text";
    id_ = import_->MakeId(u"palm");
    import_->GetDocument().ImportSource(text.stream, import_flags | text.import_flags, text.kind, text.code_page);
}

void CPackage::ImportPages(std::uint32_t import_flags)
{
    path_.clear();
    id_.clear();
    if (const StreamPtr cover = OpenCover()) Books::ImportCover(import_->GetDocument(), cover, import_flags);
    std::size_t number = 0;
    for (const std::u16string& path : ListPages()) {
        if (import_->IsStopped()) return;
        Log::WriteLine(5, "mobi html: ", path);
        path_ = path;
        id_ = import_->MakeId(u'p' + WidenString(std::to_string(number++)));
        const StreamPtr page = OpenPart(CUri(path));
        if (!page) continue;
        try {
            import_->GetDocument().ImportSource(page, import_flags, SourceKind::Markup, Books::PageEncoding);
        } catch (const CException&) {
            Log::WriteLine(2, "Import mobi is failed: ", path);
        }
    }
}

std::u16string CPackage::GetPlace(std::uint32_t fragment, std::uint32_t offset) const
{
    const std::vector<FragmentPlace>& fragments = files_->parts.fragments;
    if (fragment >= fragments.size()) return {};
    const FragmentPlace& place = fragments[fragment];
    return MakePath(Part, place.part) + u'#' + WidenString(std::to_string(std::uint64_t(place.offset) + offset));
}

void CPackage::FixLinks()
{
    std::u16string fragments(Root);
    fragments.append({u'\\', Fragment, u'?'});
    import_->GetPages().ChangeLinks(import_->GetFirstPage(), [&](std::u16string& target) {
        if (!target.starts_with(fragments)) return;
        const CUri address(target);
        const auto number = ReadNumber(address.GetQuery());
        const std::u16string place =
            number ? GetPlace(*number, ReadNumber(address.GetFragment()).value_or(0)) : std::u16string();
        if (!place.empty()) target = place;
    });
}

void CPackage::AddOutline(const std::vector<NavNode>& nodes, CRCOutline& parent) const
{
    for (const NavNode& node : nodes) {
        CRCOutline* item = &parent;
        if (!node.label.empty()) {
            item = &parent.AddChild(node.label);
            const std::u16string place = GetPlace(node.position, node.offset);
            if (!place.empty()) item->SetExternalLink(place);
        }
        AddOutline(node.children, *item);
    }
}

// What hosts ask of a book that they don't import.

ISmartPtr<Graphics::IBitmapData> CPackage::CreateThumbnail(bool from_content, std::uint32_t size)
{
    RequireBook();
    if (!from_content) {
        constexpr std::uint32_t smallest = 32;
        const StreamPtr cover = IsText() ? nullptr : OpenCover();
        return cover && cover->GetSize() > smallest ? Books::DecodeCover(cover) : nullptr;
    }
    if (IsText()) return Books::CreateFirstPage(OpenPalmText(), nullptr, 0, size);
    const CFilesScope files(*this, GetFormat() == BookFormat::Kf8);
    path_ = ListPages().front();
    id_ = u"p0";
    return Books::CreateFirstPage({OpenPart(CUri(path_)), SourceKind::Markup, 0, Books::PageEncoding}, this,
                                  XHTML::LayoutFlag::MOBI, size);
}

bool CPackage::ContainsText(std::u16string_view term, std::uint32_t search_flags)
{
    if (term.empty()) ThrowError(Error::InvalidParam);
    RequireBook();
    if (IsText()) {
        const Books::SText text = OpenPalmText();
        if (text.kind == SourceKind::PlainText)
            return !FindInText(XHTML::JoinBlanks(ReadStreamText(*text.stream, text.code_page)), term, search_flags)
                        .empty();
        return text.stream->GetSize() && Books::ContainsTerm(*text.stream, false, term, search_flags);
    }
    const CFilesScope files(*this, GetFormat() == BookFormat::Kf8);
    for (const std::u16string& path : ListPages())
        if (const StreamPtr page = OpenPart(CUri(path)))
            if (Books::ContainsTerm(*page, false, term, search_flags, Books::PageEncoding)) return true;
    return false;
}

StreamPtr CPackage::GetTextStream()
{
    if (!IsText()) ThrowError(Error::InvalidFormat);
    return reader_.GetText(false);
}

StreamPtr CPackage::Export(ExportMode mode)
{
    if (GetFormat() == BookFormat::None || IsText()) ThrowError(Error::InvalidFormat);
    const StreamPtr sources = reader_.GetSources();
    const StreamPtr target = CreateMemoryStream();
    if (mode == ExportMode::Sources) {
        if (!sources) return nullptr;
        sources->Rewind();
        sources->CopyTo(*target, sources->GetSize());
        target->Rewind();
        return target;
    }
    const SFiles files(reader_, GetFormat() == BookFormat::Kf8);
    if (!files.HasText()) return nullptr;
    ZIP::Archive archive;
    const auto add = [&](const std::vector<StreamPtr>& streams, const char* ending) {
        for (std::size_t index = 0; index < streams.size(); ++index) {
            if (!streams[index]) continue;
            std::string name = std::to_string(index);
            name.insert(0, 5 - std::min<std::size_t>(name.size(), 5), '0');
            archive.GetEntry(name.append(ending), true).SetData(streams[index], true);
        }
    };
    add(files.parts.files, ".html");
    add(files.flows, ".css");
    add(files.resources, ".bmp");
    if (sources) archive.GetEntry("source.zip", true).SetData(sources, true);
    StreamPtr written = target;
    archive.Save(written);
    written->Rewind();
    return written;
}

} // namespace

} // namespace QV::PALM

namespace QV {

ISmartPtr<PALM::IPackage> CAppFactory::CreateMOBIPackage()
{
    return MakeRef<PALM::CPackage>();
}

} // namespace QV
