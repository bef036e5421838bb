// What comments in XFDF bring along: pictures of stamps, attached files, spoken words.
#pragma once

#include "base/Guards.h"
#include "pdf/core/objects/ObjectStorage.h"
#include "pdf/forms/Limits.h"
#include "platform/xml/XmlDocument.h"

namespace QV::PDF {

/// What the appearances of all stamps in one export may cost. Those beyond it go without.
struct SAppearanceBudget {
    CStepBudget elements{Limits::AppearanceElements};
    CStepBudget bytes{Limits::AppearanceBytes};
};

/// The appearance of a stamp, unless it can't be written.
void WriteXfdfAppearance(IDictionary& annotation, XML::Node& element, SAppearanceBudget& budget);
void ReadXfdfAppearance(const XML::Node& element, IDictionary& annotation);

void WriteXfdfFile(IDictionary& annotation, XML::Node& element);
void ReadXfdfFile(const XML::Node& element, IDictionary& annotation);

void WriteXfdfSound(IDictionary& annotation, XML::Node& element, bool with_data);
void ReadXfdfSound(const XML::Node& element, IDictionary& annotation);

} // namespace QV::PDF
