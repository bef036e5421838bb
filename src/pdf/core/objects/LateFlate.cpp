#include "pdf/core/objects/LateFlate.h"

#include "pdf/core/Limits.h"
#include "pdf/core/objects/StreamData.h"

#include <atomic>

namespace QV::PDF {

/// Bytes of all plain data that wait.
static std::atomic<std::uint64_t> waiting{0};

StreamPtr CLateFlate::Create(const StreamPtr& plain)
{
    if (waiting + plain->GetSize() > Limits::BytesToPackLater) return nullptr;
    const StreamPtr copy = CreateMemoryStream();
    copy->SetSize(plain->GetSize());
    CopyStreamData(*plain, *copy);
    return MakeRef<CLateFlate>(copy);
}

CLateFlate::CLateFlate(const StreamPtr& plain) : plain_(plain), size_(plain->GetSize())
{
    waiting += size_;
}

CLateFlate::~CLateFlate()
{
    LetGo();
}

IStream& CLateFlate::Pack()
{
    if (!packed_) {
        packed_ = PackData(plain_);
        LetGo();
    }
    return *packed_;
}

void CLateFlate::LetGo()
{
    if (plain_) waiting -= size_;
    plain_ = nullptr;
}

} // namespace QV::PDF
