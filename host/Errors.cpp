#include "Errors.h"

#include <cstdio>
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

void TellMissing(const std::string& file, const std::string& problem)
{
    missing.push_back({file, problem});
}

std::vector<CFileError> TakeMissing()
{
    return std::exchange(missing, {});
}

bool ShowMissing()
{
    const std::vector<CFileError> parts = TakeMissing();
    for (const CFileError& part : parts) Show(part.file, part.problem.c_str());
    return !parts.empty();
}

} // namespace Host
