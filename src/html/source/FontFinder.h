// Fonts that a page brings along, or that the host has.
#pragma once

#include "content/text/TextFont.h"
#include "platform/streams/Stream.h"

#include <string_view>

namespace QV::XHTML {

/// Each font is read once, whatever the number of pages; one that can't be read isn't tried again. Null for it.
class ICssFontFinder {
public:
    /// The file that a font-face rule names.
    virtual Content::TextFontPtr FindFont(std::u16string_view path) = 0;
    /// A font of the host under a name of the caller's choice. Without a stream only if it is there already.
    virtual Content::TextFontPtr RegisterFont(std::u16string_view name, const StreamPtr& stream) = 0;

protected:
    ~ICssFontFinder() = default;
};

} // namespace QV::XHTML
