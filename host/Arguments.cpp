#include "Arguments.h"

#include "base/Numbers.h"

#include <algorithm>

namespace Host {

CArguments::CArguments(std::span<char*> words, std::span<const Option> known, bool takes_many_files)
{
    bool takes_options = true;
    for (std::size_t index = 0; index < words.size(); ++index) {
        const std::string text = words[index];
        if (takes_options && text == "--") {
            takes_options = false;
            continue;
        }
        if (!takes_options || !text.starts_with('-') || text == "-") {
            if (!files_.empty() && !takes_many_files) throw CUsageError("one file at a time, please: " + text);
            files_.push_back(text);
            continue;
        }
        const auto option = std::ranges::find(known, text, &Option::name);
        if (option == known.end()) throw CUsageError("unknown option " + text);
        if (!*option->value) {
            options_[text] = "";
        } else if (index + 1 == words.size()) {
            throw CUsageError(text + " needs a value");
        } else {
            options_[text] = words[++index];
        }
    }
    if (files_.empty() || files_.front().empty()) throw CUsageError("which file?");
}

std::string CArguments::Get(const std::string& option, const std::string& otherwise) const
{
    const auto found = options_.find(option);
    return found == options_.end() ? otherwise : found->second;
}

std::string CArguments::Require(const std::string& option) const
{
    if (Get(option).empty()) throw CUsageError(option + " is missing");
    return Get(option);
}

double CArguments::GetNumber(const std::string& option, double otherwise) const
{
    if (!Has(option)) return otherwise;
    const std::string text = Get(option);
    std::size_t used = 0;
    const std::optional<double> value = QV::ParseNumber<double>(text, &used);
    if (!value || used != text.size() || *value <= 0) throw CUsageError(option + " takes a number above 0");
    return *value;
}

} // namespace Host
