// What a painter and its brushes share.
#pragma once

#include "graphics/PDFRenderOptions.h"
#include "graphics/pages/NestedDrawing.h"
#include "pdf/content/operators/GraphicsState.h"

namespace QV::PDF {
class IDOMService;
} // namespace QV::PDF

namespace QV::Graphics {

class CPageRenderer;

/// Parts of the result that are missing; see `GetResultCode`.
namespace RenderFailure {
constexpr std::uint32_t Image = 1;
constexpr std::uint32_t Text = 2;
/// Content that lies too deep, or would take hours.
constexpr std::uint32_t TooMuch = 8;
/// The page's own content, of which nothing could be read.
constexpr std::uint32_t Content = 16;
} // namespace RenderFailure

/// Where and from what is painted, what is missing in the end, and the content that is drawn while other content waits
/// for it: a mask, or a pattern's cell.
class CPaintContext {
public:
    using GraphicsState = PDF::Content::GraphicsState;

    /// `matrix` leads from the space in which the content begins to the target's units.
    CPaintContext(Drawing::Target& target, PDF::IDOMService& service, const qv_matrix& matrix,
                  const PDFRenderOptions& options);
    CPaintContext(const CPaintContext&) = delete;
    CPaintContext& operator=(const CPaintContext&) = delete;

    Drawing::Target& GetTarget() const { return target_; }
    PDF::IDOMService& GetService() const { return service_; }
    const qv_matrix& GetMatrix() const { return matrix_; }
    const PDFRenderOptions& GetOptions() const { return options_; }
    std::uint32_t GetResultCode() const { return result_code_; }
    void AddFailure(std::uint32_t failure) { result_code_ |= failure; }
    /// Where groups look otherwise than they should, since the target has no such layers, a picture of the page covers
    /// them. Under it text stays text. `draw` draws the whole page.
    void CoverMissedAreas(const DrawContent& draw);

    /// Whether something may be drawn for a mask or a cell.
    bool CanGoDeeper();
    /// This, which must not contain itself either.
    bool CanEnter(const PDF::IDictionary& content);
    /// Lets `draw` paint for a mask or a cell on a target of its own, unless that lies too deep or takes too long.
    void DrawInside(Drawing::Target& target, const std::function<void()>& draw);
    /// Draws content to its end. `begin` tells the renderer what to draw.
    void DrawNested(Drawing::Target& target, const qv_matrix& matrix, const GraphicsState& initial,
                    const std::function<void(CPageRenderer&)>& begin, std::uint32_t more_flags = 0);
    /// For another painter that does so, and what it tells afterwards.
    PDFRenderOptions GetInnerOptions(std::uint32_t more_flags = 0) const;
    void TakeResult(const CPaintContext& inner);

protected:
    ~CPaintContext() = default;

    Drawing::Target& target_;
    PDF::IDOMService& service_;
    PDFRenderOptions options_;
    qv_matrix matrix_;
    /// In the target's units.
    std::vector<qv_rect> missed_areas_;

private:
    std::uint32_t result_code_ = 0;
    /// Those that wait for content that is nested in theirs.
    static thread_local std::uint32_t waiting_painters_;
};

} // namespace QV::Graphics
