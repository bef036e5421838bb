#include "AnyFile.h"

#include "Errors.h"
#include "Formats.h"

#include <stdexcept>

namespace QV {

ISmartPtr<PDF::IDocumentEx> OpenAnyFile(const std::string& file, const std::string& password,
                                        std::vector<std::string>* missing)
{
    std::map<std::string, std::string> options;
    if (!password.empty()) options["--password"] = password;
    try {
        Host::TakeMissing();
        ISmartPtr<PDF::IDocumentEx> document = Host::OpenAnyFormat(Host::CArguments(file, options), file);
        for (const Host::CFileError& part : Host::TakeMissing())
            if (missing) missing->push_back(part.problem);
        return document;
    } catch (const Host::CFileError& error) {
        throw std::runtime_error(error.problem);
    }
}

std::string Describe(const std::exception& error)
{
    const auto* known = dynamic_cast<const CException*>(&error);
    if (!known) return error.what();
    // How to give one is for each program to say.
    if (known->GetCode() == Error::DocSecurity) return "the file is protected by a password";
    return Host::Describe(known->GetCode());
}

} // namespace QV
