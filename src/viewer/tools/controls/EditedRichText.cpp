#include "viewer/tools/controls/EditedRichText.h"

#include "platform/text/TextHelpers.h"

namespace QV::Controls {

namespace TextOperation = Viewer::TextOperation;

CTextEditor& CEditedRichText::GetEditor() const
{
    if (!editor_ || !editor_->model_) ThrowError(Error::InvalidUse);
    return *editor_;
}

XHTML::IRichText& CEditedRichText::GetModel() const
{
    return *GetEditor().model_;
}

void CEditedRichText::SetStyle(std::uint32_t start, std::uint32_t count, const XHTML::RichTextStylePtr& style)
{
    CTextEditor& editor = GetEditor();
    if (editor.IsReadOnly()) return;
    editor.model_->SetStyle(start, count, style);
    editor.MarkModified();
    editor.RefreshLayout();
    editor.AnnounceChange();
}

void CEditedRichText::InsertText(std::uint32_t position, std::u16string_view text, const XHTML::RichTextStylePtr& style)
{
    if (text.empty()) ThrowError(Error::InvalidParam);
    Insert(position, ReplaceLineEnds(text, GetEditor().GetRules().is_multiline ? u"\r" : u" "), style);
}

void CEditedRichText::InsertParagraphBreak(std::uint32_t position)
{
    Insert(position, u"\r", nullptr);
}

void CEditedRichText::Insert(std::uint32_t position, const std::u16string& text, const XHTML::RichTextStylePtr& style)
{
    CTextEditor& editor = GetEditor();
    if (position > editor.GetTextLength()) ThrowError(Error::OutOfRange);
    if (editor.IsReadOnly() || !editor.Announce(TextOperation::Insert, text)) return;
    position = std::min(position, editor.GetTextLength());
    editor.Insert(position, text, style);
    editor.RefreshLayout();
    editor.MarkModified();
    const std::uint32_t length = std::uint32_t(text.size());
    const auto move = [&](std::uint32_t place) { return place > position ? place + length : place; };
    editor.MoveTo(move(editor.caret_), move(editor.anchor_), move(editor.end_));
    editor.AnnounceChange();
}

void CEditedRichText::Delete(std::uint32_t start, std::uint32_t count)
{
    CTextEditor& editor = GetEditor();
    const auto check = [&] {
        if (start >= editor.GetTextLength() || count > editor.GetTextLength() - start) ThrowError(Error::OutOfRange);
    };
    check();
    if (editor.IsReadOnly() || !editor.Announce(TextOperation::Delete)) return;
    check();
    editor.Remove(start, count);
    editor.RefreshLayout();
    editor.MarkModified();
    const auto move = [&](std::uint32_t place) {
        return place <= start ? place : std::max(place, start + count) - count;
    };
    editor.MoveTo(move(editor.caret_), move(editor.anchor_), move(editor.end_));
    editor.AnnounceChange();
}

} // namespace QV::Controls
