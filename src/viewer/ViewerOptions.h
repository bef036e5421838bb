// The options of a viewer, as hosts set them.
#pragma once

#include "platform/graphics/ColorValue.h"

#include <string>
#include <string_view>

namespace QV::Viewer {

/// Hosts store the numbers; others than these count as `Single`.
enum class ViewMode : std::uint32_t {
    /** All pages follow each other. */ Continuous = 1,
    /** The same with small pages that can be selected. No tools then, and nothing is edited. */ Thumbnails = 2,
    /** A line of pages at a time, in cells of one size. */ Single = 3,
    /** A line of pages at a time, each with the margins and the zoom that it needs. */ SingleFitted = 4
};

/// What a host's keys are; see `MapKey`.
enum class KeyCodeScheme : std::uint32_t {
    VirtualKeys = 0,
    /** They reach tools and fields as they are. */ Unchanged = 1,
    VirtualKeysToo = 2,
    /** Positions in a list of virtual-key codes. */ Positions = 3,
    /** The same with a shorter list. */ ShortPositions = 4
};

/// What happens to annotations and fields. Masks have the bits of `AnnotationType`: whatever is edited can be reached,
/// and whatever can be reached is drawn, so that setting one mask may widen another.
class IViewerConfigPDF {
public:
    /// Drawn on the page.
    virtual std::uint32_t GetAnnotMaskA() const = 0;
    virtual void SetAnnotMaskA(std::uint32_t mask) = 0;
    /// Reached by the pointer.
    virtual std::uint32_t GetAnnotMaskB() const = 0;
    virtual void SetAnnotMaskB(std::uint32_t mask) = 0;
    /// Focused, and edited in place.
    virtual std::uint32_t GetAnnotMaskC() const = 0;
    virtual void SetAnnotMaskC(std::uint32_t mask) = 0;
    /// 0: notes show no windows. 1: their windows can be read, one at a time. 3: they can be written into.
    virtual std::uint32_t GetControllerMode() const = 0;
    virtual void SetControllerMode(std::uint32_t mode) = 0;
    /// Fields can be filled in.
    virtual bool GetWidgetFlag() const = 0;
    virtual void SetWidgetFlag(bool on) = 0;

    // The windows of notes.

    /// While nobody writes into them.
    virtual double GetNoteOpacity() const = 0;
    virtual void SetNoteOpacity(double opacity) = 0;
    virtual std::u16string GetFontName() const = 0;
    virtual void SetFontName(std::u16string_view family) = 0;
    virtual double GetFontSize() const = 0;
    virtual void SetFontSize(double size) = 0;
    virtual CColorValue GetNoteTextColor() const = 0;
    virtual void SetNoteTextColor(const CColorValue& color) = 0;

protected:
    ~IViewerConfigPDF() = default;
};

/// The kinds of notes that are drawn on pages of XPS documents, by the bits of `AnnotationType`.
class IViewerConfigXPS {
public:
    virtual std::uint32_t GetFlags() const = 0;
    virtual void SetFlags(std::uint32_t mask) = 0;

protected:
    ~IViewerConfigXPS() = default;
};

/// Setters keep within limits without a word, and change nothing on the screen before `Apply`. Lengths are pixels,
/// colours of kind RGB8.
class IViewerConfig {
public:
    virtual ViewMode GetViewMode() const = 0;
    virtual void SetViewMode(ViewMode mode) = 0;
    /// For fingers, which never hover: a press first moves the pointer there, and a release takes it away.
    virtual bool GetEmulateHover() const = 0;
    virtual void SetEmulateHover(bool on) = 0;
    virtual KeyCodeScheme GetKeyCodeScheme() const = 0;
    virtual void SetKeyCodeScheme(KeyCodeScheme scheme) = 0;
    /// Pixels an inch, at least 32.
    virtual std::uint32_t GetResolution() const = 0;
    virtual void SetResolution(std::uint32_t resolution) = 0;

