// What a portfolio says of a file or a folder, by the names of its columns.
#pragma once

#include "base/DateTime.h"
#include "base/RefObject.h"

#include <string>
#include <string_view>

namespace QV::PDF {

class IDictionary;

/// Code 0x4007 for an empty name, and for a value that is missing or of another kind.
class IFileFields : public IRefObject {
public:
    virtual std::u16string GetFieldText(std::u16string_view name) const = 0;
    virtual void SetFieldText(std::u16string_view name, std::u16string_view text) = 0;
    virtual double GetFieldNumber(std::u16string_view name) const = 0;
    virtual void SetFieldNumber(std::u16string_view name, double number) = 0;
    virtual qv_datetime GetFieldDate(std::u16string_view name) const = 0;
    virtual void SetFieldDate(std::u16string_view name, const qv_datetime& date) = 0;
};

/// Over the "CI" of a file or folder. Null without one.
ISmartPtr<IFileFields> CreateFileFields(IDictionary* item);

} // namespace QV::PDF
