// Forms without what nobody sees of them, or without fields at all.
#pragma once

#include "pdf/content/annotations/AnnotRemoval.h"
#include "pdf/core/DocProps.h"
#include "pdf/forms/Forms.h"

#include <unordered_map>

namespace QV::PDF {

class CFormCleaner {
public:
    explicit CFormCleaner(CDocProps& properties);

    /// Widgets without a field, and fields without a widget that can be seen. Signatures stay, wherever they are.
    void RemoveBroken();
    /// A field with one widget becomes one dictionary with it.
    void MergeFields();
    /// Everything becomes a part of the pages, but for signatures, which vanish: they would look as if they held.
    void Flatten();

private:
    void ReadPages();
    void CleanWidgets(IDictionary& page);
    /// Notes what is broken.
    void CheckField(IDictionary& field);
    IDictionary* FindPage(const IDictionary& widget) const;
    void PlaceSignature(IDictionary& field);

    CDocProps& properties_;
    ISmartPtr<IFormFieldsEx> form_;
    std::vector<IDictionary*> pages_;
    /// With the pages that list them, whatever they say themselves.
    std::unordered_map<const IDictionary*, IDictionary*> widgets_;
    std::unordered_set<const IDictionary*> fields_;
    /// Fields and widgets. All go at once, since forms have thousands.
    AnnotSet broken_;
};

} // namespace QV::PDF
