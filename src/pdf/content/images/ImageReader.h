// The samples of an image object, row by row as its data are decoded: large pictures never lie in memory as a whole.
#pragma once

#include "pdf/content/colors/DeviceSpaces.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/objects/StreamData.h"
#include "system/imaging/Jpeg2000.h"

#include <functional>
#include <optional>

namespace QV::PDF {

/// What the rows hold. Data in a picture format of their own decide for themselves: the page shows all of such a
/// picture, whatever size the dictionary gives.
struct ImageLayout {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    /// 1, 2, 4, 8 or 16.
    std::uint32_t bits = 8;
    /// Samples of one pixel, alpha among them.
    std::uint32_t components = 1;
    /// Null for a stencil.
    ColorSpacePtr space;
    /// Which sample is alpha.
    std::optional<std::uint32_t> alpha;
    /// Colours are multiplied by it.
    bool is_premultiplied = false;

    std::uint64_t GetStride() const { return (std::uint64_t(width) * bits * components + 7) / 8; }
};

bool IsStencil(IStreamObject& image);
/// Its data are a JPEG file, whatever that shows.
bool HoldsJpeg(IStreamObject& image);
/// The JPEG file in an image that shows just what it holds, in greys or in colours for screens, without alpha, and that
/// other programs can read. Null for all others. Who writes the mask elsewhere may let it pass.
StreamPtr GetPhotograph(IStreamObject& image, IDOMService& service, const DeviceSpacesPtr& spaces,
                        bool passes_masks = false);
/// What JPEG 2000 data say about themselves; nothing for other images.
std::optional<Imaging::Jpeg2000Header> ReadJpxHeader(IStreamObject& image, IDOMService& service);
/// The JPEG 2000 file in an image; null for other images.
StreamPtr GetJpxFile(IStreamObject& image, IDOMService& service);

class CImageReader {
public:
    /// Reads the dictionary, and the header of data that have one. Code 0x4005 for sizes beyond all reason and for what
    /// makes no picture. Where the decoder can deliver a smaller picture at less cost, it comes at no less than the
    /// wanted size; 0 for all of it. `spaces` may be null.
    CImageReader(IStreamObject& image, IDOMService& service, double wanted_width = 0, double wanted_height = 0,
                 const DeviceSpacesPtr& spaces = nullptr);
    ~CImageReader();
    CImageReader(const CImageReader&) = delete;
    CImageReader& operator=(const CImageReader&) = delete;

    const ImageLayout& GetLayout() const { return layout_; }
    /// Hands on exactly the rows that the layout promises. What is missing or damaged at the end is zero.
    void ReadRows(const std::function<void(const std::uint8_t* row)>& receiver);

private:
    class IRowSource;
    class CJpegRows;
    class CJpxRows;
    class CPlainRows;

    // These answer how many colours the data hold.
    std::uint32_t OpenJpeg(const StreamPtr& data, const FilterStep& filter, double wanted_width, double wanted_height);
    std::uint32_t OpenJpx(IStreamObject& image, const StreamPtr& data, double wanted_width, double wanted_height);
    std::uint32_t ChooseReduction(std::uint32_t width, std::uint32_t height, double wanted_width,
                                  double wanted_height) const;
    void OpenPlain(IStreamObject& image, const StreamPtr& data, const std::optional<FilterStep>& last);
    void CheckSize(std::uint64_t data_size) const;
    void ChooseSpace(IStreamObject& image, IDOMService& service, const DeviceSpacesPtr& spaces, std::uint32_t colors);

    ImageLayout layout_;
    /// JPEG data may have fewer rows than the layout promises, or more.
    std::optional<std::uint32_t> stored_height_;
    std::unique_ptr<IRowSource> rows_;
};

} // namespace QV::PDF
