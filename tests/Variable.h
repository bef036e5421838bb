// The environment of a test.
#pragma once

#include <cstdlib>
#include <optional>
#include <string>

namespace Tools {

/// A variable of the environment has this value for a while, or none: other tests run in the same process.
class CVariable {
public:
    CVariable(const char* name, const char* value) : name_(name)
    {
        if (const char* old = std::getenv(name)) old_ = old;
        Set(value);
    }
    ~CVariable() { Set(old_ ? old_->c_str() : nullptr); }
    CVariable(const CVariable&) = delete;
    CVariable& operator=(const CVariable&) = delete;

private:
    void Set(const char* value) const { value ? ::setenv(name_, value, 1) : ::unsetenv(name_); }

    const char* name_;
    std::optional<std::string> old_;
};

} // namespace Tools
