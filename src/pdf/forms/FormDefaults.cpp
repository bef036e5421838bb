// What forms and widgets begin with.
#include "pdf/annots/AnnotDesign.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/DocProps.h"
#include "pdf/forms/FormFields.h"

namespace QV::PDF {

static void AddStandardFont(IDictionary& fonts, std::string_view name, std::string_view font, std::string_view encoding)
{
    if (fonts.Get(name)) return;
    CObjectStorage& storage = fonts.GetFactory();
    IDictionary& entry = *storage.MakeDictionary();
    entry.Set("Type", storage.MakeName("Font"));
    entry.Set("Subtype", storage.MakeName("Type1"));
    entry.Set("BaseFont", storage.MakeName(font));
    if (!encoding.empty()) entry.Set("Encoding", storage.MakeName(encoding));
    fonts.Set(name, storage.MakeReference(&entry));
}

void EnsureFormDefaults(IDictionary& form)
{
    IDictionary& fonts = EnsureDictionary(EnsureDictionary(form, "DR", false), "Font", false);
    if (form.Get("DA")) return;
    form.Set("DA", form.GetFactory().MakeString("/Helv 0 Tf 0 g "));
    AddStandardFont(fonts, "Helv", "Helvetica", "WinAnsiEncoding");
    AddStandardFont(fonts, "ZaDb", "ZapfDingbats", {});
}

void InitWidgetDefaults(IDictionary& widget)
{
    const FieldType type = GetFieldType(widget);
    if (type == FieldType::Signature) return;
    CObjectStorage& storage = widget.GetFactory();
    widget.Set("F", storage.MakeNumber(AnnotFlag::Print));
    const bool is_button = type == FieldType::Button;
    const bool is_push_button = is_button && GetButtonType(widget) == ButtonType::Push;
    const bool has_symbol = is_button && !is_push_button;
    widget.Set("DA", storage.MakeString(has_symbol ? "/ZaDb 0 Tf 0 g" : "/Helv 12 Tf 0 g"));
    const auto design = MakeRef<CAnnotDesign>(widget);
    constexpr float button_gray = 0.75293f;
    if (type != FieldType::Text) design->SetBackgroundColor({ColorKind::Gray, {is_push_button ? button_gray : 1}});
    if (is_button) design->SetBorderColor({ColorKind::Gray, {0}});
    if (has_symbol) widget.Set("AS", storage.MakeName("Off"));
}

} // namespace QV::PDF
