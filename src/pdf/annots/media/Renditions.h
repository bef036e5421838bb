// What is played and how, as hosts hold it: a rendition is one clip with its settings, or a choice of several. Players
// take the first one that they can play.
//
// What is missing reads as nothing or as its default. Settings come twice: those that a player must keep to, or not
// play at all, and those that it keeps to as well as it can. Setters write only what differs.
#pragma once

#include "base/Geometry.h"
#include "base/RefObject.h"
#include "platform/graphics/ColorValue.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::PDF {

class IFileRef;
class IMultiLangText;
class IXOForm;

enum class Obligation { MustHonour, BestEffort };

/// What a viewer must have, or be set to, for a rendition to be chosen.
struct SMediaCriteria {
    bool wants_descriptions = false;
    bool wants_captions = false;
    bool wants_overdubs = false;
    bool wants_subtitles = false;
    /// Bits in a second.
    std::uint32_t bandwidth = 0;
    /// Bits of a pixel, and the monitor that has them: the one with the largest part of the document (0) or the
    /// smallest (1), the main one (2), that with the most colours (3), the largest (4), the highest (5) or the widest
    /// (6).
    std::uint32_t color_depth = 0;
    std::uint32_t depth_monitor = 0;
    /// Pixels; nothing for any screen.
    qv_size screen_size;
    std::uint32_t size_monitor = 0;
    bool operator==(const SMediaCriteria&) const = default;
};

enum class MediaFit : std::uint32_t { Meet = 0, Slice = 1, Fill = 2, Scroll = 3, Hidden = 4, Default = 5 };

struct SPlaySettings {
    /// In percent.
    std::uint32_t volume = 100;
    bool shows_controls = false;
    MediaFit fit = MediaFit::Default;
    bool plays_forever = false;
    /// Seconds; 0 for as long as the clip is. Never negative.
    double duration = 0;
    bool starts_at_once = true;
    /// 0 for without end.
    std::uint32_t repeat_count = 1;
    bool operator==(const SPlaySettings&) const = default;
};

enum class MediaWindow : std::uint32_t { Floating = 0, FullScreen = 1, Hidden = 2, Annotation = 3 };
enum class WindowSizing : std::uint32_t { Fixed = 0, KeepsRatio = 1, Free = 2 };

struct SScreenSettings {
    MediaWindow window = MediaWindow::Annotation;
    /// With the opacity, which full screens don't have. None for hidden windows.
    CColorValue background;
    /// As in `SMediaCriteria`; larger numbers stay as they are.
    std::uint32_t monitor = 0;
};

struct SFloatingWindow {
    qv_size size;
    /// The document's window (0), that of the program (1), the whole desktop (2), or the monitor (3).
    std::uint32_t relative_to = 0;
    /// Rows of three, from the upper left corner (0) to the lower right one (8).
    std::uint32_t position = 4;
    /// When that is off the screen: it stays there (0), moves (1), or nothing is shown (2).
    std::uint32_t off_screen = 1;
    bool has_title = true;
    /// Needs a title.
    bool can_be_closed = true;
    WindowSizing sizing = WindowSizing::Fixed;
    bool operator==(const SFloatingWindow&) const = default;
};

/// Code 0x4007 for objects of other documents.
class IMediaClip : public IRefObject {
public:
    /// Whether it is a part of another clip: an `IMediaSection`, else an `IMediaData`.
    virtual bool IsSection() const = 0;
    virtual std::optional<std::u16string> GetName() const = 0;
    virtual void SetName(std::u16string_view name) = 0;
    /// For those who can't see or hear it.
    virtual ISmartPtr<IMultiLangText> GetAlternateTexts() const = 0;

protected:
    ~IMediaClip() = default;
};

/// Whether players may write the media to a temporary file.
enum class TempFilePolicy : std::uint32_t { Never = 0, WithExtraction = 1, WithAccess = 2, Always = 3 };

