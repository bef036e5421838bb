// Films, sounds and 3D artwork with all files that they need, as hosts hold them.
#pragma once

#include "pdf/annots/media/Artwork3D.h"

namespace QV::PDF {

class IFileRef;

enum class MediaKind : std::uint32_t { Unknown = 0, Artwork3D = 1, Sound = 2, Video = 3, Flash = 4 };
enum class Animation : std::uint32_t { Unknown = 0, None = 1, Linear = 2, Oscillating = 3 };

/// One file at play.
class IRichMediaFile : public IRefObject {
public:
    virtual MediaKind GetKindOfMedia() const = 0;
    virtual ISmartPtr<IFileRef> GetAsset() const = 0;
    /// For the player; null when there are none, unless `create` is set.
    virtual ISmartPtr<IRawProps> GetParams(bool create) = 0;

protected:
    ~IRichMediaFile() = default;
};

/// What plays together. Lists as in `I3DView`.
class IRichMediaScene : public IRefObject {
public:
    /// As it says itself, or else as its first file does.
    virtual MediaKind GetKindOfMedia() const = 0;
    virtual ISmartPtr<IRichMediaFile> GetNextInstance(const IRichMediaFile* previous) const = 0;
    /// Plays one of the content's assets. Code 0x4007 for an unknown kind, and for any other file.
    virtual ISmartPtr<IRichMediaFile> AddInstance(MediaKind kind, const IFileRef& asset) = 0;
    virtual void RemoveInstance(const IRichMediaFile* instance) = 0;

protected:
    ~IRichMediaScene() = default;
};

class IRichMediaContent : public IRefObject {
public:
    /// The files, in the order of their names. Code 0x4007 for names that aren't there, and for new ones that are.
    virtual std::uint32_t GetAssetCount() const = 0;
    /// Nothing for an index that isn't there.
    virtual std::optional<std::u16string> GetAssetName(std::uint32_t index) const = 0;
    virtual ISmartPtr<IFileRef> GetAsset(std::u16string_view name) const = 0;
    /// Has neither a file name nor data yet.
    virtual ISmartPtr<IFileRef> AddAsset(std::u16string_view name) = 0;
    /// Nothing removes all.
    virtual void RemoveAsset(std::optional<std::u16string_view> name) = 0;

    /// Lists as in `I3DView`. Code 0x4007 for an unknown kind.
    virtual ISmartPtr<IRichMediaScene> GetNextConfiguration(const IRichMediaScene* previous) const = 0;
    virtual ISmartPtr<IRichMediaScene> AddConfiguration(MediaKind kind) = 0;
    virtual void RemoveConfiguration(const IRichMediaScene* configuration) = 0;
    virtual ISmartPtr<I3DView> GetNextView(const I3DView* previous) const = 0;
    virtual ISmartPtr<I3DView> AddView() = 0;
    virtual void RemoveView(const I3DView* view) = 0;

protected:
    ~IRichMediaContent() = default;
};

struct SRichMediaSettings {
    Activation activation = Activation::Explicit;
    Deactivation deactivation = Deactivation::Explicit;
    Animation animation = Animation::None;
    /// -1 for without end.
    std::int32_t play_count = -1;
    double speed = 1;
    // How it is shown.
    bool is_windowed = false;
    bool is_transparent = false;
    bool has_navigation = false;
    /// Whether the player has a menu of its own.
    bool passes_context_click = false;
    bool operator==(const SRichMediaSettings&) const = default;
};

class IRichMedia : public IAnnot {
public:
    virtual SRichMediaSettings GetSettings() const = 0;
    /// Writes what differs. Code 0x4007 for an unknown animation.
    virtual void SetSettings(const SRichMediaSettings& settings) = 0;
    /// How a window of its own is placed; null without one.
    virtual ISmartPtr<IRawProps> GetWindow() const = 0;
    /// What is shown first: as the settings say, or else the first one of the content.
    virtual ISmartPtr<I3DView> GetView() const = 0;
    virtual void SetView(const I3DView& view) = 0;
    virtual ISmartPtr<IRichMediaScene> GetConfiguration() const = 0;
    virtual void SetConfiguration(const IRichMediaScene& configuration) = 0;
    /// Null when there is none, unless `create` is set.
    virtual ISmartPtr<IRichMediaContent> GetContent(bool create) = 0;

protected:
    ~IRichMedia() = default;
};

} // namespace QV::PDF
