// Metafiles become forms once their reader is there. The body moves to the folder that does its work.
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/DocProps.h"

namespace QV::PDF {

ISmartPtr<IXOForm> CDocProps::ImportEMF(const StreamPtr& source, std::int32_t, std::uint32_t)
{
    constexpr std::uint64_t header_size = 100;
    if (!source) ThrowError(Error::InvalidParam);
    if (source->GetSize() <= source->GetPosition() + header_size) ThrowError(Error::InvalidUse);
    ThrowError(Error::NotImplemented);
}

} // namespace QV::PDF
