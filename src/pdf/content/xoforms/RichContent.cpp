#include "pdf/content/xoforms/RichContent.h"

#include "base/Exception.h"

namespace QV::Content {

ISmartPtr<IRichContentEx> CreateRichContent(std::uint32_t, PDF::IDOMService&)
{
    ThrowError(Error::NotImplemented);
}

void ConvertContentToRichContent(const ISmartPtr<PDF::Content::CContentStream>&, PDF::IDictionary*, IRichContentEx&)
{
    ThrowError(Error::NotImplemented);
}

void WriteRichContent(IRichContentEx&, PDF::Content::CPDFGraphics&, const qv_matrix&, bool)
{
    ThrowError(Error::NotImplemented);
}

} // namespace QV::Content
