/*
 * Reads and writes the fields of an XML form through two elements, one in the design and one in
 * the data. CreateField picks the class by the editor element in the design's ui, and CFieldNodes
 * holds what the classes share: settings are attributes of that editor, and values come from the
 * data node at data_path_, or from the design's default while there is no such node. The classes
 * defined here keep no copy of what they read, so each call looks its elements up again and sees
 * changes made through other objects.
 */
#include "pdf/forms/xfa/FieldNodes.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "pdf/forms/pictures/DatePictures.h"
#include "pdf/forms/xfa/XFAValues.h"
#include "platform/App.h"
#include "platform/streams/Base64.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::PDFXFA {

// Text and other nodes between elements are passed over; a null parent gives null.
XML::Node* GetFirstElement(const XML::Node* parent)
{
    XML::Node* child = parent ? parent->GetFirstChild() : nullptr;
    while (child && child->GetType() != XML::NodeType::Element) child = child->GetNextSibling();
    return child;
}

std::vector<XML::Node*> GetElements(const XML::Node* parent)
{
    std::vector<XML::Node*> elements;
    for (XML::Node* child = parent ? parent->GetFirstChild() : nullptr; child; child = child->GetNextSibling())
        if (child->GetType() == XML::NodeType::Element) elements.push_back(child);
    return elements;
}

OptionalText ReadText(const XML::Node* element)
{
    std::u16string text = element ? XML::GetInnerText(element) : std::u16string();
    return text.empty() ? std::nullopt : OptionalText(std::move(text));
}

/// The position of a name in a list, counted from 1, as enumerations have it; 0 for others.
template<class Enumeration, std::size_t count>
static Enumeration FindName(const std::u16string_view (&names)[count], std::u16string_view name)
{
    const auto found = std::ranges::find(names, name);
    // Adding 1 turns the position into an enumerator's value, so each array must keep the order of
    // its enumeration: choiceList, second in EditorNames, gives 2.
    return Enumeration(found == std::end(names) ? 0 : found - names + 1);
}

// What all fields do

constexpr std::u16string_view EditorNames[] = {u"button",      u"choiceList",   u"checkButton",  u"textEdit",
                                               u"numericEdit", u"passwordEdit", u"dateTimeEdit", u"imageEdit",
                                               u"signature",   u"barcode"};

static XML::Node* FindEditorOf(const XML::Node& design)
{
    // Other elements may stand in ui too, such as the picture that GetEditPicture reads, so the
    // first child won't do.
    for (XML::Node* element : GetElements(design.FindChild(u"ui")))
        if (FindName<FieldKind>(EditorNames, element->GetName()) != FieldKind::None) return element;
    return nullptr;
}

XML::Node* CFieldNodes::FindEditor() const
{
    return FindEditorOf(design_);
}

std::u16string_view CFieldNodes::GetEditorValue(std::u16string_view attribute) const
{
    const XML::Node* editor = FindEditor();
    return editor ? editor->GetAttributeValue(attribute) : std::u16string_view();
}

void CFieldNodes::SetEditorValue(std::u16string_view attribute, const OptionalText& value)
{
    if (XML::Node* editor = FindEditor()) document_->SetAttribute(*editor, attribute, value);
}

OptionalText CFieldNodes::ReadValue() const
{
    // An empty element is a value that somebody took away.
    if (const XML::Node* node = FindData()) return ReadText(node);
    // The design's default counts until the data get a node for the field. An empty path means
    // that they never will, and then the default doesn't stand in either.
    return data_path_.empty() ? std::nullopt : ReadDesignValue();
}

void CFieldNodes::StoreCaption(std::u16string_view text)
{
    XML::Node* node = &design_;
    for (const std::u16string_view name : {u"caption", u"value"}) {
        XML::Node* child = node->FindChild(name);
        node = child ? child : &document_->AddElement(*node, name);
    }
    // Whatever element comes first is written to, since GetCaption reads that one; a text element
    // is added just where there is none.
    XML::Node* content = GetFirstElement(node);
    document_->SetText(content ? *content : document_->AddElement(*node, u"text"), text);
}

void CFieldNodes::StoreComb(bool on, bool is_allowed)
{
    XML::Node* editor = FindEditor();
    XML::Node* comb = editor ? editor->FindChild(u"comb") : nullptr;
    if (!editor || on == (comb != nullptr)) return;
    if (!on) return document_->RemoveChild(*comb);
    // Tested this late so that a comb can be taken away even from a field that may not have one,
    // and asking for one that is there already doesn't throw.
    if (!is_allowed) ThrowError(Error::InvalidUse);
    document_->AddElement(*editor, u"comb");
}

