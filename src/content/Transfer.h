// What goes along when objects are copied into another content.
#pragma once

#include "content/Editing.h"

namespace QV::Content {

/// A picture of any document as one that the content can show; pictures in memory stay as they are.
ISmartPtr<IRefObject> TakeImage(const ISmartPtr<IRefObject>& image, const CRichContent& target);

struct STakenContent {
    ISmartPtr<CRichContent> content{};
    /// From the space of the original to that of the copy.
    qv_matrix matrix{};
};
/// The content itself where the target can show it, else a copy in the target's document. Whoever copies holds a
/// `CCopyScope`.
STakenContent TakeContent(CRichContent& inner, CRichContent& target);

/// Pages of converted documents count from the upper left corner, those of PDF documents from below: this brings what
/// is copied from one to the other to the same place in the view.
qv_matrix GetTurnBetween(const CRichContent& from, const CRichContent& to);

} // namespace QV::Content
