/*
 * Joins the system clipboard with the text editor that has the input, or with the canvas's
 * highlighted text when nothing is selected in an editor. Pasting has two halves: Paste asks the
 * clipboard for text and sets is_pasting_, and the answer comes to OnClipboardText, which inserts
 * it into the current editor. Changing the editor withdraws a request that is still open. Paste,
 * Copy and Cut ask the matching Can method themselves, so OnKey can call them without a check.
 */
#include "viewer/window/WindowClipboard.h"

#include "graphics/appearance/controls/TextEditor.h"
#include "platform/Log.h"
#include "system/Module.h"

namespace QV::Viewer {

/// Nobody types more than that into a field.
constexpr std::uint32_t LongestPastedText = 51200;

/// Null without a screen.
static OS::IClipboard* GetSystemClipboard()
{
    const auto* module = OS::OpenModule<OS::WindowModule>();
    return module ? module->get_clipboard() : nullptr;
}

CWindowClipboard::~CWindowClipboard()
{
    // The clipboard was given this object as its reader, so an open request has to be withdrawn
    // before the object goes.
    SetEditor(nullptr);
}

void CWindowClipboard::SetEditor(IRichTextEditor* editor)
{
    editor_ = editor;
    // Setting the same editor again also drops an open request.
    if (!std::exchange(is_pasting_, false)) return;
    if (OS::IClipboard* clipboard = GetSystemClipboard()) clipboard->ForgetReader(*this);
}

bool CWindowClipboard::HasSelection() const
{
    return editor_ && editor_->GetSelection(false);
}

bool CWindowClipboard::CanPaste() const
{
    if (!editor_ || !editor_->CanEdit()) return false;
    const OS::IClipboard* clipboard = GetSystemClipboard();
    return clipboard && clipboard->HasText();
}

bool CWindowClipboard::CanCopy() const
{
    // A selection decides alone: if its editor forbids copying, the highlight isn't offered
    // instead.
    if (HasSelection()) return editor_->CanCopy();
    return canvas_.GetHighlightKind() == HighlightKind::Text;
}

bool CWindowClipboard::CanCut() const
{
    return HasSelection() && editor_->CanCopy() && editor_->CanEdit();
}

void CWindowClipboard::Paste()
{
    if (!CanPaste()) return;
    // Set before the call, so that an answer from within ReadText would still clear it.
    is_pasting_ = true;
    GetSystemClipboard()->ReadText(*this, LongestPastedText);
}

void CWindowClipboard::OnClipboardText(std::u16string_view text)
{
    is_pasting_ = false;
    text = text.substr(0, text.find(u'\0'));
    if (text.size() > LongestPastedText) {
        text = text.substr(0, LongestPastedText);
        // The cut may split a surrogate pair: 0xD83D & 0xFC00 is 0xD800, so this first half goes
        // too and 51199 units stay.
        const bool ends_in_half = (text.back() & 0xFC00) == 0xD800;
        if (ends_in_half) text.remove_suffix(1);
    }
    if (!editor_ || text.empty()) return;
    // The editor belongs to its control, which the host may end when it hears of the text.
    const ISmartPtr<IRefObject> control(canvas_.GetHighlight());
    try {
        editor_->InsertText(text);
    } catch (const std::exception& error) {
        Log::WriteLine(2, "Pasting failed ", error.what());
    }
}

/// Line ends as other programs expect them.
static std::u16string WithLineFeeds(std::u16string_view text)
{
    std::u16string result;
    for (std::size_t index = 0; index < text.size(); ++index) {
        result += text[index];
        // "a\rb" becomes "a\r\nb", while "a\r\nb" stays as it is.
        const bool has_line_feed = index + 1 < text.size() && text[index + 1] == u'\n';
        if (text[index] == u'\r' && !has_line_feed) result += u'\n';
    }
    return result;
}

void CWindowClipboard::Copy()
{
    if (!CanCopy()) return;
    OS::IClipboard* clipboard = GetSystemClipboard();
    if (!clipboard) return;
    if (HasSelection()) {
        clipboard->SetText(WithLineFeeds(editor_->GetSelectedText()));
    } else if (const std::optional<std::u16string> text = canvas_.GetHighlightText()) {
        clipboard->SetText(*text);
    }
}

bool CWindowClipboard::Cut()
{
    if (!CanCut()) return false;
    Copy();
    // Holds the control during the deletion, for the same reason as in OnClipboardText.
    const ISmartPtr<IRefObject> control(canvas_.GetHighlight());
    editor_->DeleteSelection();
    return true;
}

bool CWindowClipboard::OnKey(std::uint32_t key, std::uint32_t flags, const std::function<void()>& announce_text)
{
    if (!is_enabled_ || (flags & KeyFlag::Alt)) return false;
    const bool has_control = flags & KeyFlag::Control;
    const bool has_shift = flags & KeyFlag::Shift;
    // Exactly one of the two must be down: Control+Insert copies, Shift+Insert pastes.
    if (has_control == has_shift) return false;
    if (has_control && (key == 'C' || key == Key::Insert))
        Copy();
    else if (has_control ? key == 'X' : key == Key::Delete)
        Cut();
    else if (has_control ? key == 'V' : key == Key::Insert)
        announce_text(), Paste();
    else
        return false;
    // The key counts as handled even if there was nothing to copy, cut or paste.
    return true;
}

} // namespace QV::Viewer
