// How a document wants to be shown when it is opened.
#pragma once

#include <cstdint>

namespace QV::PDF {

enum class PageLayout : std::uint32_t {
    /// For setting: leaves it to the viewer, which counts as `OneColumn`.
    None = 0,
    SinglePage = 1,
    OneColumn = 2,
    TwoPageLeft = 3,
    TwoColumnLeft = 4,
    TwoPageRight = 5,
    TwoColumnRight = 6,
};

/// Bits of the word that stands for what is around the pages.
namespace ViewerPreference {
// At most one of these panels is open; the first one counts.
constexpr std::uint32_t Outlines = 0x001;
constexpr std::uint32_t Thumbnails = 0x002;
constexpr std::uint32_t Layers = 0x004;
constexpr std::uint32_t Attachments = 0x008;

/// The window's title is the document's, not the file's name.
constexpr std::uint32_t DocumentTitle = 0x010;
constexpr std::uint32_t MenuBar = 0x020;
constexpr std::uint32_t ToolBar = 0x040;
constexpr std::uint32_t WindowControls = 0x080;
constexpr std::uint32_t FitWindow = 0x100;
constexpr std::uint32_t CenterWindow = 0x200;
/// The panel is the one that opens when the user leaves it.
constexpr std::uint32_t FullScreen = 0x400;

/// Where a document says nothing.
constexpr std::uint32_t Default = MenuBar | ToolBar | WindowControls;
} // namespace ViewerPreference

class IViewerOptions {
public:
    virtual PageLayout GetPageLayout() = 0;
    virtual void SetPageLayout(PageLayout layout) = 0;
    /// See `ViewerPreference`.
    virtual std::uint32_t GetViewerPreferences() = 0;
    /// What the word does not stand for, such as the reading direction, stays as it is.
    virtual void SetViewerPreferences(std::uint32_t preferences) = 0;

protected:
    ~IViewerOptions() = default;
};

} // namespace QV::PDF
