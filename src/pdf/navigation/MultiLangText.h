// What a document says of something in several languages at once.
#pragma once

#include "base/RefObject.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::PDF {

class IDictionary;

/// Languages are tags such as "en-US", and are compared as they are written. Code 0x4003 for an index that isn't there.
class IMultiLangText : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// Nothing for what is no text, here and below.
    virtual std::optional<std::u16string> GetLanguage(std::uint32_t index) const = 0;
    virtual std::optional<std::u16string> GetText(std::uint32_t index) const = 0;
    virtual void SetText(std::u16string_view language, std::u16string_view text) = 0;
    virtual void RemoveLanguage(std::u16string_view language) = 0;
};

/// Over the dictionary's "Alt".
ISmartPtr<IMultiLangText> CreateMultiLangText(IDictionary& owner);

} // namespace QV::PDF
