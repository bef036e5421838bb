#include "Commands.h"
#include "Errors.h"
#include "Output.h"

#include "pdf/content/images/Pictures.h"
#include "pdf/core/document/DocProperties.h"
#include "pdf/transform/cleaning/Optimizing.h"
#include "platform/Application.h"

#include <filesystem>

namespace Host {

using namespace QV;
namespace Optimize = PDF::Optimize;

/// Only what nobody can see or hear of.
static void OptimizeWithoutLoss(PDF::IOptimizer& optimizer)
{
    optimizer.CleanNamedDestinations(Optimize::BrokenPlaces);
    optimizer.CleanStructure(Optimize::LostStructure);
    optimizer.RecompressStreams(Optimize::PlainStreams);
}

/// Photographs as they are asked for; pictures of text and the like only lose pixels.
static void OptimizePictures(PDF::IOptimizer& optimizer, const CArguments& arguments)
{
    constexpr std::uint32_t any_size = 255;
    for (const PDF::ImageClass kind : {PDF::ImageClass::Color, PDF::ImageClass::Grey, PDF::ImageClass::BlackAndWhite}) {
        PDF::IImageOptimizer& settings = optimizer.GetImageOptimizer(kind);
        settings.SetPixelThreshold(any_size);
        if (arguments.Has("--scale")) settings.SetScaleFactor(arguments.GetNumber("--scale", 0.5));
        if (!arguments.Has("--quality") || kind == PDF::ImageClass::BlackAndWhite) continue;
        settings.SetQuality(std::uint32_t(arguments.GetNumber("--quality", 0)));
        settings.SetCompression(std::uint32_t(PDF::ImageFilter::DCT));
    }
    optimizer.OptimizeImages((arguments.Has("--scale") ? Optimize::ScaleImages : 0) |
                             (arguments.Has("--quality") ? Optimize::RecompressImages : 0));
}

void OptimizeDocument(const CArguments& arguments)
{
    const std::string path = GetPDFTarget(arguments);
    // The least and the most that pictures can lose.
    if (const double scale = arguments.GetNumber("--scale", 0.5); scale <= 0.01 || scale >= 0.99)
        throw CUsageError("--scale takes a factor between 0.01 and 0.99, such as 0.5");
    if (arguments.GetNumber("--quality", 100) > 100) throw CUsageError("--quality takes 1 to 100");
    const ISmartPtr<PDF::IDocumentEx> document = OpenDocument(arguments);
    CheckSaveWhole(*document, arguments);
    const bool was_damaged = document->GetProperties().IsModified();
    PDF::IOptimizer& optimizer = document->GetOptimizer();
    if (arguments.Has("--scale") || arguments.Has("--quality")) OptimizePictures(optimizer, arguments);
    OptimizeWithoutLoss(optimizer);
    PDF::IDocProperties& properties = document->GetProperties();
    // Older readers don't know objects that are compressed together, and the first part of PDF/A forbids them.
    const bool may_compress_objects = properties.GetSaveOptions().pdfa_level >> 4 != 1;
    if (may_compress_objects && properties.GetVersion() < u"1.5") properties.SetVersion(u"1.5");

    const std::filesystem::path source = arguments.GetFile();
    const StreamPtr trial = EntryPoint()->GetFactory().CreateMemoryStream();
    document->SaveToStream(trial);
    if (was_damaged || trial->GetSize() < std::filesystem::file_size(source)) {
        WriteDocument(*document, path, false);
        return;
    }
    // Some files can't get any smaller.
    std::error_code error;
    if (std::filesystem::equivalent(source, path, error)) return;
    const StreamPtr old = EntryPoint()->GetFactory().OpenFileForReading(DecodePath(arguments.GetFile()));
    ReplaceFile(path, [&](const StreamPtr& file) { old->CopyTo(*file, old->GetSize()); });
}

} // namespace Host
