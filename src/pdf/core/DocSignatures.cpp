/*
 * Lists the signatures of a document by walking its form fields from "Fields" in the catalog's
 * "AcroForm" down through "Kids". A field of type "Sig" with a dictionary as its value gives one
 * signature, placed before those of its kids. Without a form the list is empty.
 */
#include "base/Guards.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Limits.h"
#include "pdf/core/Signature.h"

namespace QV::PDF {

namespace {

/// Walks the tree of form fields, of which only the leaves have values.
class CSignatureCollector {
public:
    void Collect(IArray* fields, std::string_view type)
    {
        const CDepthGuard guard(depth_, Limits::ParseDepth);
        for (std::uint32_t index = 0; fields && index < fields->GetCount(); ++index) {
            IDictionary* field = fields->GetDictionary(index);
            // A field met before is skipped, so kids that lead back to an ancestor can't keep the
            // walk going, and no field is listed twice.
            if (!field || !visited_.Enter(field)) continue;
            const std::string_view own = field->GetNameValue("FT");
            // The type is inherited: below a parent with "Sig", a kid without "FT" is taken as
            // "Sig" too, while one with "Tx" is not.
            const std::string_view field_type = own.empty() ? type : own;
            IDictionary* value = field_type == "Sig" ? field->GetDictionary("V") : nullptr;
            if (value) signatures_.push_back(CSignature::FromObject(value, field));
            Collect(field->GetArray("Kids"), field_type);
        }
    }
    // Moves the list out, so a collector serves for one walk.
    std::vector<ISmartPtr<ISignature>> Take() { return std::move(signatures_); }

private:
    std::vector<ISmartPtr<ISignature>> signatures_;
    CVisitedSet<IDictionary*> visited_;
    std::uint32_t depth_ = 0;
};

} // namespace

std::vector<ISmartPtr<ISignature>> CDocProps::GetSignatures()
{
    CSignatureCollector collector;
    if (IDictionary* form = GetCatalog().GetDictionary("AcroForm")) collector.Collect(form->GetArray("Fields"), {});
    return collector.Take();
}

} // namespace QV::PDF
