// For pictures of a book's cover, or of its first page.
#pragma once

#include "platform/documents/DocLoader.h"

#include <utility>

namespace QV::Books {

/// Ends a layout after one page, and follows no link.
class CSinglePageLoader final : public IDocLoader {
public:
    /// Where the files come from; may be null.
    explicit CSinglePageLoader(IDocLoader* loader) : loader_(loader) {}

    StreamPtr OpenFile(std::u16string_view path, std::u16string_view mime_type) override
    {
        return loader_ ? loader_->OpenFile(path, mime_type) : nullptr;
    }
    ILoadProvider* FindFile(std::u16string_view path) override { return loader_ ? loader_->FindFile(path) : nullptr; }
    std::u16string GetDocumentPath() const override { return loader_ ? loader_->GetDocumentPath() : u""; }
    std::u16string GetDocumentId() const override { return loader_ ? loader_->GetDocumentId() : u""; }
    bool IsLocalLink(std::u16string_view) override { return false; }
    bool Continue(std::uint32_t) override { return !std::exchange(has_begun_, true); }

private:
    IDocLoader* loader_;
    bool has_begun_ = false;
};

} // namespace QV::Books
