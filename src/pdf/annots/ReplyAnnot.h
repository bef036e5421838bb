// Answers to other annotations.
#pragma once

#include "pdf/annots/TextMarks.h"

namespace QV::PDF {

class CReply final : public CMarkupAnnot<IReply> {
public:
    explicit CReply(IDictionary* dictionary) : CMarkupAnnot(dictionary) {}
    std::uint32_t GetType() const override { return AnnotationType::Reply; }

    // Looked up at each call, so a changed `IRT` shows at once. Null when the entry is missing or
    // its object is no annotation.
    ISmartPtr<IAnnot> GetInReplyTo() const override
    {
        IDictionary* question = GetObject().GetDictionary("IRT");
        return question ? QueryInterface<IAnnot>(CreateAnnot(*question)) : nullptr;
    }
    // A missing `RT`, or one with another name, counts as an ordinary answer.
    bool IsGroup() const override { return GetObject().GetNameValue("RT") == "Group"; }
    void SetGroup(bool grouped) override
    {
        // Besides sparing a needless change, this keeps an `RT` of another name when `grouped` is
        // false.
        if (grouped == IsGroup()) return;
        if (grouped)
            GetObject().Set("RT", GetFactory().MakeName("Group"));
        else
            GetObject().Remove("RT");
    }

private:
    std::optional<SDrawnBox> Draw(CAppearanceBuilder& builder, AppearanceKind kind) override
    {
        // The drawing follows the type that is shown, not `Reply`, which `GetType` answers. A type
        // without a drawing function gives nothing, as do the looks other than the normal one.
        const MarkDrawing draw = GetMarkDrawing(GetShownTypeBit(GetObject()));
        return draw && kind == AppearanceKind::Normal ? draw(builder, GetObject()) : std::nullopt;
    }
};

} // namespace QV::PDF
