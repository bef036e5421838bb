// Forms without what nobody sees of them, or without fields at all.
#pragma once

#include "pdf/core/DocProps.h"
#include "pdf/forms/Forms.h"

#include <unordered_set>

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
    void CleanField(IDictionary& field);
    void PlaceSignature(IDictionary& field);

    CDocProps& properties_;
    ISmartPtr<IFormFieldsEx> form_;
    std::vector<IDictionary*> pages_;
    /// By the pages that list them, whatever they say themselves.
    std::unordered_set<const IDictionary*> widgets_;
    std::unordered_set<const IDictionary*> fields_;
};

} // namespace QV::PDF
