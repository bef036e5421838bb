// Actions that open files, play something or command the viewer.
#pragma once

#include "pdf/annots/media/SoundStream.h"
#include "pdf/core/objects/TextObject.h"
#include "pdf/forms/actions/ActionBase.h"
#include "pdf/navigation/PageTransition.h"

#include <algorithm>

namespace QV::PDF {

class CActionLaunch final : public CWindowAction<IActionLaunch, ActionType::Launch> {
public:
    using CWindowAction::CWindowAction;
    std::optional<std::u16string> GetWinFile() const override;
    void SetWinFile(std::u16string_view name) override { SetWinText(WinFile, name); }
    std::optional<std::u16string> GetWinDirectory() const override { return WinDirectory.Get(GetWin()); }
    void SetWinDirectory(std::u16string_view name) override { SetWinText(WinDirectory, name); }
    std::optional<std::u16string> GetWinParams() const override { return WinParams.Get(GetWin()); }
    void SetWinParams(std::u16string_view text) override { SetWinText(WinParams, text); }
    bool GetWinPrint() const override;
    void SetWinPrint(bool on) override;

private:
    static constexpr CTextEntry WinFile{"F"}, WinDirectory{"D"}, WinParams{"P"};

    IDictionary* GetWin() const { return GetObject().GetDictionary("Win"); }
    void SetWinText(const CTextEntry& entry, std::u16string_view text);
};

class CActionPlaySound final : public CAction<IActionPlaySound, ActionType::Sound> {
public:
    using CAction::CAction;
    ISmartPtr<ISoundStream> GetSound() const override { return MakeRef<CSoundStream>(GetObject()); }
    double GetVolume() const override { return std::clamp(Volume.Get(&GetObject()), -1.0, 1.0); }
    void SetVolume(double volume) override;
    bool GetSynchronous() const override { return Synchronous.Get(&GetObject()); }
    void SetSynchronous(bool on) override { Synchronous.Set(GetObject(), on); }
    bool GetRepeat() const override { return Repeat.Get(&GetObject()); }
    void SetRepeat(bool on) override { Repeat.Set(GetObject(), on); }
    bool GetMix() const override { return Mix.Get(&GetObject()); }
    void SetMix(bool on) override { Mix.Set(GetObject(), on); }

private:
    static constexpr CNumberEntry Volume{"Volume", 1};
    static constexpr CFlagEntry Synchronous{"Synchronous"}, Repeat{"Repeat"}, Mix{"Mix"};
};

class CActionPlayMovie final : public CAction<IActionPlayMovie, ActionType::Movie> {
public:
    using CAction::CAction;
    ISmartPtr<IAnnot> GetAnnotation() const override;
    void SetAnnotation(const IAnnot& annotation) override;
    std::optional<std::u16string> GetTitle() const override { return Title.Get(&GetObject()); }
    void SetTitle(std::u16string_view title) override
    {
        Title.Set(GetObject(), title.empty() ? std::nullopt : std::optional(title));
    }
    MovieOperation GetOperation() const override;
    void SetOperation(MovieOperation operation) override;

private:
    static constexpr CTextEntry Title{"T"};
};

class CActionHideAnnot final : public CAction<IActionHide, ActionType::Hide> {
public:
    using CAction::CAction;
    bool GetHide() const override { return Hide.Get(&GetObject()); }
    void SetHide(bool hide) override { Hide.Set(GetObject(), hide); }
    std::uint32_t GetTargetCount() const override;
    std::optional<std::u16string> GetTargetNameAt(std::uint32_t index) const override;
    ISmartPtr<IAnnot> GetTargetAnnotAt(std::uint32_t index) const override;
    void AddTargetName(std::u16string_view name) override { AddTarget(GetFactory().MakeTextString(name)); }
    void AddTargetAnnot(const IAnnot& annotation) override;
    void RemoveTarget(std::uint32_t index) override;

private:
    static constexpr CFlagEntry Hide{"H", true};

    /// Code 0x4007 for an index that isn't there.
    IObject* GetTarget(std::uint32_t index) const;
    void AddTarget(IObject* target);
};

class CActionNamed final : public CAction<IActionNamed, ActionType::Named> {
public:
    using CAction::CAction;
    std::optional<std::u16string> GetActionName() const override { return Command.Get(&GetObject()); }
    void SetActionName(std::u16string_view name) override
    {
        if (name.empty()) ThrowError(Error::InvalidParam);
        Command.Set(GetObject(), name);
    }

private:
    static constexpr CNameEntry Command{"N"};
};

class CActionJScript final : public CAction<IActionJScript, ActionType::JavaScript> {
public:
    using CAction::CAction;
    std::u16string GetScript() const override
    {
        const std::optional<std::u16string> script = ReadTextObject(GetObject().Get("JS"));
        if (!script) ThrowError(Error::InvalidFormat);
        return *script;
    }
    void SetScript(std::u16string_view script) override
    {
        GetObject().Set("JS", GetFactory().MakeTextString(script, true));
    }
};

class CActionTransition final : public CAction<IActionTransition, ActionType::Transition> {
public:
    using CAction::CAction;
    ISmartPtr<IPageTransition> GetTransition() override { return CreatePageTransition(GetObject()); }
};

class CActionRichMedia final : public CAction<IActionRichMedia, ActionType::RichMedia> {
public:
    using CAction::CAction;
};

class CActionGoToDocPart final : public CAction<IActionGoToDocPart, ActionType::GoToDocPart> {
public:
    using CAction::CAction;
    ISmartPtr<IDocPart> GetDocPart() const override;
    void SetDocPart(const IRefObject& part) override { GetObject().Set("Dp", ReferTo(part, GetObject())); }
};

class CActionRendition final : public CAction<IActionRendition, ActionType::Rendition> {
public:
    using CAction::CAction;
    RenditionOperation GetOperation() const override;
    void SetOperation(RenditionOperation operation) override;
    std::optional<std::u16string> GetScript() const override { return ReadTextObject(GetObject().Get("JS")); }
    void SetScript(std::u16string_view script) override { GetObject().Set("JS", GetFactory().MakeTextString(script)); }
    ISmartPtr<IMediaRendition> GetRendition(bool create, bool selector) override;
    ISmartPtr<IAnnot> GetAnnotation() const override;
};

} // namespace QV::PDF
