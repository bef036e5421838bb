// Answers to other annotations.
#pragma once

#include "pdf/annots/Annot.h"

namespace QV::PDF {

// An annotation that answers another through "IRT". A group and a plain reply differ only in "RT".
class CReply final : public CMarkupAnnot<IReply> {
public:
    explicit CReply(IDictionary* dictionary) : CMarkupAnnot(dictionary) {}
    std::uint32_t GetType() const override { return AnnotationType::Reply; }

    ISmartPtr<IAnnot> GetInReplyTo() const override
    {
        IDictionary* question = GetObject().GetDictionary("IRT");
        return question ? QueryInterface<IAnnot>(CreateAnnot(*question)) : nullptr;
    }
    // Anything but "Group" counts as a plain reply, also a missing entry; that is why
    // `SetGroup(false)` can simply remove it.
    bool IsGroup() const override { return GetObject().GetNameValue("RT") == "Group"; }
    void SetGroup(bool grouped) override
    {
        if (grouped == IsGroup()) return;
        if (grouped)
            GetObject().Set("RT", GetFactory().MakeName("Group"));
        else
            GetObject().Remove("RT");
    }

private:
    /// Members of a group are drawn as what they would be alone.
    IStreamObject* MakeAppearance(AppearanceKind kind, IStreamObject* reused) override
    {
        // What isn't shown as markup gets no appearance from here.
        if (!(GetShownTypeBit(GetObject()) & AnnotationType::Markup)) return nullptr;
        // Works on a copy, so the annotation keeps its "IRT" and "RT" while the drawing sees
        // neither.
        IDictionary& alone = *AsDictionary(GetObject().IObject::Clone(GetFactory()));
        for (const std::string_view key : {"IRT", "RT"}) alone.Remove(key);
        return MakeAppearanceOf(alone, kind, reused);
    }
};

} // namespace QV::PDF
