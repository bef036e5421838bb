// The labels of lists: "1.", "iv)", or a bullet.
#pragma once

#include "ooxml/word/Numbering.h"

#include <map>

namespace QV::OOXML {

/// Of lists and of pages. Formats that aren't known count as decimal.
std::u16string FormatListNumber(std::int32_t value, Word::NumberFormat format);

/// Counts on with every label that it gives, so ask once for each paragraph, in the order of the text.
class CNumberingLabeller {
public:
    /// The lists must outlive it.
    explicit CNumberingLabeller(const Word::CNumbering& numbering) : numbering_(numbering) {}

    /// With a blank at its end; empty for no list.
    std::u16string GetLabel(const Word::CNumberingProperties& numbering);

private:
    struct SLevel {
        std::int32_t index = 0;
        std::int32_t start = 1;
        std::optional<std::int32_t> restart;
        Word::NumberFormat format = Word::NumberFormat::Decimal;
        bool is_legal = false;
        std::u16string text;
        /// Bullets are codes of it.
        std::u16string font;
    };
    /// By levels, as far as they have begun.
    using Counters = std::map<std::int32_t, std::int32_t>;
    struct SList {
        /// None for a list that isn't defined.
        std::vector<SLevel> levels;
        Counters* counters = nullptr;
    };

    static SLevel MakeLevel(const Word::CLevel& level, const Word::CLevel* changes);
    static const SLevel* FindLevel(const SList& list, std::int32_t index);
    static std::u16string ExpandText(const SList& list, const SLevel& level);
    SList& GetList(std::int32_t num_id);

    const Word::CNumbering& numbering_;
    std::map<std::int32_t, SList> lists_;
    /// Lists of one definition count on from each other, unless they say where they start.
    std::map<const Word::CAbstractNum*, Counters> counters_;
};

} // namespace QV::OOXML