// Needs both the editor and its comb, as nothing is checked here; GetCombCells asks IsComb first.
std::int32_t CFieldNodes::ReadCombCells() const
{
    return FindEditor()->FindChild(u"comb")->GetAttributeInt(u"numberOfCells");
}

void CFieldNodes::StoreCombCells(std::int32_t count)
{
    XML::Node* editor = FindEditor();
    XML::Node* comb = editor ? editor->FindChild(u"comb") : nullptr;
    if (!comb) ThrowError(Error::InvalidUse);
    document_->SetAttribute(*comb, u"numberOfCells", FromUtf8(std::to_string(count)));
}

/// The element holds a body with formatting.
static ISmartPtr<XHTML::IRichTextEx> ReadRichText(const CDocument& document, const XML::Node* holder)
{
    const XML::Node* body = GetFirstElement(holder);
    if (!body) return nullptr;
    const StreamPtr text = CreateMemoryStream();
    document.GetXML().SaveNode(*text, *body);
    ISmartPtr<XHTML::IRichTextEx> rich_text = CApp::Instance().CreateRichText();
    text->Seek(0);
    rich_text->LoadXHTML(*text);
    return rich_text;
}

namespace {

// Buttons

class CFieldButton final : public CField<IFieldButton, FieldKind::Button> {
public:
    using CField::CField;

    ButtonHighlight GetHighlight() const override
    {
        constexpr std::u16string_view names[] = {u"none", u"outline", u"push"};
        // Gives 1 for none, 2 for outline and 3 for push; a missing or other word gives 0.
        return FindName<ButtonHighlight>(names, GetEditorValue(u"highlight"));
    }

    OptionalText GetStateCaption(ButtonFace face) const override
    {
        // GetName has "none" for the normal face, so items named down or rollover don't match it
        // and the normal caption comes from the caption element below.
        for (const XML::Node* item : GetElements(HasFaces() ? Find(u"items") : nullptr))
            if (item->GetAttributeValue(u"name") == GetName(face)) return ReadText(item);
        return face == ButtonFace::Normal ? ReadText(Find(u"caption/value/text")) : std::nullopt;
    }

    ISmartPtr<XHTML::IRichTextEx> GetStateRichCaption(ButtonFace face) const override
    {
        const bool is_normal = face == ButtonFace::Normal;
        if (const XML::Node* text = HasFaces() ? Find(u"items/exData") : nullptr) {
            const std::u16string_view name = text->GetAttributeValue(u"name");
            // Without a name the formatted text serves whichever face is asked for.
            if (name.empty() || name == GetName(face)) return ReadRichText(*document_, text);
        }
        return is_normal ? ReadRichText(*document_, Find(u"caption/value/exData")) : nullptr;
    }

private:
    bool HasFaces() const
    {
        // With the other highlights the items are left unread, and the normal caption is all there
        // is.
        const ButtonHighlight highlight = GetHighlight();
        return highlight == ButtonHighlight::Default || highlight == ButtonHighlight::Push;
    }
    static std::u16string_view GetName(ButtonFace face)
    {
        return face == ButtonFace::Down ? u"down" : face == ButtonFace::Rollover ? u"rollover" : u"none";
    }
};

class CFieldCheckButton final : public CField<IFieldCheckButton, FieldKind::CheckButton> {
public:
    using CField::CField;

    CheckMark GetMark() const override { return FindName<CheckMark>(MarkNames, GetEditorValue(u"mark")); }
    void SetMark(CheckMark mark) override
    {
        // Marks count from 1, so check gives place 0. A mark of 0 wraps round to the largest
        // std::size_t, fails the test below and is written as "default", which FindName reads back
        // as 0.
        const std::size_t place = std::size_t(mark) - 1;
        SetEditorValue(u"mark", std::u16string(place < std::size(MarkNames) ? MarkNames[place] : u"default"));
    }
    bool IsRound() const override { return GetEditorValue(u"shape") == u"round"; }
    void SetRound(bool on) override { SetEditorValue(u"shape", on ? u"round" : u"square"); }

