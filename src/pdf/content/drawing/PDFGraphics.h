// Draws by writing page content.
#pragma once

#include "pdf/content/colors/ColorSpace.h"
#include "pdf/content/operators/ContentResources.h"
#include "pdf/content/operators/ContentStream.h"
#include "pdf/content/operators/GraphicsState.h"
#include "pdf/core/text/Font.h"
#include "platform/graphics/ColorValue.h"
#include "platform/graphics/PathSaver.h"

#include <map>
#include <optional>

namespace QV::PDF::Content {

/// Turns drawing calls into the operators and resources of a page, form or appearance.
///
/// It remembers the graphics state as far as it has set it, and writes what changes only. Operators end up behind those
/// that the target has; nothing reaches the document's content before the caller stores it there. Objects of other
/// documents are copied.
///
/// Text and everything else exclude each other: whatever can't stand in a text object ends it.
class CPDFGraphics final : public CRefCounter<Graphics::IPathSaver> {
public:
    /// `owner` has the resources. Without a target the operators are kept here.
    explicit CPDFGraphics(IDictionary& owner, const ISmartPtr<CContentStream>& target = nullptr);

    CContentStream& GetContent() const { return *content_; }
    /// For the content of a page: what it begins with isn't written.
    void AssumeInitialState();
    const CContentResources& GetResources() const { return resources_; }
    CObjectStorage& GetFactory() const { return resources_.GetOwner().GetFactory(); }
    /// Everything so far as a content stream.
    StreamPtr GetContentData();

    // The state. What is set holds until the matching `RestoreState`.

    void SaveState();
    /// Does nothing without a `SaveState` before.
    void RestoreState();
    /// Saves the state as well.
    void Transform(const qv_matrix& matrix);
    void ConcatTransform(const qv_matrix& matrix);
    /// Everything since this surface began, as the numbers stand in the content.
    const qv_matrix& GetTransform() const { return State().matrix; }
    void SetLineCap(std::int32_t cap);
    void SetLineJoin(std::int32_t join);
    void SetLineWidth(float width);
    void SetMiterLimit(float limit);
    void SetDash(std::span<const float> dashes, float phase);
    /// Width, cap, join, miter limit and dashes at once.
    void SetPen(const StrokeState& stroke);
    void SetRenderingIntent(RenderingIntent intent);
    /// A negative alpha stays as it is, and so does the mask without a new one.
    void SetOpacity(float fill, float stroke, IDictionary* soft_mask = nullptr);
    /// The entries of a graphics state dictionary.
    void SetExtGState(IDictionary& settings);

    /// One, three or four components without a colour space are grey, RGB and CMYK. With a pattern the colour is what
    /// an uncoloured one is painted in, and needs a colour space of the pattern family.
    void SetColor(const CColorValue& color, bool stroking, IObject* color_space = nullptr, IObject* pattern = nullptr);
    void SetPattern(IObject& pattern, bool stroking) { SetColor({}, stroking, nullptr, &pattern); }

    // IPathSaver

    void SetTransform(const qv_matrix& matrix) override;
    void BeginPath(bool even_odd) override { is_even_odd_ = even_odd; }
    void EndPath(Graphics::PathEnd mode) override;
    void MoveTo(const qv_point& point) override;
    void ClosePath() override;
    void AddRectangle(const qv_rect& rect) override;
    void LineTo(std::span<const qv_point> points) override;
    void CurveTo(std::span<const qv_point> points) override;
    void QuadTo(std::span<const qv_point> points) override;
    void SmoothCurveTo(std::span<const qv_point> points) override;
    void ArcTo(const qv_point& radii, double rotation, const qv_point& end, bool is_large, bool is_positive) override;

    void Clip(const qv_rect& rect);

    // Pictures and forms.

    /// Small pictures of at most so many pixels stand in the content itself, others become image objects, which are
    /// answered. A mask is grey, and white where the picture shows; a stencil is painted in the fill colour.
    IStreamObject* DrawImage(Graphics::IBitmapDataEx& bitmap, Graphics::IBitmapDataEx* mask = nullptr,
                             bool is_stencil = false, std::uint64_t inline_limit = 0);
    /// An image object as an inline image, with the same data.
    void DrawInlineImage(IStreamObject& image);
    /// With `isolate` matrix and clip hold for the object only.
    void DrawXObject(IStreamObject& object, const qv_matrix* matrix = nullptr, const qv_rect* clip = nullptr,
                     bool isolate = false);

