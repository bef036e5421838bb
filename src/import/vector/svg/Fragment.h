// A drawing that is read from a file.
#pragma once

#include "platform/xml/XmlDocument.h"

namespace QV::SVG {

class CFragment {
public:
    /// Code 0x4005 for what is neither a drawing nor a formula, and the fragment as it was.
    void Load(IStream& file);
    /// "svg", or "math" of formulas. Null before `Load`; lives as long as the fragment, or until the next `Load`.
    XML::Node* GetRoot() const { return document_ ? document_->GetRoot() : nullptr; }
    bool IsFormula() const;

private:
    XML::DocumentPtr document_;
};

} // namespace QV::SVG
