#include "pdf/transform/combining/FormFonts.h"

#include "pdf/annots/building/DefaultAppearance.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/objects/ObjectComparison.h"
#include "pdf/forms/Forms.h"

namespace QV::PDF {

CFormFonts::CFormFonts(IDOMService& source, IDOMService& target) : source_(source), target_(target) {}

std::string CFormFonts::Take(std::string_view appearance, CTreeCloner& cloner)
{
    return RenameFonts(appearance, [&](std::string_view name) {
        const auto known = names_.find(name);
        if (known != names_.end()) return known->second;
        return names_.emplace(name, TakeFont(name, cloner)).first->second;
    });
}

static IDictionary& GetFontsOfForm(IDOMService& service)
{
    const ISmartPtr<IFormFieldsEx> fields = service.GetDocProps().GetFormFields();
    IDictionary& form = QueryInterface<IDocObject>(fields.Get())->GetObject();
    service.GetDocProps().PlaceCollection(form);
    EnsureArray(form, "Fields");
    return EnsureDictionary(EnsureDictionary(form, "DR", false), "Font", false);
}

std::string CFormFonts::TakeFont(std::string_view name, CTreeCloner& cloner)
{
    const IDictionary* resources = source_.GetDocProps().GetFormDefaults().resources;
    const IDictionary* fonts = resources ? resources->GetDictionary("Font") : nullptr;
    IObject* font = fonts ? fonts->GetRaw(name) : nullptr;
    if (!font) return std::string(name);
    IDictionary& own_fonts = GetFontsOfForm(target_);
    std::string own_name(name);
    for (std::uint32_t number = 1; IObject* taken = own_fonts.GetRaw(own_name); ++number) {
        if (AreEqual(taken, font)) return own_name;
        own_name = std::string(name) + "_" + std::to_string(number);
    }
    own_fonts.Set(own_name, cloner.CloneValue(font));
    return own_name;
}

} // namespace QV::PDF
