// The objects behind annotations, as pages need them: they draw what files have no appearance for.
#pragma once

#include "pdf/core/AnnotationTypes.h"

namespace QV::PDF {

class IPDFAContext;

class IAnnotEx : public IRefObject {
public:
    /// A picture of what the annotation says, for a look at it: it belongs to the object, and nothing counts as
    /// changed. The same form as long as the annotation stays as it is. Null when there is nothing to draw.
    virtual IStreamObject* DrawAppearance(AppearanceKind kind) = 0;
    /// Mends what PDF/A forbids, and reports it.
    virtual void ConvertToPDFA(IPDFAContext& context) = 0;

protected:
    ~IAnnotEx() = default;
};

/// The object of an annotation, the same each time; hosts see it as an `IAnnot`. Null for a dictionary that is in use
/// as something else.
ISmartPtr<IAnnotEx> CreateAnnot(IDictionary& annotation);

/// What layers show in its appearances becomes ordinary content, and what they hide goes. False when some of it can't
/// be read, and may still be there.
bool FlattenAppearanceLayers(IDictionary& annotation);

} // namespace QV::PDF
