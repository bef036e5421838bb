// Hands pages to a print job, one after the other.
#pragma once

#include "graphics/DrawingContext.h"
#include "system/drawing/PageJob.h"

namespace QV::Print {

/// For each page: `SetPageSetup` (it stays for the pages that follow), `StartPage`, drawing, `EndPage`. `Finish`
/// completes the job; without it nothing is printed.
class CPrintControl final : public CRefCounter<IRefObject> {
public:
    /// Pages become a PDF file in the stream. The contexts have the raster resolution, in dots per inch. Null when this
    /// machine can't make such files.
    static ISmartPtr<CPrintControl> Create(const StreamPtr& output, std::uint32_t raster_resolution);

    /// In units of 1/96 inch.
    void SetPageSetup(const qv_size& size) { size_ = size; }
    /// Code 0x4007 for a page without size.
    ISmartPtr<Graphics::IDrawingContextEx> StartPage();
    /// Code 0x4008 without a page, 0x4001 when it could not be written.
    void EndPage();
    /// Throws what stands in the way: a full disk, for instance.
    void Finish();

private:
    template<class T, class... Arguments>
    friend ISmartPtr<T> QV::MakeRef(Arguments&&... arguments);
    explicit CPrintControl(const StreamPtr& output) : sink_(output) {}

    class Sink final : public IByteSink {
    public:
        explicit Sink(const StreamPtr& output) : output_(output) {}
        void Write(const void* data, std::size_t count) override;

    private:
        StreamPtr output_;
    };

    Sink sink_;
    std::unique_ptr<Drawing::PageJob> job_;
    qv_size size_;
    ISmartPtr<Graphics::IDrawingContextEx> page_;
};

} // namespace QV::Print
