// What hosts can ask of every e-book. `EPUBPackage.h` shows how the packages are used.
#pragma once

#include "html/RichTextDocument.h"

namespace QV {

/// Before a successful `Open` the texts are empty, and the other operations raise 0x4005.
class IBook : public IRefObject {
public:
    virtual std::u16string GetTitle() const = 0;
    /// All of them, with ", " between.
    virtual std::u16string GetAuthor() const = 0;
    /// The cover at its own size, or the first page of the text with a longer side of `size` pixels, more than 20. Null
    /// when the book has none.
    virtual ISmartPtr<Graphics::IBitmapData> CreateThumbnail(bool from_content, std::uint32_t size) = 0;
    /// For the flags see `platform/documents/TextSearch.h`.
    virtual bool ContainsText(std::u16string_view term, std::uint32_t search_flags) = 0;

protected:
    ~IBook() = default;
};

} // namespace QV
