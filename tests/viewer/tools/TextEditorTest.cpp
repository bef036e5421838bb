/*
 * Drives the text editor without a window, with a listener in place of the viewer that records
 * events and can refuse edits. Most tests go through Make, which sets text, host, focus and layout
 * in that order and then forgets the events so far; the others build the editor themselves because
 * they examine focus or edit text that belongs to a page. Places for clicks are taken from the
 * editor's own layout, so the tests don't depend on exact letter widths. Positions count UTF-16
 * units, which is why emoji and accents turn up so often.
 */
#include "viewer/tools/controls/TextEditor.h"

#include "platform/App.h"

#include "content/ContentTools.h"

#include <gtest/gtest.h>

using namespace QV;
using namespace QV::Controls;
namespace Key = Viewer::Key;
namespace KeyFlag = Viewer::KeyFlag;
namespace Pointer = Viewer::Pointer;

namespace {

/// The viewer, which writes down what it hears and refuses what it is told to.
class Listener final : public Viewer::IViewerEvents, public Viewer::ITextEditorHost {
public:
    // A "[" is written when an editor is announced and a "]" when there is none any more, and an
    // operation is written as its digit, so the string shows the order of both. Refusal comes
    // first, then the answer, which may change the editor in the middle of its edit.
    void OnEvent(Viewer::ViewerEvent& event) override
    {
        if (event.GetCode() == Viewer::EventCode::TextEditor)
            heard += static_cast<Viewer::TextEditorEvent&>(event).editor ? "[" : "]";
        if (event.GetCode() != Viewer::EventCode::TextEdit) return;
        const std::uint32_t operation = static_cast<Viewer::TextEditEvent&>(event).operation;
        heard += char('0' + operation);
        if (operation == refused) event.Cancel();
        if (answer) answer(operation);
    }
    void OnCaretChanged(bool) override { ++carets; }

    std::string heard;
    // The tests use 0 for refusing nothing.
    std::uint32_t refused = 0;
    int carets = 0;
    std::function<void(std::uint32_t)> answer;
};

class TextEditorTest : public testing::Test {
protected:
    void Make(const TextRules& rules, std::u16string_view text = {})
    {
        // Destroys an earlier editor before the new one is built, so a test may call Make
        // repeatedly. The null means that the editor keeps a text of its own instead of one from a
        // page.
        editor.emplace(rules, nullptr);
        editor->SetText(text, CTextEditor::CaretStart::End);
        editor->SetHost(&viewer);
        editor->SetFocus(true, &viewer);
        Place({0, 0, 200, 100});
        // Focus and layout have been reported by now. Tests hear only what they cause themselves.
        viewer.heard.clear();
    }
    void Place(const qv_rect& box) { editor->Layout({box, 0, 1, true, {}, look}); }
    InputResult Press(std::uint32_t key, std::uint32_t flags = 0)
    {
        return editor->OnKey(key, flags | KeyFlag::Pressed);
    }
    std::u16string Text() const { return editor->GetText(); }

