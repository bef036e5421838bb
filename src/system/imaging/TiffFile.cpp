/*
 * Lets libtiff work on a byte source or on a vector in memory through callbacks. Whether there is
 * a source decides which: with one, writing is refused; without, reading and writing both use the
 * vector. The callbacks share one position, as a file would have it.
 */
#include "system/imaging/TiffFile.h"

#include "base/Exception.h"
#include "system/imaging/Limits.h"

namespace QV::Imaging {

TiffFile::TiffFile(IByteSource& source) : source_(&source)
{
    // The "m" turns off memory mapping, for which Open gives no callbacks.
    Open("rm");
}

TiffFile::TiffFile()
{
    Open("wm");
}

void TiffFile::Open(const char* mode)
{
    TIFFOpenOptions* options = TIFFOpenOptionsAlloc();
    if (!options) ThrowError(Error::OutOfMemory);
    // Returning 1 tells libtiff that the message was dealt with, so its global handlers stay out
    // of it.
    const auto be_silent = [](TIFF*, void*, const char*, const char*, va_list) { return 1; };
    TIFFOpenOptionsSetErrorHandlerExtR(options, be_silent, nullptr);
    TIFFOpenOptionsSetWarningHandlerExtR(options, be_silent, nullptr);
    TIFFOpenOptionsSetMaxSingleMemAlloc(options, tmsize_t(Limits::CodecMemory));
    file_ = TIFFClientOpenExt(
        "", mode, this, &Read, &Write, &Seek, [](thandle_t) { return 0; },
        [](thandle_t self) { return toff_t(static_cast<TiffFile*>(self)->GetSize()); }, nullptr, nullptr, options);
    // Freed before the test, so that a failed opening doesn't leak it.
    TIFFOpenOptionsFree(options);
    if (!file_) ThrowError(Error::InvalidFormat);
}

void TiffFile::Close()
{
    // Finish closes the file and the destructor calls this again, which then finds null.
    if (TIFF* file = std::exchange(file_, nullptr)) TIFFClose(file);
}

tmsize_t TiffFile::Read(thandle_t self, void* data, tmsize_t count)
{
    auto& file = *static_cast<TiffFile*>(self);
    std::size_t read = 0;
    try {
        if (file.source_) {
            read = file.source_->ReadAt(file.position_, data, std::size_t(count));
        } else if (file.position_ < file.written_.size()) {
            read = std::min(std::size_t(count), std::size_t(file.written_.size() - file.position_));
            std::memcpy(data, file.written_.data() + file.position_, read);
        }
    } catch (...) {
        // The library reports an error of its own for what is missing.
        return -1;
    }
    file.position_ += read;
    return tmsize_t(read);
}

tmsize_t TiffFile::Write(thandle_t self, void* data, tmsize_t count)
{
    auto& file = *static_cast<TiffFile*>(self);
    if (file.source_) return -1;
    const std::size_t end = std::size_t(file.position_) + std::size_t(count);
    try {
        // Grows only, since writes may land in the middle. With 100 bytes, a write of 10 at
        // position 120 makes 130, and the gap is zeros.
        if (end > file.written_.size()) file.written_.resize(end);
    } catch (...) {
        return -1;
    }
    std::memcpy(file.written_.data() + file.position_, data, std::size_t(count));
    file.position_ = end;
    return count;
}

toff_t TiffFile::Seek(thandle_t self, toff_t offset, int origin)
{
    auto& file = *static_cast<TiffFile*>(self);
    const std::uint64_t start = origin == SEEK_SET ? 0 : origin == SEEK_CUR ? file.position_ : file.GetSize();
    return file.position_ = start + offset;
}

} // namespace QV::Imaging
