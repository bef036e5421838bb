#include "Errors.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <map>
#include <set>
#include <utility>

namespace Host {

const char* Describe(std::uint32_t code)
{
    using namespace QV;
    switch (code) {
    case Error::PathNotFound: return "no such file or folder";
    case Error::AccessDenied: return "no access, or another program has it open";
    case Error::OutOfMemory: return "not enough memory";
    case Error::OutOfSpace: return "no space left";
    case Error::AuthFailed: return "the password is wrong";
    case Error::InvalidFormat: return "too much of it is damaged";
    case Error::NotImplemented: return "the library can't do this yet";
    case Error::DocSecurity: return "the file is protected: if a password opens it, use --password";
    case Error::PermDenied: return "its author doesn't allow this";
    case Error::CryptoEngine: return "the certificate or its key can't be used for this";
    case Error::InternetConnect: return "there is no connection";
    default: return "the library can't do this with it";
    }
}

static void Show(const std::string& file, const char* problem)
{
    std::fprintf(stderr, "velantro: %s: %s\n", file.c_str(), problem);
}

void TellError(const std::string& file)
{
    try {
        throw;
    } catch (const CFileError& error) {
        Show(error.file, error.problem.c_str());
    } catch (const QV::CException& error) {
        Show(file, Describe(error.GetCode()));
    } catch (const std::exception& error) {
        Show(file, error.what());
    }
}

// Programs that share our way to open files may do so on several threads.
static thread_local std::vector<CFileError> missing;
static thread_local bool is_loss_known = false;

void TellMissing(const std::string& file, const std::string& problem)
{
    TellDoubt(file, problem);
    is_loss_known = true;
}

void TellDoubt(const std::string& file, const std::string& problem)
{
    missing.push_back({file, problem});
}

bool MayLackParts(const std::string& path)
{
    std::set<std::string_view> files;
    for (const CFileError& part : missing) files.insert(part.file);
    std::error_code error;
    return std::ranges::any_of(files,
                               [&](std::string_view file) { return std::filesystem::equivalent(file, path, error); });
}

std::vector<CFileError> TakeMissing()
{
    // A small file may lack ten thousand parts, and nobody reads on after some.
    constexpr std::size_t most_of_file = 20;
    is_loss_known = false;
    std::vector<CFileError> shown;
    std::map<std::string, std::set<std::string>> told;
    for (CFileError& part : std::exchange(missing, {})) {
        std::set<std::string>& problems = told[part.file];
        if (problems.insert(part.problem).second && problems.size() <= most_of_file) shown.push_back(std::move(part));
    }
    for (const auto& [file, problems] : told)
        if (problems.size() > most_of_file)
            shown.push_back(
                {file, "parts that are missing besides: " + std::to_string(problems.size() - most_of_file)});
    return shown;
}

bool ShowMissing()
{
    const bool has_loss = is_loss_known;
    for (const CFileError& part : TakeMissing()) Show(part.file, part.problem.c_str());
    return has_loss;
}

} // namespace Host
