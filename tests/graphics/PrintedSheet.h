// What a printer makes of a sheet.
#pragma once

#include "graphics/printing/PrintControl.h"

#include "TestTools.h"

namespace Tools {

/// Prints one sheet into a file, and shows it with a program that knows nothing of how it was made.
class CPrintedSheet {
public:
    CPrintedSheet(const QV::qv_size& size, double dpi,
                  const std::function<void(QV::Graphics::IDrawingContextEx&)>& draw)
    {
        const QV::StreamPtr file = QV::CreateMemoryStream();
        const auto control =
            QV::MakeRef<QV::Print::CPrintControl>(QV::Print::OpenPrintJob({u"test", u"", "", file}), 300);
        control->SetPageSetup(size);
        draw(*control->StartPage());
        control->EndPage();
        control->Finish();
        folder_.Write("job.pdf", ReadAll(*file));
        EXPECT_TRUE(folder_.Run("pdftoppm -r " + std::to_string(int(dpi)) + " -singlefile job.pdf page"))
            << folder_.output;
        const std::string picture = folder_.Read("page.ppm");
        int start = 0;
        EXPECT_EQ(std::sscanf(picture.c_str(), "P6 %d %d 255%n", &width_, &height_, &start), 2);
        pixels_ = picture.substr(std::size_t(start) + 1);
    }

    int GetWidth() const { return width_; }
    int GetHeight() const { return height_; }
    /// Red, green and blue.
    std::uint32_t GetColor(double x, double y) const
    {
        const auto* pixel = reinterpret_cast<const std::uint8_t*>(pixels_.data()) + 3 * (int(y) * width_ + int(x));
        return std::uint32_t(pixel[0] << 16 | pixel[1] << 8 | pixel[2]);
    }
    const CTempFolder& GetFolder() const { return folder_; }

private:
    CTempFolder folder_;
    int width_ = 0, height_ = 0;
    std::string pixels_;
};

} // namespace Tools
