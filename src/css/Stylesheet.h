// A style sheet that was read: the rules of a file, or of a style element.
#pragma once

#include "css/Parser.h"
#include "platform/streams/Stream.h"

namespace QV::CSS {

/// Never changes, so that many documents may share it.
class CStylesheet final : public CRefCounter<IRefObject> {
public:
    /// UTF-8; bytes that aren't valid as such are windows-1252.
    explicit CStylesheet(std::string_view text);

    const std::vector<SRule>& GetRules() const { return sheet_.rules; }
    /// Addresses of sheets that count as standing before this one. Whoever knows where it came from loads them.
    const std::vector<std::string>& GetImports() const { return sheet_.imports; }

private:
    /// Selectors refer to it.
    std::string text_;
    SSheet sheet_;
};

/// A byte-order mark tells UTF-16 from UTF-8. Null for an empty stream.
ISmartPtr<CStylesheet> CreateStylesheetFromStream(IStream& stream);

} // namespace QV::CSS
