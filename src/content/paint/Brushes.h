// What areas, lines and letters are painted with.
#pragma once

#include "content/Editing.h"

namespace QV::Content {

/// A colour as small as it can be: pages may bring a new one with each of a hundred thousand paths.
class CStoredColor {
public:
    CStoredColor() = default;
    /// More than four floats go into the arena.
    CStoredColor(const CColorValue& color, OS::CClusterHeap& heap);
    CColorValue Get() const;

private:
    ColorKind kind_ = ColorKind::None;
    std::uint8_t count_ = 0;
    union {
        std::uint8_t bytes_[4] = {};
        float floats_[4];
        const float* many_;
    };
};

/// A colour in the colour space that a page gave it in, so that it can be written back unchanged. Without components it
/// is the one that a form gets from whoever shows it.
struct SOriginalColor {
    CStoredColor components;
    /// A name, or what the resources have; null for device colours.
    PDF::IObject* space = nullptr;
    /// The pattern that is painted in this colour; null for plain colours.
    PDF::IObject* pattern = nullptr;
};

/// A brush as the library itself handles it.
class CBaseBrush {
public:
    CRichContent& GetRootContent() const { return content_; }
    virtual IBrush& GetInterface() = 0;
    /// In another content a copy, the same one for all who share this brush.
    virtual CBaseBrush& CloneTo(CRichContent& target) = 0;
    /// A copy that lies elsewhere in the same content; solid ones answer themselves.
    virtual CBaseBrush& CloneMoved(const qv_matrix& movement) = 0;
    /// Of pattern cells: see `CBaseObject::AddInner`.
    virtual void AddInner(InnerContents&) const {}
    void NotifyChanged() { content_.MarkModified(); }
    /// Null for null. Code 0x4008 for a brush of another content.
    static CBaseBrush* FromInterface(IBrush* brush, const CRichContent& content);
    static IBrush* ToInterface(CBaseBrush* brush) { return brush ? &brush->GetInterface() : nullptr; }

protected:
    explicit CBaseBrush(CRichContent& content) : content_(content) {}
    ~CBaseBrush() = default;

private:
    CRichContent& content_;
};

/// `Values` is all that can be edited and undone; it begins with `matrix` and `opacity`.
template<class Interface, class Values>
class CBrush : public Interface, public CBaseBrush {
public:
    using State = Values;

    IBrush& GetInterface() final { return *this; }
    IRichContent& GetOwner() const final { return GetRootContent(); }
    double GetOpacity() const final { return state_.opacity; }
    void SetOpacity(double opacity) final
    {
        Edit(*this, [&] { state_.opacity = opacity; });
    }
    qv_matrix GetMatrix() const final { return state_.matrix; }
    void SetMatrix(const qv_matrix& matrix) final
    {
        CheckMatrix(matrix);
        Edit(*this, [&] { state_.matrix = matrix; });
    }
    const State& GetState() const { return state_; }
    void SetState(const State& state)
    {
        state_ = state;
        NotifyChanged();
    }

protected:
    using CBaseBrush::CBaseBrush;
    ~CBrush() = default;

    State state_;
};

struct SBrushValues {
    qv_matrix matrix;
    double opacity = 1;
};

struct SSolidValues : SBrushValues {
    CStoredColor color;
    RenderingIntent intent = RenderingIntent::RelativeColorimetric;
    const SOriginalColor* original = nullptr;
};

class CSolidBrush final : public CBrush<ISolidBrush, SSolidValues> {
public:
    CSolidBrush(CRichContent& content, const CColorValue& color);
    static CSolidBrush& Create(CRichContent& content, const CColorValue& color)
    {
        return *content.GetHeap().New<CSolidBrush>(content, color);
    }

