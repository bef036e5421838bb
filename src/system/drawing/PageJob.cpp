#include "system/drawing/PageJob.h"

#include "system/Module.h"
#include "system/drawing/PageTarget.h"

namespace QV::Drawing {

namespace {

/// A page names each picture once for every time that it shows it, though a dictionary may hold a name once only. Here
/// blanks take the place of the others, since the file tells where its parts start.
class UniqueNames final : public IByteSink {
public:
    explicit UniqueNames(IByteSink& sink) : sink_(sink) {}

    void Write(const void* data, std::size_t count) override
    {
        std::string_view text(static_cast<const char*>(data), count);
        while (!text.empty()) text.remove_prefix(matched_ < Start.size() ? PassOn(text) : AddNames(text));
    }
    void Finish() { WriteNames(); }

private:
    static constexpr std::string_view Start = "/XObject <<";

    /// All up to the names. Answers how much that was.
    std::size_t PassOn(std::string_view text)
    {
        std::size_t end = 0;
        while (end < text.size() && matched_ < Start.size()) {
            if (matched_ == 0) end = std::min(text.find(Start[0], end), text.size() - 1);
            matched_ = text[end] == Start[matched_] ? matched_ + 1 : text[end] == Start[0];
            ++end;
        }
        sink_.Write(text.data(), end);
        return end;
    }
    std::size_t AddNames(std::string_view text)
    {
        const std::size_t end = std::min(text.find('>'), text.size());
        names_ += text.substr(0, end);
        if (end < text.size()) WriteNames();
        return end;
    }
    void WriteNames()
    {
        std::set<std::string> known;
        for (std::size_t start = names_.find('/'), end; start < names_.size(); start = end) {
            end = std::min(names_.find('/', start + 1), names_.size());
            if (!known.insert(names_.substr(start, end - start)).second)
                names_.replace(start, end - start, end - start, ' ');
        }
        matched_ = 0;
        if (!names_.empty()) sink_.Write(names_.data(), names_.size());
        names_.clear();
    }

    IByteSink& sink_;
    /// How much of the start has come.
    std::size_t matched_ = 0;
    std::string names_;
};

class CairoPageJob final : public PageJob {
public:
    CairoPageJob(const OS::SPagesModule& cairo, IByteSink& sink, double dots_per_inch)
        : cairo_(cairo),
          file_(sink),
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
        file_.Finish();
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
            job.file_.Write(data, length);
            return CAIRO_STATUS_SUCCESS;
        } catch (...) {
            job.failure_ = GetCurrentErrorCode();
            return CAIRO_STATUS_WRITE_ERROR;
        }
    }

    const OS::SPagesModule& cairo_;
    UniqueNames file_;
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
