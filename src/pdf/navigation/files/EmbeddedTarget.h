// The way from a document to one that is attached to it, or back to the one that holds it.
#pragma once

#include "base/RefObject.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::PDF {

class IDictionary;

/// One step of it. The page and the annotation may be named or numbered; the last one leads to them.
class IEmbRelationship : public IRefObject {
public:
    /// Down to an attached document, else up to the one that holds this one. Code 0x4005 when the file doesn't say.
    virtual bool IsChild() const = 0;
    virtual void SetChild(bool is_child) = 0;
    /// The key of the attached file.
    virtual std::optional<std::u16string> GetFileName() const = 0;
    /// Code 0x4007 for an empty one.
    virtual void SetFileName(std::u16string_view name) = 0;

    // Nothing when the other form is given, or none.

    virtual std::optional<std::uint32_t> GetPageIndex() const = 0;
    virtual std::optional<std::u16string> GetPageName() const = 0;
    virtual void SetPage(std::uint32_t index) = 0;
    /// Code 0x4007 for an empty name, here and below.
    virtual void SetPage(std::u16string_view name) = 0;
    virtual std::optional<std::uint32_t> GetAnnotIndex() const = 0;
    virtual std::optional<std::u16string> GetAnnotName() const = 0;
    virtual void SetAnnot(std::uint32_t index) = 0;
    virtual void SetAnnot(std::u16string_view name) = 0;

    /// The next step, from there on. Null when there is none and `create` is not set.
    virtual ISmartPtr<IEmbRelationship> GetTarget(bool create) = 0;
};

/// The same object each time; null for null.
ISmartPtr<IEmbRelationship> GetEmbRelationship(IDictionary* target);

} // namespace QV::PDF
