// Values of XML forms as people see and type them: the form has a picture for each field, such as "num{zz9.99}".
#pragma once

#include "pdf/forms/pictures/TextPictures.h"
#include "pdf/forms/xfa/XFAFields.h"

namespace QV::PDFXFA {

/// Nothing for a value that doesn't fit the field's picture. Without a picture it is shown as it is stored.
OptionalText ShowValue(IDocument& form, const IField& field, std::u16string_view stored);
/// What a field without a value looks like, such as "n/a"; usually empty.
std::u16string ShowMissingValue(IDocument& form, const IField& field);
/// The way back, for a text that somebody typed; an empty one for no value.
OptionalText ReadShownValue(IDocument& form, const IField& field, std::u16string_view shown);
/// Nothing for a text that isn't wholly a date, or a time for fields of these.
std::optional<qv_datetime> ReadStoredDate(const IFieldDateTime& field, std::u16string_view stored);
std::u16string WriteStoredDate(const IFieldDateTime& field, const qv_datetime& date);
/// For typing what is stored. Null for a field whose form doesn't say what a text looks like: numbers and dates are
/// typed as people write them.
std::shared_ptr<const PDF::IMaskedInput> CreateMask(IDocument& form, const IField& field);

} // namespace QV::PDFXFA
