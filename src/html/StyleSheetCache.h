// Style sheets that many pages of one source share.
#pragma once

#include "css/Stylesheet.h"
#include "platform/documents/DocLoader.h"

#include <map>

namespace QV::XHTML {

class CLoadProviderCss final : public CRefCounter<IRefObject>, public ILoadProviderCss {
public:
    /// Null for a sheet that isn't there.
    CLoadProviderCss(const StreamPtr& stream, std::u16string_view address)
        : stream_(stream),
          sheet_(stream ? CSS::CreateStylesheetFromStream(*stream, address) : nullptr)
    {}

    StreamPtr OpenFile(std::u16string_view, std::u16string_view) override { return nullptr; }
    ILoadProvider* FindFile(std::u16string_view) override { return nullptr; }
    ISmartPtr<CSS::CStylesheet> GetStyleSheet() override { return sheet_; }
    /// From its start.
    StreamPtr GetStream() const
    {
        if (stream_) stream_->Rewind();
        return stream_;
    }

private:
    StreamPtr stream_;
    ISmartPtr<CSS::CStylesheet> sheet_;
};

/// What loaders answer for "text/css": each file is opened and read once.
class CStyleSheetCache {
public:
    /// `open` gives the file, or null. `address`: as `CSS::CStylesheet` takes it.
    template<class Open>
    StreamPtr OpenFile(const std::u16string& path, const CUri& address, Open open)
    {
        ISmartPtr<CLoadProviderCss>& known = sheets_[path];
        if (!known) known = MakeRef<CLoadProviderCss>(open(), address.ToString(true));
        return known->GetStream();
    }
    /// Null for one that was never opened.
    ILoadProvider* FindFile(const std::u16string& path) const
    {
        const auto found = sheets_.find(path);
        return found == sheets_.end() ? nullptr : found->second.Get();
    }

private:
    std::map<std::u16string, ISmartPtr<CLoadProviderCss>> sheets_;
};

} // namespace QV::XHTML
