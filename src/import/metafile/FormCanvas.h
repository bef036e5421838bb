// The form that a metafile becomes, while both kinds of records draw on it.
#pragma once

#include "import/metafile/Area.h"
#include "pdf/content/xoforms/FormDrawing.h"

#include <array>
#include <map>

namespace QV::Metafile {

/// Records of the two kinds take turns, hundreds of times in one file. So each drawing says under which clip and matrix
/// it happens, and what it paints with: nothing is left over from the one before, and what is the same isn't written
/// again.
class CFormCanvas {
public:
    /// `device` leads from the pixels in which clips are told to the form's points. `points` pays for all outlines.
    CFormCanvas(PDF::IDOMService& document, const qv_rect& box, const qv_matrix& device, CStepBudget& points);

    PDF::IDOMService& GetDocument() const { return form_.GetStream().GetOwner(); }
    PDF::Content::CPDFGraphics& operator*() const { return *form_; }
    PDF::Content::CPDFGraphics* operator->() const { return &*form_; }
    const qv_matrix& GetDeviceMatrix() const { return device_; }
    const qv_rect& GetBox() const { return box_; }
    CStepBudget& GetPoints() { return points_; }

    /// What is drawn next shows within the clips, which are in device pixels; its coordinates go through the matrix to
    /// the form's points. False when nothing of it could show: it must not be drawn then.
    bool Begin(const CArea& clip, const CArea& outer_clip, const qv_matrix& matrix);
    /// The same clips with another matrix.
    bool SetMatrix(const qv_matrix& matrix);
    /// Adds an outline to the present path.
    void AddPath(const Drawing::Geometry& path, const qv_matrix& matrix = {});
    /// Everything that pictures and texts leave as it is.
    void SetOpaque() { form_->SetOpacity(1, 1); }
    /// For letters of a font that isn't as bold as they are to be.
    void SetBoldPen(double font_size);

    /// Where the pattern of a hatch is kept, by style and colours; null before it is made.
    PDF::IObject*& GetHatch(const std::array<std::uint32_t, 3>& look) { return hatches_[look]; }

    ISmartPtr<PDF::IXOFormEx> Finish();

private:
    void AddClip(const CArea& clip);
    void EndMatrix();

    PDF::CFormDrawing form_;
    qv_rect box_;
    qv_matrix device_;
    CStepBudget& points_;
    CArea clip_, outer_clip_;
    qv_matrix matrix_;
    bool has_clip_ = false, has_matrix_ = false;
    std::map<std::array<std::uint32_t, 3>, PDF::IObject*> hatches_;
};

} // namespace QV::Metafile
