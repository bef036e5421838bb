// Writes markup as page content.
#pragma once

#include "graphics/text/GlyphsMeasure.h"
#include "pdf/content/xoforms/FormDrawing.h"
#include "xps/convert/PaintToPDF.h"
#include "xps/markup/Geometries.h"
#include "xps/pages/ContentRenderer.h"
#include "xps/pages/ContentWalker.h"

#include <memory>

namespace QV::XPS {

/// Text stays text, pictures and gradients stay what they are. The surface counts in the units of the content when the
/// conversion begins.
class CContentToPDF final : private CContentWalker {
public:
    /// `area` is what the surface can show.
    CContentToPDF(PDF::CPageResourceCache& shared, PDF::Content::CPDFGraphics& graphics, const CResourceStack& scope,
                  SMarkup content, bool is_element, const qv_rect& area);

    void Convert();

private:
    /// Clip and mask of one element.
    class CElementState;
    struct SCanvas {
        double opacity = 1;
        bool has_clip = false;
        /// Where the canvas is drawn when it has a mask: masks of PDF replace the one around them.
        std::shared_ptr<PDF::CFormDrawing> form{};
        PDF::IDictionary* mask = nullptr;
    };

    bool OnGlyphs(SMarkup element) override;
    bool OnPath(SMarkup element) override;
    void OnCanvas(SMarkup canvas) override;
    void OnCanvasEnd() override;

    PDF::Content::CPDFGraphics& GetGraphics() const;
    double ReadOpacity(SMarkup element) const;
    /// Neighbours with the same matrix share it.
    void UseTransform();
    void EndTransform();
    SGeometry ReadClip(SMarkup element) const;
    std::optional<SBrush> ReadMask(SMarkup element) const;
    /// Begins a text object.
    void SetTextPaint(const SBrush& fill, const qv_rect& bounds, double opacity, const Graphics::ElementInfo& info);
    void ShowRun(const CRunReader::SPlacedRun& placed, const std::vector<Graphics::GlyphItem>& items,
                 PDF::IFontEx& font, const IFontFile& program);

    PDF::CPageResourceCache& shared_;
    PDF::Content::CPDFGraphics& graphics_;
    CPaintToPDF paints_;
    ISmartPtr<CRunReader> runs_;
    qv_rect area_;
    std::vector<SCanvas> canvases_{{}};
    std::optional<qv_matrix> shared_transform_;
};

} // namespace QV::XPS
