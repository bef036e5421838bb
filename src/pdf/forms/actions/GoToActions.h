// Actions that lead somewhere.
#pragma once

#include "pdf/forms/actions/ActionBase.h"
#include "pdf/navigation/actions/DestEntry.h"
#include "pdf/navigation/files/EmbeddedTarget.h"

namespace QV::PDF {

/// Another document may have any names. Code 0x4007 for an empty one.
void StoreRemoteDestName(IDictionary& action, std::u16string_view name);

class CActionGoto final : public CAction<IActionGoTo, ActionType::GoTo> {
public:
    using CAction::CAction;
    std::optional<std::u16string> GetDestName() const override { return PDF::GetDestName(GetObject(), "D"); }
    void SetDestName(std::u16string_view name) override { PDF::SetDestName(GetObject(), name, "D"); }
    ISmartPtr<IDest> GetDest() const override { return PDF::GetDest(GetObject(), "D"); }
    ISmartPtr<IDest> CreateDest() override { return MakeDest(GetObject(), "D"); }
};

template<class I, std::uint32_t Type>
class CActionToOtherFile : public CWindowAction<I, Type> {
public:
    using CWindowAction<I, Type>::CWindowAction;
    std::optional<std::u16string> GetDestName() const final { return PDF::GetDestName(this->GetObject(), "D"); }
    void SetDestName(std::u16string_view name) final { StoreRemoteDestName(this->GetObject(), name); }
    ISmartPtr<IDest> GetDest() const final { return PDF::GetDest(this->GetObject(), "D", true); }
    ISmartPtr<IDest> CreateDest() final { return MakeDest(this->GetObject(), "D", true); }
};

class CActionGotoRemote final : public CActionToOtherFile<IActionGoToRemote, ActionType::GoToRemote> {
public:
    using CActionToOtherFile::CActionToOtherFile;
};

class CActionGotoEmbedded final : public CActionToOtherFile<IActionGoToEmbedded, ActionType::GoToEmbedded> {
public:
    using CActionToOtherFile::CActionToOtherFile;
    ISmartPtr<IEmbRelationship> GetTarget(bool create) override
    {
        return GetEmbRelationship(create ? &EnsureDictionary(GetObject(), "T", false) : GetObject().GetDictionary("T"));
    }
};

class CActionGotoThread final : public CFileAction<IActionGoToThread, ActionType::Thread> {
public:
    using CFileAction::CFileAction;
    ISmartPtr<IArticlePage> GetBead() const override;
    void SetBead(const IRefObject& bead) override;
};

class CActionGotoURI final : public CAction<IActionGoToURI, ActionType::URI> {
public:
    using CAction::CAction;
    std::optional<std::u16string> GetURI() const override { return Address.Get(&GetObject()); }
    void SetURI(std::u16string_view address) override;
    bool GetIsMap() const override { return IsMap.Get(&GetObject()); }
    void SetIsMap(bool on) override { IsMap.Set(GetObject(), on); }

private:
    static constexpr CTextEntry Address{"URI"};
    static constexpr CFlagEntry IsMap{"IsMap"};
};

class CActionGoto3DView final : public CAction<IActionGoTo3DView, ActionType::GoTo3DView> {
public:
    using CAction::CAction;
    ISmartPtr<IAnnot> GetTargetAnnot() const override { return GetAnnotOf(GetObject().GetDictionary("TA")); }
    void SetTargetAnnot(const IAnnot& annotation) override;
    ISmartPtr<I3DView> GetView() const override;
    void SetView(const IRefObject& view) override { GetObject().Set("V", ReferTo(view, GetObject())); }
    ViewKind GetViewKind() const override;
    void SetViewKind(ViewKind kind) override;
};

} // namespace QV::PDF
