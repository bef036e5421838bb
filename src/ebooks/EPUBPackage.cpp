/*
 * Opens an EPUB book, imports it into a rich text document, and gives its title, thumbnail and
 * search results. Open has to succeed before the book's content can be used. An import lays out
 * the cover, the chapters in reading order and then the files that these link to, and ends with
 * properties and outline. Meanwhile the layout calls back for pictures, style sheets and links;
 * those calls depend on SetPlace, which has to name the file before its layout begins. The
 * callbacks also collect what later steps need: linked files, and whether the book shows its cover
 * itself.
 */
#include "ebooks/EPUBPackage.h"

#include "content/documents/DocProvider.h"
#include "ebooks/BookImport.h"
#include "ebooks/EPUBOutline.h"
#include "html/StyleSheetCache.h"
#include "platform/App.h"
#include "platform/Log.h"

namespace QV::OCF {

namespace {

using XHTML::SourceKind;

class COCFPackage final : public CRefCounter<IPackage>, public IDocLoader {
public:
    // IPackage

    OpenState GetOpenState() const override { return state_; }
    std::u16string GetTitle() const override { return GetProperty(u"Title"); }
    std::u16string GetAuthor() const override { return GetProperty(u"Author"); }
    void Open(const StreamPtr& stream) override;
    ISmartPtr<Graphics::IBitmapData> CreateThumbnail(bool from_content, std::uint32_t size) override;
    bool ContainsText(std::u16string_view term, std::uint32_t search_flags) override;
    std::uint32_t Import(XHTML::IRichTextDocumentEx* document, std::uint32_t import_flags) override;
    const std::vector<std::u16string>& GetDamagedChapters() const override { return damaged_chapters_; }
    const std::vector<std::u16string>& GetLargeChapters() const override { return large_chapters_; }

    // IDocLoader

    StreamPtr OpenFile(std::u16string_view path, std::u16string_view mime_type) override;
    ILoadProvider* FindFile(std::u16string_view path) override { return sheets_.FindFile(GetKey(Resolve(path))); }
    std::u16string GetDocumentPath() const override { return path_; }
    std::u16string GetDocumentId() const override { return id_; }
    bool IsLocalLink(std::u16string_view path) override;
    // Without an import, as while a thumbnail is made, nothing stops the layout.
    bool Continue(std::uint32_t page_count) override { return !import_ || import_->Continue(page_count); }

private:
    std::u16string GetProperty(std::u16string_view name) const;
    void RequireOpen() const
    {
        if (state_ == OpenState::Closed) ThrowError(Error::InvalidFormat);
    }
    // Relative to the file that SetPlace named last.
    CUri Resolve(std::u16string_view path) const { return CUri(path, &folder_); }
    void SetPlace(const CUri& file, std::u16string_view id);

    /// What was left out so far for its size.
    std::uint64_t CountRefusals() const
    {
        // Only for use during an import, since import_ is null otherwise. A single value says
        // little; ImportSpine compares two of them.
        return container_->CountRefusedTexts() + import_->GetPages().GetBudget().CountRefusals();
    }
    void ImportSpine(std::uint32_t import_flags);
    void ImportLinked(std::uint32_t import_flags);
    /// False for one that isn't there as a whole.
    bool ImportDocument(std::u16string_view id, const CUri& file, std::uint32_t import_flags);

    OpenState state_ = OpenState::Closed;
    std::unique_ptr<CContainer> container_;
    std::unique_ptr<SContents> contents_;
    std::u16string package_path_;
    XHTML::CStyleSheetCache sheets_;

    // Of the import that is going on. Files go by their keys.
    Books::CImportScope* import_ = nullptr;
    // Filled before a file is laid out, so that its links to itself aren't collected.
    std::set<std::u16string> imported_;
    /// Files that were linked to, in this order, each once.
    std::vector<std::u16string> linked_;
    // Has the same keys as linked_, which keeps the order while this one keeps out duplicates.
    std::set<std::u16string> known_links_;
    // Set by OpenFile when the layout asks for the cover picture.
    bool shows_cover_ = false;
    std::vector<std::u16string> damaged_chapters_, large_chapters_;

