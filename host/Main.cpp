// velantro: a small host program, which uses the library as any other does.
#include "Commands.h"
#include "Errors.h"
#include "SourceWatch.h"

#include "base/LargePages.h"
#include "platform/Application.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <span>
#include <string_view>

namespace {

using Host::Option;

constexpr Option password{"--password", "TEXT", "opens a protected file"};
constexpr Option owner_password{"--owner-password", "TEXT", "opens a file that has two passwords; it protects none"};
constexpr Option page{"--page", "NUMBER", "this page alone"};
constexpr Option pdf_target{"-o", "OUT.pdf", "the file to write"};

// These arrays must live as long as the program: the commands hold spans, which point to them and
// copy nothing.
constexpr Option file_options[] = {password};
constexpr Option text_options[] = {page, password};
constexpr Option combine_options[] = {password, pdf_target};
constexpr Option render_options[] = {
    page,
    {"--dpi", "NUMBER", "dots per inch; 96 without this"},
    password,
    {"-o", "OUT.png|.bmp|.jpg|.tif", "the picture to write; several pages get numbers"},
};
constexpr Option print_options[] = {
    {"--pages", "5-3,1", "these pages, in this order"},
    {"--sheets", "booklet|2x2|poster=3", "arranges the pages: to be folded, side by side, or one on many sheets"},
    password,
    pdf_target,
};
constexpr Option save_options[] = {
    {"--update", "", "adds the changes behind what the file has, which keeps its signatures"},
    {"--linearize", "", "lets browsers show the first page while the others still arrive"},
    {"--objects", "", "takes all pages apart and writes them anew, as editing does"},
    {"--encrypt", "PASSWORD", "protects the new file"},
    {"--sign", "KEY.p12", "signs with the certificate and key in this file"},
    {"--sign-password", "TEXT", "opens the file with the key"},
    password,
    owner_password,
    {"-o", "OUT.pdf|.xps", "the file to write"},
};
constexpr Option archive_options[] = {
    {"--level", "1a|1b|2a|2b|2u|3a|3b|3u", "part and level of the standard; 2b without this"},
    password,
    pdf_target,
};
constexpr Option optimize_options[] = {
    {"--scale", "FACTOR", "makes pictures smaller: 0.5 leaves half their width and height"},
    {"--quality", "PERCENT", "writes photographs anew as JPEG"},
    password,
    owner_password,
    pdf_target,
};
constexpr Option verify_options[] = {
    {"--trust", "CERTIFICATE", "who has signed with it, or with one that it has issued, is trusted"},
    password,
};

// What a command is called, what it accepts and what it runs. Run hands the options to CArguments,
// and the help is made from the same row, so a new option needs no second entry for the usage. A
// command tells of failure by throwing, for it returns nothing.
struct Command {
    const char* name;
    const char* purpose;
    std::span<const Option> options;
    void (*run)(const Host::CArguments&);
    bool takes_many_files = false;
};

constexpr Command commands[] = {
    {"info", "shows properties, protection and the sizes of pages", file_options, &Host::ShowInfo},
    {"render", "makes pictures of the pages", render_options, &Host::RenderPages},
    {"print", "makes a PDF file of what a printer would get", print_options, &Host::PrintDocument},
    {"text", "shows the text of the pages", text_options, &Host::ShowText},
    {"save", "writes a document anew, and makes PDF or XPS of others", save_options, &Host::SaveDocument},
    {"combine", "makes one document of several", combine_options, &Host::CombineDocuments, true},
    {"pdfa", "makes PDF/A, for archives", archive_options, &Host::ConvertToPDFA},
    {"optimize", "makes files smaller", optimize_options, &Host::OptimizeDocument},
    {"verify", "checks the signatures", verify_options, &Host::VerifySignatures},
    {"view", "opens a window", file_options, &Host::ViewDocument},
};

std::string Describe(const Option& option)
{
    // An option with an empty value text takes no value: "--update" stays as it is, while "--page"
    // becomes "--page NUMBER". The text may be empty, but not null.
    return *option.value ? std::string(option.name) + " " + option.value : option.name;
}

void ShowUsage(std::FILE* output, const Command& command)
{
    std::string line = std::string("  velantro ") + command.name + (command.takes_many_files ? " FILE..." : " FILE");
    // Brackets mark what may be left out; "-o" gets none. The comparison needs the std::string, as
    // two plain literals would be compared by their addresses.
    for (const Option& option : command.options)
        line += option.name == std::string("-o") ? " " + Describe(option) : " [" + Describe(option) + "]";
    std::fprintf(output, "%s\n", line.c_str());
}

// For calls that name no known command. Its 2 is the code for wrong usage, which Run returns as
// well.
int ShowUsage()
{
    std::fputs("Usage:\n", stderr);
    for (const Command& command : commands) ShowUsage(stderr, command);
    std::fputs("\"velantro help\" tells what all this does.\n", stderr);
    return 2;
}

void ShowHelp(const Command& command)
{
    Host::Print("velantro %s FILE%s: %s\n", command.name, command.takes_many_files ? "..." : "", command.purpose);
    // The longest option now, "--level" with its values, takes 31 columns. One beyond 35 wouldn't
    // be cut, but would push its purpose out of line.
    for (const Option& option : command.options) Host::Print("  %-35s %s\n", Describe(option).c_str(), option.purpose);
}

const Command* FindCommand(std::string_view name)
{
    // The names are compared by their letters, since one side is a string_view. The whole name has
    // to match, in small letters.
    const Command* const found = std::ranges::find(commands, name, &Command::name);
    return found == std::end(commands) ? nullptr : found;
}

bool IsHelp(std::string_view word)
{
    return word == "--help";
}

/// True when all that the user wanted was to know.
bool AnswerQuestion(std::span<char*> words)
{
    if (words.empty()) return false;
    const std::string_view first = words.front();
    if (first == "--version") {
        Host::Print("velantro %s\n", QV::ToUtf8(EntryPoint()->GetVersion()).c_str());
        return true;
    }
    // Null for "help" and "--help", which are no commands; a second word may then name one, as in
    // "help render".
    const Command* command = FindCommand(first);
    const bool asks_first = IsHelp(first) || first == "help";
    if (asks_first && words.size() > 1) command = FindCommand(words[1]);
    // Behind "--" stand files: "render -- --help" is about a file of that name and no question.
    const auto end = std::ranges::find(words, std::string_view("--"));
    // An unknown command with "--help" is no question either, so that main can say that it doesn't
    // know the command.
    if (!asks_first && (!command || std::find_if(words.begin(), end, IsHelp) == end)) return false;
    if (command) {
        ShowHelp(*command);
        return true;
    }
    // Reached by "help" alone, and also by "help" with a word that is no command.
    for (const Command& each : commands) {
        ShowHelp(each);
        Host::Print("\n");
    }
    Host::Print("A \"--\" ends the options, for files whose names begin with a dash.\n");
    return true;
}

/// A short run spends much of its time on being given memory, page by page. Large pages come in a moment, and mostly
/// one is enough.
void TakeMemoryAtOnce()
{
    constexpr std::size_t room = 8 * QV::LargePage;
    // The first block of this size is mapped by itself. Once it is free, the allocator keeps such blocks in its heap.
    static void* volatile block;
    // The pointer is volatile, so the compiler has to carry out each of these steps; it could
    // otherwise drop a block that is freed without having been used.
    block = std::malloc(room);
    std::free(block);
    block = std::malloc(room);
    // Without the memory, the program merely starts as it would have without this function.
    if (!block) return;
    QV::AskForLargePages(block, room);
    // The distance to the next boundary of a large page. If these had 2 MiB, a block that begins
    // 0.5 MiB behind a boundary would give 1.5 MiB; one right on a boundary gives a whole page,
    // never 0.
    const std::size_t before = QV::LargePage - std::uintptr_t(block) % QV::LargePage;
    std::free(block);
    // What lies before the first large page is passed over: never touched, it costs nothing.
    block = std::malloc(before);
}

int Run(const Command& command, std::span<char*> words)
{
    // Stands outside of the try block, so that it is still there when Ask is called, after a
    // failure, too.
    const Host::CSourceWatch watch;
    // Declared out here for the handler below. It is still empty if reading the arguments fails.
    std::string file;
    bool has_failed = false;
    try {
        const Host::CArguments arguments(words, command.options, command.takes_many_files);
        file = arguments.GetFile();
        // Lives within the try block alone, so it is gone before any error is written.
        const Host::CProgressLine progress;
        command.run(arguments);
        // Within the try block, so that an error in finishing the output counts as a failure of
        // the command.
        Host::FinishOutput();
    } catch (const Host::CUsageError& error) {
        std::fprintf(stderr, "velantro %s: %s\nUsage:\n", command.name, error.what());
        ShowUsage(stderr, command);
        return 2;
    } catch (...) {
        // Has to be called inside of the handler, where the exception that it tells of is still
        // the current one.
        Host::TellError(file);
        has_failed = true;
    }
    // Comes before ShowMissing, so that whatever this finds is still shown and counted.
    Host::CSourceWatch::Ask();
    // ShowMissing stands first because it also prints: behind has_failed, it would be skipped
    // whenever the command had failed. 1 means failed or incomplete, 0 that all is there.
    return Host::ShowMissing() || has_failed ? 1 : 0;
}

} // namespace

int main(int count, char** values)
{
    // Before all else, so that what the program allocates later can use this memory.
    TakeMemoryAtOnce();
    // A count of 0 would give -1 here, which as a size is huge; max turns it into no words.
    const std::span<char*> words(values + 1, std::size_t(std::max(count - 1, 0)));
    try {
        if (AnswerQuestion(words)) {
            Host::FinishOutput();
            return 0;
        }
    } catch (...) {
        Host::TellError({});
        return 1;
    }
    // No command has an empty name, so a call without words finds none and gets the usage without
    // a complaint about an unknown command.
    const char* name = words.empty() ? "" : words.front();
    // A command was found, so there is a first word to leave out.
    if (const Command* command = FindCommand(name)) return Run(*command, words.subspan(1));
    if (*name) std::fprintf(stderr, "velantro: unknown command %s\n", name);
    return ShowUsage();
}
