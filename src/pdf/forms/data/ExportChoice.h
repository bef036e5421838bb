// What of a document goes into form data.
#pragma once

#include "pdf/core/AnnotationTypes.h"
#include "pdf/forms/Forms.h"
#include "pdf/forms/data/FormData.h"

namespace QV::PDF {

class CDocProps;

/// The last field first. Without a list all that may be exported, but for push buttons. Code 0x4008 when the list names
/// a field that must have a value and has none.
std::vector<IDictionary*> ListExportedFields(CDocProps& document, IFieldsList* list, std::uint32_t flags);
/// The texts that a field stands for: several where several options are selected, none without a value.
std::vector<std::u16string> ReadExportedValues(IDictionary& field);
/// From the form down to the node: those that have a name.
std::vector<IDictionary*> ListNamedNodes(IDictionary& field);

struct SExportedAnnot {
    IDictionary* annotation;
    std::uint32_t page;
};
/// Of the kinds in `mask`, the lowest one of each page first, so that they lie on each other as before.
std::vector<SExportedAnnot> ListExportedAnnots(CDocProps& document, const SFormDataOptions& options,
                                               std::uint32_t mask);

/// Kinds that FDF holds; XFDF has sounds, too.
constexpr std::uint32_t ExportedAnnotTypes = AnnotationType::Markup & ~AnnotationType::Sound;
static_assert(ExportedAnnotTypes == 0x6017FFD);

/// While one lives, values that are set start no calculations. `Finish` runs them once.
class CImportedValues {
public:
    explicit CImportedValues(IFormFieldsEx& form);
    ~CImportedValues() { form_->SetAutoCalculateOn(was_on_); }
    CImportedValues(const CImportedValues&) = delete;
    CImportedValues& operator=(const CImportedValues&) = delete;

    /// Takes "V" and the like from a dictionary. Nothing happens for a name that no field has.
    void Set(std::u16string_view name, IDictionary& data);
    void Finish() { form_->RunCalculations(); }

private:
    const ISmartPtr<IFormFieldsEx> form_;
    const bool was_on_;
};

/// For a comment from form data that stands on its page. It gets a name of its own when it has none, or when the flags
/// of the import want that.
void FinishImportedAnnot(IDictionary& annotation, std::uint32_t flags);

} // namespace QV::PDF
