// What edits do to a text, and what the viewer hears of them.
#include "base/Unicode.h"
#include "content/RichContent.h"
#include "graphics/appearance/Notes.h"
#include "pdf/annots/Annots.h"
#include "pdf/annots/building/BoxText.h"
#include "pdf/core/objects/DocObject.h"
#include "platform/Log.h"
#include "platform/documents/Undo.h"
#include "platform/text/TextHelpers.h"
#include "viewer/tools/controls/EditedRichText.h"

namespace QV::Controls {

using Viewer::TextRange;
namespace TextOperation = Viewer::TextOperation;

/// Null for everything else.
static ISmartPtr<Content::IObjectTrunk> GetPageText(IRefObject* source)
{
    // Both steps have to succeed: the source must be a trunk, and the object in it must be a text.
    const auto trunk = QueryInterface<Content::IObjectTrunk>(ISmartPtr(source));
    const Content::IRichObject* object = trunk ? trunk->GetObject() : nullptr;
    return object && object->GetType() == Content::ObjectType::Text ? trunk : nullptr;
}

/// What is done to a text of the page in one go is undone in one go. Null where nobody records it.
static ISmartPtr<Viewer::IUndoTransaction> BeginStep(IRefObject* source)
{
    // Goes from the text to its root content and from there to the undo stack; a gap anywhere on
    // the way gives null, and the edit goes on without a transaction.
    const ISmartPtr<Content::IObjectTrunk> text = GetPageText(source);
    const auto content = QueryInterface<Content::CRichContent>(text ? text->GetRootContent() : nullptr);
    Viewer::IUndoStack* stack = content ? content->GetUndoStack() : nullptr;
    return stack ? stack->BeginTransaction() : nullptr;
}

CTextEditor::CTextEditor(const TextRules& rules, IRefObject* source)
    : rules_(rules),
      source_(source),
      is_direct_(GetPageText(source) != nullptr)
{
    if (auto* object = QueryInterface<PDF::IDocObject>(source))
        document_ = object->GetObject().GetOwner().weak_from_this();
    if (const std::shared_ptr<PDF::IDOMService> document = document_.lock())
        faces_ = MakeRef<PDF::CDocumentFaces>(*document, rules.face.value_or(SFontChoice()), rules.document_font);
    // For a text object the layout comes from the object and text_ is only a copy of what it
    // holds, so it is read back after each change.
    if (!is_direct_) return;
    layout_ = CreateRichContentTextLayout(GetPageText(source));
    text_ = layout_->GetText();
}

CTextEditor::~CTextEditor()
{
    // Others may still hold the face by reference, so it has to let go of the editor before that
    // is gone.
    if (face_) static_cast<CEditedRichText&>(*face_).Detach();
    if (!is_focused_ || !events_) return;
    Viewer::TextEditorEvent event(nullptr);
    // An exception that left the destructor would end the program, so it is logged instead.
    try {
        events_->OnEvent(event);
    } catch (const std::exception& error) {
        Log::WriteLine(2, "The host fails over the end of an editor: ", error.what());
    }
}

XHTML::IRichText* CTextEditor::GetRichText()
{
    if (!model_) return nullptr;
    // Made on first use and kept, so that later calls return the same object.
    if (!face_) face_ = MakeRef<CEditedRichText>(*this);
    return face_.Get();
}

ISmartPtr<PDF::IAnnot> CTextEditor::GetAnnotation() const
{
    return QueryInterface<PDF::IAnnot>(ISmartPtr(source_));
}

ISmartPtr<Viewer::IDynNote> CTextEditor::GetDynNote() const
{
    return QueryInterface<Viewer::IDynNote>(ISmartPtr(source_));
}

void CTextEditor::SetRules(const TextRules& rules)
{
    // Compared before the assignment, as afterwards both would be equal.
    const bool wraps_otherwise = rules.wraps != rules_.wraps;
    rules_ = rules;
    if (!layout_ || !wraps_otherwise) return;
    layout_->SetMultiline(rules_.wraps);
    AnnounceChange();
}

bool CTextEditor::Announce(std::uint32_t operation, std::u16string text)
{
    // Without a viewer nobody can refuse, so the edit goes ahead.
    if (!events_) return true;
    Viewer::TextEditEvent event(operation, *this, std::move(text));
    events_->OnEvent(event);
    // The handler may have shortened the text, and the positions must not point behind its end
    // when the caller goes on.
    LimitPositions();
    return !event.IsCancelled();
}

void CTextEditor::AnnounceChange()
{
    if (!events_) return;
    Viewer::ViewerEvent event(Viewer::EventCode::Overlay);
    events_->OnEvent(event);
}

/// The document counts as changed before the text is written into it: hosts ask whether anything would be lost.
void CTextEditor::MarkModified()
{
    is_modified_ = true;
    if (const std::shared_ptr<PDF::IDOMService> document = document_.lock()) document->SetModified();
}

void CTextEditor::LimitPositions()
{
    for (std::uint32_t* position : {&caret_, &anchor_, &end_}) *position = std::min(*position, GetTextLength());
}

void CTextEditor::MoveTo(std::uint32_t caret, std::uint32_t anchor, std::uint32_t end)
{
    // Dropped even when the caret stays where it is; who needs the flag has to set it after the
    // move.
    follows_letter_ = false;
    if (anchor == Keep) anchor = anchor_;
    if (end == Keep) end = end_;
    // Nothing is announced for a move to the same place. The answer of the host is ignored below,
    // so a move can't be refused.
    if (caret == caret_ && anchor == anchor_ && end == end_) return;
    caret_ = caret;
    anchor_ = anchor;
    end_ = end;
    Announce(TextOperation::Move);
}

void CTextEditor::SetCaretPos(std::uint32_t position)
{
    // Handlers may let go of the control during the announcement; this reference keeps it, and the
    // editor in it, until the method is done.
    const auto hold = HoldControl();
    if (position > GetTextLength()) ThrowError(Error::OutOfRange);
    MoveTo(position);
    AnnounceChange();
}

void CTextEditor::SetSelection(const TextRange& range)
{
    const auto hold = HoldControl();
    if (range.start > range.end || range.end > GetTextLength()) ThrowError(Error::OutOfRange);
    MoveTo(range.end, range.start, range.end);
    AnnounceChange();
}

void CTextEditor::ClearSelection()
{
    const auto hold = HoldControl();
    MoveTo(caret_);
    AnnounceChange();
}

/// In another text: before what stood behind the place, or else behind as much of what stood before it as is left.
static std::uint32_t FollowPlace(std::uint32_t position, std::u16string_view before, std::u16string_view after)
{
    // With the place at 2 in "abcd", the text behind it is "cd". In "abXcd" that is still the end,
    // so the place becomes 5 - 2 = 3. In "aX" it is not, and only "a" agrees from the start, so
    // the place becomes 1.
    const std::u16string_view behind = before.substr(position);
    if (after.ends_with(behind)) return std::uint32_t(after.size() - behind.size());
    const auto same_end = std::mismatch(before.begin(), before.begin() + position, after.begin(), after.end()).first;
    return std::uint32_t(same_end - before.begin());
}

void CTextEditor::SetText(std::u16string_view text, CaretStart start)
{
    const std::u16string before = std::exchange(text_, std::u16string(text));
    if (start == CaretStart::Same) {
        if (before == text_) return;
        // Each position is followed on its own, so a selection can grow or shrink with the text
        // between its ends.
        for (std::uint32_t* position : {&caret_, &anchor_, &end_}) *position = FollowPlace(*position, before, text_);
        return;
    }
    // Begin puts all three positions at 0 and End puts them at the length. SelectAll has the
    // anchor at 0 and the caret at the end.
    caret_ = end_ = start == CaretStart::Begin ? 0 : GetTextLength();
    anchor_ = start == CaretStart::End ? end_ : 0;
}

void CTextEditor::ReplaceAll(std::u16string_view text)
{
    SetText(text, CaretStart::SelectAll);
    RefreshLayout();
    MarkModified();
}

void CTextEditor::InsertText(std::u16string_view text)
{
    const auto hold = HoldControl();
    if (TypeText(text, false)) AnnounceChange();
}

void CTextEditor::DeleteSelection()
{
    const auto hold = HoldControl();
    // The selection has to fit the current text of the object before it is deleted; TypeText does
    // the same for itself.
    ReadObject();
    if (DeleteSelected()) AnnounceChange();
}

std::u16string CTextEditor::GetSelectedText() const
{
    const std::uint32_t start = GetSelectionStart(), end = GetSelectionEnd();
    return is_direct_ ? layout_->GetRangeText(start, end) : text_.substr(start, end - start);
}

std::vector<CTextEditor::Piece> CTextEditor::GetPieces(const TextRange& range) const
{
    std::vector<Piece> pieces;
    for (std::uint32_t position = range.start; position < range.end; ++position) {
        const XHTML::RichTextStylePtr style = model_ ? model_->GetStyleAt(position) : nullptr;
        // A new piece starts where the style changes, so putting the pieces back in order restores
        // text and formatting. Without a model there is one piece with no style.
        if (pieces.empty() || pieces.back().style != style) pieces.push_back({{}, style});
        pieces.back().text += text_[position];
    }
    return pieces;
}

void CTextEditor::Insert(std::uint32_t position, std::u16string_view text, const XHTML::RichTextStylePtr& style)
{
    if (is_direct_) {
        layout_->InsertText(position, ReplaceLineEnds(text));
        // The layout gets the text with its line ends replaced, so the copy is fetched from there
        // and not put together here.
        text_ = layout_->GetText();
        return;
    }
    if (model_) model_->InsertText(position, text, style);
    text_.insert(position, text);
}

void CTextEditor::Remove(std::uint32_t position, std::uint32_t count)
{
    if (count == 0) return;
    if (is_direct_) {
        layout_->DeleteText(position, count);
        text_ = layout_->GetText();
        // The length that is left is known only after reading back, so the positions are limited
        // here.
        return LimitPositions();
    }
    if (model_) model_->Delete(position, count);
    text_.erase(position, count);
}

void CTextEditor::ReadObject()
{
    if (!is_direct_) return;
    layout_->Refresh();
    // Caret and selection follow their surroundings through a change made elsewhere.
    SetText(layout_->GetText(), CaretStart::Same);
}

/// As much as the longest text leaves room for, when `replaced` units go.
std::u16string CTextEditor::FitLength(const std::u16string& text, std::uint32_t replaced) const
{
    const std::uint32_t kept = GetTextLength() - replaced;
    // With a limit of 10, a text of 8 and 3 units replaced, 5 are kept and 5 more fit. The minimum
    // keeps the unsigned difference from wrapping when the text is already longer than the limit.
    const std::size_t room = rules_.largest_length - std::min(kept, rules_.largest_length);
    if (text.size() <= room) return text;
    // A cut behind the first half of a surrogate pair would leave half a character, so that half
    // goes too: with room for 3 and such a half at index 2, 2 units remain.
    const bool cuts_pair = room > 0 && text[room - 1] >= 0xD800 && text[room - 1] < 0xDC00;
    return text.substr(0, cuts_pair ? room - 1 : room);
}

bool CTextEditor::TypeText(std::u16string_view typed, bool keeps_breaks)
{
    if (rules_.is_read_only) return false;
    ReadObject();
    std::u16string text(typed);
    if (!keeps_breaks && rules_.is_multiline) text = ReplaceLineEnds(text, u"\r");
    // A single line loses its breaks: "a\r\nb" becomes "ab".
    if (!rules_.is_multiline) std::erase_if(text, [](char16_t unit) { return unit == '\r' || unit == '\n'; });
    if (rules_.mask) {
        // The mask judges the text as it will be without the selection, and its answer is the
        // number of units that stay.
        std::u16string kept = text_;
        kept.erase(GetSelectionStart(), GetSelectionEnd() - GetSelectionStart());
        text.resize(rules_.mask->AcceptInsert(kept, text, GetSelectionStart()));
    }
    // Caret and selection are read only after this, since the host may change them while it is
    // told.
    if (text.empty() || !Announce(TextOperation::Insert, text)) return false;

    const std::uint32_t next = caret_ + std::uint32_t(text.size());
    // A mask with places is typed over rather than pushed along: in "1234" with the caret at 1, a
    // "9" first selects the "2" and then replaces it, giving "1934".
    if (rules_.mask && rules_.mask->HasPlaces() && anchor_ == end_ && next <= GetTextLength())
        MoveTo(caret_, caret_, next);
    const TextRange selected{GetSelectionStart(), GetSelectionEnd()};
    // Checked before anything is deleted, so that a selection isn't lost for text that has no room
    // at all.
    if (FitLength(text, selected.end - selected.start).empty()) return false;
    // A font size below 1 makes the letters shrink to the box, so there typing is never taken
    // back.
    const bool may_be_refused = rules_.is_limited_to_box && rules_.font_size >= 1 && !is_direct_;
    std::vector<Piece> replaced = may_be_refused ? GetPieces(selected) : std::vector<Piece>();
    // Saved before the selection goes, because deleting it sets the flag.
    const bool was_modified = is_modified_;
    // Stays open until the method returns, so the deletion and the insertion become one step.
    const ISmartPtr<Viewer::IUndoTransaction> step = BeginStep(source_);
    // A host that refuses this keeps the selected text, and what was typed stands beside it.
    const bool replaces = DeleteSelected();
    if (!replaces) replaced.clear();
    // Measured again, because the selection may still be there and the host may have changed the
    // text.
    const std::u16string fitting = FitLength(text, 0);
    // The selection may be gone even though nothing is inserted, and the caller then has to
    // announce the change.
    if (fitting.empty()) return replaces;

    const std::uint32_t position = caret_, length = std::uint32_t(fitting.size());
    Insert(position, fitting, nullptr);
    // The layout must be refreshed after each insertion, so that call stands first; its answer
    // matters only where typing can be taken back.
    if (RefreshLayout() && may_be_refused) {
        // Takes the typing back. With "bc" selected in "abcd" and "X" typed, "aXd" is too large:
        // "X" goes, "bc" returns at 1 with its styles, and 1 to 3 is selected again.
        Remove(position, length);
        std::uint32_t end = position;
        for (const Piece& piece : replaced) {
            Insert(end, piece.text, piece.style);
            end += std::uint32_t(piece.text.size());
        }
        RefreshLayout();
        is_modified_ = was_modified;
        MoveTo(end, position, end);
        return false;
    }
    MarkModified();
    MoveTo(position + length);
    // Has to follow MoveTo, which clears it.
    follows_letter_ = true;
    return true;
}

bool CTextEditor::DeleteSelected()
{
    if (rules_.is_read_only || anchor_ == end_ || !Announce(TextOperation::Delete)) return false;
    const TextRange range{GetSelectionStart(), GetSelectionEnd()};
    // The host may have collapsed the selection while it was told, so the range is read and tested
    // anew.
    if (range.start == range.end) return false;
    Remove(range.start, range.end - range.start);
    RefreshLayout();
    MarkModified();
    MoveTo(range.start);
    return true;
}

bool CTextEditor::DeleteCharacter(bool backward)
{
    if (rules_.is_read_only) return false;
    if (anchor_ != end_) return DeleteSelected();
    if (backward ? caret_ == 0 : caret_ == GetTextLength()) return false;
    if (!Announce(backward ? TextOperation::Backspace : TextOperation::Delete)) return false;
    // Tested a second time because the announcement can move the caret or change the text;
    // FindCharacter needs a valid index.
    if (backward ? caret_ == 0 : caret_ == GetTextLength()) return false;
    // Going backward, the unit before the caret names the character, and all of that character
    // goes, such as a letter with its combining accent.
    const TextRange character = FindCharacter(backward ? caret_ - 1 : caret_);
    Remove(character.start, character.end - character.start);
    RefreshLayout();
    MarkModified();
    MoveTo(character.start);
    return true;
}

void CTextEditor::PadEmptyLines()
{
    if (!model_) return;
    for (std::uint32_t position = 0; position < GetTextLength(); ++position) {
        const bool is_empty_line = text_[position] == '\r' && (position == 0 || text_[position - 1] == '\r');
        // The position steps over the new blank and the loop then over the break, so no line is
        // padded twice: "\r\ra" becomes " \r \ra".
        if (is_empty_line) Insert(position++, u" ", nullptr);
    }
}

void ReplaceText(XHTML::IRichText& model, std::u16string_view text)
{
    // The old text goes first, so the new one is inserted at 0 with no style of its own. An empty
    // model or an empty text skips its step.
    if (const std::uint32_t length = model.GetLength()) model.Delete(0, length);
    if (!text.empty()) model.InsertText(0, text, nullptr);
}

// Positions

static bool IsBreak(char16_t unit)
{
    return unit == '\r' || unit == '\n';
}

/// Asking for the boundaries of one paragraph is enough.
TextRange CTextEditor::FindCharacter(std::uint32_t position) const
{
    // A break is a character by itself and never joins its neighbours.
    if (IsBreak(text_[position])) return {position, position + 1};
    std::uint32_t first = position, end = position;
    while (first > 0 && !IsBreak(text_[first - 1])) --first;
    while (end < GetTextLength() && !IsBreak(text_[end])) ++end;
    // The boundaries count from the start of the paragraph: if that is 4, position 6 is entry 2.
    const std::vector<Text::Boundary> boundaries =
        Text::GetBoundaries(std::u16string_view(text_).substr(first, end - first));
    TextRange character{position, position + 1};
    while (character.start > first && !boundaries[character.start - first].begins_character) --character.start;
    while (character.end < end && !boundaries[character.end - first].begins_character) ++character.end;
    return character;
}

/// With the separators behind it, so that it reaches to the next word.
std::optional<TextRange> CTextEditor::FindWord(std::uint32_t position) const
{
    const auto is_word = [&](std::uint32_t index) { return !IsWordSeparator(text_[index]); };
    const auto is_gap = [&](std::uint32_t index) { return IsWordSeparator(text_[index]) && !IsBreak(text_[index]); };
    if (position >= GetTextLength()) return {};
    if (IsBreak(text_[position])) {
        // The end of a line belongs to its last word.
        if (position == 0 || IsBreak(text_[position - 1])) return {};
        --position;
    }
    // In "one two", positions 1 and 3 both give 0 to 4, the word with the blank behind it.
    TextRange word{position, position};
    while (word.end < GetTextLength() && is_word(word.end)) ++word.end;
    while (word.end < GetTextLength() && is_gap(word.end)) ++word.end;
    // Only a start within the gap goes back over it; from within a word, the gap before it belongs
    // to the word before.
    if (is_gap(position))
        while (word.start > 0 && is_gap(word.start - 1)) --word.start;
    while (word.start > 0 && is_word(word.start - 1)) --word.start;
    return word;
}

std::u16string CTextEditor::GetShownText() const
{
    // Has one sign for each code point, so a surrogate pair shows a single one.
    if (rules_.is_password) return std::u16string(ToShown(GetTextLength()), rules_.password_sign);
    if (rules_.mask) return rules_.mask->GetDisplayText(text_);
    std::u16string shown = text_;
    // Each control character is swapped for one blank, so positions in the shown text stay the
    // same as in the real one.
    for (char16_t& unit : shown)
        if (unit < ' ' && unit != '\r') unit = ' ';
    return shown;
}

std::uint32_t CTextEditor::ToShown(std::uint32_t position) const
{
    if (rules_.mask) return std::uint32_t(rules_.mask->TextToDisplay(text_, position));
    if (!rules_.is_password) return position;
    const auto is_second_half = [](char16_t unit) { return unit >= 0xDC00 && unit < 0xE000; };
    // Second halves of pairs have no sign of their own: behind a pair and an "a", position 3 is
    // shown as 2.
    return position - std::uint32_t(std::count_if(text_.begin(), text_.begin() + position, is_second_half));
}

std::uint32_t CTextEditor::FromShown(std::uint32_t position) const
{
    if (rules_.mask) return std::uint32_t(rules_.mask->DisplayToText(text_, position));
    if (!rules_.is_password) return position;
    std::size_t index = 0;
    while (position-- > 0 && index < text_.size()) NextCodePoint(text_, index);
    return std::uint32_t(index);
}

std::optional<TextRange> CTextEditor::GetSelection(bool as_shown) const
{
    if (anchor_ == end_) return {};
    // The ends come sorted, so the caller can't tell in which direction the text was selected.
    const TextRange range{GetSelectionStart(), GetSelectionEnd()};
    return as_shown ? TextRange{ToShown(range.start), ToShown(range.end)} : range;
}

} // namespace QV::Controls
