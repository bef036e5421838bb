// The objects behind annotations, as far as pages need them: they can draw what files have no appearance for.
#pragma once

#include "base/RefObject.h"

namespace QV::PDF {

class IDictionary;

class IAnnotEx : public IRefObject {
public:
    /// As "AP" in a file; with `rebuild` made anew from what the annotation says, and kept in the object alone.
    virtual IDictionary* GetAppearanceDict(bool rebuild) = 0;

protected:
    ~IAnnotEx() = default;
};

/// Null until there are such objects: annotations without an appearance are not drawn then.
ISmartPtr<IAnnotEx> CreateAnnot(IDictionary& annotation);

} // namespace QV::PDF
