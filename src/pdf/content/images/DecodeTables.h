// What "Decode" makes of an image's samples.
#pragma once

#include "pdf/content/images/ImageReader.h"

#include <array>

namespace QV::PDF {

/// One table a component: from samples to what the colour space takes. Pairs that are missing in the array change
/// nothing.
class CDecodeTables {
public:
    /// `largest` is the highest sample that comes in: 255 for those that were spread over whole bytes.
    CDecodeTables(IArray* decode, const ImageLayout& layout, std::uint32_t largest);

    bool IsPlain() const { return is_plain_; }
    std::uint32_t GetComponents() const { return std::uint32_t(tables_.size()); }
    std::uint8_t Get(std::uint32_t component, std::uint8_t sample) const { return tables_[component][sample]; }
    /// Takes the colours out of pixels that lie `step` samples apart, but for the one at `skipped`.
    void Apply(const std::uint8_t* samples, std::uint32_t pixels, std::uint32_t step, std::uint32_t skipped,
               std::uint8_t* out) const;

private:
    std::vector<std::array<std::uint8_t, 256>> tables_;
    bool is_plain_ = true;
};

} // namespace QV::PDF
