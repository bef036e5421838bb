// Pictures of GDI, and what raster operations make of them and of the brush.
#pragma once

#include "import/metafile/Dib.h"
#include "import/metafile/Sequences.h"

#include <string>

namespace QV::GDI {

/// PDF knows no raster operations. Most of them are told by clear colours and stencils; how they work together is only
/// seen from the records that follow.
class CPictureRecords {
public:
    CPictureRecords(CGDIPainter& painter, CShapeRecords& shapes, COutputBudget& pixels);

    /// `next` stands behind the record. False for records that draw no picture.
    bool Handle(const SRecord& record, const CEMFReader& next);
    /// Something was drawn that GDI would show differently.
    bool HasLosses() const { return has_losses_; }

private:
    struct SPicture;
    struct SLook;
    struct SImage {
        PDF::IStreamObject* image = nullptr;
        /// From its unit square to that of the destination.
        qv_matrix matrix;
        /// Of stencils; without one they take the present brush.
        std::optional<ColorRef> color;
        bool is_stencil = false;
        bool reaches_out = false;
    };
    /// Three records that only show something together.
    struct SSequence {
        SRecord first, middle, last;
    };

    static std::optional<SPicture> ReadPicture(const SRecord& record);
    static std::optional<SSequence> FindSequence(const SRecord& first, const CEMFReader& next);
    /// Whether it only prepares the place for a picture that is drawn with "and".
    static bool IsMask(const SPicture& picture, const CEMFReader& next);
    /// False when the record is to be drawn as if it were alone.
    bool ContinueSequence(const SRecord& record);

    void Draw(const SPicture& picture);
    void FillDestination(const SPicture& picture, const CBrush& brush);
    void KeepCoverage(const SPicture& picture);
    void Place(const SPicture& picture, const SLook& look);
    qv_matrix GetPixelPlace(const SPicture& picture) const;
    SImage MakeImage(const SPicture& picture, const SLook& look);
    ISmartPtr<Graphics::IBitmapDataEx> CutSource(const SPicture& picture, qv_matrix& matrix);
    std::string GetDigest(const SPicture& picture, const SLook& look);

    CGDIPainter& painter_;
    CShapeRecords& shapes_;
    COutputBudget& pixels_;
    std::optional<SSequence> sequence_;
    /// The next picture shows where this one is light.
    std::shared_ptr<const SPicture> light_mask_;
    /// How much a pattern has let through of a place, for the next picture there.
    std::optional<std::pair<qv_matrix, double>> coverage_;
    std::map<std::string, SImage> images_;
    bool has_losses_ = false;
};

} // namespace QV::GDI
