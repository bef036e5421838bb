#include "Errors.h"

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
    case Error::InvalidFormat: return "this is no PDF file, or too much of it is damaged";
    case Error::NotImplemented: return "the library can't do this yet";
    case Error::DocSecurity: return "the file is protected: if a password opens it, use --password";
    default: return GetErrorName(code);
    }
}

static std::vector<CFileError> missing;

void TellMissing(const std::string& file, const std::string& problem)
{
    missing.push_back({file, problem});
}

const std::vector<CFileError>& GetMissing()
{
    return missing;
}

} // namespace Host
