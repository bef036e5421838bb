// velantro: a small host program, which uses the library as any other does.
#include "Commands.h"
#include "Errors.h"

#include "base/LargePages.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace {

struct Command {
    const char* name;
    const char* usage;
    std::vector<std::string> options;
    void (*run)(const Host::CArguments&);
    bool takes_many_files = false;
};

const Command commands[] = {
    {"info", "FILE", {"--password="}, &Host::ShowInfo},
    {"render",
     "FILE [--page N] [--dpi D] -o OUT.png|.bmp|.jpg|.tif",
     {"--page=", "--dpi=", "-o=", "--password="},
     &Host::RenderPages},
    {"print",
     "FILE [--sheets booklet|2x2|poster=3] [--pages 5-3,1] -o OUT.pdf",
     {"--sheets=", "--pages=", "-o=", "--password="},
     &Host::PrintDocument},
    {"text", "FILE [--page N]", {"--page=", "--password="}, &Host::ShowText},
    {"save",
     "FILE [--update] [--linearize] [--objects] [--encrypt PASSWORD] [--sign KEY.p12 [--sign-password TEXT]] "
     "[--owner-password TEXT] -o OUT.pdf|.xps",
     {"--update", "--linearize", "--objects",
      "--encrypt=", "--sign=", "--sign-password=", "--owner-password=", "-o=", "--password="},
     &Host::SaveDocument},
    {"combine", "FILE... -o OUT.pdf", {"-o=", "--password="}, &Host::CombineDocuments, true},
    {"pdfa",
     "FILE [--level 1a|1b|2a|2b|2u|3a|3b|3u] -o OUT.pdf",
     {"--level=", "-o=", "--password="},
     &Host::ConvertToPDFA},
    {"optimize",
     "FILE [--scale FACTOR] [--quality PERCENT] -o OUT.pdf",
     {"--scale=", "--quality=", "-o=", "--owner-password=", "--password="},
     &Host::OptimizeDocument},
    {"verify", "FILE [--trust CERTIFICATE.der]", {"--trust=", "--password="}, &Host::VerifySignatures},
    {"view", "FILE", {"--password="}, &Host::ViewDocument},
};

int ShowUsage()
{
    std::fputs("Usage:\n", stderr);
    for (const Command& command : commands) std::fprintf(stderr, "  velantro %s %s\n", command.name, command.usage);
    std::fputs("Files that are protected take --password TEXT.\n", stderr);
    return 2;
}

/// True when there was something.
bool ShowMissing()
{
    for (const Host::CFileError& missing : Host::GetMissing())
        std::fprintf(stderr, "velantro: %s: %s\n", missing.file.c_str(), missing.problem.c_str());
    return !Host::GetMissing().empty();
}

/// A short run spends much of its time on being given memory, page by page. Large pages come in a moment, and mostly
/// one is enough.
void TakeMemoryAtOnce()
{
    constexpr std::size_t room = 8 * QV::LargePage;
    // The first block of this size is mapped by itself. Once it is free, the allocator keeps such blocks in its heap.
    static void* volatile block;
    block = std::malloc(room);
    std::free(block);
    block = std::malloc(room);
    if (!block) return;
    QV::AskForLargePages(block, room);
    const std::size_t before = QV::LargePage - std::uintptr_t(block) % QV::LargePage;
    std::free(block);
    // What lies before the first large page is passed over: never touched, it costs nothing.
    block = std::malloc(before);
}

} // namespace

int main(int count, char** values)
{
    TakeMemoryAtOnce();
    const char* name = count > 1 ? values[1] : "";
    for (const Command& command : commands) {
        if (std::strcmp(command.name, name) != 0) continue;
        std::string file;
        try {
            const Host::CArguments arguments(count - 2, values + 2, command.options, command.takes_many_files);
            file = arguments.GetFile();
            const Host::CProgressLine progress;
            command.run(arguments);
            Host::FinishOutput();
            return ShowMissing() ? 1 : 0;
        } catch (const Host::CUsageError& error) {
            std::fprintf(stderr, "velantro %s: %s\nUsage: velantro %s %s\n", name, error.what(), name, command.usage);
            return 2;
        } catch (const Host::CFileError& error) {
            std::fprintf(stderr, "velantro: %s: %s\n", error.file.c_str(), error.problem.c_str());
        } catch (const QV::CException& error) {
            std::fprintf(stderr, "velantro: %s: %s\n", file.c_str(), Host::Describe(error.GetCode()));
        } catch (const std::exception& error) {
            std::fprintf(stderr, "velantro: %s: %s\n", file.c_str(), error.what());
        }
        ShowMissing();
        return 1;
    }
    if (*name && *name != '-') std::fprintf(stderr, "velantro: unknown command %s\n", name);
    return ShowUsage();
}