    // Of the file that is being laid out.
    CUri folder_{Root};
    std::u16string path_;
    std::u16string id_;
};

std::u16string COCFPackage::GetProperty(std::u16string_view name) const
{
    if (!contents_) return {};
    const auto found = contents_->properties.find(name);
    return found == contents_->properties.end() ? std::u16string() : found->second;
}

void COCFPackage::Open(const StreamPtr& stream)
{
    // Wrong use is thrown to the host, whereas a bad book only leaves the state at Closed, so that
    // Open may be called again with another stream.
    if (state_ != OpenState::Closed) ThrowError(Error::InvalidUse);
    if (!stream) ThrowError(Error::InvalidParam);
    try {
        // Container and contents stay local until everything has worked; a failure halfway leaves
        // the members untouched.
        auto container = std::make_unique<CContainer>(TakeHostStream(stream));
        const CContainer::SPackage package = container->OpenPackage();
        auto contents = std::make_unique<SContents>(*package.document->GetRoot(), package.address);
        // One protected chapter closes the whole book. Protected fonts and pictures don't; they
        // are just missing later.
        for (const std::u16string& id : contents->spine)
            if (container->IsProtected(*contents->FindFile(id))) {
                Log::WriteLine(2, "This EPUB book is protected");
                return;
            }
        container_ = std::move(container);
        contents_ = std::move(contents);
        package_path_ = GetKey(package.address);
        // Repaired means that the package document had to be searched for.
        state_ = package.is_found ? OpenState::Repaired : OpenState::Opened;
    } catch (const CException&) {
        Log::WriteLine(2, "This is no EPUB book");
    }
}

// What the layout asks for.

void COCFPackage::SetPlace(const CUri& file, std::u16string_view id)
{
    folder_ = file.GetParent();
    path_ = GetKey(file);
    id_ = id;
}

StreamPtr COCFPackage::OpenFile(std::u16string_view path, std::u16string_view mime_type)
{
    const CUri file = Resolve(path);
    const std::u16string key = GetKey(file);
    // Style sheets go by way of the cache, and are taken from the archive under the limit for
    // style sheets.
    if (mime_type == u"text/css") return sheets_.OpenFile(key, file, [&] { return container_->OpenStyleSheet(file); });
    StreamPtr stream = container_->OpenFile(file);
    if (stream && !contents_->cover.IsEmpty() && key == GetKey(contents_->cover)) shows_cover_ = true;
    return stream;
}

bool COCFPackage::IsLocalLink(std::u16string_view path)
{
    // The backslash has to follow: "\\qv\epub2\a" begins with Root as well, but lies outside of
    // the book.
    if (!path.starts_with(Root) || !path.substr(Root.size()).starts_with(u'\\')) return true;
    // It comes without escapes, as keys are, so a "?" may begin a query or belong to the name.
    for (const std::size_t end : {path.size(), path.find(u'?')}) {
        const std::u16string key(path.substr(0, end));
        if (!imported_.contains(key) && known_links_.insert(key).second) linked_.push_back(key);
    }
    // Collecting is all that happens here; the answer is the same for each link.
    return true;
}

// Importing.

std::uint32_t COCFPackage::Import(XHTML::IRichTextDocumentEx* document, std::uint32_t import_flags)
{
    RequireOpen();
    // Keeps the package alive if the host lets go of it meanwhile. It stands before the scope so
    // that it is released after it: the end of the scope still writes to import_.
    const ISmartPtr<COCFPackage> self(this);
    // Has to come before the lists are cleared. It throws if an import is going on already, and
    // the lists of that one stay as they are.
    Books::CImportScope import(document, *this, container_->GetPackedSize(), XHTML::LayoutFlag::EPUB, import_);
    imported_.clear();
    linked_.clear();
    known_links_.clear();
    shows_cover_ = false;
    damaged_chapters_.clear();
    large_chapters_.clear();
    Log::WriteLine(4, "Import OPF: ", package_path_);

    // Taken from the container directly, because OpenFile of this class would set shows_cover_.
    const StreamPtr cover = contents_->cover.IsEmpty() ? nullptr : container_->OpenFile(contents_->cover);
    // A picture has no id in the manifest's sense here, but its folder and path are set as for a
    // chapter.
    if (cover) SetPlace(contents_->cover, {});
    const bool has_cover = cover && Books::ImportCover(*document, cover, import_flags);
    if (contents_->has_text) {
        ImportSpine(import_flags);
        ImportLinked(import_flags);
    } else {
        Log::WriteLine(2, "Import OPF is failed: ", package_path_);
    }
    // A stopped import keeps its pages, but gets neither properties nor an outline.
    if (!import.IsStopped() && contents_->has_text) {
        for (const auto& [name, value] : contents_->properties) document->SetProviderTextIfAny(name, value);
        // Only now is imported_ complete, by which the reader decides on the items to keep.
        COutlineReader(*container_, *contents_, import.GetPages().GetOutline(), [this](const std::u16string& key) {
            return imported_.contains(key);
        }).Read();
    }
    if (container_->HasRefusedTexts()) import.GetPages().GetBudget().lacks_texts = true;
    // The book has a page for it itself.
    if (has_cover && shows_cover_ && import.GetAddedPages() > 1) document->RemovePage(import.GetFirstPage());
    // Counted after the cover page may have gone, so that the host gets the number of pages that
    // remain.
    return import.GetAddedPages();
}

void COCFPackage::ImportSpine(std::uint32_t import_flags)
{
    for (const std::u16string& id : contents_->spine) {
        if (import_->IsStopped()) return;
        // Never null, as ReadSpine takes only ids that have a file.
        const CUri& file = *contents_->FindFile(id);
        Log::WriteLine(5, "OPF item: ", id, ", ", GetKey(file));
        // Tells the two lists apart: if this was 3 and is 4 after a failure, the chapter was
        // refused for its size; if it is still 3, the chapter is damaged.
        const std::uint64_t refusals = CountRefusals();
        if (ImportDocument(id, file, import_flags)) continue;
        (CountRefusals() > refusals ? large_chapters_ : damaged_chapters_).push_back(file.GetLastSegment());
    }
}

void COCFPackage::ImportLinked(std::uint32_t import_flags)
{
    std::map<std::u16string, const std::pair<const std::u16string, CUri>*> files;
    // If several ids name one file, the first in the order of ids counts. The pointers hold
    // because contents_ doesn't change during an import.
    for (const auto& file : contents_->files) files.emplace(GetKey(file.second), &file);
    // What these files link to isn't asked for: one would come to the end of the archive.
    const std::vector<std::u16string> linked = linked_;
    // Goes over the copy, since IsLocalLink may add to linked_ in every round and move its
    // elements.
    for (const std::u16string& key : linked) {
        if (import_->IsStopped()) return;
        const auto found = files.find(key);
        // Links may lead to files that the manifest doesn't list.
        if (found == files.end()) continue;
        const auto& [id, file] = *found->second;
        Log::WriteLine(5, "OPF subitem: ", id, ", ", key);
        // The result isn't used: the lists of damaged and large chapters are for the reading order
        // only.
        ImportDocument(id, file, import_flags);
    }
}

bool COCFPackage::ImportDocument(std::u16string_view id, const CUri& file, std::uint32_t import_flags)
{
    // True, as nothing is missing. This catches chapters that stand in the spine twice, and links
    // noted in chapter 1 to chapter 2 before that was imported.
    if (imported_.contains(GetKey(file))) return true;
    const StreamPtr stream = container_->OpenText(file);
    if (!stream) return false;
    // Must come before the layout, which asks for path, id and folder; the next line uses the path
    // as well.
    SetPlace(file, import_->MakeId(id));
    imported_.insert(path_);
    CRCDocProvider& pages = import_->GetPages();
    const std::uint32_t first_page = pages.GetPageCount();
    bool is_whole = true;
    try {
        // Links lead to large pictures, too.
        import_->GetDocument().ImportSource(stream, import_flags, SourceKind::Unknown, Books::PageEncoding);
    } catch (const CException&) {
        Log::WriteLine(2, "Import OPF is failed: ", GetKey(file));
        // The import goes on with the next file, and pages that were made before the failure still
        // get their alias and bookmark.
        is_whole = false;
    }
    // Without a page of its own, a bookmark would lead to whatever comes next.
    if (pages.GetPageCount() == first_page) return is_whole;
    // Pages of text are known by it already.
    pages.SetFileAlias(path_, id_);
    // The count of before is the index of the first new page: with 5 pages there already, it is 5,
    // counted from zero.
    pages.AddBookmark(id_, first_page, {});
    return is_whole;
}

// What hosts ask of a book that they don't import.

ISmartPtr<Graphics::IBitmapData> COCFPackage::CreateThumbnail(bool from_content, std::uint32_t size)
{
    RequireOpen();
    // The cover picture needs no layout, so it can be had during an import, too.
    if (!from_content)
        return contents_->cover.IsEmpty() ? nullptr : Books::DecodeCover(container_->OpenFile(contents_->cover));
    // SetPlace below would change the folder and id under the file that is being laid out.
    if (import_) ThrowError(Error::InvalidUse);
    if (contents_->spine.empty()) return nullptr;
    const std::u16string& id = contents_->spine.front();
    const CUri& file = *contents_->FindFile(id);
    // The page is laid out with this object as its loader, so its pictures and style sheets are
    // looked up from here.
    SetPlace(file, id);
    return Books::CreateFirstPage({container_->OpenText(file), SourceKind::Markup, 0, Books::PageEncoding}, this,
                                  XHTML::LayoutFlag::EPUB, size);
}

bool COCFPackage::ContainsText(std::u16string_view term, std::uint32_t search_flags)
{
    RequireOpen();
    if (term.empty()) ThrowError(Error::InvalidParam);
    // Stops at the first hit. Chapters that can't be opened are skipped, and files outside of the
    // reading order aren't searched. No place is set, so this doesn't disturb an import.
    for (const std::u16string& id : contents_->spine)
        if (const StreamPtr stream = container_->OpenText(*contents_->FindFile(id)))
            if (Books::ContainsTerm(*stream, false, term, search_flags, Books::PageEncoding)) return true;
    return false;
}

} // namespace

} // namespace QV::OCF

namespace QV {

// The package starts closed: Import, CreateThumbnail and ContainsText throw until Open has
// succeeded.
ISmartPtr<OCF::IPackage> CAppFactory::CreateEPUBPackage()
{
    return MakeRef<OCF::COCFPackage>();
}

} // namespace QV
