#include "Formats.h"

#include "base/Unicode.h"
#include "composed/ImageDocument.h"
#include "platform/Application.h"
#include "platform/graphics/BitmapData.h"

#include <algorithm>
#include <cmath>

namespace Host {

using namespace QV;

/// Dots per inch. Cameras and screens write 72 or 96 into their pictures without a thought of paper: these take an A4
/// page at most, upright or lying.
static double ChooseResolution(Graphics::IBitmapDataEx& frame)
{
    constexpr double usual = 96, screens[] = {72, usual}, tolerance = 0.5;
    const double known = frame.GetResolution();
    const auto is_close = [&](double resolution) { return std::abs(known - resolution) < tolerance; };
    const bool is_known = known >= 16 && known <= 65536;
    if (is_known && std::ranges::none_of(screens, is_close)) return known;
    constexpr double short_side = 210 / 25.4, long_side = 297 / 25.4;
    const auto [least, most] = std::minmax({frame.GetWidth(), frame.GetHeight()});
    return std::max({is_known ? known : usual, least / short_side, most / long_side});
}

PDFDocumentPtr OpenPicture(const std::string& file)
{
    IAppFactory& factory = EntryPoint()->GetFactory();
    ISmartPtr<Graphics::IBitmapDataEx> picture;
    try {
        picture = factory.CreateWICObject(factory.OpenFileForReading(DecodePath(file)));
    } catch (const CException& error) {
        if (error.GetCode() != Error::InvalidFormat) throw;
        return nullptr;
    }
    std::vector<std::pair<ISmartPtr<Graphics::IBitmapDataEx>, double>> frames;
    for (auto frame = picture; frame; frame = QueryInterface<Graphics::IBitmapDataEx>(frame->GetAttachment()))
        frames.emplace_back(frame, ChooseResolution(*frame));
    const ISmartPtr<IImageDocument> document = factory.CreateImageDocument();
    // That is for all of them, but each has a size of its own.
    document->SetImage(picture, 96);
    for (const auto& [frame, resolution] : frames) frame->SetResolutionFrom(resolution);
    return ConvertToPDF(*document, file);
}

} // namespace Host
