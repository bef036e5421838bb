/*
 * Puts one sheet together from the frames that a scanner delivers and makes a bitmap of it.
 * `ReadSheet` starts a new `CSheet` for each call; its `Read` takes frame after frame and either
 * appends their rows to one pixel stream or merges frames of single colours into RGB rows.
 * `MakePicture` hands that same stream to the bitmap, so it is called after a `Good` read.
 */
#include "media/ScannedSheet.h"

#include "base/Guards.h"
#include "codecs/images/StreamBitmap.h"

namespace QV::Media {

using namespace Graphics;
using OS::ScanResult;
using OS::SScanFrame;

namespace {

class CSheet {
public:
    /// `Good` when the sheet is complete.
    ScanResult Read(OS::IScanner& scanner)
    {
        SScanFrame frame;
        do {
            ScanResult result = scanner.StartFrame(frame);
            if (result != ScanResult::Good) return result;
            const PixelFormat format = frame.color < 0 ? frame.format : PixelRGB24;
            // Width 0 means that no frame has come yet. The first frame settles width and format;
            // a later one that differs fails, because all rows in the stream share one length.
            if (!width_) width_ = frame.width, format_ = format;
            if (width_ != frame.width || format_ != format) return ScanResult::Failed;
            result = frame.color < 0 ? ReadRows(scanner) : ReadColor(scanner, std::uint32_t(frame.color));
            if (result != ScanResult::EndOfFrame) return result;
        } while (!frame.is_last);
        return height_ ? ScanResult::Good : ScanResult::Failed;
    }
    ISmartPtr<IBitmapDataEx> MakePicture() const
    {
        auto picture = MakeRef<CStreamBitmap>(rows_, width_, height_, format_);
        // 1 bit per channel gives 2 entries, 8 bits give 256.
        if (IsGrey(format_)) picture->SetPalette(PixelGrey8, 1u << GetBitsPerChannel(format_), nullptr);
        return picture;
    }

private:
    ScanResult ReadRows(OS::IScanner& scanner)
    {
        std::vector<std::uint8_t> row(std::size_t(GetStride(width_, format_)));
        for (;;) {
            const ScanResult result = scanner.ReadRow(row.data());
            if (result != ScanResult::Good) return result;
            if (!AddRow(row)) return ScanResult::Failed;
        }
    }
    /// The first colour makes the rows, the others go into them.
    ScanResult ReadColor(OS::IScanner& scanner, std::uint32_t color)
    {
        std::vector<std::uint8_t> samples(width_), row(std::size_t(width_) * 3);
        const bool is_first = height_ == 0;
        for (std::uint32_t y = 0;; ++y) {
            const ScanResult result = scanner.ReadRow(samples.data());
            if (result != ScanResult::Good) return result;
            if (is_first && !AddRow(row)) return ScanResult::Failed;
            // Rows beyond those of the first colour are read and dropped, so that the frame still
            // comes to its end.
            if (y >= height_) continue;
            const std::uint64_t start = std::uint64_t(y) * row.size();
            rows_->Seek(start, SeekOrigin::Start);
            rows_->Read(row.data(), std::uint32_t(row.size()));
            // With `color` 1 the samples go to bytes 1, 4, 7 and so on; the other two colours keep
            // what was read back.
            for (std::size_t x = 0; x < width_; ++x) row[x * 3 + color] = samples[x];
            rows_->Seek(start, SeekOrigin::Start);
            // While the first colour is read, this leaves the position at the end of the stream,
            // where `AddRow` puts the next row.
            rows_->Write(row.data(), std::uint32_t(row.size()));
        }
    }
    bool AddRow(const std::vector<std::uint8_t>& row)
    {
        if (!bytes_.TryTake(row.size())) return false;
        rows_->Write(row.data(), std::uint32_t(row.size()));
        ++height_;
        return true;
    }

    StreamPtr rows_ = CreatePixelStream();
    std::uint32_t width_ = 0, height_ = 0;
    PixelFormat format_ = 0;
    /// A scanner that never comes to an end must not fill the disk.
    CStepBudget bytes_{COutputBudget::Default};
};

} // namespace

ISmartPtr<IBitmapDataEx> ReadSheet(OS::IScanner& scanner, ScanResult& result)
{
    CSheet sheet;
    result = sheet.Read(scanner);
    return result == ScanResult::Good ? sheet.MakePicture() : nullptr;
}

} // namespace QV::Media
