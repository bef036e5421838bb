// Lines of a text in a box, as EMF+ wants them.
#pragma once

#include "import/metafile/GDIPlusObjects.h"
#include "import/metafile/TextLine.h"

namespace QV::GDIPlus {

/// All lengths are in units of the drawing.
class CStringLayout {
public:
    CStringLayout(Metafile::CImport& import, const Metafile::CTextFace& face, double font_size,
                  const CGDIPlusStringFormat& format);

    /// A width of 0 is no limit, nor is a height of 0.
    void SetText(std::u16string_view text, double width, double height);

    struct SPiece {
        Metafile::CTextLine line;
        /// From the start of its line.
        double left = 0;
    };
    struct SLine {
        /// Between tabs.
        std::vector<SPiece> pieces;
        double width = 0;
    };
    const std::vector<SLine>& GetLines() const { return lines_; }
    double GetWidth() const;
    /// From one line to the next.
    double GetAdvance() const { return size_ + gap_; }
    double GetHeight() const { return double(lines_.size()) * GetAdvance() - gap_; }

private:
    void AddParagraphs(std::u16string_view text, double width, double height);
    /// One paragraph. False when no more lines have room.
    bool AddParagraph(std::u16string_view text, double width, double height);
    double FindTab(double position) const;
    bool HasRoom(double height) const;
    void AddLine(std::u16string text);
    std::u16string Trim(std::u16string_view text, std::size_t fitting, double width);

    Metafile::CImport& import_;
    const Metafile::CTextFace& face_;
    const CGDIPlusStringFormat& format_;
    double size_, gap_;
    /// Of the letters.
    double stretch_ = 1;
    /// Something had no room.
    bool is_cut_ = false;
    std::vector<SLine> lines_;
};

} // namespace QV::GDIPlus