    // Text. Showing needs an open text object.

    /// False when one is open already.
    bool BeginText();
    void EndText();
    void SetFont(IFontEx& font, double size);
    IFontEx* GetFont() const { return State().font.Get(); }
    double GetFontSize() const { return State().font_size; }
    void SetTextRise(double rise);
    void SetLeading(double leading);
    void SetCharSpacing(double spacing);
    void SetWordSpacing(double spacing);
    /// In percent.
    void SetHorizontalScaling(float scale);
    void SetTextRenderMode(std::int32_t mode);
    void SetTextMatrix(const qv_matrix& matrix);
    /// To a new line, from the start of this one; with `absolute` to a place that counts from the first line of the
    /// text object. `SetTextMatrix` does not count as a move here.
    void MoveText(double x, double y, bool absolute);
    void NextLine();
    void ShowText(std::string_view codes);
    void NextLineShowText(std::string_view codes);
    void ShowTextAdjusted(std::span<const TextItem> items, bool force_adjusted = false);

    // Marked content. The property list stands in the resources, so that several marks may share it, or right there.

    void MarkPoint(std::string_view tag, IDictionary* properties = nullptr);
    void MarkPointWithProperties(std::string_view tag, IDictionary& properties);
    void BeginMarkedContent(std::string_view tag, IDictionary* properties = nullptr);
    void BeginMarkedContentWithProperties(std::string_view tag, IDictionary& properties);
    void EndMarkedContent();

private:
    struct SColor {
        CColorValue value;
        IObject* space = nullptr;
        IObject* pattern = nullptr;
        bool operator==(const SColor& other) const
        {
            return value.IsEqual(other.value) && space == other.space && pattern == other.pattern;
        }
    };
    /// What is not set is unknown: forms begin with the state of whoever shows them.
    struct SState {
        qv_matrix matrix;
        std::optional<std::int32_t> cap, join, text_mode;
        std::optional<float> width, miter_limit, horizontal_scale;
        std::optional<std::pair<std::vector<float>, float>> dashes;
        std::optional<RenderingIntent> intent;
        std::optional<double> rise, leading, character_spacing, word_spacing;
        std::optional<SColor> fill_color, stroke_color;
        /// Content is as opaque as it is shown, unless it says otherwise.
        std::optional<float> fill_alpha = 1.f, stroke_alpha = 1.f;
        IDictionary* soft_mask = nullptr;
        ISmartPtr<IFontEx> font;
        double font_size = 0;
        /// Name of the `gs` that nothing has changed since.
        std::string settings;
    };

    SState& State() { return states_.back(); }
    const SState& State() const { return states_.back(); }
    /// False when the content has set this value already.
    template<class T>
    bool Change(std::optional<T>& known, const T& value)
    {
        if (known == value) return false;
        known = value;
        State().settings.clear();
        return true;
    }
    std::string GetName(Resource category, IObject& object);
    std::string GetSettingsName(IDictionary& settings);
    void WriteSettings(const std::string& name);
    template<class CS, class SCN>
    void WriteSpecialColor(const SColor& color);
    qv_point Map(const qv_point& point) const { return point.Transformed(transform_); }
    void WriteCurve(const qv_point& control1, const qv_point& control2, const qv_point& end);

    ISmartPtr<CContentStream> content_;
    CContentResources resources_;
    std::vector<SState> states_{1};

    // The path, as it is given.
    qv_matrix transform_;
    bool is_even_odd_ = true;
    qv_point current_;
    qv_point start_;
    /// Of the last curve; nothing after other pieces.
    std::optional<qv_point> last_control_;

    bool is_in_text_ = false;
    /// Start of the line, from where the text object began.
    qv_point line_;
    /// Unless something was shown or moved since.
    std::optional<qv_matrix> text_matrix_;

    std::map<std::pair<Resource, IObject*>, std::string> names_;
    /// By what they set.
    std::map<std::string, std::string> settings_names_;
};

} // namespace QV::PDF::Content
