// The options of a viewer, as the library reads them.
#pragma once

#include "graphics/appearance/controls/ControlLook.h"
#include "graphics/contexts/DrawingContext.h"
#include "pdf/core/AnnotationTypes.h"
#include "viewer/ViewerEvents.h"
#include "viewer/ViewerOptions.h"

namespace QV::Viewer {

// Holds the options that a host sets and that the viewer and its drawing read. Many setters just
// store, while a few clamp the value or tie it to others. The PDF part shares one ControlLook with
// the whole configuration by reference, so drawing finds note settings and several colours in a
// single place. No setter makes the view draw again: a host sets what it wants and then calls
// Apply, which tells the viewer. Three masks for PDF annotations are nested: what can be edited is
// also reached, and what is reached is also drawn.
class CViewerConfigPDF final : public IViewerConfigPDF {
public:
    // The look has to outlive this object, which keeps a reference to it.
    explicit CViewerConfigPDF(Controls::ControlLook& look) : look_(look) {}

    // This can be more than was set: after SetAnnotMaskA(0) on the defaults it still returns Text
    // and Link, because these are reached.
    std::uint32_t GetAnnotMaskA() const override { return drawn_; }
    void SetAnnotMaskA(std::uint32_t mask) override;
    std::uint32_t GetAnnotMaskB() const override { return reached_; }
    void SetAnnotMaskB(std::uint32_t mask) override;
    std::uint32_t GetAnnotMaskC() const override { return edited_; }
    // Taking a type out here leaves it reached and drawn, since the wider masks are only added to.
    // To narrow all three, set C, then B, then A.
    void SetAnnotMaskC(std::uint32_t mask) override;
    std::uint32_t GetControllerMode() const override { return controller_mode_; }
    // Any value but 0 makes the viewer keep a back buffer, even when the host has turned that
    // option off.
    void SetControllerMode(std::uint32_t mode) override { controller_mode_ = mode; }
    bool GetWidgetFlag() const override { return edits_fields_; }
    void SetWidgetFlag(bool on) override;

    double GetNoteOpacity() const override { return look_.note_opacity; }
    // Goes straight into the shared look, so whoever reads that sees the new value before Apply is
    // called.
    void SetNoteOpacity(double opacity) override { look_.note_opacity = opacity; }
    std::u16string GetFontName() const override { return look_.note_font; }
    void SetFontName(std::u16string_view family) override { look_.note_font = family; }
    double GetFontSize() const override { return look_.note_font_size; }
    void SetFontSize(double size) override { look_.note_font_size = size; }
    CColorValue GetNoteTextColor() const override { return look_.note_text_color; }
    void SetNoteTextColor(const CColorValue& color) override { look_.note_text_color = color; }

private:
    Controls::ControlLook& look_;
    // Includes Popup, which the setters refuse: the first SetAnnotMaskA takes it away for good.
    std::uint32_t drawn_ = 0x0FFFFFFF;
    std::uint32_t reached_ = PDF::AnnotationType::Text | PDF::AnnotationType::Link;
    // Has to be a part of reached_, as that is of drawn_. The defaults pass through no setter, so
    // they must keep to this by themselves.
    std::uint32_t edited_ = PDF::AnnotationType::Text;
    std::uint32_t controller_mode_ = 0;
    bool edits_fields_ = false;
};

// Unlike the PDF masks, this one depends on no other value and is stored unchanged.
class CViewerConfigXPS final : public IViewerConfigXPS {
public:
    std::uint32_t GetFlags() const override { return drawn_; }
    void SetFlags(std::uint32_t mask) override { drawn_ = mask; }

private:
    /// Notes, marks on text, and notes in ink.
    std::uint32_t drawn_ = 0x4101;
};

/// Belongs to its viewer, which hears when it is applied.
class CViewerConfig final : public IViewerConfig {
public:
    // The listener is kept by reference and is called from Apply alone.
    explicit CViewerConfig(IViewerEvents& listener) : listener_(listener) {}
    // A copy would carry a pdf_ that still writes into the look of the original.
    CViewerConfig(const CViewerConfig&) = delete;
    CViewerConfig& operator=(const CViewerConfig&) = delete;

    /// What drawing reads of it.
    const Controls::ControlLook& GetLook() const { return look_; }
    /// For everything that is drawn in the view.
    Graphics::RenderOptions GetRenderOptions() const;
    bool ShowsThumbnails() const { return view_mode_ == ViewMode::Thumbnails; }

    ViewMode GetViewMode() const override { return view_mode_; }
    void SetViewMode(ViewMode mode) override;
    bool GetEmulateHover() const override { return emulates_hover_; }
    void SetEmulateHover(bool on) override { emulates_hover_ = on; }
    KeyCodeScheme GetKeyCodeScheme() const override { return key_codes_; }
    void SetKeyCodeScheme(KeyCodeScheme scheme) override { key_codes_ = scheme; }
    std::uint32_t GetResolution() const override { return look_.resolution; }
    void SetResolution(std::uint32_t resolution) override;

