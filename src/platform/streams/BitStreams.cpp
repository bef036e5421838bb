#include "platform/streams/BitStreams.h"

namespace QV {

CBitWriter::CBitWriter() : stream_(CreateMemoryStream()), buffer_(new std::uint8_t[BufferSize]) {}

ISmartPtr<ISmartStream> CBitWriter::DetachStream()
{
    AlignToByte();
    Flush();
    return std::move(stream_);
}

void CBitWriter::Flush()
{
    if (used_) stream_->Write(buffer_.get(), used_);
    used_ = 0;
}

} // namespace QV
