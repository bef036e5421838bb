// Options of a drawing context that count for a while.
#pragma once

#include "graphics/contexts/DrawingContext.h"

namespace QV::Viewer {

/// What is set in a context's options lasts as long as the guard.
class OptionsGuard {
public:
    explicit OptionsGuard(Graphics::IDrawingContextEx& context) : context_(context), options_(context.GetOptions()) {}
    ~OptionsGuard() { context_.SetOptions(options_); }
    OptionsGuard(const OptionsGuard&) = delete;
    OptionsGuard& operator=(const OptionsGuard&) = delete;

    /// A page that begins now ends its blocks after this time.
    void LimitBlocks(std::uint32_t milliseconds)
    {
        Graphics::RenderOptions options = options_;
        options.block_milliseconds = milliseconds;
        context_.SetOptions(options);
    }
    void DrawInOneGo()
    {
        Graphics::RenderOptions options = options_;
        options.block_exponent = 0;
        options.block_milliseconds = 0;
        context_.SetOptions(options);
    }

private:
    Graphics::IDrawingContextEx& context_;
    const Graphics::RenderOptions options_;
};

/// Whatever happens, what was drawn is shown.
class OpenGuard {
public:
    explicit OpenGuard(Graphics::IDrawingContextEx& context) : context_(context) { context.Open(); }
    ~OpenGuard() { context_.Close(); }
    OpenGuard(const OpenGuard&) = delete;
    OpenGuard& operator=(const OpenGuard&) = delete;

private:
    Graphics::IDrawingContextEx& context_;
};

} // namespace QV::Viewer
