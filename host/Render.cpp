#include "Commands.h"
#include "Errors.h"
#include "Output.h"
#include "XPS.h"

#include "base/Ascii.h"
#include "platform/Application.h"
#include "platform/graphics/BitmapData.h"

#include <functional>

namespace Host {

using namespace QV;

namespace {

Graphics::ImageContainer GetContainer(const std::string& path)
{
    const std::string ending = Ascii::ToLower(path.substr(std::min(path.rfind('.'), path.size())));
    if (ending == ".png") return Graphics::ImageContainer::PNG;
    if (ending == ".bmp") return Graphics::ImageContainer::BMP;
    if (ending == ".jpg" || ending == ".jpeg") return Graphics::ImageContainer::JPEG;
    if (ending == ".tif" || ending == ".tiff") return Graphics::ImageContainer::TIFF;
    throw CUsageError("the picture's name must end in .png, .bmp, .jpg or .tif");
}

/// Before anything is opened.
void CheckTarget(const CArguments& arguments)
{
    const std::string target = arguments.Require("-o");
    GetContainer(target);
    // Photographs have more dots than what is drawn of them.
    if (IsSource(arguments, target)) throw CUsageError("this would take the place of the picture itself: " + target);
}

/// "page.png" becomes "page-07.png" when there are several.
std::string AddNumber(const std::string& path, std::uint32_t number, std::uint32_t count)
{
    const std::string digits = std::to_string(number);
    const std::string zeros(std::to_string(count).size() - digits.size(), '0');
    return path.substr(0, path.rfind('.')) + "-" + zeros + digits + path.substr(path.rfind('.'));
}

/// Says what to do about a page that is too large.
ISmartPtr<Graphics::IBitmapData> DrawWithin(const std::function<ISmartPtr<Graphics::IBitmapData>()>& draw)
{
    try {
        return draw();
    } catch (const CException& error) {
        if (error.GetCode() != Error::InvalidParam) throw;
        throw std::runtime_error("the picture would be too large: use a smaller --dpi");
    }
}

/// With the pixels that such a file takes as they are.
ISmartPtr<Graphics::IBitmapData> DrawPage(PDF::IPage& page, double dpi, bool blue_first)
{
    const qv_matrix matrix = page.GetDisplayMatrix(1, 0, 0, 0, dpi);
    std::uint32_t flags = PDF::IPage::DrawWhenRead | PDF::IPage::KeepPartialPixels | PDF::IPage::GreyWithoutColor;
    if (blue_first) flags |= PDF::IPage::BlueFirst;
    return DrawWithin([&] { return page.RenderToBitmap({}, &matrix, flags, PDF::IPage::AllAnnotations); });
}

/// Nothing makes such a file smaller, so it goes out while the page is drawn. Its size is known to fit the format.
bool IsPlain(const Graphics::IBitmapData& picture, Graphics::ImageContainer container)
{
    constexpr std::uint64_t headers = 54 + 256 * 4;
    const std::uint64_t rows = (std::uint64_t(picture.GetWidth()) * 3 + 3) / 4 * 4 * picture.GetHeight();
    return container == Graphics::ImageContainer::BMP && rows + headers <= UINT32_MAX;
}

/// Touches the file only once there is something to write.
void SavePicture(Graphics::IBitmapData& picture, const std::string& path, Graphics::ImageContainer container)
{
    constexpr std::uint32_t quality = 90;
    if (IsPlain(picture, container))
        return ReplaceFile(path, [&](const StreamPtr& file) { picture.SaveToStream(file, container, quality); });
    const StreamPtr encoded = EntryPoint()->GetFactory().CreateMemoryStream();
    try {
        picture.SaveToStream(encoded, container, quality);
    } catch (const CException& error) {
        if (error.GetCode() != Error::InvalidFormat) throw;
        throw CFileError{path, "such files can't hold so large a picture: use a smaller --dpi, or .png"};
    }
    encoded->Rewind();
    ReplaceFile(path, [&](const StreamPtr& file) { encoded->CopyTo(*file, encoded->GetSize()); });
}

/// Whatever has them: a picture of each page at a resolution, with the blue first if that is asked for.
struct PageSource {
    std::uint32_t count;
    /// Null for a page that can't be drawn.
    std::function<ISmartPtr<Graphics::IBitmapData>(std::uint32_t index, double dpi, bool blue_first)> draw;
};

void SavePages(const CArguments& arguments, const PageSource& pages)
{
    const std::string target = arguments.Require("-o");
    const Graphics::ImageContainer container = GetContainer(target);
    const double dpi = arguments.GetNumber("--dpi", 96);
    const std::vector<std::uint32_t> chosen = ChoosePages(arguments, pages.count);
    // Such as logos.
    constexpr std::uint64_t pictures_of_many_pages = 4 << 20;
    for (const std::uint32_t index : chosen) {
        CProgressLine::TellPage(index + 1, pages.count);
        const std::string path = chosen.size() == 1 ? target : AddNumber(target, index + 1, pages.count);
        const ISmartPtr<Graphics::IBitmapData> picture =
            pages.draw(index, dpi, container == Graphics::ImageContainer::BMP);
        if (!picture) continue;
        picture->SetResolution(dpi);
        SavePicture(*picture, path, container);
        EntryPoint()->ReleasePictures(pictures_of_many_pages);
        if (chosen.size() == 1) continue;
        // Tells where to look, and how far the work is.
        Print("%s\n", path.c_str());
        FinishOutput();
    }
}

} // namespace

void RenderPages(const CArguments& arguments)
{
    CheckTarget(arguments);
    const ISmartPtr<XPS::IPackageEx> package = OpenXPS(arguments.GetFile());
    if (!package) return RenderPages(arguments, &DrawPage);
    SavePages(arguments, {package->GetPageCount(), [&](std::uint32_t index, double dpi, bool) {
                              ISmartPtr<Graphics::IBitmapData> picture;
                              UsePage(*package, index, [&](XPS::IPageEx& page) {
                                  const qv_matrix matrix = page.GetDisplayMatrix(1, 0, 0, 0, dpi);
                                  picture = DrawWithin([&] { return page.CreateBitmapOnWhite(&matrix, 0); });
                              });
                              return picture;
                          }});
}

void RenderPages(const CArguments& arguments, DrawPageFunction draw)
{
    CheckTarget(arguments);
    const ISmartPtr<PDF::IDocumentEx> document = OpenDocument(arguments);
    const ISmartPtr<PDF::IPagesEx> pages = document->GetPages();
    SavePages(arguments, {pages->GetCount(), [&](std::uint32_t index, double dpi, bool blue_first) {
                              return draw(*pages->GetPage(index), dpi, blue_first);
                          }});
}

} // namespace Host
