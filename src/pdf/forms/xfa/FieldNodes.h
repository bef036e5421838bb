// The two elements that each field of an XML form is: one in its design, one in its data.
#pragma once

#include "pdf/forms/xfa/XFADocument.h"

namespace QV::PDFXFA {

/// The first element in an element, if any.
XML::Node* GetFirstElement(const XML::Node* parent);
std::vector<XML::Node*> GetElements(const XML::Node* parent);
/// Nothing for an empty one.
OptionalText ReadText(const XML::Node* element);

/// What all fields do whatever interface they show.
class CFieldNodes {
protected:
    CFieldNodes(ISmartPtr<CDocument> document, XML::Node& design, std::vector<SPathStep> data_path)
        : document_(std::move(document)),
          design_(design),
          data_path_(std::move(data_path))
    {}
    ~CFieldNodes() = default;

    /// Of the design; the path's steps are separated by "/".
    XML::Node* Find(std::u16string_view path) const { return design_.FindByPath(path); }
    /// What says how the field is edited: "textEdit", "button" and so on.
    XML::Node* FindEditor() const;
    std::u16string_view GetEditorValue(std::u16string_view attribute) const;
    void SetEditorValue(std::u16string_view attribute, const OptionalText& value);

    OptionalText ReadValue() const;
    /// The default that the design has.
    OptionalText ReadDesignValue() const { return ReadText(GetFirstElement(Find(u"value"))); }
    /// Null for none. A value that the data never have is the PDF field's alone.
    XML::Node* FindData() const { return document_->FindDataNode(data_path_, false); }
    XML::Node* MakeData() const { return document_->FindDataNode(data_path_, true); }
    void StoreValue(std::u16string_view text)
    {
        if (XML::Node* data = MakeData()) document_->SetText(*data, text);
    }
    void StoreCaption(std::u16string_view text);

    void StoreComb(bool on, bool is_allowed);
    std::int32_t ReadCombCells() const;
    void StoreCombCells(std::int32_t count);

    const ISmartPtr<CDocument> document_;
    XML::Node& design_;
    const std::vector<SPathStep> data_path_;
};

template<class I, FieldKind kind>
class CField : public CRefCounter<I>, protected CFieldNodes {
public:
    CField(ISmartPtr<CDocument> document, XML::Node& design, std::vector<SPathStep> data_path)
        : CFieldNodes(std::move(document), design, std::move(data_path))
    {}

    FieldKind GetFieldType() const override { return kind; }
    OptionalText GetLocale() const override
    {
        const std::u16string_view name = design_.GetAttributeValue(u"locale");
        return name.empty() ? std::nullopt : OptionalText(name);
    }
    OptionalText GetCaption() const override { return ReadText(GetFirstElement(Find(u"caption/value"))); }
    void SetCaption(std::u16string_view text) override { StoreCaption(text); }
    OptionalText GetValue() const override { return ReadValue(); }
    void SetValue(std::u16string_view text) override { StoreValue(text); }
    OptionalText GetFormatPicture() const override { return ReadText(Find(u"format/picture")); }
    OptionalText GetEditPicture() const override { return ReadText(Find(u"ui/picture")); }
    bool IsShared() const override { return CDataPlaces::IsShared(design_); }
};

template<class I, FieldKind kind>
class CEditField : public CField<I, kind> {
public:
    using CField<I, kind>::CField;

    bool CanScrollHorizontally() const override { return this->GetEditorValue(u"hScrollPolicy") != u"off"; }
    void SetScrollHorizontally(bool on) override { this->SetEditorValue(u"hScrollPolicy", on ? u"auto" : u"off"); }
    bool IsComb() const override { return MayHaveCells() && this->FindEditor()->FindChild(u"comb"); }
    void SetComb(bool on) override { this->StoreComb(on, MayHaveCells() && !CanScrollHorizontally()); }
    std::int32_t GetCombCells() const override { return IsComb() ? this->ReadCombCells() : 0; }
    void SetCombCells(std::int32_t count) override { this->StoreCombCells(count); }

protected:
    virtual bool MayHaveCells() const { return true; }
};

class CFieldChoice final : public CField<IFieldChoice, FieldKind::Choice> {
public:
    using CField::CField;

    /// Only what is typed and no item.
    OptionalText GetValue() const override;
    void SetValue(std::u16string_view text) override;

    bool IsCommitOnSelect() const override { return GetEditorValue(u"commitOn") != u"exit"; }
    void SetCommitOnSelect(bool on) override { SetEditorValue(u"commitOn", on ? u"select" : u"exit"); }
    bool IsMultiSelect() const override { return GetEditorValue(u"open") == u"multiSelect"; }
    void SetMultiSelect(bool on) override
    {
        if (on != IsMultiSelect()) SetEditorValue(u"open", on ? u"multiSelect" : u"always");
    }
    bool IsTextEntry() const override { return GetEditorValue(u"textEntry") == u"1"; }
    void SetTextEntry(bool on) override { SetEditorValue(u"textEntry", on ? OptionalText(u"1") : std::nullopt); }
    bool IsDropDown() const override { return GetEditorValue(u"open") != u"always" && !IsMultiSelect(); }
    void SetDropDown(bool on) override
    {
        if (on != IsDropDown()) SetEditorValue(u"open", on ? std::nullopt : OptionalText(u"always"));
    }

    std::uint32_t GetItemCount() const override;
    std::int32_t GetSelectedIndex() const override;
    bool IsItemSelected(std::uint32_t index) const override;
    void SetItemSelected(std::uint32_t index, bool on) override;
    void SetSelection(const std::vector<std::u16string>& texts) override;
    std::u16string GetItemText(std::uint32_t index, bool stored) const override;
    void SetItemText(std::uint32_t index, std::u16string_view text, bool stored) override;
    void AddItem(std::u16string_view text) override;
    void RemoveItem(std::uint32_t index) override;

private:
    /// The design's lists of what is shown and of what is stored, which may be one.
    struct SLists {
        XML::Node* shown = nullptr;
        XML::Node* stored = nullptr;
    };
    SLists GetLists() const;
    std::vector<std::u16string> ReadItems(bool stored) const;
    /// The stored texts of all that is selected, and of what is typed.
    std::vector<std::u16string> ReadSelection() const;
    XML::Node& MakeStoredList();

    struct SItems {
        std::vector<std::u16string> shown, stored;
        std::vector<bool> selected;
    };
    /// Read for the form's state with this number: hosts ask for each item.
    const SItems& GetItems() const;
    mutable SItems items_;
    mutable std::optional<std::uint64_t> items_change_;
};

} // namespace QV::PDFXFA
