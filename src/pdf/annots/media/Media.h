// Places on a page where something plays, as hosts hold them.
#pragma once

#include "pdf/annots/Annots.h"

namespace QV::PDF {

class IActionRendition;
class IAnnotDesignEx;
class IFileRef;
class IImageObject;
class IMediaRendition;

enum class PlayMode : std::uint32_t {
    Once = 1,
    /// Its controls stay when it has ended.
    Open = 2,
    Repeat = 3,
    /// Back and forth.
    Palindrome = 4
};

/// A film, as older files have them. A form from `IAnnot::SetAppearance` becomes its poster.
class IMovie : public IAnnot {
public:
    virtual std::optional<std::u16string> GetTitle() const = 0;
    /// An empty one takes it away.
    virtual void SetTitle(std::u16string_view title) = 0;
    /// Pixels; 0 when the file doesn't say.
    virtual std::int32_t GetWidth() const = 0;
    virtual void SetWidth(std::int32_t width) = 0;
    virtual std::int32_t GetHeight() const = 0;
    virtual void SetHeight(std::int32_t height) = 0;
    /// Clockwise.
    virtual std::int32_t GetRotate() const = 0;
    virtual void SetRotate(std::int32_t degrees) = 0;
    virtual ISmartPtr<IFileRef> GetFile() const = 0;
    /// Code 0x4007 for one of another document.
    virtual void SetFile(const IFileRef& file) = 0;
    /// What is shown while it doesn't play; `UpdateAppearance` stores it for programs that know no posters. Null for
    /// nothing, or for the first picture of the film.
    virtual ISmartPtr<IImageObject> GetPoster(bool& is_first_picture) const = 0;
    virtual void SetPoster(const IImageObject* poster, bool is_first_picture) = 0;
    virtual PlayMode GetMode() const = 0;
    virtual void SetMode(PlayMode mode) = 0;

protected:
    ~IMovie() = default;
};

/// Where an action plays something.
class IScreen : public IAnnot {
public:
    virtual std::optional<std::u16string> GetTitle() const = 0;
    /// An empty one takes it away.
    virtual void SetTitle(std::u16string_view title) = 0;
    /// For its border, see `Design.h`. A picture of one's own comes by `SetAppearance`.
    virtual ISmartPtr<IAnnotDesignEx> GetDesign() = 0;
    /// See `Renditions.h`.
    virtual ISmartPtr<IMediaRendition> GetRendition() const = 0;
    /// Of a click; with `create` in place of any other one. See `ActionKinds.h`.
    virtual ISmartPtr<IActionRendition> GetRenditionAction(bool create) = 0;

protected:
    ~IScreen() = default;
};

} // namespace QV::PDF
