// Metafiles made record by record, and what becomes of them.
#pragma once

#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/DocCollections.h"
#include "pdf/core/document/MetafileFlags.h"
#include "platform/graphics/BitmapData.h"

#include "pdf/PDFFiles.h"

#include <concepts>

namespace Tools {

/// Numbers one after the other, each as wide as its type.
template<class... Numbers>
std::string Pack(Numbers... numbers)
{
    std::string bytes;
    (bytes.append(reinterpret_cast<const char*>(&numbers), sizeof numbers), ...);
    return bytes;
}

/// A drawing of 100 × 100 pixels, one of them a point, so that logical units are points from the top left.
class CMetafile {
public:
    CMetafile()
    {
        // Frame, signature, version, size, records, handles, description, palette, device and its millimetres.
        const int frame = 3528, device = 720, millimeters = 254;
        AddBytes(1, Pack(0, 0, 99, 99, 0, 0, frame - 36, frame - 36, 0x464D4520, 0x10000, 0, 0, 0, 0, 0, 0, device,
                         device, millimeters, millimeters, 0, 0, 0));
    }

    CMetafile& AddBytes(std::uint32_t type, std::string data)
    {
        data.resize((data.size() + 3) / 4 * 4);
        file_ += Pack(type, std::uint32_t(data.size() + 8)) + data;
        return *this;
    }
    template<class... Numbers>
    CMetafile& Add(std::uint32_t type, Numbers... numbers)
    {
        return AddBytes(type, Pack(numbers...));
    }
    /// A solid brush, and no pen.
    CMetafile& Brush(std::uint32_t color) { return Add(39, 1, 0, color, 0).Add(37, 1).Add(37, 0x80000008); }
    /// One record of EMF+ in a comment.
    CMetafile& Plus(std::uint16_t type, std::uint16_t flags, const std::string& data)
    {
        const std::string record =
            Pack(type, flags, std::uint32_t(data.size() + 12), std::uint32_t(data.size())) + data;
        return AddBytes(70, Pack(std::uint32_t(record.size() + 4), 0x2B464D45) + record);
    }

    const std::string& Get() const { return file_; }

private:
    std::string file_;
};

/// A picture of 24 bits, with places for both of its parts behind a record of `size` bytes.
struct SDib {
    /// Rows from the top, a letter a pixel: R, G, B, Y, W and K.
    SDib(const std::vector<std::string>& rows, bool is_top_down = false)
    {
        const int width = int(rows[0].size()), height = int(rows.size());
        info = Pack(40, width, is_top_down ? -height : height, std::uint16_t(1), std::uint16_t(24), 0, 0, 0, 0, 0, 0);
        for (int row = 0; row < height; ++row) {
            std::string line;
            for (const char letter : rows[std::size_t(is_top_down ? row : height - 1 - row)]) {
                const bool is_white = letter == 'W', is_yellow = letter == 'Y';
                for (const bool is_lit : {letter == 'B' || is_white, letter == 'G' || is_white || is_yellow,
                                          letter == 'R' || is_white || is_yellow})
                    line += is_lit ? '\xFF' : '\0';
            }
            line.resize((line.size() + 3) / 4 * 4);
            bits += line;
        }
    }
    /// A picture of one bit: 1 for each letter that isn't K.
    static SDib MakeBits(const std::vector<std::string>& rows)
    {
        SDib dib(rows);
        dib.info = Pack(40, int(rows[0].size()), int(rows.size()), std::uint16_t(1), std::uint16_t(1), 0, 0, 0, 0, 2, 0,
                        0, 0xFFFFFF);
        dib.bits.clear();
        for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
            std::uint32_t bits = 0;
            for (std::size_t x = 0; x < row->size(); ++x) bits |= ((*row)[x] != 'K') << (7 - x);
            dib.bits += Pack(bits);
        }
        return dib;
    }
    std::string GetPlaces(std::size_t size) const
    {
        return Pack(std::uint32_t(size), std::uint32_t(info.size()), std::uint32_t(size + info.size()),
                    std::uint32_t(bits.size()));
    }
    std::string GetData() const { return info + bits; }

    std::string info, bits;
};

/// The form of a metafile in a document of its own.
class CImportedMetafile {
public:
    explicit CImportedMetafile(const CMetafile& file, std::uint32_t flags = QV::PDF::MetafileFlag::Usual)
        : CImportedMetafile(file.Get(), flags)
    {}
    explicit CImportedMetafile(const std::string& file, std::uint32_t flags = QV::PDF::MetafileFlag::Usual)
        : form_(QV::QueryInterface<QV::PDF::IXOFormEx>(document_.GetDocProps().ImportEMF(MakeStream(file), 0, flags)))
    {}

    QV::PDF::CDom& GetDocument() { return document_; }
    QV::PDF::IXOFormEx& GetForm() const { return *form_; }
    std::string GetContent() const { return ReadAll(*form_->GetStream().GetDecodedData()); }
    /// As "FF0000", a pixel to a point, counted from the top left.
    std::string GetPixel(std::uint32_t x, std::uint32_t y)
    {
        if (!picture_)
            picture_ = QV::QueryInterface<QV::Graphics::IBitmapDataEx>(form_->RenderToBitmap({}, nullptr, 0));
        const std::uint8_t* pixel = picture_->GetRow(y) + 3 * x;
        char text[7];
        std::snprintf(text, sizeof text, "%02X%02X%02X", pixel[0], pixel[1], pixel[2]);
        return text;
    }
    /// The same for a list of places, one after the other.
    std::string GetPixels(std::initializer_list<std::pair<std::uint32_t, std::uint32_t>> places)
    {
        std::string pixels;
        for (const auto& [x, y] : places) pixels += (pixels.empty() ? "" : " ") + GetPixel(x, y);
        return pixels;
    }

private:
    QV::PDF::CDom document_;
    QV::ISmartPtr<QV::PDF::IXOFormEx> form_;
    QV::ISmartPtr<QV::Graphics::IBitmapDataEx> picture_;
};

} // namespace Tools
