#include "graphics/printing/PrintControl.h"

namespace QV::Print {

void CPrintControl::Sink::Write(const void* data, std::size_t count)
{
    if (output_->Write(data, std::uint32_t(count)) != count) ThrowError(Error::OutOfSpace);
}

CPrintControl::CPrintControl(std::unique_ptr<IPrintOutput> output, std::uint32_t raster_resolution)
    : output_(std::move(output)),
      raster_resolution_(raster_resolution)
{
    if (!output_) ThrowError(Error::InvalidUse);
}

/// A new file, unless the page may follow those before it.
void CPrintControl::PrepareFile()
{
    if (job_ && output_->CanHoldBoth(file_size_, size_)) return;
    if (job_) job_->Finish();
    job_.reset();
    sink_.SetOutput(output_->BeginFile(size_));
    file_size_ = size_;
    job_ = Drawing::PageJob::Create(sink_, raster_resolution_);
    if (!job_) ThrowError(Error::System);
}

ISmartPtr<Graphics::IDrawingContextEx> CPrintControl::StartPage()
{
    if (!(size_.width > 0) || !(size_.height > 0)) ThrowError(Error::InvalidParam);
    if (page_) ThrowError(Error::InvalidUse);
    PrepareFile();
    page_ = MakeRef<Graphics::IDrawingContextEx>(job_->StartPage(size_));
    Graphics::RenderOptions options;
    options.resolution = page_->GetDpi();
    page_->SetOptions(options);
    return page_;
}

void CPrintControl::EndPage()
{
    if (!page_) ThrowError(Error::InvalidUse);
    // Whoever still holds the context draws on nothing from here on.
    std::exchange(page_, nullptr)->ReleaseResources(true, true);
    job_->EndPage();
}

void CPrintControl::Finish()
{
    if (page_) EndPage();
    if (job_) job_->Finish();
    output_->Finish();
}

} // namespace QV::Print
