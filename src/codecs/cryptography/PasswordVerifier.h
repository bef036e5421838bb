// Tells whether a password opens a protected file, whatever its format.
#pragma once

#include "base/RefObject.h"

#include <string_view>

namespace QV {

enum class PasswordKind : std::uint32_t { User = 0, Owner = 1 };

/// Works on copies of the file's values: it neither opens nor changes the document, and may outlive it.
class IPasswordVerifier : public IRefObject {
public:
    virtual bool VerifyPassword(std::u16string_view password, PasswordKind kind) = 0;
};

} // namespace QV
