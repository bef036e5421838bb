#include "Options.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace QV::OS {

CScannerOption::CScannerOption(SANE_Handle scanner, const char* name) : scanner_(scanner)
{
    // The first option is their number.
    SANE_Int count = 0;
    if (sane_control_option(scanner, 0, SANE_ACTION_GET_VALUE, &count, nullptr) != SANE_STATUS_GOOD) return;
    for (index_ = 1; index_ < count; ++index_) {
        const SANE_Option_Descriptor* option = sane_get_option_descriptor(scanner, index_);
        if (!option || !option->name || std::strcmp(option->name, name) != 0) continue;
        if (SANE_OPTION_IS_ACTIVE(option->cap)) descriptor_ = option;
        return;
    }
}

bool CScannerOption::IsNumber() const
{
    return descriptor_ && (descriptor_->type == SANE_TYPE_INT || descriptor_->type == SANE_TYPE_FIXED) &&
           descriptor_->size == sizeof(SANE_Word);
}

double CScannerOption::FromWord(SANE_Word word) const
{
    return descriptor_->type == SANE_TYPE_FIXED ? SANE_UNFIX(word) : word;
}

double CScannerOption::GetNumber() const
{
    SANE_Word word = 0;
    if (!IsNumber() || sane_control_option(scanner_, index_, SANE_ACTION_GET_VALUE, &word, nullptr) != SANE_STATUS_GOOD)
        return 0;
    return FromWord(word);
}

void CScannerOption::SetNumber(double value) const
{
    if (!IsNumber()) return;
    const std::vector<double> allowed = GetNumbers();
    if (!allowed.empty())
        value = *std::min_element(allowed.begin(), allowed.end(),
                                  [&](double a, double b) { return std::fabs(a - value) < std::fabs(b - value); });
    value = std::clamp(value, GetLowest(), GetHighest());
    SANE_Word word = descriptor_->type == SANE_TYPE_FIXED ? SANE_FIX(value) : SANE_Word(std::lround(value));
    Set(&word);
}

std::string CScannerOption::GetText() const
{
    if (!descriptor_ || descriptor_->type != SANE_TYPE_STRING || descriptor_->size <= 0) return {};
    std::string text(std::size_t(descriptor_->size) + 1, '\0');
    if (sane_control_option(scanner_, index_, SANE_ACTION_GET_VALUE, text.data(), nullptr) != SANE_STATUS_GOOD)
        return {};
    return text.c_str();
}

void CScannerOption::SetText(const std::string& text) const
{
    if (!descriptor_ || descriptor_->type != SANE_TYPE_STRING || std::size_t(descriptor_->size) <= text.size()) return;
    std::string value = text;
    value.resize(std::size_t(descriptor_->size));
    Set(value.data());
}

void CScannerOption::Set(void* value) const
{
    if (SANE_OPTION_IS_SETTABLE(descriptor_->cap))
        sane_control_option(scanner_, index_, SANE_ACTION_SET_VALUE, value, nullptr);
}

std::vector<double> CScannerOption::GetNumbers() const
{
    std::vector<double> numbers;
    if (!IsNumber() || descriptor_->constraint_type != SANE_CONSTRAINT_WORD_LIST) return numbers;
    const SANE_Word* list = descriptor_->constraint.word_list;
    for (SANE_Word index = 1; index <= list[0]; ++index) numbers.push_back(FromWord(list[index]));
    std::sort(numbers.begin(), numbers.end());
    return numbers;
}

std::vector<std::string> CScannerOption::GetTexts() const
{
    std::vector<std::string> texts;
    if (!descriptor_ || descriptor_->constraint_type != SANE_CONSTRAINT_STRING_LIST) return texts;
    for (const SANE_String_Const* text = descriptor_->constraint.string_list; *text; ++text) texts.emplace_back(*text);
    return texts;
}

double CScannerOption::GetLowest() const
{
    const std::vector<double> numbers = GetNumbers();
    if (!numbers.empty()) return numbers.front();
    return IsNumber() && descriptor_->constraint_type == SANE_CONSTRAINT_RANGE
               ? FromWord(descriptor_->constraint.range->min)
               : 0;
}

double CScannerOption::GetHighest() const
{
    // What a fixed number can be, and more than any scanner is wide or sharp.
    constexpr double most = 32767;
    const std::vector<double> numbers = GetNumbers();
    if (!numbers.empty()) return numbers.back();
    if (!IsNumber()) return 0;
    return descriptor_->constraint_type == SANE_CONSTRAINT_RANGE ? FromWord(descriptor_->constraint.range->max) : most;
}

} // namespace QV::OS
