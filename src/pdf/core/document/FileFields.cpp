/*
 * Gives typed access to the values in one dictionary, addressed by UTF-16 names. A call first
 * turns the name into a key with `FindKey`; then `Get` checks the kind of the value, or `Set` puts
 * a new object under the key. A getter throws where it finds no fitting value, so callers need to
 * know the kind they ask for.
 */
#include "pdf/core/document/FileFields.h"

#include "pdf/core/objects/DocObject.h"
#include "pdf/core/objects/TextObject.h"
#include "platform/text/DateText.h"

namespace QV::PDF {

namespace {

class CFileFields final : public CDocObjectT<IFileFields> {
public:
    explicit CFileFields(IDictionary* item) : CDocObjectT(item) {}

    std::u16string GetFieldText(std::u16string_view name) const override { return Get<IString>(name).GetText(); }
    void SetFieldText(std::u16string_view name, std::u16string_view text) override
    {
        Set(name, GetFactory().MakeTextString(text));
    }
    double GetFieldNumber(std::u16string_view name) const override { return Get<INumeric>(name).GetValue(); }
    void SetFieldNumber(std::u16string_view name, double number) override
    {
        Set(name, GetFactory().MakeNumber(number));
    }
    qv_datetime GetFieldDate(std::u16string_view name) const override
    {
        // `Get` has ruled out a missing string here, so an empty result means text that doesn't
        // read as a date; it ends with the same code.
        const std::optional<qv_datetime> date = ReadDate(&Get<IString>(name));
        if (!date) ThrowError(Error::InvalidParam);
        return *date;
    }
    void SetFieldDate(std::u16string_view name, const qv_datetime& date) override
    {
        Set(name, GetFactory().MakeString(FormatDateTime(date, true)));
    }

private:
    std::string FindKey(std::u16string_view name) const
    {
        if (name.empty()) ThrowError(Error::InvalidParam);
        return FindKeyOfText(GetObject(), name);
    }
    template<class T>
    const T& Get(std::u16string_view name) const
    {
        const T* value = GetObject().GetAs<T>(FindKey(name));
        if (!value) ThrowError(Error::InvalidParam);
        return *value;
    }
    // The kind of the old value isn't looked at: a number may replace a text, after which
    // `GetFieldText` throws for that name.
    void Set(std::u16string_view name, IObject* value) { GetObject().Set(FindKey(name), value); }
};

} // namespace

ISmartPtr<IFileFields> CreateFileFields(IDictionary* item)
{
    return GetWrapper<IFileFields, CFileFields>(item);
}

} // namespace QV::PDF
