#include "Commands.h"
#include "Errors.h"

#include "pdf/core/document/PDFAContext.h"

#include <map>

namespace Host {

using namespace QV;

namespace {

std::uint32_t ParseLevel(const std::string& text)
{
    if (text.size() == 2 && text[0] >= '1' && text[0] <= '3') {
        const auto part = std::uint32_t(text[0] - '0') << 4;
        if (text[1] == 'a' || text[1] == 'b') return part | std::uint32_t(text[1] - 'a' + 0xA);
        if (text[1] == 'u' && text[0] != '1') return part | 0xC;
    }
    throw CUsageError("--level takes 1a, 1b, 2a, 2b, 2u, 3a, 3b or 3u");
}

/// Thousands of glyphs may have one fault.
class CMessageCounter final : public PDF::IPDFAMessages {
public:
    bool OnMessage(std::uint32_t message) override
    {
        if (!(message & PDF::PDFAMessage::Information)) ++counts_[message];
        return true;
    }
    void Show() const
    {
        for (const auto& [message, count] : counts_)
            Print("%s %u, %u times\n", message & PDF::PDFAMessage::Error ? "refused for" : "mended", message & 0xFFF,
                  count);
    }

private:
    std::map<std::uint32_t, std::uint32_t> counts_;
};

} // namespace

void ConvertToPDFA(const CArguments& arguments)
{
    const std::string path = arguments.Require("-o");
    const std::uint32_t level = ParseLevel(arguments.Get("--level", "2b"));
    const ISmartPtr<PDF::IDocumentEx> document = OpenDocument(arguments);
    CMessageCounter messages;
    try {
        document->ConvertToPDFA(level, 0, &messages);
    } catch (const CException& error) {
        messages.Show();
        if (error.GetCode() != Error::NonConform) throw;
        throw CFileError{arguments.GetFile(), "can't be made PDF/A"};
    }
    messages.Show();
    WriteDocument(*document, path, false);
}

} // namespace Host