    BrushKind GetKind() const override { return BrushKind::Solid; }
    CColorValue GetColor() const override { return state_.color.Get(); }
    void SetColor(const CColorValue& color) override;
    RenderingIntent GetRenderingIntent() const override { return state_.intent; }
    void SetRenderingIntent(RenderingIntent intent) override;
    /// Null when the colour was set by hand.
    const SOriginalColor* GetOriginalColor() const { return state_.original; }
    /// For what a page gives: the colour then is what it looks like on a screen.
    void SetOriginalColor(const SOriginalColor& original);
    CBaseBrush& CloneTo(CRichContent& target) override;
    CBaseBrush& CloneMoved(const qv_matrix&) override { return *this; }
};

class CColorStops final : public IColorStops {
public:
    struct Stop {
        float offset;
        float opacity;
        CStoredColor color;
    };
    struct State {
        std::vector<Stop> stops;
        /// They are those of a gradient that a page has.
        bool is_from_page = false;
    };

    explicit CColorStops(CRichContent& content) : content_(content) {}
    static CColorStops& Create(CRichContent& content) { return *content.GetHeap().New<CColorStops>(content); }
    CRichContent& GetRootContent() const { return content_; }

    IRichContent& GetOwner() const override { return content_; }
    std::uint32_t GetCount() const override { return std::uint32_t(state_.stops.size()); }
    CColorValue GetColor(std::uint32_t index) const override { return GetStop(index).color.Get(); }
    double GetOffset(std::uint32_t index) const override { return GetStop(index).offset; }
    double GetOpacity(std::uint32_t index) const override { return GetStop(index).opacity; }
    void AddStop(double offset, const CColorValue& color, double opacity) override;
    void Clear() override;
    CColorStops& CloneTo(CRichContent& target);

    const State& GetState() const { return state_; }
    void SetState(const State& state);
    void NotifyChanged() { content_.MarkModified(); }

private:
    const Stop& GetStop(std::uint32_t index) const;

    CRichContent& content_;
    State state_;
};

/// What a gradient of a page was made from; written back as it is until somebody changes the brush.
struct SGradientSource {
    PDF::IObject* pattern = nullptr;
    PDF::IObject* shading = nullptr;
};

struct SGradientValues : SBrushValues {
    CColorStops* stops = nullptr;
    bool extends = true;
    SGradientSource source;
};

template<class Interface, class Values>
class CGradientBrush : public CBrush<Interface, Values> {
public:
    IColorStops* GetColorStops() const final { return this->state_.stops; }
    void SetColorStops(IColorStops& stops) final;
    bool GetExtend() const final { return this->state_.extends; }
    void SetExtend(bool extend) final
    {
        Change([&] { this->state_.extends = extend; });
    }
    /// Empty once somebody has changed the brush or its stops.
    SGradientSource GetSource() const
    {
        const CColorStops* stops = this->state_.stops;
        return !stops || stops->GetState().is_from_page ? this->state_.source : SGradientSource();
    }
    void SetSource(const SGradientSource& source) { this->state_.source = source; }

protected:
    using CBrush<Interface, Values>::CBrush;
    ~CGradientBrush() = default;

    /// Whatever changes the gradient makes its source untrue.
    template<class Setter>
    void Change(Setter set)
    {
        Edit(*this, [&] {
            set();
            this->state_.source = {};
        });
    }
};

struct SLinearValues : SGradientValues {
    qv_pointf start, end;
};

class CLinearGradientBrush final : public CGradientBrush<ILinearGradientBrush, SLinearValues> {
public:
    explicit CLinearGradientBrush(CRichContent& content) : CGradientBrush(content) {}

    BrushKind GetKind() const override { return BrushKind::LinearGradient; }
    qv_point GetStartPoint() const override { return {state_.start.x, state_.start.y}; }
    void SetStartPoint(const qv_point& point) override;
    qv_point GetEndPoint() const override { return {state_.end.x, state_.end.y}; }
    void SetEndPoint(const qv_point& point) override;
    CBaseBrush& CloneTo(CRichContent& target) override;
    CBaseBrush& CloneMoved(const qv_matrix& movement) override;
};

struct SRadialValues : SGradientValues {
    SCircle first, second;
};

class CRadialGradientBrush final : public CGradientBrush<IRadialGradientBrush, SRadialValues> {
public:
    explicit CRadialGradientBrush(CRichContent& content) : CGradientBrush(content) {}

