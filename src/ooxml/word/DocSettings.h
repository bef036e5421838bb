// What a text says of all its pages.
#pragma once

namespace QV::OOXML::Word {

struct SDocSettings {
    bool is_gutter_at_top = false;
    bool has_even_and_odd_headers = false;
};

} // namespace QV::OOXML::Word
