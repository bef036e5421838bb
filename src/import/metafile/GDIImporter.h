// Draws the records of one metafile.
#pragma once

#include "import/metafile/GDIPlusImporter.h"
#include "import/metafile/PictureRecords.h"
#include "import/metafile/TextRecords.h"

namespace QV::PDF {

class CGDIImporter {
public:
    /// What the header says about place and size.
    struct SFrame {
        GDI::SDevice device;
        /// Of the form, in points.
        qv_rect box;
        /// From pixels of the device to points.
        qv_matrix matrix;
    };
    /// A resolution below 1 is that of the device. Code 0x4005 for a device without a size.
    static SFrame ReadFrame(const GDI::CRecordData& header, double resolution);

    CGDIImporter(Metafile::CImport& import, const SFrame& frame);

    ISmartPtr<IXOFormEx> Run(GDI::CEMFReader reader);

private:
    void HandleComment(const GDI::CRecordData& comment);
    void HandleDrawing(const GDI::SRecord& record, const GDI::CEMFReader& next);

    Metafile::CImport& import_;
    Metafile::CFormCanvas canvas_;
    GDI::CDeviceContext context_;
    GDI::CGDIPainter painter_;
    GDI::CShapeRecords shapes_;
    GDI::CCutShapes cut_shapes_;
    GDI::CPictureRecords pictures_;
    GDI::CTextRecords texts_;
    CGDIPlusImporter emf_plus_;
    /// Whether EMF+ records count, and whether there are no others.
    bool wants_emf_plus_ = false, needs_emf_plus_ = false;
    /// What follows is told by EMF+ records; the others only repeat it for programs that can't read those.
    bool is_emf_plus_ = false;
};

} // namespace QV::PDF