    bool IsChecked() const override
    {
        const OptionalText on = GetItem(0);
        // Without the first test a button with neither items nor a value would count as on, since
        // two empty optionals are equal.
        return on && on == GetValue();
    }
    void SetChecked(bool on) override
    {
        // With items 1 and 0, on stores 1 and off stores 0; off without a second item stores an
        // empty text. Without a first item no value would mean on, so nothing is stored.
        if (GetItem(0) && on != IsChecked()) StoreValue(GetItem(on ? 0 : 1).value_or(u""));
    }

private:
    static constexpr std::u16string_view MarkNames[] = {u"check", u"circle", u"cross", u"diamond", u"square", u"star"};

    /// What the value is when the button is on, and when it is off.
    OptionalText GetItem(std::size_t index) const
    {
        const std::vector<XML::Node*> items = GetElements(Find(u"items"));
        return index < items.size() ? ReadText(items[index]) : std::nullopt;
    }
};

class CFieldRadioButtonGroup final : public CField<IFieldRadioButtonGroup, FieldKind::RadioButtonGroup> {
public:
    using CField::CField;

    // Unlike ReadValue, this doesn't fall back on a default in the design.
    OptionalText GetValue() const override { return ReadText(FindData()); }
    CheckMark GetMark() const override { return GetItemCount() ? GetItem(0)->GetMark() : CheckMark::Default; }
    void SetMark(CheckMark mark) override
    {
        for (std::uint32_t index = 0; index < GetItemCount(); ++index) GetItem(index)->SetMark(mark);
    }
    std::uint32_t GetItemCount() const override { return std::uint32_t(FindItems().size()); }
    ISmartPtr<IFieldCheckButton> GetItem(std::uint32_t index) const override
    {
        const std::vector<XML::Node*> items = FindItems();
        if (index >= items.size()) ThrowError(Error::OutOfRange);
        // The button gets the group's path, not one of its own. As all share that one data node,
        // storing the value of one switches off the others whose value differs.
        return MakeRef<CFieldCheckButton>(document_, *items[index], data_path_);
    }
    bool IsItemChecked(std::uint32_t index) const override { return GetItem(index)->IsChecked(); }
    void SetItemChecked(std::uint32_t index, bool on) override
    {
        const ISmartPtr<IFieldCheckButton> item = GetItem(index);
        // Off clears the group's value just if this button is on; otherwise it would take away the
        // choice of another.
        if (on)
            item->SetChecked(true);
        else if (item->IsChecked())
            StoreValue({});
    }

private:
    std::vector<XML::Node*> FindItems() const
    {
        std::vector<XML::Node*> items = GetElements(&design_);
        // Indexes count check buttons alone: a text field or a push button within the group takes
        // none.
        std::erase_if(items, [](const XML::Node* item) {
            const XML::Node* editor = item->GetName() == u"field" ? FindEditorOf(*item) : nullptr;
            return !editor || editor->GetName() != u"checkButton";
        });
        return items;
    }
};

// What is typed

class CFieldText final : public CEditField<IFieldText, FieldKind::Text> {
public:
    using CEditField::CEditField;

    bool IsRichText() const override { return GetEditorValue(u"allowRichText") == u"1"; }
    void SetRichText(bool on) override { SetEditorValue(u"allowRichText", on ? u"1" : u"0"); }
    bool IsMultiLine() const override { return GetEditorValue(u"multiLine") == u"1"; }
    void SetMultiLine(bool on) override { SetEditorValue(u"multiLine", on ? u"1" : u"0"); }
    ISmartPtr<XHTML::IRichTextEx> GetRichValue() const override
    {
        // Throws for plain text; a rich field without a body in value/exData gives null.
        if (!IsRichText()) ThrowError(Error::InvalidUse);
        return ReadRichText(*document_, Find(u"value/exData"));
    }

private:
    // Several lines or formatting exclude cells: IsComb is then false even if the design has a
    // comb element.
    bool MayHaveCells() const override { return !IsMultiLine() && !IsRichText(); }
};

class CFieldDateTime final : public CEditField<IFieldDateTime, FieldKind::DateTime> {
public:
    using CEditField::CEditField;

    bool HasPicker() const override { return GetEditorValue(u"picker") != u"none"; }
    bool IsTimeOfDay() const override
    {
        const OptionalText picture = GetFormatPicture();
        // One without a category is for whatever the value is.
        const bool has_category = picture && picture->find(u'{') != picture->npos;
        // A picture like time{HH:MM} has a category and is judged by itself. HH:MM has none, so it
        // depends on whether the design's value is a time element.
        return has_category ? PDF::HasTimeAlone(*picture, *document_->GetLocale()) : Find(u"value/time") != nullptr;
    }
    qv_datetime GetDateTime() const override
    {
        return ReadStoredDate(*this, GetValue().value_or(u"")).value_or(qv_datetime());
    }
    void SetDateTime(const qv_datetime& date) override { StoreValue(WriteStoredDate(*this, date)); }
};

class CFieldNumeric final : public CEditField<IFieldNumeric, FieldKind::Numeric> {
public:
    using CEditField::CEditField;

