// What reading and writing with OpenJPEG share.
#pragma once

#include "system/LibraryMessages.h"

#include <memory>
#include <openjpeg.h>

namespace QV::Imaging {

// Gives OpenJPEG's codec, image and stream objects owners that free them, and passes the library's
// messages on to the common report. Reader and writer build on these.
struct Jpeg2000Free {
    void operator()(opj_codec_t* codec) const { opj_destroy_codec(codec); }
    void operator()(opj_image_t* image) const { opj_image_destroy(image); }
};
using Jpeg2000Codec = std::unique_ptr<opj_codec_t, Jpeg2000Free>;
using Jpeg2000Image = std::unique_ptr<opj_image_t, Jpeg2000Free>;

// To be called before the codec does any work, or early messages are lost.
inline void ReportJpeg2000Messages(opj_codec_t* codec)
{
    const auto report = [](const char* message, void*) { ReportLibraryMessage("OpenJPEG", message); };
    opj_set_warning_handler(codec, report, nullptr);
    opj_set_error_handler(codec, report, nullptr);
}

/// The library's stream object is a pointer to nothing in particular.
class Jpeg2000Stream {
public:
    // May leave a null stream, which the caller has to check.
    explicit Jpeg2000Stream(bool is_reading) : stream_(opj_stream_default_create(is_reading)) {}
    ~Jpeg2000Stream()
    {
        if (stream_) opj_stream_destroy(stream_);
    }
    // A copy would destroy the same stream twice.
    Jpeg2000Stream(const Jpeg2000Stream&) = delete;
    Jpeg2000Stream& operator=(const Jpeg2000Stream&) = delete;
    opj_stream_t* Get() const { return stream_; }

private:
    opj_stream_t* stream_;
};

} // namespace QV::Imaging
