// The tag of an object in its page's content, as hosts see it.
#pragma once

#include "base/RefObject.h"

#include <string>

namespace QV::Content {
class IMarkPropertiesEx;
}

namespace QV::PDF {

class ILayer;

/// A tag has properties, or it stands for a layer; never both. Belongs to the content.
class IMarkInfo {
public:
    virtual std::u16string GetTag() const = 0;
    /// Null for a tag without any, and for a layer.
    virtual ISmartPtr<QV::Content::IMarkPropertiesEx> GetProperties() const = 0;
    /// The number by which the document's structure names this piece; -1 when it doesn't.
    virtual std::int32_t GetMCID() const = 0;
    /// Code 0x4008 for a tag without properties.
    virtual void SetMCID(std::int32_t id) = 0;
    virtual ISmartPtr<ILayer> GetOC() const = 0;
    /// Code 0x4008 for a tag with properties.
    virtual void SetOC(ILayer* layer) = 0;
    /// Starts with an empty list, which stands in the page's content or in an object of the document.
    virtual void CreateProperties(bool as_dictionary) = 0;
    virtual void RemoveProperties() = 0;

protected:
    ~IMarkInfo() = default;
};

} // namespace QV::PDF
