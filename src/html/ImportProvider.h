// A page with all that belongs to it, from the disk or from the web.
#pragma once

#include "html/RichTextDocument.h"
#include "html/StyleSheetCache.h"
#include "platform/documents/DocLoader.h"
#include "platform/web/Http.h"
#include "platform/web/Uri.h"

#include <set>

namespace QV::XHTML {

/// Imports one file after the other, and is the loader for each: what a page refers to counts from its folder. Only the
/// server that the import began with hears user name and password, and pages of the web get nothing from the disk.
class CImportProvider final : public IImportProvider, public IDocLoader {
public:
    /// `outer` may stop the import and refuse files; it may be null.
    CImportProvider(IRichTextDocumentEx& document, IDocLoader* outer) : document_(document), outer_(outer) {}

    // IImportProvider

    bool GetFollowLinks() const override { return follows_links_; }
    void SetFollowLinks(bool follow) override { follows_links_ = follow; }
    bool GetFollowFolder() const override { return follows_folder_; }
    void SetFollowFolder(bool follow) override { follows_folder_ = follow; }
    std::uint32_t GetMaxDepth() const override { return max_depth_; }
    void SetMaxDepth(std::uint32_t depth) override { max_depth_ = depth; }
    std::uint32_t GetAcceptedKinds() const override { return accepted_kinds_; }
    void SetAcceptedKinds(std::uint32_t kinds) override { accepted_kinds_ = kinds; }
    std::uint32_t GetImportFlags() const override { return import_flags_; }
    void SetImportFlags(std::uint32_t flags) override { import_flags_ = flags; }
    void ImportFile(std::u16string_view path) override;
    void ImportUrl(std::u16string_view address, std::u16string_view user, std::u16string_view password) override;

    // IDocLoader

    StreamPtr OpenFile(std::u16string_view path, std::u16string_view mime_type) override;
    ILoadProvider* FindFile(std::u16string_view path) override;
    std::u16string GetDocumentPath() const override { return current_path_; }
    std::u16string GetDocumentId() const override { return current_id_; }
    bool IsLocalLink(std::u16string_view path) override;
    bool Continue(std::uint32_t page_count) override;
    std::u16string GetBase() const override { return base_.ToString(true); }

    IDocLoader* GetOuterLoader() const { return outer_; }
    void SetOuterLoader(IDocLoader* outer) { outer_ = outer; }

private:
    struct Entry {
        /// Where it really is, after redirects.
        CUri address;
        /// As the link had it.
        CUri requested;
        SourceKind kind = SourceKind::Unknown;
    };

    void Start(const CUri& address);
    void SetBase(const CUri& address)
    {
        base_ = address;
        folder_ = address.GetParent();
    }
    void Enqueue(const CUri& address, bool is_first);
    /// False for what can't be had, or isn't wanted.
    bool FindKind(Entry& entry, bool is_first);
    void Import(const Entry& entry, bool is_first);
    StreamPtr Open(const CUri& address, std::u16string_view mime_type, std::u16string* content_type = nullptr);
    /// Empty for all servers but the first one.
    OS::SCredentials GetCredentials(const CUri& address) const;
    bool Request(OS::SWebResource& resource, const CUri& address, bool headers_only);
    CUri Resolve(std::u16string_view path) const { return CUri(path, path.starts_with(u'?') ? &base_ : &folder_); }

    IRichTextDocumentEx& document_;
    IDocLoader* outer_;
    bool follows_links_ = false;
    bool follows_folder_ = false;
    std::uint32_t max_depth_ = 0;
    std::uint32_t accepted_kinds_ = 0;
    std::uint32_t import_flags_ = 0;

    std::vector<Entry> queue_;
    /// Addresses that were asked for, and those that they led to.
    std::set<std::u16string> known_;
    /// They let us wait, and then gave nothing.
    std::set<std::u16string> silent_servers_;
    CUri root_;
    std::u16string user_, password_;
    bool is_cancelled_ = false;
    bool is_full_ = false;
    CStyleSheetCache sheets_;

    // Of the file that is being laid out. References count from the base.
    CUri base_, folder_;
    std::u16string current_path_;
    std::u16string current_id_;
};

} // namespace QV::XHTML
