// How a document compresses the pictures that are put into it, where nobody chooses for the single picture.
#pragma once

#include <cstdint>

namespace QV::PDF {

/// Nothing here is stored in the file. Without any of this pictures keep every pixel as it is.
class IRasterOptions {
public:
    // Photographs get much smaller with DCT, and lose a little.

    virtual bool GetDCTForRGB() const = 0;
    virtual void SetDCTForRGB(bool uses_dct) = 0;
    virtual bool GetDCTForCMYK() const = 0;
    virtual void SetDCTForCMYK(bool uses_dct) = 0;
    virtual bool GetDCTForGray() const = 0;
    virtual void SetDCTForGray(bool uses_dct) = 0;
    /// Only for pictures of at least so many pixels each way; 100 unless set. A negative size rules it out.
    virtual std::int32_t GetDCTMinSize() const = 0;
    virtual void SetDCTMinSize(std::int32_t pixels) = 0;
    /// 1 to 100; 75 unless set.
    virtual std::int32_t GetDCTQuality() const = 0;
    virtual void SetDCTQuality(std::int32_t quality) = 0;
    /// Keeps drawings, which get very small anyway, as they are. On unless switched off.
    virtual bool GetFlateTest() const = 0;
    virtual void SetFlateTest(bool tests) = 0;

protected:
    ~IRasterOptions() = default;
};

/// The values behind it.
class CRasterOptions : public IRasterOptions {
public:
    bool GetDCTForRGB() const override { return dct_for_rgb_; }
    void SetDCTForRGB(bool uses_dct) override { dct_for_rgb_ = uses_dct; }
    bool GetDCTForCMYK() const override { return dct_for_cmyk_; }
    void SetDCTForCMYK(bool uses_dct) override { dct_for_cmyk_ = uses_dct; }
    bool GetDCTForGray() const override { return dct_for_gray_; }
    void SetDCTForGray(bool uses_dct) override { dct_for_gray_ = uses_dct; }
    std::int32_t GetDCTMinSize() const override { return min_size_; }
    void SetDCTMinSize(std::int32_t pixels) override { min_size_ = pixels == 0 ? 1 : pixels; }
    std::int32_t GetDCTQuality() const override { return quality_; }
    void SetDCTQuality(std::int32_t quality) override
    {
        quality_ = quality == 0 ? 1 : quality < 0 || quality > 100 ? 100 : quality;
    }
    bool GetFlateTest() const override { return tests_flate_; }
    void SetFlateTest(bool tests) override { tests_flate_ = tests; }

private:
    bool dct_for_rgb_ = false;
    bool dct_for_cmyk_ = false;
    bool dct_for_gray_ = false;
    bool tests_flate_ = true;
    std::int32_t min_size_ = 100;
    std::int32_t quality_ = 75;
};

} // namespace QV::PDF
