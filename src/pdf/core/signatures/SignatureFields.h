// Where the signatures of a document stand.
#pragma once

#include "base/Guards.h"

#include <string>
#include <string_view>
#include <vector>

namespace QV::PDF {

class CDocProps;
class IArray;
class IDictionary;

/// The form's fields for signatures, filled or not. Only the leaves of its tree have values.
class CSignatureFields {
public:
    explicit CSignatureFields(IDictionary& catalog);
    /// Adds those that only pages know, behind the others. Programs show them all the same.
    void AddFromPages(const std::vector<IDictionary*>& pages);

    std::vector<IDictionary*> fields;
    /// Of all fields of the form.
    CVisitedSet<std::string> names;

private:
    void Collect(IArray* list, std::string_view type);

    CVisitedSet<const IDictionary*> visited_;
    std::uint32_t depth_ = 0;
};

/// The field's signature, a new one when there is none yet. One to be filled is an object of its own, as signing needs
/// it; a signed one stays as it is.
IDictionary& EnsureSignatureValue(IDictionary& field);

/// The dictionaries of all signatures, also of those that only give rights.
std::vector<IDictionary*> ListSignatures(CDocProps& document);

} // namespace QV::PDF
