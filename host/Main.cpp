// velantro: a small host program, which uses the library as any other does.
#include "Commands.h"

#include "base/Exception.h"

#include <cstdio>
#include <cstring>

namespace {

struct Command {
    const char* name;
    const char* usage;
    std::vector<std::string> options;
    void (*run)(const Host::CArguments&);
};

const Command commands[] = {
    {"info", "FILE", {"--password="}, &Host::ShowInfo},
    {"render",
     "FILE [--page N] [--dpi D] -o OUT.png|.bmp|.jpg|.tif",
     {"--page=", "--dpi=", "-o=", "--password="},
     &Host::RenderPages},
    {"text", "FILE [--page N]", {"--page=", "--password="}, &Host::ShowText},
    {"save",
     "FILE [--update] [--linearize] [--encrypt PASSWORD] [--sign KEY.p12 [--sign-password TEXT]] -o OUT.pdf",
     {"--update", "--linearize", "--encrypt=", "--sign=", "--sign-password=", "-o=", "--password="},
     &Host::SaveDocument},
    {"verify", "FILE", {"--password="}, &Host::VerifySignatures},
};

int ShowUsage()
{
    std::fputs("Usage:\n", stderr);
    for (const Command& command : commands) std::fprintf(stderr, "  velantro %s %s\n", command.name, command.usage);
    std::fputs("Files that are protected take --password TEXT.\n", stderr);
    return 2;
}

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
    case Error::DocSecurity: return "the file is protected: use --password";
    default: return GetErrorName(code);
    }
}

} // namespace

int main(int count, char** values)
{
    const char* name = count > 1 ? values[1] : "";
    for (const Command& command : commands) {
        if (std::strcmp(command.name, name) != 0) continue;
        std::string file;
        try {
            const Host::CArguments arguments(count - 2, values + 2, command.options);
            file = arguments.GetFile();
            command.run(arguments);
            return 0;
        } catch (const Host::CUsageError& error) {
            std::fprintf(stderr, "velantro %s: %s\nUsage: velantro %s %s\n", name, error.what(), name, command.usage);
            return 2;
        } catch (const Host::CFileError& error) {
            std::fprintf(stderr, "velantro: %s: %s\n", error.file.c_str(), Describe(error.code));
        } catch (const QV::CException& error) {
            std::fprintf(stderr, "velantro: %s: %s\n", file.c_str(), Describe(error.GetCode()));
        } catch (const std::exception& error) {
            std::fprintf(stderr, "velantro: %s: %s\n", file.c_str(), error.what());
        }
        return 1;
    }
    return ShowUsage();
}
