// Text of GDI.
#pragma once

#include "import/metafile/GDIPainter.h"
#include "import/metafile/TextLine.h"

namespace QV::GDI {

/// Texts are shown as text. In an open path they become outlines.
class CTextRecords {
public:
    CTextRecords(Metafile::CImport& import, CGDIPainter& painter)
        : import_(import),
          painter_(painter),
          context_(painter.GetContext())
    {}

    /// False for records without text.
    bool Handle(const SRecord& record);

private:
    struct SText;
    struct SPlace;
    static const Metafile::SHandler<CTextRecords> handlers[];

    void OnExtTextOut(const CRecordData& record, bool is_wide);
    void OnPolyTextOut(const CRecordData& record, bool is_wide);
    void OnSmallTextOut(const CRecordData& record);
    void ReadObject(const CRecordData& record, std::uint64_t offset, bool is_wide);
    void Decode(SText& text, std::string_view bytes) const;

    void Draw(SText& text);
    bool Begin(const SText& text);
    SPlace FindPlace(const SText& text, const Metafile::CTextFace& face) const;
    void Show(const Metafile::CTextLine& line, const SPlace& place, const Metafile::CTextFace& face);
    void ShowVertical(const SText& text, std::span<const double> advances, const SPlace& place,
                      const Metafile::CTextFace& face);
    /// A band along the text, in its own units.
    void FillBand(const SPlace& place, double bottom, double height, double width);

    Metafile::CImport& import_;
    CGDIPainter& painter_;
    CDeviceContext& context_;
};

} // namespace QV::GDI
