// Small pictures that stand in the content itself.
#include "pdf/content/operators/ContentStream.h"
#include "pdf/core/objects/StreamData.h"
#include "platform/graphics/BitmapData.h"

namespace QV::PDF::Content {

// The short names that inline images use. They are literals, so the view stays good for as long as
// an operand holds it.
static std::string_view GetColorSpaceName(Graphics::PixelFormat format)
{
    switch (format) {
    case Graphics::PixelGrey1:
    case Graphics::PixelGrey2:
    case Graphics::PixelGrey4:
    case Graphics::PixelGrey8: return "G";
    case Graphics::PixelRGB24: return "RGB";
    case Graphics::PixelCMYK32: return "CMYK";
    default: ThrowError(Error::InvalidFormat);
    }
}

void CContentStream::AddInlineImage(Graphics::IBitmapDataEx& bitmap, bool is_mask)
{
    const Graphics::PixelFormat format = bitmap.GetPixelFormat();
    const std::string_view space = GetColorSpaceName(format);
    const StreamPtr rows = bitmap.GetStream();
    if (!rows) ThrowError(Error::InvalidUse);
    rows->Rewind();
    StreamPtr data = CreateMemoryStream();
    // The size comes from stride and height, not from the length of the stream, so anything behind
    // the last row stays out.
    CopyStreamRange(*rows, *data, MultiplySizes(Graphics::GetStride(bitmap.GetWidth(), format), bitmap.GetHeight()));
    // Below this a filter makes nothing smaller.
    const bool is_packed = data->GetSize() > 40;
    if (is_packed) data = PackData(data);
    const std::string bytes = ReadWholeStream(*data);
    // A picture without data adds no operator at all.
    if (bytes.empty()) return;

    COperandDict* parameters = heap_->New<COperandDict>();
    const auto set_number = [&](std::string_view key, std::uint32_t value) {
        parameters->Set(*heap_, key, COperand(float(value)));
    };
    set_number("W", bitmap.GetWidth());
    set_number("H", bitmap.GetHeight());
    set_number("BPC", bitmap.GetBitsPerComponent());
    parameters->Set(*heap_, "CS", {OperandKind::Name, space});
    if (is_mask) parameters->Set(*heap_, "IM", COperand(true));
    // Has to agree with the packing above: a reader would otherwise inflate plain rows, or take
    // packed bytes for pixels.
    if (is_packed) parameters->Set(*heap_, "F", {OperandKind::Name, "Fl"});
    Operator_BI& op = Add<Operator_BI>();
    op.parameters = parameters;
    op.data = KeepBytes(*heap_, bytes);
}

} // namespace QV::PDF::Content
