// Notes, stamps, attached files and sounds: their look is a ready-made picture.
#pragma once

#include "base/Unicode.h"
#include "pdf/annots/Annot.h"
#include "pdf/annots/icons/IconNames.h"
#include "pdf/annots/media/SoundStream.h"

namespace QV::PDF {

/// The picture with that number in the colour and opacity of an annotation; null when there is none.
IStreamObject* GetColoredIcon(IDictionary& annotation, std::int32_t picture);

template<class I, class Icon>
class CIconAnnot : public CMarkupAnnot<I> {
public:
    Icon GetIcon() const override
    {
        const SIcon<Icon>* icon = FindOwnIcon();
        return icon ? icon->icon : Icon::Other;
    }
    void SetIcon(Icon icon) override
    {
        const SIcon<Icon>* known = FindIcon(icon);
        if (!known) ThrowError(Error::InvalidParam);
        if (icon != GetIcon()) Name.Write(this->GetObject(), FromUtf8(known->name));
    }
    std::optional<std::u16string> GetIconName() const override { return Name.Get(&this->GetObject()); }
    void SetIconName(std::u16string_view name) override
    {
        if (name.empty())
            this->GetObject().Remove(Name.key);
        else
            Name.Set(this->GetObject(), name);
    }
    void UpdateAppearance() override { this->StoreIcon(MakeAppearance(AppearanceKind::Normal, nullptr)); }

protected:
    explicit CIconAnnot(IDictionary* dictionary) : CMarkupAnnot<I>(dictionary) {}

    IStreamObject* MakeAppearance(AppearanceKind kind, IStreamObject*) override
    {
        const SIcon<Icon>* icon = kind == AppearanceKind::Normal ? FindOwnIcon() : nullptr;
        if (!icon) return nullptr;
        // Stamps have colours of their own.
        return this->MakeUpright(std::is_same_v<Icon, StampIcon>
                                     ? this->GetService().GetAppearanceTemplate(icon->picture)
                                     : GetColoredIcon(this->GetObject(), icon->picture));
    }

private:
    static constexpr CNameEntry Name{"Name"};

    const SIcon<Icon>* FindOwnIcon() const
    {
        const IName* name = this->GetObject().GetName(Name.key);
        return name ? FindIcon<Icon>(name->GetName()) : FindIcon(UsualIcon<Icon>);
    }
};

class CStickyNote final : public CIconAnnot<IStickyNote, NoteIcon> {
public:
    explicit CStickyNote(IDictionary* dictionary) : CIconAnnot(dictionary) {}
    std::uint32_t GetType() const override { return AnnotationType::Text; }
    void ConvertToPDFA(IPDFAContext& context) override;
};

class CStamp final : public CIconAnnot<IStamp, StampIcon> {
public:
    explicit CStamp(IDictionary* dictionary) : CIconAnnot(dictionary) {}
    std::uint32_t GetType() const override { return AnnotationType::Stamp; }
};

class CAttachment final : public CIconAnnot<IAttachment, AttachmentIcon> {
public:
    explicit CAttachment(IDictionary* dictionary) : CIconAnnot(dictionary) {}
    std::uint32_t GetType() const override { return AnnotationType::FileAttachment; }
    ISmartPtr<IFileRef> GetFileSpec() const override;
    void SetFileSpec(const IFileRef& file) override;
};

class CSound final : public CIconAnnot<ISound, SoundIcon> {
public:
    explicit CSound(IDictionary* dictionary) : CIconAnnot(dictionary) {}
    std::uint32_t GetType() const override { return AnnotationType::Sound; }
    ISmartPtr<ISoundStream> GetSoundStream() const override { return MakeRef<CSoundStream>(GetObject()); }
    void ExportWave(const StreamPtr& target) const override;
    void ImportWave(const StreamPtr& source) override;
};

/// The window for the text of another annotation, from which it has almost everything.
class CPopup final : public CAnnot<IPopup> {
public:
    explicit CPopup(IDictionary* dictionary) : CAnnot(dictionary) {}
    std::uint32_t GetType() const override { return AnnotationType::Popup; }

    bool IsOpen() const override { return Open.Get(&GetObject()); }
    void SetOpen(bool open) override { Open.Set(GetObject(), open); }
    ISmartPtr<IAnnot> GetParent() const override;
    CColorValue GetColor() const override { return GetMarkup()->GetColor(); }
    void SetColor(const CColorValue& color) override { GetMarkup()->SetColor(color); }

    std::optional<std::u16string> GetContents() const override { return GetMarkup()->GetContents(); }
    void SetContents(std::u16string_view text) override { GetMarkup()->SetContents(text); }
    std::optional<std::u16string> GetName() const override { return GetMarkup()->GetName(); }
    void SetName(std::u16string_view name) override { GetMarkup()->SetName(name); }
    std::optional<qv_datetime> GetModDate() const override { return GetMarkup()->GetModDate(); }
    void SetModDate(const qv_datetime& date) override { GetMarkup()->SetModDate(date); }
    // It shows whenever its annotation does, and nothing else.
    void SetOptionalContent(ILayer*) override {}
    void SetAppearance(IXOForm&, bool) override { ThrowError(Error::InvalidUse); }
    ISmartPtr<IPDFActions> GetActions(std::uint32_t) override { return nullptr; }

private:
    static constexpr CFlagEntry Open{"Open"};

    /// Code 0x4008 when it is missing.
    ISmartPtr<IMarkupAnnot> GetMarkup() const;
};

} // namespace QV::PDF