class IMediaData : public IMediaClip {
public:
    virtual TempFilePolicy GetTempFilePolicy() const = 0;
    virtual void SetTempFilePolicy(TempFilePolicy policy) = 0;
    virtual ISmartPtr<IFileRef> GetFileSpec() const = 0;
    virtual void SetFileSpec(const IFileRef& file) = 0;
    /// Such as "video/mp4".
    virtual std::optional<std::u16string> GetContentType() const = 0;
    virtual void SetContentType(std::u16string_view type) = 0;
    /// A form of the document that is shown instead of a file.
    virtual ISmartPtr<IXOForm> GetForm() const = 0;
    virtual void SetForm(const IXOForm& form) = 0;
    /// Where addresses in the media count from. Nothing takes it away.
    virtual std::optional<std::u16string> GetBaseURL(Obligation obligation) const = 0;
    virtual void SetBaseURL(Obligation obligation, std::optional<std::u16string_view> address) = 0;

protected:
    ~IMediaData() = default;
};

class IMediaSection : public IMediaClip {
public:
    /// The clip that it is a part of, which may be one itself. With `create` it gets a new one where there is none.
    /// Null for a section that leads back to itself.
    virtual ISmartPtr<IMediaClip> GetTarget(bool create = false, bool section = false) = 0;

protected:
    ~IMediaSection() = default;
};

class IMediaRendition : public IRefObject {
public:
    /// An `IRenditionChoice`, else an `ISingleRendition`.
    virtual bool IsChoice() const = 0;
    virtual std::optional<std::u16string> GetName() const = 0;
    /// An empty one takes it away.
    virtual void SetName(std::u16string_view name) = 0;
    /// Nothing where the file demands nothing.
    virtual std::optional<SMediaCriteria> GetCriteria(Obligation obligation) const = 0;
    /// Code 0x4007 for monitor 7, and for a screen without width or height.
    virtual void SetCriteria(Obligation obligation, const SMediaCriteria& criteria) = 0;

protected:
    ~IMediaRendition() = default;
};

class ISingleRendition : public IMediaRendition {
public:
    /// With `create` it gets a new one where there is none.
    virtual ISmartPtr<IMediaClip> GetMediaClip(bool create = false, bool section = false) = 0;
    virtual SPlaySettings GetPlaySettings(Obligation obligation) const = 0;
    /// Code 0x4007 for a negative duration.
    virtual void SetPlaySettings(Obligation obligation, const SPlaySettings& settings) = 0;
    virtual SScreenSettings GetScreenSettings(Obligation obligation) const = 0;
    /// Code 0x4007 for monitor 7.
    virtual void SetScreenSettings(Obligation obligation, const SScreenSettings& settings) = 0;
    /// Nothing for media in other windows.
    virtual std::optional<SFloatingWindow> GetFloatingWindow(Obligation obligation) const = 0;
    /// Codes: 0x4008 for media in other windows, 0x4007 for a window without area.
    virtual void SetFloatingWindow(Obligation obligation, const SFloatingWindow& window) = 0;
    /// What such a window is called.
    virtual ISmartPtr<IMultiLangText> GetWindowTitles(Obligation obligation) = 0;

protected:
    ~ISingleRendition() = default;
};

/// Renditions in the order in which they are tried. They may be choices, too; damaged files have some that contain
/// themselves: whoever goes into them counts the levels.
class IRenditionChoice : public IMediaRendition {
public:
    /// The one behind `previous`, or the first one; null at the end. Code 0x4007 behind one that isn't here.
    virtual ISmartPtr<IMediaRendition> GetNextRendition(const IMediaRendition* previous) const = 0;
    virtual ISmartPtr<ISingleRendition> AddRendition() = 0;
    /// Null removes all. Code 0x4007 for one that isn't here.
    virtual void RemoveRendition(const IMediaRendition* rendition) = 0;

protected:
    ~IRenditionChoice() = default;
};

} // namespace QV::PDF