    ControlLook look;
    Listener viewer;
    // Declared last and so destroyed first: an editor with the focus still reports to the listener
    // when it goes, and that must exist then.
    std::optional<CTextEditor> editor;
};

// Font and size are fixed, and there is one line without wrapping. Tests switch on what they need.
TextRules OneLine()
{
    TextRules rules;
    rules.font = u"DejaVu Sans";
    rules.font_size = 12;
    rules.is_multiline = rules.wraps = false;
    return rules;
}

TEST_F(TextEditorTest, TypedTextFollowsTheRules)
{
    TextRules short_line = OneLine(), several_lines = OneLine(), narrow = OneLine(), fixed = OneLine();
    short_line.largest_length = 5;
    several_lines.is_multiline = true;
    narrow.is_limited_to_box = true;
    fixed.is_read_only = true;
    // The rules are held by reference, so the four sets above have to outlive the table. A
    // selection that ends at 0 stands for none, and the text then goes in at the end, where Make
    // puts the caret.
    const struct {
        const char* name;
        const TextRules& rules;
        std::u16string_view before, typed, after;
        Viewer::TextRange selection{};
    } cases[] = {
        {"lines in one line", short_line, u"", u"a\r\nb", u"ab"},
        {"lines", several_lines, u"", u"a\r\nb\nc", u"a\rb\rc"},
        {"as much as there is room", short_line, u"abc", u"xyz", u"abcxy"},
        {"no half emoji", short_line, u"abcd", u"\U0001F44D", u"abcd"},
        {"a full field keeps what is selected", short_line, u"abcde", u"\U0001F44D", u"abcde", {1, 2}},
        {"instead of a selection", short_line, u"abcde", u"xyz", u"axyde", {1, 3}},
        {"beyond the box", narrow, u"ab", std::u16string_view(u"wwwwwwwwwwwwwwwwwwwwwwwwwwwwwwww"), u"ab", {0, 1}},
        {"read-only", fixed, u"ab", u"c", u"ab", {0, 1}},
    };
    for (const auto& [name, rules, before, typed, after, selection] : cases) {
        SCOPED_TRACE(name);
        Make(rules, before);
        if (selection.end) editor->SetSelection(selection);
        // With a limit of 5, "abc" has room for two of "xyz". An emoji takes two units: it doesn't
        // fit behind "abcd", nor in place of the one selected letter of a full field, which then
        // stays. Selecting "bc" of "abcde" frees two, so "xyz" gives "axyde".
        editor->InsertText(typed);
        EXPECT_EQ(Text(), after);
        // Tried with every set of rules, but compared only for the read-only one, which must not
        // lose its selected text this way either.
        editor->DeleteSelection();
        if (rules.is_read_only) {
            EXPECT_EQ(Text(), before);
        }
    }
}

TEST_F(TextEditorTest, CharactersGoWhole)
{
    // Seven units: "a", the letter with its accent as two, and the emoji with its colour as four.
    // Backspace takes the last four at once, Left goes from 3 to 1, and Delete takes two.
    Make(OneLine(), u"ae\u0301\U0001F44D\U0001F3FD");
    Press(Key::Backspace);
    EXPECT_EQ(Text(), u"ae\u0301") << "an emoji with its colour";
    Press(Key::Left);
    EXPECT_EQ(editor->GetCaretPos(), 1u) << "before the letter with its accent";
    Press(Key::Delete);
    EXPECT_EQ(Text(), u"a");
}

TEST_F(TextEditorTest, KeysMoveTheCaret)
{
    constexpr std::uint32_t control = KeyFlag::LeftControl, shift = KeyFlag::Shift;
    Make(OneLine(), u"hello world");
    // Without Shift the anchor goes along with the caret, so both are equal and nothing is
    // selected. With Shift it stays: Home from 3 leaves the caret at 0 and selects 0 to 3.
    const struct {
        std::uint32_t from, key, flags, to, anchor;
    } moves[] = {
        {0, Key::Right, control, 6, 6}, {6, Key::Left, control, 0, 0},           {3, Key::End, 0, 11, 11},
        {3, Key::Home, shift, 0, 3},    {5, Key::Right, control | shift, 11, 5}, {11, Key::Right, 0, 11, 11},
        {4, Key::PageUp, 0, 4, 4},
    };
    for (const auto& [from, key, flags, to, anchor] : moves) {
        editor->SetCaretPos(from);
        Press(key, flags);
        EXPECT_EQ(editor->GetCaretPos(), to);
        EXPECT_EQ(std::min(to, anchor), editor->GetSelectionStart());
        EXPECT_EQ(std::max(to, anchor), editor->GetSelectionEnd());
    }
    editor->SetSelection({2, 5});
    EXPECT_EQ(Press(Key::Home), InputResult::Changed);
    EXPECT_EQ(editor->GetCaretPos(), 2u) << "to the beginning of what was selected";
    EXPECT_EQ(Press('A', control), InputResult::Changed);
    // The whole text is selected already, so the key is taken but nothing changes. Tab is left to
    // others.
    EXPECT_EQ(Press('A', control), InputResult::Handled);
    EXPECT_EQ(Press(Key::Tab), InputResult::NotHandled);
}

TEST_F(TextEditorTest, DoubleClicksSelectWords)
{
    Make(OneLine(), u"hello   world");
    const auto click = [&](std::uint32_t position) {
        const std::optional<CaretPlace> place = editor->GetLayout()->GetCaretRect(position);
        // On the right half, where a click sets the caret behind the letter.
        editor->OnMouse(std::int32_t(place->box.GetMaxX()) - 1, std::int32_t(place->box.GetCenter().y),
                        Pointer::LeftDoubleClick);
        return *editor->GetSelection(false);
    };
    // Three spaces follow "hello" and belong to it: a click on the middle one, at 6, selects 0 to
    // 8. "world" is 8 to 13.
    EXPECT_EQ(click(6), (Viewer::TextRange{0, 8}));
    EXPECT_EQ(click(12), (Viewer::TextRange{8, 13}));
}

TEST_F(TextEditorTest, HostsMayRefuseEdits)
{
    Make(OneLine(), u"abc");
    viewer.refused = Viewer::TextOperation::Insert;
    editor->InsertText(u"x");
    EXPECT_EQ(Text(), u"abc");
    EXPECT_FALSE(editor->IsModified());
    viewer.refused = Viewer::TextOperation::Delete;
    // Typing over a selection is a deletion and an insertion, and the host is asked about each.
    // Only the deletion is refused, so "ab" stays and the "x" goes in behind it.
    editor->SetSelection({0, 2});
    editor->InsertText(u"x");
    EXPECT_EQ(Text(), u"abxc") << "typed text stands beside what had to stay";
    // A host that empties the text while it is told of an edit.
    viewer.refused = 0;
    viewer.answer = [&](std::uint32_t operation) {
        if (operation == Viewer::TextOperation::Backspace) editor->SetText(u"", CTextEditor::CaretStart::Begin);
    };
    editor->SetCaretPos(4);
    // The host is told before the letter is taken away, and empties the text in that moment.
    // Position 4 no longer exists when the editor goes on, so it must not rely on what it knew
    // before.
    Press(Key::Backspace);
    EXPECT_EQ(Text(), u"");
}

TEST_F(TextEditorTest, TheViewerKnowsWhoGetsTheKeys)
{
    // Make isn't used because it would clear the very events that matter here.
    editor.emplace(OneLine(), nullptr);
    editor->SetFocus(true, &viewer);
    EXPECT_EQ(viewer.heard, "16") << "nobody can type before there is a layout";
    Place({0, 0, 100, 20});
    EXPECT_EQ(viewer.heard, "16[");
    editor->SetFocus(false, nullptr);
    EXPECT_EQ(viewer.heard, "16[]2");
    editor->SetFocus(true, &viewer);
    // Destroying an editor that has the focus must withdraw it, or the viewer would be left with a
    // pointer to nothing.
    editor.reset();
    EXPECT_EQ(viewer.heard.back(), ']');
}

TEST_F(TextEditorTest, PasswordsShowStars)
{
    TextRules rules = OneLine();
    rules.is_password = true;
    // Four units but three characters, hence three stars.
    Make(rules, u"a\U0001F44Db");
    EXPECT_EQ(editor->GetLayout()->GetText(), u"***");
    editor->SetSelection({1, 4});
    // With true the selection is counted in stars, with false in the text. From 1 to 4 in the text
    // are the emoji and the "b", which are stars 1 to 3.
    EXPECT_EQ(editor->GetSelection(true), (Viewer::TextRange{1, 3}));
    EXPECT_FALSE(editor->CanCopy());
    // The way back: star 2 begins behind "a" and the emoji, which take 1 + 2 units, so a click on
    // its left edge sets the caret to 3.
    const std::optional<CaretPlace> place = editor->GetLayout()->GetCaretRect(2);
    editor->OnMouse(std::int32_t(place->box.x + 1), std::int32_t(place->box.GetCenter().y), Pointer::LeftPress);
    EXPECT_EQ(editor->GetCaretPos(), 3u) << "behind the second character";
}

TEST_F(TextEditorTest, TheCaretStaysInView)
{
    Make(OneLine());
    Place({10, 10, 100, 20});
    editor->InsertText(std::u16string(50, u'w'));
    // Laid out again after typing, so that the scroll offset follows the caret to the end of the
    // long line.
    Place({10, 10, 100, 20});
    const qv_rect box(10, 10, 100, 20);
    EXPECT_GT(editor->GetScrollOffset().x, 100);
    EXPECT_TRUE(box.ContainsRect(editor->GetCaretRect()));
    Press(Key::Home);
    EXPECT_EQ(editor->GetScrollOffset().x, 0);
    EXPECT_TRUE(box.ContainsRect(editor->GetCaretRect()));

    TextRules lines = OneLine();
    lines.is_multiline = lines.wraps = true;
    Make(lines);
    editor->InsertText(u"1\r2\r3\r4\r5\r6\r7\r8\r9");
    Place({10, 10, 100, 40});
    EXPECT_GT(editor->GetScrollOffset().y, 60);
    // The caret begins on the last of nine lines, so eight steps lead to the first. It has to stay
    // visible after each of them, not just at the end.
    for (int line = 0; line < 8; ++line) {
        Press(Key::Up);
        EXPECT_TRUE(qv_rect(10, 10, 100, 40).ContainsRect(editor->GetCaretRect()));
    }
    EXPECT_EQ(editor->GetScrollOffset().y, 0);
}

TEST_F(TextEditorTest, ClicksFindTheirLetterInTurnedFields)
{
    Make(OneLine(), u"abcdef");
    for (const int angle : {0, 90, 180, 270}) {
        qv_matrix turn;
        // Turns about (100, 100), the centre of the box laid out below, so the box keeps its
        // middle at every angle.
        turn.RotateAt({100, 100}, angle, true);
        editor->Layout({{50, 90, 100, 20}, 0, 1, true, turn, look});
        const std::optional<CaretPlace> place = editor->GetLayout()->GetCaretRect(3);
        const qv_point spot = qv_point(place->box.x, place->box.GetCenter().y).Transformed(turn);
        editor->OnMouse(std::int32_t(std::lround(spot.x)), std::int32_t(std::lround(spot.y)), Pointer::LeftPress);
        EXPECT_EQ(editor->GetCaretPos(), 3u);
        // The remainder treats angles a full turn apart as equal, such as 270 and -90.
        EXPECT_NEAR(std::remainder(editor->GetCaretAngle() - angle, 360), 0, 1e-6);
        EXPECT_NEAR((editor->GetCaretRect().GetOrigin() - place->box.GetOrigin().Transformed(turn)).GetLength(), 0, 1);
    }
}

TEST_F(TextEditorTest, FormattedTextGoesAlong)
{
    const ISmartPtr<XHTML::IRichTextEx> model = CApp::Instance().CreateRichText();
    model->InsertText(0, u"plain bold", nullptr);
    const XHTML::RichTextStylePtr bold = model->GetEndStyle()->Clone();
    bold->SetWeight(700);
    model->SetStyle(6, 4, bold);
    TextRules rules = OneLine();
    rules.is_limited_to_box = true;
    Make(rules, model->GetText());
    editor->SetModel(model);
    Place({0, 0, 200, 100});
    // The text goes in at the end, where Make left the caret, and takes on the bold style of the
    // letters before it.
    editor->InsertText(u"er");
    EXPECT_EQ(model->GetText(), u"plain bolder");
    EXPECT_EQ(model->GetStyleAt(11)->GetWeight(), 700u);
    // What doesn't fit leaves the selected text as it was, formatting included.
    editor->SetSelection({4, 8});
    editor->InsertText(std::u16string(60, u'w'));
    EXPECT_EQ(model->GetText(), u"plain bolder");
    EXPECT_EQ(model->GetStyleAt(4)->GetWeight(), 400u);
    EXPECT_EQ(model->GetStyleAt(7)->GetWeight(), 700u);

    XHTML::IRichText* face = editor->GetRichText();
    editor->ClearModified();
    // A change through the interface counts as an edit of the editor, though no key was pressed.
    face->SetStyle(0, 5, bold);
    EXPECT_TRUE(editor->IsModified());
    face->InsertText(0, u"a\r\nb", nullptr);
    // A line end given through this interface becomes one space in a field with one line, while
    // InsertText of the editor drops it.
    EXPECT_EQ(Text(), u"a bplain bolder");
    EXPECT_EQ(model->GetText(), Text());
    // In 32 bits, 3 + 0xFFFFFFFF wraps round to 2 and would look like a valid end. The range has
    // to be refused nevertheless.
    EXPECT_EQ(Tools::CodeOf([&] { face->Delete(3, 0xFFFFFFFF); }), Error::OutOfRange);
    // Keeps the interface beyond the editor's life. It must then answer with an error and not
    // reach into the destroyed editor.
    const ISmartPtr<XHTML::IRichText> kept(face);
    editor.reset();
    EXPECT_EQ(Tools::CodeOf([&] { kept->GetText(); }), Error::InvalidUse);
}

TEST_F(TextEditorTest, TextOfPagesIsEditedItself)
{
    CRCHolder holder;
    const auto content = holder.CreateRichContent(500, 500, 0);
    Tools::CSteps steps;
    content->SetUndoStack(&steps);
    auto& text = Tools::Add<QV::Content::CRichText>(content->GetObjects());
    text.InsertText(0, u"one two", nullptr);
    const ISmartPtr<QV::Content::IObjectTrunk> trunk = text.CreateTrunk();
    // Here the editor is given an object of a page and changes that text directly, with steps
    // recorded on the content's undo stack.
    editor.emplace(TextRules(), trunk.Get());
    editor->SetHost(&viewer);
    editor->SetFocus(true, &viewer);
    Place({0, 0, 200, 100});
    Press(Key::End);
    editor->InsertText(u"\nthree");
    EXPECT_EQ(text.GetText(), u"one two\nthree");
    Press(Key::Up);
    // Takes back the whole insertion, line end included, without going through the editor. The
    // next letter must go into the text as it is now: 7 units of "one two" and the "!" make 8.
    steps.Undo();
    editor->InsertText(u"!");
    EXPECT_EQ(text.GetText(), Text());
    EXPECT_EQ(text.GetLength(), 8u);
}

} // namespace
