// How the layout of web pages and books reaches the files of its source.
#pragma once

#include "platform/streams/Stream.h"

#include <string>
#include <string_view>

namespace QV {

namespace CSS {
class CStylesheet;
}

/// The files of one source, by path. It belongs to whoever opened the source and lives as long as the layout uses it.
/// Files that are missing give null, never an exception.
class ILoadProvider {
public:
    /// From its start; null too when the file isn't of that type: "text/css", "image/*" or "*/*".
    virtual StreamPtr OpenFile(std::u16string_view path, std::u16string_view mime_type) = 0;
    /// What the loader keeps of a file that was opened before, an `ILoadProviderCss` for a style sheet; or null.
    virtual ILoadProvider* FindFile(std::u16string_view path) = 0;

protected:
    ~ILoadProvider() = default;
};

/// A loader that also knows which document is being laid out.
class IDocLoader : public ILoadProvider {
public:
    /// An address without a fragment: what means something there, such as "#", is escaped in names.
    virtual std::u16string GetDocumentPath() const = 0;
    /// What its source calls the document; may be empty.
    virtual std::u16string GetDocumentId() const = 0;
    /// Hears of every link to another file: an absolute path without escapes and fragment.
    virtual bool IsLocalLink(std::u16string_view path) = 0;
    /// Asked before each further page; false ends the layout there.
    virtual bool Continue(std::uint32_t page_count) = 0;
    /// Relative references count from the folder of this address. Pages may name another one than their own.
    virtual std::u16string GetBase() const { return GetDocumentPath(); }

protected:
    ~IDocLoader() = default;
};

/// A style sheet that many documents of a source share and that is read only once.
class ILoadProviderCss : public ILoadProvider {
public:
    virtual ISmartPtr<CSS::CStylesheet> GetStyleSheet() = 0;

protected:
    ~ILoadProviderCss() = default;
};

} // namespace QV
