#include "pdf/content/xoforms/RichContent.h"

#include "base/Exception.h"

namespace QV::Content {

void ConvertContentToRichContent(const ISmartPtr<PDF::Content::CContentStream>&, PDF::IDictionary*, IRichContentEx&)
{
    ThrowError(Error::NotImplemented);
}

void WriteRichContent(IRichContentEx&, PDF::Content::CPDFGraphics&, const qv_matrix&, bool)
{
    ThrowError(Error::NotImplemented);
}

} // namespace QV::Content
