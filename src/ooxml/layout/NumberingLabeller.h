// The labels of lists: "1.", "iv)", or a bullet.
#pragma once

#include "ooxml/word/Numbering.h"

#include <map>

namespace QV::OOXML {

/// Counts on with every label that it gives, so ask once for each paragraph, in the order of the text. Copies count on
/// by themselves.
class CNumberingLabeller {
public:
    /// The lists must outlive it.
    explicit CNumberingLabeller(const Word::CNumbering& numbering) : numbering_(&numbering) {}

    /// With a blank at its end; empty for no list.
    std::u16string GetLabel(const Word::CNumberingProperties& numbering);

private:
    const Word::CNumbering* numbering_;
};

} // namespace QV::OOXML