    /// Pages are drawn in blocks of 2^n operators; with 0 in one go.
    virtual std::uint32_t GetBlockSizeExponent() const = 0;
    virtual void SetBlockSizeExponent(std::uint32_t exponent) = 0;
    // As those of drawing contexts.
    virtual std::uint32_t GetFontOption() const = 0;
    virtual void SetFontOption(std::uint32_t option) = 0;
    virtual std::uint32_t GetTextAntialiasMode() const = 0;
    virtual void SetTextAntialiasMode(std::uint32_t mode) = 0;
    virtual std::uint32_t GetResampleFilter() const = 0;
    virtual void SetResampleFilter(std::uint32_t filter) = 0;
    /// Bits for drawing PDF pages, see `graphics/contexts/Renderer.h`, and those of `InteractionFlag`.
    virtual std::uint32_t GetPDFInteractionFlags() const = 0;
    virtual void SetPDFInteractionFlags(std::uint32_t flags) = 0;
    /// Complete pages are kept in a picture of the view, so that what lies over them is soon drawn again.
    virtual bool GetUseBackBuffer() const = 0;
    virtual void SetUseBackBuffer(bool on) = 0;

    /// Pictures of pages are kept up to this size, in units of 1,232,896 bytes; 0 keeps none. Answers what was stored,
    /// at most 1024.
    virtual std::uint32_t GetCacheLimit() const = 0;
    virtual std::uint32_t SetCacheLimit(std::uint32_t units) = 0;
    /// How many milliseconds after a change of the zoom pages may be shown from their old pictures; 0 for not at all.
    virtual std::uint32_t GetCacheRetention() const = 0;
    virtual void SetCacheRetention(std::uint32_t milliseconds) = 0;
    /// How many places can be gone back to.
    virtual std::uint32_t GetHistoryLimit() const = 0;
    virtual void SetHistoryLimit(std::uint32_t items) = 0;

    /// Around all pages, and between two of them. The gap is never larger than a margin.
    virtual std::uint32_t GetVerticalMargin() const = 0;
    virtual void SetVerticalMargin(std::uint32_t margin) = 0;
    virtual std::uint32_t GetHorizontalMargin() const = 0;
    virtual void SetHorizontalMargin(std::uint32_t margin) = 0;
    virtual std::uint32_t GetPageGap() const = 0;
    virtual void SetPageGap(std::uint32_t gap) = 0;
    virtual std::uint32_t GetPageBorderWidth() const = 0;
    virtual void SetPageBorderWidth(std::uint32_t width) = 0;
    /// How far the view is scrolled at a time while something is dragged to its edge; at least 4.
    virtual std::uint32_t GetScrollStep() const = 0;
    virtual void SetScrollStep(std::uint32_t step) = 0;

    virtual CColorValue GetBackgroundColor() const = 0;
    virtual void SetBackgroundColor(const CColorValue& color) = 0;
    /// Marks what was found or is selected.
    virtual CColorValue GetAccentColor() const = 0;
    virtual void SetAccentColor(const CColorValue& color) = 0;
    virtual CColorValue GetPageColor() const = 0;
    virtual void SetPageColor(const CColorValue& color) = 0;
    virtual CColorValue GetPageBorderColor() const = 0;
    virtual void SetPageBorderColor(const CColorValue& color) = 0;
    virtual CColorValue GetTextColor() const = 0;
    virtual void SetTextColor(const CColorValue& color) = 0;

    /// A click follows links within the document.
    virtual bool GetFollowLinks() const = 0;
    virtual void SetFollowLinks(bool on) = 0;
    /// The host hears of the document's own events, too. Counts for documents that are shown from then on.
    virtual bool GetForwardDocEvents() const = 0;
    virtual void SetForwardDocEvents(bool on) = 0;

    virtual IViewerConfigPDF& GetConfigPDF() = 0;
    virtual IViewerConfigXPS& GetConfigXPS() = 0;
    /// Shows the changes.
    virtual void Apply() = 0;

protected:
    ~IViewerConfig() = default;
};

/// How fields are marked.
namespace InteractionFlag {
/// Fields that can be filled in are coloured, and their own background is left out …
constexpr std::uint32_t ColorFields = 0x10;
/// … or not.
constexpr std::uint32_t ColorFieldsBelow = 0x200;
constexpr std::uint32_t OutlineRequired = 0x20;
/// An icon for fields that are yet to be signed, and one that tells what became of a signature.
constexpr std::uint32_t MarkUnsigned = 0x40;
constexpr std::uint32_t MarkSigned = 0x80;
constexpr std::uint32_t ShowNames = 0x100;
} // namespace InteractionFlag

} // namespace QV::Viewer
