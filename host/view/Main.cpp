// velantro-view: a window with a document. Other hosts may take it as their pattern.
#include "../Errors.h"
#include "../SourceWatch.h"
#include "ViewWindow.h"

#include <gdk/gdkx.h>

#include <cstdio>

int main(int count, char** values)
{
    // The viewer's window is an X11 window, on other desktops, too.
    gdk_set_allowed_backends("x11");
    if (!gtk_init_check(&count, &values)) {
        std::fputs("velantro: there is no screen to show anything on\n", stderr);
        return 1;
    }
    std::string file;
    try {
        constexpr Host::Option options[] = {{"--password", "TEXT", ""}};
        const Host::CArguments arguments({values + 1, std::size_t(count - 1)}, options);
        file = arguments.GetFile();
        const Host::CSourceWatch watch;
        Host::CViewWindow window(arguments);
        const bool had_loss = Host::ShowMissing();
        gtk_main();
        Host::CSourceWatch::Ask();
        return Host::ShowMissing() || had_loss ? 1 : 0;
    } catch (const Host::CUsageError& error) {
        std::fprintf(stderr, "velantro view: %s\nUsage: velantro view FILE\n", error.what());
        return 2;
    } catch (...) {
        Host::TellError(file);
    }
    return 1;
}
