// The form of a document, as hosts hold it.
#pragma once

#include "base/Guards.h"
#include "pdf/forms/Fields.h"
#include "platform/streams/Stream.h"

#include <vector>

namespace QV::PDFXFA {
class IDocument;
}

namespace QV::PDF {

class IDictionary;
class IFonts;
class IPDFAContext;

namespace XFAOption {
/// Fields read their values and properties in the XML form, and write them to both.
constexpr std::uint32_t BindFields = 1;
} // namespace XFAOption

/// The fields whose values are calculated from others, in the order in which that happens. Codes: 0x4007 for a field of
/// another document, 0x4003 when `before` isn't in the list.
class ICalculationOrder : public IRefObject {
public:
    virtual ISmartPtr<IFormField> GetFirst() = 0;
    /// Null behind the last one.
    virtual ISmartPtr<IFormField> GetNext(const IFormField& field) = 0;
    /// At the end without `before`. One that is there already moves.
    virtual void Insert(IFormField& field, const IFormField* before = nullptr) = 0;
    virtual void Remove(const IFormField& field) = 0;

protected:
    ~ICalculationOrder() = default;
};

/// Which fields something is about, as actions and form data say it. Groups stand for all that is in them. Codes:
/// 0x4003 for an entry that isn't there, 0x4007 for a node of another document, 0x4008 for the form itself.
class IFieldsList : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// Null for an entry that leads nowhere.
    virtual ISmartPtr<IFormNode> GetField(std::uint32_t index) = 0;
    virtual void AddField(const IFormNode& node) = 0;
    virtual void RemoveField(std::uint32_t index) = 0;
    /// No list has been made. `SetAllFields (false)` makes an empty one.
    virtual bool IsAllFields() const = 0;
    virtual void SetAllFields(bool all) = 0;
    /// Whether the list names it or a group around it. False without a list.
    virtual bool Contains(const IFormNode& node) const = 0;

protected:
    ~IFieldsList() = default;
};

/// Fields are found by their full names: "address.city". Code 0x4007 for a name that isn't there, or that can't be
/// given.
class IFormFields : public IRefObject {
public:
    /// Those with a value, in the order of the tree.
    virtual std::uint32_t GetFieldCount() = 0;
    /// Code 0x4003 beyond the last one.
    virtual ISmartPtr<IFormField> GetField(std::uint32_t index) = 0;
    /// -1 for a name that no field has.
    virtual std::int32_t IndexOfField(std::u16string_view name) = 0;
    /// A field or group; null when there is none.
    virtual ISmartPtr<IFormNode> FindNode(std::u16string_view name) = 0;
    virtual ISmartPtr<IFormGroupNode> GetRoot() = 0;

    /// Without a place on a page yet: see `IAnnotsEx::CreateWidget`. Groups are made as the name needs them.
    virtual ISmartPtr<IFormField> CreateField(FieldType type, std::u16string_view name) = 0;
    /// The same kind of field under another name, without value and widgets.
    virtual ISmartPtr<IFormField> CopyField(std::u16string_view source, std::u16string_view name) = 0;
    /// With its widgets.
    virtual void RemoveField(std::u16string_view name) = 0;
    /// Gives a field or group another last name.
    virtual void RenameNode(std::u16string_view name, std::u16string_view partial_name) = 0;
    /// For a new field at the top.
    virtual std::u16string MakeUniqueFieldName() = 0;

    /// The stored looks of text and choice fields don't count: everybody draws them from their values.
    virtual bool GetNeedAppearances() const = 0;
    virtual void SetNeedAppearances(bool on) = 0;
    /// Of all widgets; see `IWidget::BuildFieldAppearance`. Unless `clear` is set, they count from then on.
    virtual void BuildAppearances(bool clear) = 0;
    /// Back to the default values: the fields that a list names, with `excludes` all others; all without a list. Totals
    /// stay: who resets for a reader of the form calls `RunCalculations` next.
    virtual void ResetFields(IFieldsList* list = nullptr, bool excludes = false) = 0;
    virtual ISmartPtr<ICalculationOrder> GetCalculationOrder() = 0;
    /// Those that fields may be written with.
    virtual ISmartPtr<IFonts> GetDefaultFonts() = 0;

    /// Bit 0: there are signatures; bit 1: the file may only grow.
    virtual std::uint32_t GetSignatureFlags() const = 0;
    virtual void SetSignatureFlags(std::uint32_t flags) = 0;
    /// Null at the end; the first one for null.
    virtual ISmartPtr<IFormField> GetNextSignatureField(const IFormField* previous) = 0;

    /// The document's event sink hears of values before they are stored and shown, and may run the scripts of fields:
    /// see `IDocFieldEventEx`. Off at first.
    virtual bool AreFieldEventsOn() const = 0;
    virtual void SetFieldEventsOn(bool on) = 0;
    /// Each value that is set starts the calculations. Off at first.
    virtual bool IsAutoCalculateOn() const = 0;
    virtual void SetAutoCalculateOn(bool on) = 0;
    /// Asks the event sink for the value of each field in the calculation order, whether field events are on or not.
    virtual void RunCalculations() = 0;

    // The XML form that some files have beside their fields. Codes: 0x4003 for a packet that isn't there, 0x4008
    // without an XML form.

    /// True when another packet follows.
    virtual bool ReadXFAPacket(std::uint32_t index, IStream& target) = 0;
    /// Replaces one, or adds the next one. The first one replaces the whole form, and null in its place removes it.
    virtual void WriteXFAPacket(std::uint32_t index, const StreamPtr& data) = 0;
    /// See `XFAOption`; 0 at first.
    virtual std::uint32_t GetXFAOptions() const = 0;
    virtual void SetXFAOptions(std::uint32_t options) = 0;

protected:
    ~IFormFields() = default;
};

/// For the library.
class IFormFieldsEx : public IFormFields {
public:
    /// Good until the tree of fields changes.
    virtual const std::vector<IDictionary*>& GetFieldDictionaries() = 0;
    /// Mends what PDF/A forbids in the form itself, and reports it.
    virtual void ConvertToPDFA(IPDFAContext& context) = 0;
    /// How many fields a script may read: all calculations after one change share them.
    virtual CStepBudget& GetCalculationSteps() = 0;
    /// Null without an XML form, and while the options are 0.
    virtual PDFXFA::IDocument* GetXFADocument() = 0;
    /// Rises with each such document.
    virtual std::uint64_t GetXFANumber() const = 0;

    /// Whether `CreateField` can give this name.
    virtual bool IsNameFree(std::u16string_view name) = 0;
    /// Draws all fields when the form calls their looks old: other programs would draw them anew in fonts that may lack
    /// what was typed. Signed forms keep what they say.
    virtual void RebuildOldAppearances() = 0;

protected:
    ~IFormFieldsEx() = default;
};

} // namespace QV::PDF
