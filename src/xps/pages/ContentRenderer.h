// Draws markup on a target.
#pragma once

#include "graphics/PDFRenderOptions.h"
#include "graphics/text/GlyphsMeasure.h"
#include "system/drawing/Target.h"
#include "xps/Limits.h"
#include "xps/markup/Brushes.h"
#include "xps/markup/Geometries.h"
#include "xps/markup/Pens.h"
#include "xps/pages/ContentWalker.h"

namespace QV::XPS {

/// Reads elements into runs of glyphs.
class CRunReader final : public Graphics::XPSGlyphsMeasure {
public:
    explicit CRunReader(CResources& resources) : XPSGlyphsMeasure(&resources) {}

    struct SPlacedRun {
        Text::GlyphRun run;
        qv_point origin;
    };
    /// Nothing when there is nothing to draw.
    std::optional<SPlacedRun> Read(SMarkup element);
    /// Tells targets whose text can be searched what the glyphs of an element say.
    void NameGlyphs(SMarkup element, Drawing::Target& target);

    std::string GetFontKey() const override { return folder_; }

private:
    std::string folder_;
};

/// What all that is drawn for one page shares, with the visuals in its brushes.
struct SPageDrawing {
    SPageDrawing(CResources& new_resources, const Graphics::PDFRenderOptions& new_options)
        : resources(new_resources),
          options(new_options),
          runs(new_resources)
    {}

    /// For what visuals draw. False when they have drawn more than enough, which the package tells then.
    bool TakeSteps(std::uint64_t count)
    {
        if (steps.TryTake(count)) return true;
        resources.SetLackingVisuals();
        return false;
    }

    CResources& resources;
    Graphics::PDFRenderOptions options;
    CRunReader runs;
    /// In units of the page's target.
    std::vector<qv_rect> text_boxes;
    /// Those that are being drawn: none shows itself.
    std::vector<const XML::Node*> visuals;
    std::uint32_t open_masks = 0;
    /// A visual may use another one twice, and that the next one.
    CStepBudget steps{Limits::VisualSteps};
};

class CContentRenderer final : public CContentWalker {
public:
    /// `transform` leads from the content to the target's units.
    CContentRenderer(SPageDrawing& page, Drawing::Target& target, const CResourceStack& scope, SMarkup content,
                     bool is_element, const qv_matrix& transform);
    ~CContentRenderer() override { End(); }

    /// True while more remains; 0 for all.
    bool RenderNextBlock(std::uint32_t elements) { return Walk(elements); }

protected:
    bool OnGlyphs(SMarkup element) override;
    bool OnPath(SMarkup element) override;
    void OnCanvas(SMarkup canvas) override;
    void OnCanvasEnd() override;

private:
    /// A clip and a mask, in the order in which they were pushed.
    struct SPushed {
        bool has_clip = false;
        bool has_layer = false;
    };
    /// What holds for all that lies in a canvas.
    struct SCanvas {
        double opacity = 1;
        bool is_aliased = false;
        SPushed pushed{};
    };
    class CElementGuard;
    friend CElementGuard;

    bool TakeStep() { return page_.visuals.empty() || page_.TakeSteps(1); }
    /// That of the element and of all canvases around it.
    double ReadOpacity(SMarkup element) const;
    void UseTransform() { target_.SetTransform(GetTransform()); }
    bool IsVisible(qv_rect bounds) const;
    bool LiesBehindText(const Drawing::Geometry& area) const;

    /// `bounds` are those of what is masked, in the element's units; null when nobody knows them.
    SPushed Push(SMarkup element, const qv_rect* bounds);
    void Pop(const SPushed& pushed);

    void Fill(const SBrush& brush, const Drawing::Geometry& area, double opacity);
    void Stroke(const SBrush& brush, const Drawing::Geometry& line, const SPen& pen, double opacity);
    /// Null for what shows nothing. With `bounds` as above; tiles outside of them may be missing.
    Drawing::BrushPtr MakeBrush(const SBrush& brush, const qv_rect* bounds);

    SPageDrawing& page_;
    Drawing::Target& target_;
    std::vector<SCanvas> canvases_;
};

} // namespace QV::XPS
