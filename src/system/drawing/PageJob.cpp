#include "system/drawing/PageJob.h"

#include "system/Module.h"
#include "system/drawing/PageTarget.h"

namespace QV::Drawing {

namespace {

class CairoPageJob final : public PageJob {
public:
    CairoPageJob(const OS::SPagesModule& cairo, IByteSink& sink, double dots_per_inch)
        : cairo_(cairo),
          sink_(sink),
          dots_per_inch_(dots_per_inch),
          fonts_(cairo),
          pictures_(cairo),
          surface_(cairo.pdf_surface_create_for_stream(&Write, this, 1, 1))
    {
        cairo.surface_set_fallback_resolution(surface_, dots_per_inch, dots_per_inch);
    }
    ~CairoPageJob() override
    {
        page_ = nullptr;
        gives_up_ = true;
        // Somebody may still hold a target.
        cairo_.surface_finish(surface_);
        cairo_.surface_destroy(surface_);
    }

    TargetPtr StartPage(const qv_size& size) override
    {
        if (!(size.width > 0) || !(size.height > 0) || !std::isfinite(size.width * size.height))
            ThrowError(Error::InvalidParam);
        if (page_) ThrowError(Error::InvalidUse);
        cairo_.pdf_surface_set_size(surface_, size.width * 0.75, size.height * 0.75);
        page_ = MakeRef<PageTarget>(surface_, fonts_, pictures_, size, dots_per_inch_);
        return page_;
    }
    void EndPage() override
    {
        if (!page_) ThrowError(Error::InvalidUse);
        const bool is_good = std::exchange(page_, nullptr)->End();
        cairo_t* context = cairo_.create(surface_);
        cairo_.show_page(context);
        cairo_.destroy(context);
        pictures_.Clear();
        Check(is_good);
    }
    void Finish() override
    {
        if (page_) EndPage();
        cairo_.surface_finish(surface_);
        Check(true);
    }

private:
    void Check(bool is_good)
    {
        if (failure_) ThrowError(failure_);
        if (!is_good || cairo_.surface_status(surface_) != CAIRO_STATUS_SUCCESS) ThrowError(Error::System);
    }

    /// No exception may pass through cairo.
    static cairo_status_t Write(void* closure, const unsigned char* data, unsigned int length)
    {
        CairoPageJob& job = *static_cast<CairoPageJob*>(closure);
        if (job.gives_up_ || job.failure_) return CAIRO_STATUS_WRITE_ERROR;
        try {
            job.sink_.Write(data, length);
            return CAIRO_STATUS_SUCCESS;
        } catch (...) {
            job.failure_ = GetCurrentErrorCode();
            return CAIRO_STATUS_WRITE_ERROR;
        }
    }

    const OS::SPagesModule& cairo_;
    IByteSink& sink_;
    double dots_per_inch_;
    std::uint32_t failure_ = 0;
    bool gives_up_ = false;
    PageFonts fonts_;
    PagePictures pictures_;
    cairo_surface_t* surface_;
    ISmartPtr<PageTarget> page_;
};

} // namespace

std::unique_ptr<PageJob> PageJob::Create(IByteSink& sink, double dots_per_inch)
{
    if (!(dots_per_inch > 0) || !std::isfinite(dots_per_inch)) ThrowError(Error::InvalidParam);
    const OS::SPagesModule* cairo = OS::OpenModule<OS::SPagesModule>();
    if (!cairo) return nullptr;
    return std::make_unique<CairoPageJob>(*cairo, sink, dots_per_inch);
}

} // namespace QV::Drawing
