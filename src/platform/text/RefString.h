// An immutable text that outlives the call that produced it, for hosts that keep texts by reference.
#pragma once

#include "base/RefObject.h"
#include "platform/Kinds.h"

#include <algorithm>
#include <string>
#include <string_view>

namespace QV {

class IStr : public IRefObject {
public:
    /// Ends with a zero, which never stands inside.
    virtual const char16_t* GetText() const = 0;
};

class CRefString final : public CRefCounter<IStr> {
public:
    explicit CRefString(std::u16string_view text) : text_(text)
    {
        std::replace(text_.begin(), text_.end(), u'\0', u' ');
    }
    std::uint32_t GetKind() const override { return KindText; }
    const char16_t* GetText() const override { return text_.c_str(); }

private:
    std::u16string text_;
};

} // namespace QV
