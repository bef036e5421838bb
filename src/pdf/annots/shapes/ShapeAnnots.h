// What drawn annotations have in common.
#pragma once

#include "pdf/annots/Annot.h"
#include "pdf/annots/AnnotDesign.h"
#include "pdf/annots/shapes/Shapes.h"

namespace QV::PDF {

/// Sets colours, opacity, width and dashes as the annotation says. Without a width there is no border, or with
/// `has_thin_line` the thinnest one that can be seen. Answers how far the line reaches out.
double SetShapePen(CAppearanceBuilder& builder, IDictionary& annotation, bool has_thin_line);
/// Unless they would be nothing but gaps.
void SetBorderDashes(Content::CPDFGraphics& graphics, const CAnnotDesign& design);

template<class I>
class CShapeAnnot : public CMarkupAnnot<I> {
public:
    double GetBorderWidth() const override { return CAnnotDesign(this->GetObject()).GetBorderWidth(); }
    void SetBorderWidth(double width) override { CAnnotDesign(this->GetObject()).SetBorderWidth(width); }
    BorderStyle GetBorderStyle() const override { return CAnnotDesign(this->GetObject()).GetBorderStyle(); }
    void SetBorderStyle(BorderStyle style) override { CAnnotDesign(this->GetObject()).SetBorderStyle(style); }

protected:
    explicit CShapeAnnot(IDictionary* dictionary) : CMarkupAnnot<I>(dictionary) {}
};

template<class I>
class CFilledShape : public CShapeAnnot<I> {
public:
    CColorValue GetInteriorColor() const override { return AnnotEntry::InteriorColor.Get(&this->GetObject()); }
    void SetInteriorColor(const CColorValue& color) override
    {
        AnnotEntry::InteriorColor.Set(this->GetObject(), color);
    }
    ISmartPtr<IMeasure> GetMeasure(bool create, MeasureType type) override
    {
        return GetMeasureOf(this->GetObject(), this, create, type);
    }
    bool GetMeasureBBox(qv_rect& box) const override
    {
        const std::optional<qv_rect> rect = this->GetRect();
        box = rect.value_or(qv_rect());
        return rect.has_value();
    }

protected:
    explicit CFilledShape(IDictionary* dictionary) : CShapeAnnot<I>(dictionary) {}
};

/// "BE". Code 0x4008 for the intensity of a border that is no cloud.
namespace CloudyBorder {
bool IsCloudy(const IDictionary& annotation);
void SetCloudy(IDictionary& annotation, bool cloudy);
double GetIntensity(const IDictionary& annotation);
void SetIntensity(IDictionary& annotation, double intensity);
/// Of the bumps; 0 for a border without.
double GetRadius(IDictionary& annotation);
} // namespace CloudyBorder

template<class Base>
class CCloudyShape : public Base {
public:
    bool IsCloudy() const override { return CloudyBorder::IsCloudy(this->GetObject()); }
    void SetCloudy(bool cloudy) override { CloudyBorder::SetCloudy(this->GetObject(), cloudy); }
    double GetCloudIntensity() const override { return CloudyBorder::GetIntensity(this->GetObject()); }
    void SetCloudIntensity(double intensity) override { CloudyBorder::SetIntensity(this->GetObject(), intensity); }

protected:
    explicit CCloudyShape(IDictionary* dictionary) : Base(dictionary) {}
};

} // namespace QV::PDF
