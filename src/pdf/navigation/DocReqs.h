// What a reader must be able to do to show a document properly, as hosts read and change it.
#pragma once

#include "base/RefObject.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::PDF {

class IRawProps;

class IDocReq : public IRefObject {
public:
    /// Such as "EnableJavaScripts" or "3DMarkup".
    virtual std::optional<std::u16string> GetType() const = 0;
    /// The version of the format that knows it; nothing when the document names extensions instead.
    virtual std::optional<std::u16string> GetVersion() const = 0;
    virtual void SetVersion(std::u16string_view version) = 0;

    // What a developer, named by a prefix such as "ADBE", has added to the version that it is based on.

    virtual std::u16string GetExtensionBaseVersion(std::u16string_view prefix) const = 0;
    virtual std::int32_t GetExtensionLevel(std::u16string_view prefix) const = 0;
    /// No base version removes the extension.
    virtual void SetExtension(std::u16string_view prefix, std::u16string_view base_version, std::int32_t level) = 0;

    /// From 0 up to 100: how much is lost without it.
    virtual std::int32_t GetPenalty() const = 0;
    virtual void SetPenalty(std::int32_t penalty) = 0;

    // Null when there is nothing and `create` is not set. With `create` a new one takes the place of the old one.

    /// One dictionary, or an array of several.
    virtual ISmartPtr<IRawProps> GetHandlers(bool create, bool as_dictionary) = 0;
    virtual ISmartPtr<IRawProps> GetEncryptProps(bool create) = 0;
    virtual ISmartPtr<IRawProps> GetDigSigProps(bool create) = 0;
};

/// Code 0x4003 for an index that isn't there.
class IDocReqs : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// Null for an entry that is none.
    virtual ISmartPtr<IDocReq> GetItem(std::uint32_t index) const = 0;
    /// The last one of this type; -1 when there is none.
    virtual std::int32_t Find(std::u16string_view type) const = 0;
    virtual ISmartPtr<IDocReq> Add(std::u16string_view type) = 0;
    virtual void Remove(std::uint32_t index) = 0;
};

} // namespace QV::PDF
