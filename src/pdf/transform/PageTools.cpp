// What pages do with their content as a whole.
#include "pdf/content/Page.h"
#include "pdf/content/redaction/AreaEraser.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/transform/LayerFlattener.h"
#include "pdf/transform/TextReplacer.h"
#include "pdf/transform/cleaning/KindEraser.h"

namespace QV::PDF {

using namespace Content;

/// Undone in one step. `change` gets the content and answers whether it is another one now.
bool CPage::ChangeContent(const std::function<bool(const ISmartPtr<CContentStream>& content)>& change)
{
    const ISmartPtr<CContentStream> content = GetContentStream();
    // What could not be read would be lost.
    if (!content->IsValid()) ThrowError(Error::InvalidFormat);
    FlushUnrecorded();
    if (!change(content)) return false;
    Flush();
    DropObjects();
    return true;
}

bool CPage::RemoveContent(std::uint32_t kinds)
{
    if (!kinds) ThrowError(Error::InvalidUse);
    bool has_changed = false;
    if (kinds & ContentKind::Outside) {
        const ISmartPtr<CContentStream> content = GetContentStream();
        if (!content->IsValid()) ThrowError(Error::InvalidFormat);
        FlushUnrecorded();
        CAreaEraser eraser(GetService(), GetBoxRect());
        eraser.Examine(GetObject(), content, GetResourceDictionary(), {});
        has_changed = eraser.Erase(GetObject());
        DropObjects();
    }
    return ChangeContent([&](const ISmartPtr<CContentStream>& content) {
               return CKindEraser(kinds, GetBoxRect()).RemoveContent(content, GetObject(), GetResourceDictionary());
           }) ||
           has_changed;
}

bool CPage::FlattenLayers(bool keep_visible, bool remove_hidden, IDictionary* target)
{
    CLayerFlattener flattener(keep_visible, remove_hidden, target);
    const bool has_changed = ChangeContent([&](const ISmartPtr<CContentStream>& content) {
        return flattener.Flatten(content, GetObject(), GetResourceDictionary());
    });
    // Nobody must believe that what was hidden is gone.
    if (remove_hidden && !flattener.IsWhole()) ThrowError(Error::InvalidFormat);
    return has_changed;
}

bool CPage::ReplaceText(std::uint32_t first, std::uint32_t end, std::u16string_view text, std::uint32_t options,
                        bool allow_other_font)
{
    if (first > end) ThrowError(Error::InvalidParam);
    return ChangeContent([&](const ISmartPtr<CContentStream>& content) {
        const ExtractedText found = ExtractText(options, u"?");
        CTextReplacer replacer(found, first, end);
        if (!replacer.GetLevel()) return false;
        const ISmartPtr<IXOFormEx> form = CXOForm::FromObject(As<IStreamObject>(replacer.GetLevel()->owner));
        const ISmartPtr<CContentStream> changed = form ? form->GetContentStream() : content;
        if (!replacer.Replace(*changed, GetService(), text, allow_other_font)) return false;
        changed->SetModified(true);
        if (form) QueryInterface<IDocObject>(form.Get())->Flush();
        return true;
    });
}

} // namespace QV::PDF
