// Hands pages to a print job, one after the other.
#pragma once

#include "graphics/contexts/DrawingContext.h"
#include "graphics/printing/PrintOutput.h"
#include "system/drawing/pages/PageJob.h"

namespace QV::Print {

/// For each page: `SetPageSetup` (it stays for the pages that follow), `StartPage`, drawing, `EndPage`. `Finish`
/// completes the job; without it nothing is printed.
class CPrintControl final : public CRefCounter<IRefObject> {
public:
    /// The contexts have the raster resolution, in dots per inch.
    CPrintControl(std::unique_ptr<IPrintOutput> output, std::uint32_t raster_resolution);

    /// In units of 1/96 inch.
    void SetPageSetup(const qv_size& size) { size_ = size; }
    /// Code 0x4007 for a page without size, 0x4001 when this machine can't make printed pages.
    ISmartPtr<Graphics::IDrawingContextEx> StartPage();
    /// What came last isn't on the open page, since it keeps too much already.
    bool IsPageFull() const { return job_ && job_->IsPageFull(); }
    /// Code 0x4008 without a page, 0x4001 when it could not be written.
    void EndPage();
    /// Throws what stands in the way: a full disk, for instance.
    void Finish();

private:
    class Sink final : public IByteSink {
    public:
        void SetOutput(const StreamPtr& output) { output_ = output; }
        void Write(const void* data, std::size_t count) override;

    private:
        StreamPtr output_;
    };
    void PrepareFile();

    std::unique_ptr<IPrintOutput> output_;
    std::uint32_t raster_resolution_;
    Sink sink_;
    std::unique_ptr<Drawing::PageJob> job_;
    qv_size size_;
    /// Of the first page in the file.
    qv_size file_size_;
    ISmartPtr<Graphics::IDrawingContextEx> page_;
};

} // namespace QV::Print