    BrushKind GetKind() const override { return BrushKind::RadialGradient; }
    SCircle GetFirstCircle() const override { return state_.first; }
    void SetFirstCircle(const SCircle& circle) override;
    SCircle GetSecondCircle() const override { return state_.second; }
    void SetSecondCircle(const SCircle& circle) override;
    CBaseBrush& CloneTo(CRichContent& target) override;
    CBaseBrush& CloneMoved(const qv_matrix& movement) override;
};

struct SPatternValues : SBrushValues {
    ISmartPtr<CRichContent> content;
    /// The colour of an uncoloured pattern; null for others.
    CSolidBrush* nested = nullptr;
    PDF::IObject* source = nullptr;
    qv_size tile_size;
    TileMode mode = TileMode::None;
    /// Not those that the source has.
    bool has_new_tiles = false;
};

class CPatternBrush final : public CBrush<IPatternBrush, SPatternValues> {
public:
    explicit CPatternBrush(CRichContent& content) : CBrush(content) {}

    BrushKind GetKind() const override { return BrushKind::Pattern; }
    TileMode GetTileMode() const override { return state_.mode; }
    void SetTileMode(TileMode mode) override;
    /// Made of the page's own pattern at the first call; edits go back into that. Other pages that have it, too, keep
    /// theirs.
    ISmartPtr<IRichContent> GetContent() override;
    void SetContent(IRichContent& content) override;
    qv_size GetTileSize() const override { return state_.tile_size; }
    void SetTileSize(const qv_size& size) override;
    CSolidBrush* GetNestedBrush() const { return state_.nested; }
    void SetNestedBrush(CSolidBrush* brush) { state_.nested = brush; }
    /// The pattern that the page has; null for a new or changed one.
    PDF::IObject* GetSource() const { return state_.has_new_tiles ? nullptr : GetCell(); }
    /// The same, though its tiles stand elsewhere by now.
    PDF::IObject* GetCell() const { return GetRootContent().FindShownForm(state_.source); }
    CBaseBrush& CloneTo(CRichContent& target) override;
    CBaseBrush& CloneMoved(const qv_matrix& movement) override;
    void AddInner(InnerContents& inner) const override;
};

struct SImageValues : SBrushValues {
    /// A picture in memory, or one of a document.
    ISmartPtr<IRefObject> image;
    ISmartPtr<ISharedBitmap> shared;
    qv_rect viewbox, viewport;
    TileMode mode = TileMode::None;
};

class CImageBrush final : public CBrush<IImageBrush, SImageValues> {
public:
    explicit CImageBrush(CRichContent& content) : CBrush(content) {}

    BrushKind GetKind() const override { return BrushKind::Image; }
    ISmartPtr<Graphics::IBitmapData> GetImage() override;
    void SetImage(const ISmartPtr<Graphics::IBitmapData>& image) override;
    /// A picture of a document, which is written back as it is.
    void SetSource(const ISmartPtr<IRefObject>& image, std::uint32_t width, std::uint32_t height, double resolution);
    const ISmartPtr<IRefObject>& GetSource() const { return state_.image; }
    ISmartPtr<ISharedBitmap> GetSharedBitmap() const override { return state_.shared; }
    void SetSharedBitmap(const ISmartPtr<ISharedBitmap>& bitmap) override;
    TileMode GetTileMode() const override { return state_.mode; }
    void SetTileMode(TileMode mode) override;
    qv_rect GetViewbox() const override { return state_.viewbox; }
    void SetViewbox(const qv_rect& part) override;
    qv_rect GetViewport() const override { return state_.viewport; }
    void SetViewport(const qv_rect& place) override;
    CBaseBrush& CloneTo(CRichContent& target) override;
    CBaseBrush& CloneMoved(const qv_matrix& movement) override;
};

} // namespace QV::Content
