// How libjpeg's fatal errors become exceptions.
#pragma once

#include "base/Exception.h"

#include <csetjmp>
#include <cstdio>
#include <exception>
#include <jpeglib.h>

namespace QV::Imaging {

/// No exception may cross the library's frames: an error jumps back to where the library was called, and is thrown
/// there.
class JpegErrors : public jpeg_error_mgr {
public:
    JpegErrors()
    {
        jpeg_std_error(this);
        error_exit = [](j_common_ptr info) { std::longjmp(static_cast<JpegErrors*>(info->err)->jump_, 1); };
        output_message = [](j_common_ptr) {};
    }

    /// `call` may hold nothing that needs a destructor.
    template<class Call>
    void Run(Call call)
    {
        if (setjmp(jump_)) {
            if (thrown_) std::rethrow_exception(std::exchange(thrown_, nullptr));
            ThrowError(Error::InvalidFormat);
        }
        call();
    }
    /// For callbacks into our own code.
    template<class Action>
    static void Shield(j_common_ptr info, Action action)
    {
        auto* errors = static_cast<JpegErrors*>(info->err);
        try {
            action();
            return;
        } catch (...) {
            errors->thrown_ = std::current_exception();
        }
        std::longjmp(errors->jump_, 1);
    }

private:
    std::jmp_buf jump_;
    std::exception_ptr thrown_;
};

} // namespace QV::Imaging
