// Drawings of other formats become forms once their readers are there. Each body moves to the folder that does its
// work.
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/DocProps.h"

namespace QV::PDF {

/// The answer to every source that is fit to be read.
[[noreturn]] static void RefuseLater(bool is_fit)
{
    ThrowError(is_fit ? Error::NotImplemented : Error::InvalidParam);
}

ISmartPtr<IXOForm> CDocProps::ImportEMF(const StreamPtr& source, std::int32_t, std::uint32_t)
{
    constexpr std::uint64_t header_size = 100;
    if (source && source->GetSize() <= source->GetPosition() + header_size) ThrowError(Error::InvalidUse);
    RefuseLater(bool(source));
}

ISmartPtr<IXOForm> CDocProps::ImportDXF(const StreamPtr& source, std::uint32_t)
{
    RefuseLater(bool(source));
}

ISmartPtr<IXOForm> CDocProps::ImportMathMLNode(XML::Node* formula)
{
    RefuseLater(formula);
}

ISmartPtr<IXOForm> CDocProps::ImportMathMLXml(const StreamPtr& source)
{
    RefuseLater(bool(source));
}

} // namespace QV::PDF
