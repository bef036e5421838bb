#include "pdf/core/Dom.h"

namespace QV::PDF {
std::uint64_t CDom::LoadLinearizedPart(const StreamPtr&, LinearizedPart)
{
    ThrowError(Error::NotImplemented);
}
void CDom::SelectRevision(std::uint32_t)
{
    ThrowError(Error::NotImplemented);
}
void CDom::Save(const StreamPtr&, bool)
{
    ThrowError(Error::NotImplemented);
}
void CDom::SaveFDF(const StreamPtr&)
{
    ThrowError(Error::NotImplemented);
}
void CDom::SaveIncremental(const StreamPtr&)
{
    ThrowError(Error::NotImplemented);
}
} // namespace QV::PDF
