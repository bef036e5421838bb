#include "system/RegularExpression.h"

#include "base/Exception.h"

#include <unicode/uregex.h>

namespace QV::OS {

/// About a second for one text; see `uregex_setTimeLimit`.
constexpr std::int32_t MostSteps = 1000;

struct CRegularExpression::Impl {
    ~Impl() { uregex_close(expression); }
    URegularExpression* expression = nullptr;
};

CRegularExpression::CRegularExpression(std::u16string_view pattern, bool match_case) : impl_(std::make_unique<Impl>())
{
    UErrorCode status = U_ZERO_ERROR;
    const std::uint32_t flags = match_case ? 0 : UREGEX_CASE_INSENSITIVE;
    impl_->expression = uregex_open(pattern.data(), std::int32_t(pattern.size()), flags, nullptr, &status);
    if (U_FAILURE(status)) ThrowError(Error::InvalidParam);
    uregex_setTimeLimit(impl_->expression, MostSteps, &status);
}

CRegularExpression::~CRegularExpression() = default;

std::vector<STextRange> CRegularExpression::FindAll(std::u16string_view text)
{
    UErrorCode status = U_ZERO_ERROR;
    URegularExpression* expression = impl_->expression;
    uregex_setText(expression, text.data(), std::int32_t(text.size()), &status);
    std::vector<STextRange> found;
    while (uregex_findNext(expression, &status)) {
        const std::int32_t start = uregex_start(expression, 0, &status), end = uregex_end(expression, 0, &status);
        if (U_FAILURE(status) || start == end) break;
        found.push_back({std::uint32_t(start), std::uint32_t(end - start)});
    }
    if (U_FAILURE(status)) ThrowError(Error::BreakProcessing);
    return found;
}

} // namespace QV::OS
