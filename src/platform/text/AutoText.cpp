/*
 * Wraps a pattern and a page in a macro object, lets the source fill in the result, and hands that
 * out only if the source reports success.
 */
#include "platform/text/AutoText.h"

namespace QV::Content {

namespace {

class CMacro final : public IAutoTextMacro {
public:
    CMacro(std::u16string_view pattern, std::uint32_t page) : pattern_(pattern), page_(page) {}

    std::uint32_t GetPageIndex() const override { return page_; }
    std::u16string GetPattern() const override { return std::u16string(pattern_); }
    void SetResult(std::u16string_view text) override { result = text; }

    std::u16string result;

private:
    // Only a view: the caller's text must outlive the macro, which lives no longer than one
    // ExpandAutoText call.
    std::u16string_view pattern_;
    std::uint32_t page_;
};

} // namespace

std::optional<std::u16string> ExpandAutoText(IAutoText& source, std::u16string_view pattern, std::uint32_t page)
{
    CMacro macro(pattern, page);
    if (!source.ExpandAutoText(macro)) return std::nullopt;
    return std::move(macro.result);
}

} // namespace QV::Content
