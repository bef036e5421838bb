// How libjpeg's fatal errors become exceptions.
#pragma once

#include "system/LibraryGuard.h"
#include "system/LibraryMessages.h"

#include <cstdio>
#include <jpeglib.h>

namespace QV::Imaging {

// Serves as libjpeg's error manager: messages go to the common report, and a fatal error leaves
// through the inherited guard.
class JpegErrors : public jpeg_error_mgr, public LibraryGuard {
public:
    JpegErrors()
    {
        // Fills in all handlers, so it must come before the two replaced below.
        jpeg_std_error(this);
        error_exit = [](j_common_ptr info) {
            // Reported first, because a fatal error must not return to libjpeg.
            info->err->output_message(info);
            static_cast<JpegErrors*>(info->err)->Fail();
        };
        output_message = [](j_common_ptr info) {
            char text[JMSG_LENGTH_MAX];
            info->err->format_message(info, text);
            ReportLibraryMessage("libjpeg", text);
        };
    }

    template<class Action>
    static void Shield(j_common_ptr info, Action action)
    {
        static_cast<JpegErrors*>(info->err)->LibraryGuard::Shield(action);
    }
};

} // namespace QV::Imaging
