// ICC profiles, and conversions between them.
#pragma once

#include "base/SharedRefCounter.h"
#include "platform/graphics/RenderingIntent.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace QV::Encoders {

class CColorTransform;
class CInkTable;

class CColorProfile final : public CRefCounter<IRefObject> {
public:
    /// Null for data that are no usable profile.
    static ISmartPtr<CColorProfile> Create(std::span<const std::uint8_t> data);
    /// The same for all who ask on one thread.
    static ISmartPtr<CColorProfile> GetSRGB();
    /// From the numbers of a calibrated space: white point, then the gamma of a grey one (4 values in all), the ranges
    /// of a and b of Lab (7), or matrix and gammas of RGB (15). Null for other numbers, and for no white.
    static ISmartPtr<CColorProfile> CreateCalibrated(std::span<const float> values);
    ~CColorProfile() override;

    /// Colour components of one pixel.
    std::uint32_t GetChannelCount() const { return channels_; }
    /// Ink values count in percent in floating point.
    bool IsInkSpace() const;
    bool IsLab() const;
    /// The standard screen space, for which a conversion to the screen does nothing.
    bool IsSRGB() const { return is_srgb_; }
    /// As a file of version 2, which old readers know. Empty for one that is more than curves and a matrix.
    std::string WriteVersion2() const;

private:
    friend class CColorTransform;
    /// Equal digests mean equal profiles.
    CColorProfile(void* handle, std::string digest);

    void* handle_;
    std::string digest_;
    std::uint32_t channels_;
    bool is_srgb_ = false;
};

/// From one profile to another, for one intent. Documents keep theirs when they go to another thread, and several
/// threads may convert with the same one.
class CColorTransform final : public CSharedRefCounter<IRefObject> {
public:
    /// Null when the library finds no way. 8-bit samples, or 32-bit floating-point ones, which are converted exactly.
    /// Made once for all pictures of a thread that have the same profile.
    static ISmartPtr<CColorTransform> Create(const CColorProfile& from, const CColorProfile& to, RenderingIntent intent,
                                             bool floating);
    ~CColorTransform() override;
    void Convert(const void* input, void* output, std::uint32_t pixels) const;
    /// Results are those of the exact conversion, or next to them. Others of 8 bits may be some steps away.
    bool IsExact() const { return is_exact_; }

private:
    CColorTransform(void* handle, std::unique_ptr<CInkTable> table, bool is_exact);
    static ISmartPtr<CColorTransform> Make(const CColorProfile& from, const CColorProfile& to, RenderingIntent intent,
                                           bool floating);

    /// One of both.
    void* handle_;
    std::unique_ptr<CInkTable> table_;
    /// What becomes of each grey of 8 bits, for transforms of these to three bytes.
    std::vector<std::uint8_t> greys_;
    bool is_exact_;
};

} // namespace QV::Encoders
