#include "graphics/PrintControl.h"

namespace QV::Print {

void CPrintControl::Sink::Write(const void* data, std::size_t count)
{
    if (output_->Write(data, std::uint32_t(count)) != count) ThrowError(Error::OutOfSpace);
}

ISmartPtr<CPrintControl> CPrintControl::Create(const StreamPtr& output, std::uint32_t raster_resolution)
{
    if (!output) ThrowError(Error::InvalidParam);
    ISmartPtr<CPrintControl> control = MakeRef<CPrintControl>(output);
    control->job_ = Drawing::PageJob::Create(control->sink_, raster_resolution);
    return control->job_ ? control : nullptr;
}

ISmartPtr<Graphics::IDrawingContextEx> CPrintControl::StartPage()
{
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
    job_->Finish();
}

} // namespace QV::Print
