#include "system/drawing/pages/PageJob.h"

#include "base/Numbers.h"
#include "system/Module.h"
#include "system/drawing/pages/PageTarget.h"

namespace QV::Drawing {

namespace {

/// Changes what stands behind some words of the file. It stays as long as it was, since the file tells where its parts
/// start.
class FileCorrection : public IByteSink {
public:
    void Write(const void* data, std::size_t count) override
    {
        std::string_view text(static_cast<const char*>(data), count);
        while (!text.empty()) text.remove_prefix(matched_ < start_.size() ? PassOn(text) : Collect(text));
    }
    void Finish() { WriteCollected(); }

protected:
    FileCorrection(IByteSink& sink, std::string_view start, char end) : sink_(sink), start_(start), end_(end) {}
    virtual void Correct(std::string& text) const = 0;

private:
    /// All up to the words. Answers how much that was.
    std::size_t PassOn(std::string_view text)
    {
        std::size_t end = 0;
        while (end < text.size() && matched_ < start_.size()) {
            if (matched_ == 0) end = std::min(text.find(start_[0], end), text.size() - 1);
            matched_ = text[end] == start_[matched_] ? matched_ + 1 : text[end] == start_[0];
            ++end;
        }
        sink_.Write(text.data(), end);
        return end;
    }
    std::size_t Collect(std::string_view text)
    {
        const std::size_t end = std::min(text.find(end_), text.size());
        collected_ += text.substr(0, end);
        if (end < text.size()) WriteCollected();
        return end;
    }
    void WriteCollected()
    {
        matched_ = 0;
        if (collected_.empty()) return;
        Correct(collected_);
        sink_.Write(collected_.data(), collected_.size());
        collected_.clear();
    }

    IByteSink& sink_;
    const std::string_view start_;
    const char end_;
    /// How much of the start has come.
    std::size_t matched_ = 0;
    std::string collected_;
};

/// A page names each picture once for every time that it shows it, though a dictionary may hold a name once only. Here
/// blanks take the place of the others.
class UniqueNames final : public FileCorrection {
public:
    explicit UniqueNames(IByteSink& sink) : FileCorrection(sink, "/XObject <<", '>') {}

private:
    void Correct(std::string& names) const override
    {
        std::set<std::string> known;
        for (std::size_t start = names.find('/'), end; start < names.size(); start = end) {
            end = std::min(names.find('/', start + 1), names.size());
            if (!known.insert(names.substr(start, end - start)).second)
                names.replace(start, end - start, end - start, ' ');
        }
    }
};

/// Cairo draws on whole points only, and leaves the rest of a page white. So its pages end at the next whole point, and
/// the file says " 0 0 595.275591 841.889764 " in place of " 0 0 596.000001 842.000001 ".
class ExactPages final : public FileCorrection {
public:
    explicit ExactPages(IByteSink& sink) : FileCorrection(sink, "/MediaBox [", ']') {}

    /// Takes the size of the page that comes next, in points, and answers the one that cairo is to know. The page lies
    /// in its lower left corner.
    qv_size Start(const qv_size& size)
    {
        // Cairo leaves out zeros at the end, and their room is needed.
        constexpr double last_decimal = 1e-6;
        const qv_size whole(std::ceil(size.width) + last_decimal, std::ceil(size.height) + last_decimal);
        whole_ = FormatBox(whole);
        exact_ = FormatBox(size);
        exact_.resize(whole_.size(), ' ');
        return whole;
    }

private:
    static std::string FormatBox(const qv_size& size)
    {
        return " 0 0 " + FormatFixed(size.width, 6) + ' ' + FormatFixed(size.height, 6) + ' ';
    }
    // Pictures go through here, too, and may hold such words.
    void Correct(std::string& box) const override
    {
        if (box == whole_) box = exact_;
    }

    std::string whole_, exact_;
};

class CairoPageJob final : public PageJob {
public:
    CairoPageJob(const OS::SPagesModule& cairo, IByteSink& sink, double dots_per_inch)
        : cairo_(cairo),
          pages_(sink),
          file_(pages_),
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
        constexpr double points = 0.75;
        const qv_size page(size.width * points, size.height * points), whole = pages_.Start(page);
        cairo_.pdf_surface_set_size(surface_, whole.width, whole.height);
        cairo_.surface_set_device_offset(surface_, 0, whole.height - page.height);
        page_ = MakeRef<PageTarget>(surface_, fonts_, pictures_, size, dots_per_inch_);
        return page_;
    }
    bool IsPageFull() const override { return pictures_.IsFull(); }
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
        pages_.Finish();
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
    ExactPages pages_;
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
