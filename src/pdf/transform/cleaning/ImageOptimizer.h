// Pictures with fewer pixels, fewer colours or shorter data.
#pragma once

#include "pdf/content/images/XOImage.h"
#include "pdf/transform/cleaning/Optimizing.h"

namespace QV::PDF {

// Holds the settings for one class of pictures and applies them to pictures passed to it one at a
// time. Setters that can receive unusable values check them in the source file, the others just
// store. Optimizing is const, so the same settings serve many pictures without one affecting the
// next.
class CImageOptimizer final : public IImageOptimizer {
public:
    // The target starts as the own class, so no class changes until another target is set.
    explicit CImageOptimizer(ImageClass own) : class_(own), target_class_(own) {}

    std::uint32_t GetCompression() const override { return std::uint32_t(compression_); }
    void SetCompression(std::uint32_t filter) override;
    std::uint32_t GetQuality() const override { return quality_; }
    void SetQuality(std::uint32_t quality) override { quality_ = quality; }
    std::uint32_t GetPixelThreshold() const override { return pixel_threshold_; }
    void SetPixelThreshold(std::uint32_t pixels) override;
    std::uint32_t GetScaleBase() const override { return scale_base_; }
    void SetScaleBase(std::uint32_t base) override { scale_base_ = base; }
    double GetScaleFactor() const override { return scale_factor_; }
    void SetScaleFactor(double factor) override;
    std::uint32_t GetResampleMode() const override { return resample_mode_; }
    void SetResampleMode(std::uint32_t mode) override { resample_mode_ = mode; }
    ImageClass GetTargetClass() const override { return target_class_; }
    void SetTargetClass(ImageClass target) override;

    /// For what to do, see `Optimize`. Only pictures that get shorter are replaced, unless their class changes. Masks
    /// keep theirs.
    void Optimize(CXOImage& image, std::uint32_t what, bool is_mask) const;

private:
    double GetFactor(const CXOImage& image) const;
    bool ChangeClass(CXOImage& image, double factor, ImageFilter filter) const;

    ImageClass class_, target_class_;
    // Unknown leaves the filter of each picture as it is, even when recompression is asked for.
    ImageFilter compression_ = ImageFilter::Unknown;
    std::uint32_t quality_ = 75;
    // Counted in pixels of the whole picture. The initial value is 16777215, so smaller pictures
    // are not scaled until it is lowered.
    std::uint32_t pixel_threshold_ = 0xFFFFFF;
    // Below 15 it is ignored and scale_factor_ applies.
    std::uint32_t scale_base_ = 0;
    double scale_factor_ = 0.5;
    std::uint32_t resample_mode_ = 4;
};

ImageClass GetImageClass(const CXOImage& image);

} // namespace QV::PDF
