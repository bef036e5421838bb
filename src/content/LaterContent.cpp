// What is still to come of the objects of pages: code 0x4006 until then. Who builds one moves it to its own file.
#include "content/objects/RichGroup.h"
#include "content/paint/Path.h"

namespace QV::Content {

ITextStyle& CRichContent::CreateDefaultTextStyle()
{
    ThrowError(Error::NotImplemented);
}

void CPath::AddUnderline(IRichText&, std::uint32_t, std::uint32_t)
{
    ThrowError(Error::NotImplemented);
}

void CPath::AddStrikeout(IRichText&, std::uint32_t, std::uint32_t)
{
    ThrowError(Error::NotImplemented);
}

} // namespace QV::Content
