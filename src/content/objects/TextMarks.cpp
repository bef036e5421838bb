#include "content/objects/TextMarks.h"

#include "content/text/LineBuilder.h"

namespace QV::Content {

/// The range has to lie in the text, and hold something.
static void AddDecorations(CPath& path, IRichText& text, std::uint32_t first, std::uint32_t end, bool underline)
{
    if (first >= end || end > text.GetLength()) ThrowError(Error::InvalidParam);
    static_cast<CRichText&>(text).MakeLineBuilder().LayoutDecorations(first, end, underline, path);
}

void CPath::AddUnderline(IRichText& text, std::uint32_t first, std::uint32_t end)
{
    AddDecorations(*this, text, first, end, true);
}

void CPath::AddStrikeout(IRichText& text, std::uint32_t first, std::uint32_t end)
{
    AddDecorations(*this, text, first, end, false);
}

CRichVector& MarkLetters(CRichCollection& target, CRichText& text, std::uint32_t first, std::uint32_t end,
                         TextMark mark, CBaseBrush* color, double width)
{
    CRichContent& content = target.GetRootContent();
    CPath& path = CPath::Create(content);
    if (mark != TextMark::Strikeout) path.AddUnderline(text, first, end);
    if (mark != TextMark::Underline) path.AddStrikeout(text, first, end);
    auto& object = target.Append<CRichVector>();
    object.InitMatrix(text.GetOwnMatrix());
    object.SetPaint({.path = &path, .stroke = color, .pen = &CRichPen::Create(content, width)});
    return object;
}

} // namespace QV::Content
