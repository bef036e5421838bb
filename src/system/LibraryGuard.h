// How fatal errors of C libraries that jump out of their calls become exceptions.
#pragma once

#include "base/Exception.h"

#include <csetjmp>
#include <exception>
#include <utility>

namespace QV {

/// No exception may cross such a library's frames: an error jumps back to where the library was called, and is thrown
/// there.
class LibraryGuard {
public:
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
    /// For the library's callback that must not return.
    [[noreturn]] void Fail() { std::longjmp(jump_, 1); }
    /// For callbacks into our own code.
    template<class Action>
    void Shield(Action action)
    {
        try {
            action();
            return;
        } catch (...) {
            thrown_ = std::current_exception();
        }
        Fail();
    }

private:
    std::jmp_buf jump_;
    std::exception_ptr thrown_;
};

} // namespace QV
