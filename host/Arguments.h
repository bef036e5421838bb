// What the user typed.
#pragma once

#include <map>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

namespace Host {

/// Wrong use of the command line; the program ends with code 2.
class CUsageError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

struct Option {
    /// With its dashes.
    const char* name;
    /// What stands behind it, such as "FILE"; empty for switches.
    const char* value;
    const char* purpose;
};

/// "FILE --page 3 -o out.png". Options may stand anywhere, up to "--", which makes names of all that follows.
class CArguments {
public:
    CArguments(std::span<char*> words, std::span<const Option> known, bool takes_many_files = false);
    /// As if it had been typed.
    CArguments(std::string file, std::map<std::string, std::string> options)
        : files_{std::move(file)},
          options_(std::move(options))
    {}

    const std::string& GetFile() const { return files_.front(); }
    const std::vector<std::string>& GetFiles() const { return files_; }
    bool Has(const std::string& option) const { return options_.contains(option); }
    std::string Get(const std::string& option, const std::string& otherwise = {}) const;
    /// Must be given.
    std::string Require(const std::string& option) const;
    double GetNumber(const std::string& option, double otherwise) const;

private:
    std::vector<std::string> files_;
    std::map<std::string, std::string> options_;
};

} // namespace Host
