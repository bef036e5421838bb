// Brushes on printed pages.
#pragma once

#include "base/Guards.h"
#include "system/ByteStream.h"
#include "system/PagesModule.h"
#include "system/drawing/Brush.h"
#include "system/drawing/Geometry.h"
#include "system/drawing/Limits.h"

#include <unordered_map>

namespace QV::Drawing {

/// What a brush is to paint.
struct PaintedArea {
    /// Nothing shows outside, in pixels.
    PixelRect box;
    /// From the brush's units to pixels.
    qv_matrix device;
    /// Null when nothing but the box is known.
    const Geometry* shape = nullptr;
    /// For colours the brush that masks them, for a mask the one whose colours it masks; null for neither.
    const Brush* partner = nullptr;
};

/// The pictures that cairo draws. It keeps what a page shows until the page is written: one that comes again, as the
/// mask of many objects does, is kept once.
class PagePictures {
public:
    explicit PagePictures(const OS::SPagesModule& cairo) : cairo_(cairo) {}
    ~PagePictures() { Clear(); }
    PagePictures(const PagePictures&) = delete;
    PagePictures& operator=(const PagePictures&) = delete;

    const OS::SPagesModule& GetCairo() const { return cairo_; }
    /// For anything else that the page keeps. False when it would be more than there is room for; from then on it takes
    /// nothing.
    bool Keep(std::uint64_t bytes);
    bool IsFull() const { return is_full_; }
    /// Tells pictures apart by what they hold: the same logo comes anew for each page.
    struct Name {
        void Add(std::uint64_t value);
        void AddBytes(const std::uint8_t* bytes, std::size_t count);
        void AddPixels(const Bitmap& bitmap);
        bool operator==(const Name&) const = default;

        std::uint64_t first = 1, second = 2;
    };
    /// The pixels as they are now, until `Clear`. Files keep a picture together with its mask, or as a stencil: `use`
    /// tells what it is drawn with.
    cairo_surface_t* Use(Bitmap& bitmap, const Name& use);
    /// Behind each page.
    void Clear();

    /// Pictures of the same name are written once a file.
    void SetName(cairo_surface_t* surface, const Name& name) const;
    void Attach(cairo_surface_t* surface, const char* kind, const void* data, std::size_t size) const;

private:
    struct Hash {
        std::size_t operator()(const Name& name) const { return std::size_t(name.first); }
    };
    struct Picture {
        ISmartPtr<Bitmap> pixels;
        cairo_surface_t* surface;
    };

    const OS::SPagesModule& cairo_;
    std::unordered_map<Name, Picture, Hash> pictures_;
    CStepBudget bytes_left_{Limits::PrintedPage};
    bool is_full_ = false;
};

/// A brush for cairo, under the matrix that is set while it is used. The brush must live as long.
class PagePattern {
public:
    enum class Use : std::uint8_t { Colors, /** Of the brush, only its alpha counts. */ Mask };

    PagePattern(PagePictures& pictures, const Brush& brush, const PaintedArea& area, Use use = Use::Colors,
                float opacity = 1);
    /// A JPEG file, whose unit square `place` leads to units.
    PagePattern(const PagePictures& pictures, IByteSource& photograph, const qv_matrix& place);
    ~PagePattern();
    PagePattern(const PagePattern&) = delete;
    PagePattern& operator=(const PagePattern&) = delete;

    /// Null when there is nothing to paint.
    cairo_pattern_t* Get() const { return pattern_; }

private:
    bool ShowsItsBack() const;
    void MakeAsItIs();
    void SetMatrix(const qv_matrix& placed);
    void AddStops();
    void MakeDoubleTile();
    void UseBitmap(Bitmap& bitmap, float opacity);
    PagePictures::Name GetUseName(const Bitmap& bitmap) const;
    float GetPictureOpacity() const;
    void MakePixels();
    bool ReachesBeyondPicture() const;

    const OS::SPagesModule& cairo_;
    /// Both null for photographs.
    PagePictures* pictures_ = nullptr;
    const Brush* brush_ = nullptr;
    const PaintedArea area_{};
    Use use_ = Use::Colors;
    float group_opacity_ = 1;
    /// With that of the brush.
    float opacity_ = 1;
    ISmartPtr<Bitmap> pixels_;
    /// Of a photograph.
    cairo_surface_t* surface_ = nullptr;
    cairo_pattern_t* pattern_ = nullptr;
};

} // namespace QV::Drawing
