// velantro-view: a window with a document. Other hosts may take it as their pattern.
#include "../Errors.h"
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
        const Host::CArguments arguments(count - 1, values + 1, {"--password="});
        file = arguments.GetFile();
        Host::CViewWindow window(arguments);
        gtk_main();
        return 0;
    } catch (const Host::CUsageError& error) {
        std::fprintf(stderr, "velantro view: %s\nUsage: velantro view FILE\n", error.what());
        return 2;
    } catch (const QV::CException& error) {
        std::fprintf(stderr, "velantro: %s: %s\n", file.c_str(), Host::Describe(error.GetCode()));
    } catch (const std::exception& error) {
        std::fprintf(stderr, "velantro: %s: %s\n", file.c_str(), error.what());
    }
    return 1;
}
