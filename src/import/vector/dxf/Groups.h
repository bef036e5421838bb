// The pieces that DXF files consist of: numbered values, as text or binary.
#pragma once

#include "platform/streams/Stream.h"

#include <string>
#include <string_view>

namespace QV::DXF {

/// Goes from one value to the next. Numbers are read when they are asked for, so that odd ones do no harm where nobody
/// needs them.
class CGroupReader {
public:
    /// From the stream's position on. Code 0x4005 for more than `Limits::DxfSize`.
    explicit CGroupReader(const StreamPtr& source);

    /// False at the end of the data. Comments are passed over. Code 0x4005 for what is no value.
    bool Next();
    /// The same where there must be one.
    void Require();

    /// Says what the value means; 0 begins something new.
    int GetCode() const { return code_; }
    bool Is(int code, std::string_view text) const { return code_ == code && value_ == text; }
    /// As bytes in the drawing's code page.
    std::string GetText() const;
    /// These raise 0x4005 for a value that is no number.
    double GetReal() const;
    std::int32_t GetInteger() const;

private:
    std::string_view Take(std::size_t count);
    std::string_view TakeLine();
    std::string_view TakeUpToZero();
    bool ReadTextGroup();
    bool ReadBinaryGroup();

    StreamPtr source_;
    /// Of streams without memory of their own.
    std::string copy_;
    std::string_view rest_;
    std::string_view value_;
    int code_ = -1;
    bool is_binary_ = false;
    /// Files of the first releases.
    bool has_short_codes_ = false;
};

} // namespace QV::DXF
