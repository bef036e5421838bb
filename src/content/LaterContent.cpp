// What is still to come of the objects of pages: code 0x4006 until then. Who builds one moves it to its own file.
#include "content/objects/RichGroup.h"
#include "content/paint/Path.h"

namespace QV::Content {

bool CRichContent::RefreshAutoText(IAutoText*, std::uint32_t)
{
    ThrowError(Error::NotImplemented);
}

IRichClipboard& CRichContent::GetClipboard()
{
    ThrowError(Error::NotImplemented);
}

ITextStyle& CRichContent::CreateDefaultTextStyle()
{
    ThrowError(Error::NotImplemented);
}

ISmartPtr<IRichContent> CRichContent::CreateSubContent(double, double)
{
    ThrowError(Error::NotImplemented);
}

ISmartPtr<IObjectFinder> CRichContent::CreateObjectFinder()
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

ISmartPtr<IObjectTrunk> CBaseObject::MakeTrunk()
{
    ThrowError(Error::NotImplemented);
}

IShapeObject* CRichGroup::GetShape()
{
    if (!IsShape()) return nullptr;
    ThrowError(Error::NotImplemented);
}

bool CRichGroup::MakeShape(std::uint32_t)
{
    ThrowError(Error::NotImplemented);
}

} // namespace QV::Content
