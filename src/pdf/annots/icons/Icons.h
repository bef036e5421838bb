// Annotations that show an icon or a stamp, as hosts hold them.
#pragma once

#include "pdf/annots/Annots.h"
#include "platform/streams/Stream.h"

namespace QV::PDF {

class IFileRef;
class ISoundStream;

// The numbers are stored by hosts.

enum class NoteIcon : std::int32_t {
    Other = 0,
    Comment = 1,
    Key = 2,
    Note = 3,
    Help = 4,
    NewParagraph = 5,
    Paragraph = 6,
    Insert = 7,
    Check = 8,
    Circle = 9,
    Cross = 10,
    Star = 11,
    RightArrow = 12,
    UpArrow = 13,
    UpLeftArrow = 14,
    RightPointer = 15
};
enum class StampIcon : std::int32_t {
    Other = 0,
    Approved = 1,
    Experimental = 2,
    NotApproved = 3,
    AsIs = 4,
    Expired = 5,
    NotForPublicRelease = 6,
    Confidential = 7,
    Final = 8,
    Sold = 9,
    Departmental = 10,
    ForComment = 11,
    TopSecret = 12,
    Draft = 13,
    ForPublicRelease = 14,
    Completed = 15,
    InformationOnly = 16,
    PreliminaryResults = 17,
    Void = 18
};
enum class AttachmentIcon : std::int32_t { Other = 0, Graph = 1, PushPin = 2, Paperclip = 3, Tag = 4 };
enum class SoundIcon : std::int32_t { Other = 0, Speaker = 1, Mic = 2 };

/// After `UpdateAppearance` it is as large as its icon. Code 0x4008 there for an icon that isn't known.
template<class Icon>
class IIconAnnot : public IMarkupAnnot {
public:
    virtual Icon GetIcon() const = 0;
    /// Code 0x4007 for `Other`.
    virtual void SetIcon(Icon icon) = 0;
    /// Any name; nothing for the usual icon.
    virtual std::optional<std::u16string> GetIconName() const = 0;
    /// An empty one takes it away.
    virtual void SetIconName(std::u16string_view name) = 0;

protected:
    ~IIconAnnot() = default;
};

class IStickyNote : public IIconAnnot<NoteIcon> {
protected:
    ~IStickyNote() = default;
};

class IStamp : public IIconAnnot<StampIcon> {
protected:
    ~IStamp() = default;
};

class IAttachment : public IIconAnnot<AttachmentIcon> {
public:
    /// Null when the file has none.
    virtual ISmartPtr<IFileRef> GetFileSpec() const = 0;
    /// Code 0x4007 for one of another document.
    virtual void SetFileSpec(const IFileRef& file) = 0;

protected:
    ~IAttachment() = default;
};

class ISound : public IIconAnnot<SoundIcon> {
public:
    /// See `Sounds.h`.
    virtual ISmartPtr<ISoundStream> GetSoundStream() const = 0;
    /// As a .wav file, from the target's position on.
    virtual void ExportWave(const StreamPtr& target) const = 0;
    /// Code 0x4008 for what is no such file, or has samples that can't be read.
    virtual void ImportWave(const StreamPtr& source) = 0;

protected:
    ~ISound() = default;
};

} // namespace QV::PDF
