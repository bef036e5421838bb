// The difference between two texts.
#pragma once

#include "content/text/TextRun.h"

namespace QV::Content {

/// Turns a text into another one, and back. What both have in common isn't kept: after each letter of a long text there
/// is one more of these.
class CTextChange {
public:
    CTextChange(const CTextRuns& before, const CTextRuns& after);

    /// From a text that is the same as the other one was.
    CTextRuns GetBefore(CTextRuns after) const { return Exchange(std::move(after), after_, before_); }
    CTextRuns GetAfter(CTextRuns before) const { return Exchange(std::move(before), before_, after_); }

private:
    struct Frame : TextRunFrame {
        std::size_t text_length, codes_length;
    };
    struct Side {
        std::vector<Frame> runs;
        std::u16string text;
        std::string codes;
    };
    CTextRuns Exchange(CTextRuns runs, const Side& old, const Side& next) const;

    std::size_t first_run_ = 0;
    /// Where in these runs texts and codes begin to differ.
    std::size_t text_start_ = 0, codes_start_ = 0;
    Side before_, after_;
};

} // namespace QV::Content
