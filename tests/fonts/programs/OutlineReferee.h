// FreeType as the referee for outlines and advances, and a builder that keeps what it is given.
#pragma once

#include "platform/text/FontFile.h"

#include <ft2build.h>

#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <cmath>
#include <string>

namespace Referee {

/// An outline as its box and its area, which differ as soon as a point does.
struct Shape {
    double left = 1e9, bottom = 1e9, right = -1e9, top = -1e9, area = 0;

    bool IsEmpty() const { return right < left; }
    bool IsNear(const Shape& other, double tolerance) const
    {
        if (IsEmpty() || other.IsEmpty()) return IsEmpty() == other.IsEmpty();
        const auto near = [tolerance](double a, double b) { return std::fabs(a - b) < tolerance; };
        return near(left, other.left) && near(bottom, other.bottom) && near(right, other.right) &&
               near(top, other.top) && near(area, other.area);
    }
};

/// Measures the polygon of all points, control points included.
class CShapeBuilder final : public QV::CRefCounter<QV::IGlyphBuilder> {
public:
    Shape shape;
    std::string log;

    void BeginGlyph(std::uint16_t) override {}
    void MoveTo(double x, double y) override
    {
        Close();
        start_ = last_ = {x, y};
        has_contour_ = true;
        Note('M', x, y);
        Add(x, y);
    }
    void LineTo(double x, double y) override { Note('L', x, y), Add(x, y); }
    void QuadTo(double cx, double cy, double x, double y) override { Add(cx, cy), Note('Q', x, y), Add(x, y); }
    void CubicTo(double x1, double y1, double x2, double y2, double x, double y) override
    {
        Add(x1, y1), Add(x2, y2), Note('C', x, y), Add(x, y);
    }
    void ClosePath() override { Close(); }
    void EndGlyph() override { Close(); }

private:
    void Add(double x, double y)
    {
        shape.area += (last_.x * y - x * last_.y) / 2;
        shape.left = std::min(shape.left, x), shape.right = std::max(shape.right, x);
        shape.bottom = std::min(shape.bottom, y), shape.top = std::max(shape.top, y);
        last_ = {x, y};
    }
    void Close()
    {
        if (has_contour_) Add(start_.x, start_.y);
        has_contour_ = false;
    }
    void Note(char kind, double x, double y)
    {
        if (log.size() < 4000)
            log += kind + std::to_string(std::lround(x * 1000)) + "," + std::to_string(std::lround(y * 1000)) + " ";
    }

    QV::qv_point start_, last_;
    bool has_contour_ = false;
};

class CFreeTypeFace {
public:
    explicit CFreeTypeFace(const std::string& data, int face = 0) : data_(data)
    {
        FT_Init_FreeType(&library_);
        if (FT_New_Memory_Face(library_, reinterpret_cast<const FT_Byte*>(data_.data()), FT_Long(data_.size()), face,
                               &face_))
            face_ = nullptr;
    }
    ~CFreeTypeFace() { FT_Done_FreeType(library_); }
    CFreeTypeFace(const CFreeTypeFace&) = delete;
    CFreeTypeFace& operator=(const CFreeTypeFace&) = delete;

    explicit operator bool() const { return face_; }
    FT_Face operator->() const { return face_; }
    FT_Face Get() const { return face_; }

    bool Load(unsigned glyph) const { return !FT_Load_Glyph(face_, glyph, FT_LOAD_NO_SCALE | FT_LOAD_NO_HINTING); }
    double GetAdvance() const { return face_->glyph->metrics.horiAdvance / double(face_->units_per_EM); }

    void Draw(QV::IGlyphBuilder& builder) const
    {
        struct Target {
            QV::IGlyphBuilder& builder;
            double em;
        } target{builder, double(face_->units_per_EM)};
        FT_Outline_Funcs functions{};
        functions.move_to = [](const FT_Vector* p, void* t) {
            auto& to = *static_cast<Target*>(t);
            return to.builder.MoveTo(p->x / to.em, p->y / to.em), 0;
        };
        functions.line_to = [](const FT_Vector* p, void* t) {
            auto& to = *static_cast<Target*>(t);
            return to.builder.LineTo(p->x / to.em, p->y / to.em), 0;
        };
        functions.conic_to = [](const FT_Vector* c, const FT_Vector* p, void* t) {
            auto& to = *static_cast<Target*>(t);
            return to.builder.QuadTo(c->x / to.em, c->y / to.em, p->x / to.em, p->y / to.em), 0;
        };
        functions.cubic_to = [](const FT_Vector* c, const FT_Vector* d, const FT_Vector* p, void* t) {
            auto& to = *static_cast<Target*>(t);
            return to.builder.CubicTo(c->x / to.em, c->y / to.em, d->x / to.em, d->y / to.em, p->x / to.em,
                                      p->y / to.em),
                   0;
        };
        FT_Outline_Decompose(&face_->glyph->outline, &functions, &target);
        builder.EndGlyph();
    }

private:
    std::string data_;
    FT_Library library_ = nullptr;
    FT_Face face_ = nullptr;
};

} // namespace Referee
