#include "Refusals.h"

#include "base/Unicode.h"
#include "pdf/forms/Fields.h"

#include <algorithm>

namespace Host {

using namespace QV;

/// The bar has one line.
static std::string Quote(std::u16string text)
{
    for (char16_t& letter : text) letter = std::max(letter, u' ');
    return '"' + ToUtf8(text) + '"';
}

bool CRefusals::Note(const IDocFieldEventEx& event)
{
    // A value that can't be formatted is stored all the same.
    if (event.GetEventKind() != FieldEvent::Keystroke) return false;
    const ISmartPtr<PDF::IFormField> field = event.GetField();
    const std::u16string name = field->GetFullName().value_or(u"");
    if (!event.IsRejected()) return sentences_.erase(name) > 0;
    const std::u16string label = field->GetAlternateName().value_or(u"");
    const auto* text = QueryInterface<PDF::IFieldText>(field.Get());
    sentences_[name] = "The field " + Quote(label.empty() ? name : label) + " has refused " +
                       (text && text->IsPassword() ? "the password" : Quote(event.GetValue()));
    ++count_;
    return true;
}

std::string CRefusals::AppendTo(std::string message) const
{
    for (const auto& [name, sentence] : sentences_) message += (message.empty() ? "" : ". ") + sentence;
    return message;
}

} // namespace Host
