// A TIFF file of the library over our own bytes.
#pragma once

#include "system/ByteStream.h"

#include <tiffio.h>
#include <vector>

namespace QV::Imaging {

class TiffFile {
public:
    /// For reading; code 0x4005 for a file without a sound first page.
    explicit TiffFile(IByteSource& source);
    /// For writing, which jumps about, so the file is made in memory.
    TiffFile();
    ~TiffFile() { Close(); }
    TiffFile(const TiffFile&) = delete;
    TiffFile& operator=(const TiffFile&) = delete;

    TIFF* Get() const { return file_; }
    /// Completes a file that was written, and gives its bytes.
    const std::vector<std::uint8_t>& Finish()
    {
        Close();
        return written_;
    }

private:
    void Open(const char* mode);
    void Close();
    std::uint64_t GetSize() const { return source_ ? source_->GetSize() : written_.size(); }

    static tmsize_t Read(thandle_t self, void* data, tmsize_t count);
    static tmsize_t Write(thandle_t self, void* data, tmsize_t count);
    static toff_t Seek(thandle_t self, toff_t offset, int origin);

    IByteSource* source_ = nullptr;
    std::vector<std::uint8_t> written_;
    std::uint64_t position_ = 0;
    TIFF* file_ = nullptr;
};

} // namespace QV::Imaging
