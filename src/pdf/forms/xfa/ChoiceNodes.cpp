// Lists, with what they show and what they store.
#include "base/Unicode.h"
#include "pdf/forms/xfa/FieldNodes.h"
#include "platform/xml/XmlFunctions.h"

#include <unordered_set>

namespace QV::PDFXFA {

// The first items element with save="1" is the stored list, the first other one the shown list;
// later ones are ignored. A single list serves as both, which callers tell by equal pointers. With
// no list both are null.
CFieldChoice::SLists CFieldChoice::GetLists() const
{
    SLists lists;
    for (XML::Node* child : GetElements(&design_)) {
        if (child->GetName() != u"items") continue;
        XML::Node*& list = child->GetAttributeValue(u"save") == u"1" ? lists.stored : lists.shown;
        if (!list) list = child;
    }
    if (!lists.shown) lists.shown = lists.stored;
    if (!lists.stored) lists.stored = lists.shown;
    return lists;
}

std::vector<std::u16string> CFieldChoice::ReadItems(bool stored) const
{
    const SLists lists = GetLists();
    std::vector<std::u16string> texts;
    for (const XML::Node* item : GetElements(stored ? lists.stored : lists.shown))
        texts.push_back(XML::GetInnerText(item));
    return texts;
}

std::vector<std::u16string> CFieldChoice::ReadSelection() const
{
    std::vector<std::u16string> selection;
    const XML::Node* data = FindData();
    // A multiple choice keeps one element for each selected text in its data. While there is no
    // data node, ReadValue brings in the design's default.
    if (data && IsMultiSelect())
        for (const XML::Node* entry : GetElements(data)) selection.push_back(XML::GetInnerText(entry));
    else if (const OptionalText text = ReadValue())
        selection.push_back(*text);
    return selection;
}

// The lists are read again once the document's change number differs from the one they were read
// at. That overwrites what the reference shows, so don't hold it across edits.
const CFieldChoice::SItems& CFieldChoice::GetItems() const
{
    const std::uint64_t change = document_->GetXML().GetChangeNumber();
    if (items_change_ == change) return items_;
    items_ = {ReadItems(false), ReadItems(true), {}};
    // One index serves both lists: with 3 shown and 2 stored texts the third stored text is empty,
    // and stored texts beyond the shown ones are dropped.
    items_.stored.resize(items_.shown.size());
    const std::vector<std::u16string> texts = ReadSelection();
    const std::unordered_set<std::u16string> selection(texts.begin(), texts.end());
    // Selection goes by stored text, so items that store the same text are selected together.
    for (const std::u16string& text : items_.stored) items_.selected.push_back(selection.contains(text));
    items_change_ = change;
    return items_;
}

// What is selected

OptionalText CFieldChoice::GetValue() const
{
    return IsDropDown() && IsTextEntry() && GetSelectedIndex() < 0 ? ReadValue() : std::nullopt;
}

void CFieldChoice::SetValue(std::u16string_view text)
{
    if (!IsDropDown() || !IsTextEntry()) ThrowError(Error::InvalidUse);
    StoreValue(text);
}

std::int32_t CFieldChoice::GetSelectedIndex() const
{
    const std::vector<bool>& selected = GetItems().selected;
    const auto first = std::ranges::find(selected, true);
    return first == selected.end() ? -1 : std::int32_t(first - selected.begin());
}

bool CFieldChoice::IsItemSelected(std::uint32_t index) const
{
    if (index >= GetItemCount()) ThrowError(Error::OutOfRange);
    return GetItems().selected[index];
}

void CFieldChoice::SetItemSelected(std::uint32_t index, bool on)
{
    const std::u16string text = GetItemText(index, true);
    std::vector<std::u16string> selection = ReadSelection();
    const auto entry = std::ranges::find(selection, text);
    // Past this line, off means that entry is valid to erase, and on means that the text isn't
    // there yet, so it can't get in twice.
    if (on == (entry != selection.end())) return;
    if (!on)
        selection.erase(entry);
    else if (IsMultiSelect())
        selection.push_back(text);
    else
        selection = {text};
    SetSelection(selection);
}

void CFieldChoice::SetSelection(const std::vector<std::u16string>& selection)
{
    // A single choice stores the first text alone. An empty selection stores an empty text:
    // ReadValue takes that element as cleared and doesn't bring back the design's default.
    if (!IsMultiSelect()) return StoreValue(selection.empty() ? std::u16string() : selection[0]);
    XML::Node* data = MakeData();
    while (XML::Node* child = data ? data->GetFirstChild() : nullptr) document_->RemoveChild(*child);
    for (const std::u16string& selected : selection)
        if (data) document_->SetText(document_->AddElement(*data, u"value"), selected);
}

// Items

std::uint32_t CFieldChoice::GetItemCount() const
{
    return std::uint32_t(GetItems().shown.size());
}

std::u16string CFieldChoice::GetItemText(std::uint32_t index, bool stored) const
{
    if (index >= GetItemCount()) ThrowError(Error::OutOfRange);
    return (stored ? GetItems().stored : GetItems().shown)[index];
}

// Splits a single list in two, so that a stored text can change while the shown one stays. Needs
// at least one list, which SetItemText ensures by checking the index first.
XML::Node& CFieldChoice::MakeStoredList()
{
    const SLists lists = GetLists();
    if (lists.stored != lists.shown) return *lists.stored;
    const std::vector<std::u16string> texts = ReadItems(false);
    // The single list may itself have save="1"; GetLists would then go on taking it, as the first
    // such, for the stored list.
    document_->SetAttribute(*lists.shown, u"save", {});
    XML::Node& list = document_->AddElement(design_, u"items");
    document_->SetAttribute(list, u"save", u"1");
    document_->SetAttribute(list, u"presence", u"hidden");
    // What is selected stays so.
    for (const std::u16string& text : texts) document_->SetText(document_->AddElement(list, u"text"), text);
    return list;
}

void CFieldChoice::SetItemText(std::uint32_t index, std::u16string_view text, bool stored)
{
    if (text.empty()) ThrowError(Error::InvalidParam);
    if (index >= GetItemCount()) ThrowError(Error::OutOfRange);
    const std::vector<XML::Node*> items = GetElements(stored ? &MakeStoredList() : GetLists().shown);
    // The stored list may be shorter: with 3 shown and 2 stored items, index 2 passes the check
    // above but has no element here.
    if (index >= items.size()) ThrowError(Error::InvalidFormat);
    document_->SetText(*items[index], text);
}

void CFieldChoice::AddItem(std::u16string_view text)
{
    if (text.empty()) ThrowError(Error::InvalidParam);
    SLists lists = GetLists();
    if (!lists.shown) lists.shown = lists.stored = &document_->AddElement(design_, u"items");
    document_->SetText(document_->AddElement(*lists.shown, u"text"), text);
    if (lists.stored != lists.shown) document_->SetText(document_->AddElement(*lists.stored, u"text"), text);
}

void CFieldChoice::RemoveItem(std::uint32_t index)
{
    if (index >= GetItemCount()) ThrowError(Error::OutOfRange);
    const SLists lists = GetLists();
    const std::vector<XML::Node*> shown = GetElements(lists.shown), stored = GetElements(lists.stored);
    document_->RemoveChild(*shown[index]);
    // A single list has lost its item already, and a shorter stored list may have none at this
    // index.
    if (lists.stored != lists.shown && index < stored.size()) document_->RemoveChild(*stored[index]);
}

} // namespace QV::PDFXFA
