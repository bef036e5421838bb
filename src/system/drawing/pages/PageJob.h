// Pages for printing: one PDF file that grows page by page.
#pragma once

#include "system/ByteStream.h"
#include "system/drawing/Target.h"

#include <memory>

namespace QV::Drawing {

/// Shapes stay shapes there and glyphs stay text; only pictures and masks are made of pixels. Each page has its own
/// size.
class PageJob {
public:
    /// `dots_per_inch` is the resolution of the targets, and of what can't stay a shape. The sink must live until
    /// `Finish`, or until the job is given up. Null when this machine can't make such files.
    static std::unique_ptr<PageJob> Create(IByteSink& sink, double dots_per_inch);
    virtual ~PageJob() = default;

    /// In units of 1/96 inch. Code 0x4007 for a page without size, 0x4008 while another one is open.
    virtual TargetPtr StartPage(const qv_size& size) = 0;
    /// The open page shows more than there is room for: what came later isn't there.
    virtual bool IsPageFull() const = 0;
    /// Code 0x4001 for a page that could not be written, 0x4008 without one.
    virtual void EndPage() = 0;
    /// Completes the file. Without this call it is of no use. Code 0x4001, or that of the sink, when something is
    /// missing.
    virtual void Finish() = 0;
};

} // namespace QV::Drawing
