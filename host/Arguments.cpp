#include "Arguments.h"

#include "base/Numbers.h"

#include <algorithm>

namespace Host {

CArguments::CArguments(int count, char** values, const std::vector<std::string>& known, bool takes_many_files)
{
    const auto is_known = [&](const std::string& name) {
        return std::find(known.begin(), known.end(), name) != known.end();
    };
    for (int index = 0; index < count; ++index) {
        const std::string text = values[index];
        if (!text.starts_with('-') || text == "-") {
            if (!files_.empty() && !takes_many_files) throw CUsageError("one file at a time, please: " + text);
            files_.push_back(text);
        } else if (is_known(text)) {
            options_[text] = "";
        } else if (!is_known(text + "=")) {
            throw CUsageError("unknown option " + text);
        } else if (index + 1 == count) {
            throw CUsageError(text + " needs a value");
        } else {
            options_[text] = values[++index];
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
