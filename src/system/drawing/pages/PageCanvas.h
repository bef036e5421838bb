// Cairo's drawing on a page.
#pragma once

#include "system/PagesModule.h"
#include "system/drawing/Target.h"

#include <bitset>
#include <memory>
#include <optional>

namespace QV::Drawing {

class PagePattern;

/// An opaque colour for areas, or for lines when there is a style.
struct PlainPaint {
    Color color;
    double width = 0;
    const StrokeStyle* style = nullptr;
};

/// One context of cairo. It makes strange things of some correct calls, and all of that is put right in this class, for
/// pictures in `PagePattern`, for text in `PageFonts`; nobody else has to know:
/// - One value that it refuses, such as a matrix without an inverse or a character that is none, ends all drawing.
/// - A blend mode ends with the clip under which it was set, yet counts as still set.
/// - Coordinates beyond some millions wrap round.
/// - Dashes without length vanish.
/// - Letters are cut where the font says that they end.
/// - Stencils turn black when they are to go on beyond their edges.
/// - A picture without a name is written as often as it is drawn. Its pixels are read when the surface is finished.
///
/// Lengths are points, with y down. Every call sets what it needs anew, and takes the context from `GetContext`.
class PageCanvas {
public:
    /// Coordinates outside the page needn't be right.
    PageCanvas(const OS::SPagesModule& cairo, cairo_surface_t* surface, const qv_size& page);
    /// Draws where the other one does now, without its clips.
    PageCanvas(PageCanvas& other);
    ~PageCanvas();
    PageCanvas& operator=(const PageCanvas&) = delete;

    const OS::SPagesModule& GetCairo() const { return cairo_; }
    bool IsGood();

    static cairo_matrix_t ToCairo(const qv_matrix& matrix);
    static bool IsUsable(const qv_matrix& matrix);
    /// Hollow figures are for pens only.
    static void AddPath(const OS::SPagesModule& cairo, cairo_t* context, const Geometry& geometry,
                        bool with_hollow = false);

    /// The path of what is drawn next, and its matrix, which must be usable.
    void SetPath(const Geometry& geometry, const qv_matrix& matrix, bool with_hollow = false);
    bool IsFar(const Geometry& geometry, const qv_matrix& matrix) const;
    /// False for a pen that cairo doesn't have.
    bool SetPen(double width, const StrokeStyle& style);

    // Patterns lie under the matrix of the path; `area` holds all that is drawn.

    void Fill(const PagePattern& colors, const PagePattern* alpha, BlendMode mode, const qv_rect& area);
    void Stroke(const PagePattern& colors, BlendMode mode, const qv_rect& area);

    // Of each object cairo keeps a kilobyte until the page is written, and plans have a million lines. So plain ones of
    // one colour and pen become one object, once there are very many: where fine lines lie over each other, viewers
    // show them a little lighter then. Rectangles wait for far more: see `JoinRectangle`.

    /// False when the shape has to begin an object.
    bool Join(const Geometry& geometry, const qv_matrix& matrix, const PlainPaint& paint);
    /// Paints the path, with the pen when there is a style. More may join.
    void Begin(const Geometry& geometry, const qv_matrix& matrix, const PlainPaint& paint, const PagePattern& colors);
    struct String {
        cairo_font_face_t* font = nullptr;
        /// From the outlines to points. Under it letters lie at their places.
        qv_matrix matrix;
        std::vector<cairo_glyph_t> letters;
        /// In UTF-8, and how much of it each letter stands for.
        std::string text;
        std::vector<cairo_text_cluster_t> shares;

        void Add(std::uint32_t glyph, const qv_point& place, std::string_view said);
        void Clear();
    };
    void ShowText(const String& string, const PagePattern& colors, BlendMode mode, const qv_rect& area);

    /// The path clips what follows, up to `PopClip`.
    void PushClip();
    void PopClip();
    void PushGroup();
    /// What was drawn since, for `DrawGroup` in the same place.
    cairo_pattern_t* PopGroup();
    void DrawGroup(cairo_pattern_t* group, float opacity, BlendMode mode, const qv_rect& area);
    void DrawGroup(cairo_pattern_t* group, const PagePattern& alpha, const qv_matrix& matrix, BlendMode mode,
                   const qv_rect& area);

private:
    /// The object that shapes join now. All canvases of a page share it, since it has to be painted before anything
    /// else is.
    struct Joined {
        /// Null when there is none.
        PageCanvas* canvas = nullptr;
        Color color;
        double width = 0;
        std::optional<StrokeStyle> style = {};
        FillRule rule = FillRule::NonZero;
        qv_matrix matrix;
        std::size_t points = 0;
        /// The last one, when there are only rectangles.
        std::optional<qv_rect> rectangle = {};
        /// All that the page has had by itself.
        std::size_t objects = 0;
        /// Where areas lie, on a grid over the page: they must not overlap.
        std::bitset<64 * 64> cells = {};
    };

    /// For all drawing: what has joined is painted first.
    cairo_t* GetContext()
    {
        PaintJoined();
        return joining_context_;
    }
    void PaintJoined();
    bool JoinRectangle(const qv_rect& rectangle);
    void AddRectangle(const qv_rect& rectangle);
    static bool IsFar(const qv_rect& bounds);
    /// False when nothing can be drawn under it.
    bool SetMatrix(const qv_matrix& matrix);
    bool TakeCells(const qv_rect& bounds);
    void EndBlending(BlendMode mode, const qv_rect& area);

    const OS::SPagesModule& cairo_;
    /// Holds the path of the joined object. Only what adds to that path may use it as it is.
    cairo_t* joining_context_;
    qv_size page_;
    std::shared_ptr<Joined> joined_ = std::make_shared<Joined>();
};

} // namespace QV::Drawing
