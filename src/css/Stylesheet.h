// A style sheet that was read: the rules of a file, or of a style element.
#pragma once

#include "css/Parser.h"
#include "platform/streams/Stream.h"

namespace QV::CSS {

/// Never changes, so that many documents may share it.
class CStylesheet final : public CRefCounter<IRefObject> {
public:
    /// UTF-8; bytes that aren't valid as such are windows-1252. `address`: that of its file, or of the page that it
    /// stands in. References count from its folder; without one they stay as they are.
    explicit CStylesheet(std::string_view text, std::u16string_view address = {});

    const std::u16string& GetAddress() const { return address_; }

    const std::vector<SRule>& GetRules() const { return sheet_.rules; }
    /// Addresses of sheets that count as standing before this one. Whoever knows where it came from loads them.
    const std::vector<std::string>& GetImports() const { return sheet_.imports; }

private:
    std::u16string address_;
    /// Selectors refer to it.
    std::string text_;
    SSheet sheet_;
};

/// A byte-order mark tells UTF-16 from UTF-8. Null for an empty stream.
ISmartPtr<CStylesheet> CreateStylesheetFromStream(IStream& stream, std::u16string_view address = {});

} // namespace QV::CSS
