// What a file says of a marked piece of page content: its place among the tags, its language, its layer.
#pragma once

#include "pdf/core/objects/RawProps.h"

namespace QV::PDF {
class ILayer;
}

namespace QV::Content {

class IMarkPropertiesEx : public PDF::IRawProps {
public:
    /// They stand in the content itself, not in an object of the document.
    virtual bool IsInline() const = 0;
    /// The layer that the piece belongs to; null when the properties are no layer.
    virtual ISmartPtr<PDF::ILayer> GetOC() const = 0;
    virtual PDF::IDictionary* GetDictionary() const = 0;
};

} // namespace QV::Content

namespace QV::PDF {

/// `is_inline`: the dictionary only stands for a list in the content, and is written there.
ISmartPtr<QV::Content::IMarkPropertiesEx> CreateMarkProperties(IDictionary& dictionary, bool is_inline = false);

} // namespace QV::PDF