    std::uint32_t GetBlockSizeExponent() const override { return block_exponent_; }
    // Kept as given and capped just for rendering: after 40 the getter answers 40, but
    // GetRenderOptions passes 31. With 0 it also passes 0 milliseconds for a block.
    void SetBlockSizeExponent(std::uint32_t exponent) override { block_exponent_ = exponent; }
    std::uint32_t GetFontOption() const override { return font_option_; }
    void SetFontOption(std::uint32_t option) override { font_option_ = option; }
    std::uint32_t GetTextAntialiasMode() const override { return text_antialias_mode_; }
    void SetTextAntialiasMode(std::uint32_t mode) override { text_antialias_mode_ = mode; }
    std::uint32_t GetResampleFilter() const override { return resample_filter_; }
    void SetResampleFilter(std::uint32_t filter) override { resample_filter_ = filter; }
    std::uint32_t GetPDFInteractionFlags() const override { return look_.flags; }
    void SetPDFInteractionFlags(std::uint32_t flags) override { look_.flags = flags; }
    bool GetUseBackBuffer() const override { return uses_back_buffer_; }
    // Off is no more than a wish: a tool, a controller mode or the editing of fields can still
    // require the buffer, see CViewer::NeedsBackBuffer.
    void SetUseBackBuffer(bool on) override { uses_back_buffer_ = on; }

    std::uint32_t GetCacheLimit() const override { return cache_limit_; }
    // Answers what was really stored: 5000 becomes 1024.
    std::uint32_t SetCacheLimit(std::uint32_t units) override;
    std::uint32_t GetCacheRetention() const override { return cache_retention_; }
    void SetCacheRetention(std::uint32_t milliseconds) override { cache_retention_ = milliseconds; }
    std::uint32_t GetHistoryLimit() const override { return history_limit_; }
    void SetHistoryLimit(std::uint32_t items) override { history_limit_ = items; }

    std::uint32_t GetVerticalMargin() const override { return vertical_margin_; }
    void SetVerticalMargin(std::uint32_t margin) override;
    std::uint32_t GetHorizontalMargin() const override { return horizontal_margin_; }
    void SetHorizontalMargin(std::uint32_t margin) override;
    std::uint32_t GetPageGap() const override { return page_gap_; }
    // Held between 1 and the smaller margin, so the order of calls matters. To go from 7 all round
    // to 3, set the gap first; to go to 12, set the margins first.
    void SetPageGap(std::uint32_t gap) override;
    std::uint32_t GetPageBorderWidth() const override { return page_border_width_; }
    void SetPageBorderWidth(std::uint32_t width) override { page_border_width_ = width; }
    std::uint32_t GetScrollStep() const override { return scroll_step_; }
    void SetScrollStep(std::uint32_t step) override;

    CColorValue GetBackgroundColor() const override { return background_color_; }
    void SetBackgroundColor(const CColorValue& color) override { background_color_ = color; }
    CColorValue GetAccentColor() const override { return look_.accent_color; }
    void SetAccentColor(const CColorValue& color) override { look_.accent_color = color; }
    CColorValue GetPageColor() const override { return look_.page_color; }
    void SetPageColor(const CColorValue& color) override { look_.page_color = color; }
    CColorValue GetPageBorderColor() const override { return page_border_color_; }
    void SetPageBorderColor(const CColorValue& color) override { page_border_color_ = color; }
    CColorValue GetTextColor() const override { return look_.text_color; }
    // GetRenderOptions passes this on as the outline colour, too.
    void SetTextColor(const CColorValue& color) override { look_.text_color = color; }

    bool GetFollowLinks() const override { return follows_links_; }
    void SetFollowLinks(bool on) override { follows_links_ = on; }
    bool GetForwardDocEvents() const override { return forwards_doc_events_; }
    void SetForwardDocEvents(bool on) override { forwards_doc_events_ = on; }

    IViewerConfigPDF& GetConfigPDF() override { return pdf_; }
    // For callers that have the configuration as const, such as CViewer::NeedsBackBuffer.
    const IViewerConfigPDF& GetConfigPDF() const { return pdf_; }
    IViewerConfigXPS& GetConfigXPS() override { return xps_; }
    void Apply() override;

private:
    // Overwrites the values without remembering them, so a host that comes back from thumbnails
    // has to set links, controller mode, field flag and the masks B and C again. The mask of what
    // is drawn stays as it is.
    void LimitThumbnails();

    IViewerEvents& listener_;
    Controls::ControlLook look_;
    // Bound to look_, which is declared before it and so is destroyed after it.
    CViewerConfigPDF pdf_{look_};
    CViewerConfigXPS xps_;
    ViewMode view_mode_ = ViewMode::Continuous;
    KeyCodeScheme key_codes_ = KeyCodeScheme::VirtualKeys;
    bool emulates_hover_ = false;
    bool uses_back_buffer_ = true;
    bool follows_links_ = true;
    bool forwards_doc_events_ = false;
    std::uint32_t block_exponent_ = 16;
    std::uint32_t font_option_ = 1;
    std::uint32_t text_antialias_mode_ = 1;
    std::uint32_t resample_filter_ = 4;
    std::uint32_t cache_limit_ = 0;
    std::uint32_t cache_retention_ = 0;
    std::uint32_t history_limit_ = 20;
    // Margins and gap start equal, which just meets the rule that no margin is smaller than the
    // gap. Other defaults have to meet it as well.
    std::uint32_t vertical_margin_ = 7;
    std::uint32_t horizontal_margin_ = 7;
    std::uint32_t page_gap_ = 7;
    std::uint32_t page_border_width_ = 2;
    std::uint32_t scroll_step_ = 20;
    CColorValue background_color_ = CColorValue::FromBytes(ColorKind::RGB8, {240, 240, 240});
    CColorValue page_border_color_ = CColorValue::FromBytes(ColorKind::RGB8, {160, 160, 160});
};

} // namespace QV::Viewer
