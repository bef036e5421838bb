// The values of a form, and comments, as files and requests that other programs understand.
#pragma once

#include "pdf/navigation/actions/ActionKinds.h"
#include "platform/streams/Stream.h"

namespace QV::PDF {

class IFieldsList;

namespace FormDataImportFlag {
/// Comments get new names, so that the same data may be imported again.
constexpr std::uint32_t NewAnnotNames = 0x1;
} // namespace FormDataImportFlag

struct SFormDataOptions {
    FormDataFormat format = FormDataFormat::FDF;
    /// See `FormDataFlag`.
    std::uint32_t flags = 0;
    /// Of the document that the data belong to; empty for none.
    std::u16string file_name = {};
    /// Whose comments go along with `ExclNonUserAnnots`; empty for those without an author.
    std::u16string author = {};
    /// A field that gives its name alone, such as the button that was pressed.
    std::u16string named_field = {};
};

class IFormData : public IRefObject {
public:
    /// FDF or XFDF. Fills the fields that are there, runs the calculations of the form once, and draws what has
    /// changed. See `FormDataImportFlag`.
    virtual void Import(const ISmartPtr<ISequentialStream>& data, std::uint32_t flags) = 0;

    // Which fields are exported and sent: all, until there is a list. Code 0x4008 for a form without fields.

    /// Null when there is none and `create` is not set.
    virtual ISmartPtr<IFieldsList> GetFieldsList(bool create) = 0;
    /// Null takes it away.
    virtual void SetFieldsList(ISmartPtr<IFieldsList> list) = 0;

    /// As FDF or XFDF, else code 0x4007, in place of what the stream held. Nothing in the document changes. Code 0x4008
    /// when the list names a field that must have a value and has none.
    virtual void Export(const ISmartPtr<ISequentialStream>& target, const SFormDataOptions& options) = 0;
    /// Sends the data to a web address, in any format. Code 0x400D unless the server takes them.
    virtual void Submit(std::u16string_view address, const SFormDataOptions& options) = 0;

protected:
    ~IFormData() = default;
};

} // namespace QV::PDF
