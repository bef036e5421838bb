// Reading the text of pictures, which is the host's work.
#pragma once

#include "base/Geometry.h"
#include "base/RefObject.h"

#include <string>

namespace QV::Graphics {
class IBitmapDataEx;
}

namespace QV {

/// Boxes count pixels from the upper left corner of the picture.
class ITextLineIterator : public IRefObject {
public:
    /// Empty behind the last line.
    virtual std::u16string NextLine(qv_rect& box) = 0;
    virtual void Reset() = 0;
};

class ITextRecognitionResult : public IRefObject {
public:
    /// The index counts the characters of all lines, in their order.
    virtual qv_rect GetCharBox(std::uint32_t index) = 0;
    virtual ISmartPtr<ITextLineIterator> GetLines() = 0;
};

class ITextRecognizer : public IRefObject {
public:
    static constexpr std::uint32_t Kind = 1;

    /// Pictures with fewer pixels in either direction are passed over.
    virtual std::uint32_t GetMinimumImageSize() const = 0;
    /// Has to be `Kind`.
    virtual std::uint32_t GetRecognizerKind() const = 0;
    /// Null for a picture without text.
    virtual ISmartPtr<ITextRecognitionResult> Recognize(Graphics::IBitmapDataEx& picture) = 0;
};

} // namespace QV
