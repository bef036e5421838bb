// What pages do with their content as a whole.
#include "base/Scripts.h"
#include "pdf/content/Page.h"
#include "pdf/content/interpreter/ContentRewriter.h"
#include "pdf/content/pages/OwnCopies.h"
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

namespace {

/// The forms around some text of a page. Those that something else shows as well, here or on other pages, are copied.
class CFormsOfText {
public:
    CFormsOfText(const ExtractedText& text, const std::vector<FormCall>& calls) : calls_(calls)
    {
        bool is_copy = false;
        for (const FormCall& call : calls) {
            ISmartPtr<IXOFormEx> form = CXOForm::FromObject(call.form);
            is_copy = is_copy || IsShownElsewhere(text, call);
            forms_.push_back(is_copy ? form->CopyTo(call.form->GetOwner()) : form);
        }
    }

    /// The innermost one.
    IXOFormEx& GetForm() const { return *forms_.back(); }
    /// Each copy is shown in the place of its original from now on.
    void Show(IDictionary& page, CContentStream& content, IDictionary* resources) const
    {
        for (std::size_t index = forms_.size(); index-- > 0;) {
            IStreamObject& form = forms_[index]->GetStream();
            QueryInterface<IDocObject>(forms_[index].Get())->Flush();
            if (&form == calls_[index].form) continue;
            const ISmartPtr<CContentStream> around =
                index ? forms_[index - 1]->GetContentStream() : ISmartPtr<CContentStream>(&content);
            IDictionary& owner = index ? forms_[index - 1]->GetStream() : page;
            around->Add<Operator_Do>(AddResource(owner, resources, Resource::XObject, form));
            std::vector<IOperator*>& operators = around->GetOperators();
            operators[calls_[index].op] = operators.back();
            operators.pop_back();
            around->SetModified(true);
        }
    }

private:
    static bool IsShownElsewhere(const ExtractedText& text, const FormCall& call)
    {
        const auto is_other = [&](const FormCall& one) { return one.form == call.form && one.entry != call.entry; };
        return IsSharedByPages(*call.form) || std::ranges::any_of(text.levels, [&](const TextLevel& level) {
                   return std::ranges::any_of(level.calls, is_other);
               });
    }

    const std::vector<FormCall>& calls_;
    std::vector<ISmartPtr<IXOFormEx>> forms_;
};

/// The part of a replacement that changes something. The letters around it keep their gaps, by which fonts with wrong
/// widths are set. Other scripts than European ones are shaped word by word, and stay whole.
struct SReplacement {
    std::uint32_t first, end;
    std::u16string_view text;

    void Narrow(std::u16string_view page_text)
    {
        const auto is_shaped = [](char16_t unit) { return unit >= Scripts::EndOfEuropean; };
        if (end > page_text.size()) return;
        std::u16string_view old = page_text.substr(first, end - first);
        if (old != text && (std::ranges::any_of(old, is_shaped) || std::ranges::any_of(text, is_shaped))) return;
        for (; !old.empty() && !text.empty() && old.front() == text.front(); ++first) {
            old.remove_prefix(1);
            text.remove_prefix(1);
        }
        for (; !old.empty() && !text.empty() && old.back() == text.back(); --end) {
            old.remove_suffix(1);
            text.remove_suffix(1);
        }
    }
    bool IsEmpty() const { return first == end && text.empty(); }
};

} // namespace

bool CPage::ReplaceText(std::uint32_t first, std::uint32_t end, std::u16string_view text, std::uint32_t options,
                        bool allow_other_font)
{
    if (first > end) ThrowError(Error::InvalidParam);
    return ChangeContent([&](const ISmartPtr<CContentStream>& content) {
        const ExtractedText found = ExtractText(options, u"?");
        const auto replace = [&](const SReplacement& part, bool may_have_other_font) {
            CTextReplacer replacer(found, part.first, part.end);
            const TextLevel* level = replacer.GetLevel();
            // Drawings of glyphs belong to a font.
            if (!level || std::ranges::count(level->calls, nullptr, &FormCall::form)) return false;
            ContentLevel place = *level;
            ISmartPtr<CContentStream> changed = content;
            const CFormsOfText forms(found, level->calls);
            if (!level->calls.empty()) {
                IStreamObject& form = forms.GetForm().GetStream();
                changed = forms.GetForm().GetContentStream();
                place.owner = &form;
                if (IDictionary* own = form.GetDictionary("Resources")) place.resources = own;
            }
            // That is how people search.
            const bool visible_only = options & TextOption::ShownLayers;
            if (!replacer.Replace(*changed, place, part.text, may_have_other_font, visible_only)) return false;
            changed->SetModified(true);
            forms.Show(GetObject(), *content, GetResourceDictionary());
            return true;
        };
        const SReplacement whole{first, end, text};
        SReplacement part = whole;
        part.Narrow(found.text);
        if (part.IsEmpty() && first < end) return true;
        // A word gets another font as a whole.
        return (part.first < part.end && replace(part, false)) || replace(whole, allow_other_font);
    });
}

} // namespace QV::PDF
