// Draws EMF+ records.
#pragma once

#include "import/metafile/FormCanvas.h"
#include "import/metafile/GDIPlusBrushes.h"
#include "import/metafile/RecordTable.h"
#include "import/metafile/TextLine.h"

#include <map>

namespace QV::PDF {

class CGDIPlusImporter {
public:
    CGDIPlusImporter(Metafile::CImport& import, Metafile::CFormCanvas& canvas, const qv_point& resolution)
        : import_(import),
          canvas_(canvas),
          resolution_(resolution),
          objects_reader_(import)
    {}

    /// False when the records of GDI count again behind the comment.
    bool HandleComment(const GDIPlus::CRecordData& comment);

private:
    using CRecordData = GDIPlus::CRecordData;
    using CDataCursor = GDIPlus::CDataCursor;
    using CArea = Metafile::CArea;
    using Points = std::vector<qv_point>;
    using PenPtr = std::shared_ptr<const GDIPlus::CGDIPlusPen>;
    static const Metafile::SHandler<CGDIPlusImporter> handlers[];

    struct CGraphicsState {
        std::uint32_t page_unit = 1;
        float page_scale = 1;
        qv_matrix world;
        /// From the innermost container to pixels of the device.
        qv_matrix container;
        /// In pixels of the device.
        CArea clip;
    };

    // State

    void OnHeader(const CRecordData& record);
    /// Pixels of the device for each unit.
    qv_point GetUnitFactors(std::uint32_t unit) const;
    qv_point GetPageFactors() const;
    qv_matrix GetDeviceMatrix() const;
    qv_matrix GetFormMatrix() const { return GetDeviceMatrix() * canvas_.GetDeviceMatrix(); }
    void ChangeWorld(const CRecordData& record, const qv_matrix& matrix);
    void OnSave(std::uint32_t index);
    void OnRestore(const CRecordData& record);
    void OnBeginContainer(const CRecordData& record);
    void CombineClip(const CRecordData& record, const CArea& area);
    void OnOffsetClip(const CRecordData& record);

    /// Null when the record names none of that kind.
    template<class T>
    const T* FindObject(std::uint32_t number) const
    {
        const auto found = objects_.find({number, GDIPlus::Object(T()).index()});
        return found == objects_.end() ? nullptr : std::get_if<T>(&found->second);
    }
    void OnObject(const CRecordData& record);

    // Drawing

    bool Begin() { return canvas_.Begin(state_.clip, {}, GetFormMatrix()); }
    /// The brush that a record names, or its colour. False when nothing is to be painted.
    bool SetBrush(const CRecordData& record, std::uint32_t brush, bool stroking = false);
    /// The brush stands behind the header.
    void Fill(const CRecordData& record, const Drawing::Geometry& shape);
    void Stroke(std::uint32_t pen, const Drawing::Geometry& shape);
    void DrawCap(const GDIPlus::CGDIPlusPen& pen, const GDIPlus::SLineCap& cap, const qv_point& from,
                 const qv_point& to);

    void OnRectangles(const CRecordData& record, bool fills);
    void OnArc(const CRecordData& record, bool fills, bool is_pie);
    void OnEllipse(const CRecordData& record, bool fills);
    void OnLines(const CRecordData& record);
    void OnFillPolygon(const CRecordData& record);
    void OnBeziers(const CRecordData& record);
    void OnCurve(const CRecordData& record);
    void OnClosedCurve(const CRecordData& record, bool fills);
    void OnFillPath(const CRecordData& record);
    void OnDrawPath(const CRecordData& record);
    void OnFillRegion(const CRecordData& record);
    void OnClear(const CRecordData& record);
    void OnDrawImage(const CRecordData& record, bool has_points);
    void DrawImage(const CRecordData& record, const qv_matrix& destination);

    // Text

    struct STextFont;
    /// Nothing when the record names none.
    std::optional<STextFont> FindFont(const CRecordData& record);
    bool BeginText(const CRecordData& record, const STextFont& font);
    void ShowLine(const Metafile::CTextLine& line, const STextFont& font, const qv_matrix& place);
    void OnDrawString(const CRecordData& record);
    void OnDrawDriverString(const CRecordData& record);

    Metafile::CImport& import_;
    Metafile::CFormCanvas& canvas_;
    qv_point resolution_;
    GDIPlus::CEMFPlusReader reader_;
    GDIPlus::CObjectReader objects_reader_;
    bool is_for_screen_ = true;
    qv_point dots_{96, 96};
    CGraphicsState state_;
    std::map<std::uint32_t, CGraphicsState> saved_;
    /// By number and kind.
    std::map<std::pair<std::uint32_t, std::size_t>, GDIPlus::Object> objects_;
};

} // namespace QV::PDF
