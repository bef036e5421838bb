/*
 * Runs zlib over a stream piece by piece. The constructor fixes the direction, and Fill hands zlib
 * the next piece once the last one is used up; Inflate and Deflate then call the library again as
 * long as the output buffer comes back full. Both use one buffer per thread, so a target has to be
 * done with the bytes when its Write returns.
 */
#include "codecs/filters/ZStream.h"

namespace QV::Filters {

constexpr std::uint32_t BufferSize = 65536;

/// Small streams come by the thousand, so their buffer stays.
static std::uint8_t* GetOutputBuffer()
{
    thread_local const std::unique_ptr<std::uint8_t[]> buffer(new std::uint8_t[BufferSize]);
    return buffer.get();
}

CZStream::CZStream(const StreamPtr& source, bool is_compressing, int level, bool is_raw)
    : source_(source),
      is_compressing_(is_compressing),
      position_(source->GetPosition())
{
    // Negative window bits tell zlib to do without its header and checksum.
    const int window = is_raw ? -MAX_WBITS : MAX_WBITS;
    const int result = is_compressing ? deflateInit2(&library_, level, Z_DEFLATED, window, 8, Z_DEFAULT_STRATEGY)
                                      : inflateInit2(&library_, window);
    if (result != Z_OK) ThrowError(Error::Library);
}

CZStream::~CZStream()
{
    is_compressing_ ? deflateEnd(&library_) : inflateEnd(&library_);
}

bool CZStream::Fill()
{
    std::uint32_t length;
    const std::uint8_t* bytes = source_->GetDirectBuffer(length, position_);
    if (!bytes) {
        if (!input_) input_.reset(new std::uint8_t[BufferSize]);
        // The source may have been moved since the last piece, so position_ decides where to go
        // on.
        if (source_->GetPosition() != position_) source_->Seek(position_);
        length = source_->Read(input_.get(), BufferSize);
        bytes = input_.get();
    }
    library_.next_in = const_cast<Bytef*>(bytes);
    library_.avail_in = length;
    position_ += length;
    return length != 0;
}

void CZStream::Inflate(IByteSink& target, COutputBudget& budget)
{
    if (is_compressing_) ThrowError(Error::Library);
    std::uint8_t* output = GetOutputBuffer();
    int result = Z_OK;
    while (result != Z_STREAM_END && Fill()) {
        do {
            library_.next_out = output;
            library_.avail_out = BufferSize;
            result = inflate(&library_, Z_NO_FLUSH);
            const std::uint32_t made = BufferSize - library_.avail_out;
            budget.Take(made);
            if (made) target.Write(output, made);
            // A stream that asks for a preset dictionary counts as damaged too. What was made
            // before is already written, and end_ stays 0.
            is_damaged_ = result == Z_DATA_ERROR || result == Z_NEED_DICT;
            if (is_damaged_) return;
            if (result != Z_OK && result != Z_STREAM_END && result != Z_BUF_ERROR) ThrowError(Error::Library);
            // A full buffer may hide more, even when all input is used up; a call that made nothing has nothing left.
        } while (result == Z_OK && library_.avail_out == 0);
    }
    // The last piece was counted in full: with position_ at 600 and 20 bytes unused, the data
    // ended at 580.
    if (result == Z_STREAM_END) end_ = position_ - library_.avail_in;
}

void CZStream::Deflate(IStream& target)
{
    if (!is_compressing_) ThrowError(Error::Library);
    std::uint8_t* output = GetOutputBuffer();
    const std::uint64_t size = source_->GetSize();
    while (Fill()) {
        // Only the last piece may finish the stream, as zlib takes no more input after Z_FINISH.
        const int flush = position_ >= size ? Z_FINISH : Z_NO_FLUSH;
        do {
            library_.next_out = output;
            library_.avail_out = BufferSize;
            if (deflate(&library_, flush) == Z_STREAM_ERROR) ThrowError(Error::Library);
            if (const std::uint32_t made = BufferSize - library_.avail_out) target.Write(output, made);
        } while (library_.avail_out == 0);
        if (flush == Z_FINISH) break;
    }
}

} // namespace QV::Filters