    double GetNumber() const override
    {
        std::string text = ToUtf8(GetValue().value_or(u""));
        // Leading blanks go before the number is parsed. In blank text npos is cut to the size,
        // which leaves nothing. What doesn't parse gives 0.
        text.erase(0, std::min(text.find_first_not_of(" \t\r\n"), text.size()));
        return ParseNumber<double>(text).value_or(0);
    }
    void SetNumber(double number) override { StoreValue(FromUtf8(FormatFixed(number, 6))); }
};

class CFieldPassword final : public CEditField<IFieldPassword, FieldKind::Password> {
public:
    using CEditField::CEditField;

    char16_t GetPasswordChar() const override
    {
        const std::u16string_view letters = GetEditorValue(u"passwordChar");
        // Half of a character, or a line end, would be shown for each one that is typed.
        const bool is_shown = !letters.empty() && letters[0] > u' ' && (letters[0] < 0xD800 || letters[0] > 0xDFFF);
        // U+1F600, for one, begins with the half 0xD83D and so gives an asterisk, as do a space
        // and an empty setting.
        return is_shown ? letters[0] : u'*';
    }
    void SetPasswordChar(char16_t letter) override { SetEditorValue(u"passwordChar", std::u16string(1, letter)); }

private:
    // Keeps IsComb false and makes SetComb refuse to add cells.
    bool MayHaveCells() const override { return false; }
};

// Others

class CFieldImage final : public CField<IFieldImage, FieldKind::Image> {
public:
    using CField::CField;

    bool IsEmbedded() const override { return GetEditorValue(u"data") == u"embed"; }
    ImageAspect GetAspect() const override
    {
        constexpr std::u16string_view names[] = {u"none", u"actual", u"width", u"height"};
        const XML::Node* image = Find(u"value/image");
        return FindName<ImageAspect>(names, image ? image->GetAttributeValue(u"aspect") : std::u16string_view());
    }
    void GetImageData(IStream& target) const override
    {
        if (const OptionalText text = ReadText(Find(u"value/image"))) DecodeBase64(ToUtf8(*text), target);
    }
    OptionalText GetHref() const override
    {
        const XML::Node* image = Find(u"value/image");
        const std::u16string_view address = image ? image->GetAttributeValue(u"href") : std::u16string_view();
        return address.empty() ? std::nullopt : OptionalText(address);
    }
};

using CFieldSignature = CField<IField, FieldKind::Signature>;
using CFieldBarcode = CField<IField, FieldKind::Barcode>;

} // namespace

// The field shares the document but merely refers to design, so that element must outlive it. The
// result is null for anything but an exclGroup or a field with a known editor.
ISmartPtr<IField> CreateField(const ISmartPtr<CDocument>& document, XML::Node& design, std::vector<SPathStep> data_path)
{
    const auto make = [&]<class Field>() {
        // Moving the path out is fine because one call of CreateField runs make once at most.
        return ISmartPtr<IField>(MakeRef<Field>(document, design, std::move(data_path)));
    };
    // Decided by the element's own name, since the editors are those of the buttons within it.
    if (design.GetName() == u"exclGroup") return make.operator()<CFieldRadioButtonGroup>();
    const XML::Node* editor = design.GetName() == u"field" ? FindEditorOf(design) : nullptr;
    if (!editor) return nullptr;
    switch (FindName<FieldKind>(EditorNames, editor->GetName())) {
    case FieldKind::Button: return make.operator()<CFieldButton>();
    case FieldKind::Choice: return make.operator()<CFieldChoice>();
    case FieldKind::CheckButton: return make.operator()<CFieldCheckButton>();
    case FieldKind::Text: return make.operator()<CFieldText>();
    case FieldKind::Numeric: return make.operator()<CFieldNumeric>();
    case FieldKind::Password: return make.operator()<CFieldPassword>();
    case FieldKind::DateTime: return make.operator()<CFieldDateTime>();
    case FieldKind::Image: return make.operator()<CFieldImage>();
    case FieldKind::Signature: return make.operator()<CFieldSignature>();
    case FieldKind::Barcode: return make.operator()<CFieldBarcode>();
    default: return nullptr;
    }
}

} // namespace QV::PDFXFA
