#include "xps/convert/MaskPicture.h"

#include "pdf/content/interpreter/PathReceiver.h"
#include "pdf/content/xoforms/ContentCache.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::XPS {

using namespace PDF;

namespace {

/// Hears of all that content paints, and gives up at the second thing.
class CPictureSearch final : public PDF::Content::CPathReceiver<PDF::Content::IContentReceiver> {
public:
    CPictureSearch(IDOMService& service, const qv_matrix& matrix)
        : service_(service),
          base_(matrix),
          walker_(*this, service, MakeState(matrix))
    {}

    std::optional<SMaskPicture> Run(IStreamObject& content, bool is_form)
    {
        if (is_form ? !walker_.BeginForm(content) : PDF::Content::CContentWalker::IsEntered(content)) return {};
        base_ = is_form ? walker_.GetState().matrix : base_;
        IDictionary* resources = content.GetDictionary("Resources");
        if (!is_form) walker_.Begin(PDF::Content::GetSharedContent(content, resources), resources, &content);
        constexpr std::uint32_t few = 16;
        while (things_ < 2 && walker_.Run(few)) {
        }
        walker_.Stop();
        return things_ == 1 && walker_.IsComplete() && !walker_.IsCutOff() ? found_ : std::nullopt;
    }

private:
    static PDF::Content::GraphicsState MakeState(const qv_matrix& matrix)
    {
        PDF::Content::GraphicsState state;
        state.matrix = matrix;
        return state;
    }
    const PDF::Content::GraphicsState& GetState() const { return walker_.GetState(); }

    /// False for what isn't as it seems.
    bool IsPlain() const
    {
        const PDF::Content::GraphicsState& state = GetState();
        return !state.soft_mask && state.fill_alpha >= 1 && state.blend_mode == -1;
    }
    void GiveUp() { things_ = 2; }

    void SaveState() override { clips_.push_back(clips_.back()); }
    void RestoreState() override { clips_.pop_back(); }
    void PaintPath(const PDF::Content::PathPaint& paint) override
    {
        const Drawing::GeometryPtr path = std::exchange(path_, {}).Finish();
        const qv_rect bounds = path->GetBounds(GetState().matrix);
        if (paint.stroke) return GiveUp();
        if (paint.fill) FindInPattern(bounds);
        if (!paint.clip) return;
        qv_rect rect;
        if (!path->IsRectangle(GetState().matrix, rect)) return GiveUp();
        clips_.back() = clips_.back() ? Intersect(*clips_.back(), rect) : rect;
    }
    static qv_rect Intersect(qv_rect a, const qv_rect& b)
    {
        a.Intersect(b);
        return a;
    }

    void FindInPattern(const qv_rect& painted)
    {
        IStreamObject* cell = As<IStreamObject>(GetState().fill_color.pattern);
        if (++things_ > 1 || !cell || !IsPlain()) return GiveUp();
        const qv_matrix place = ArrayToMatrix(cell->GetArray("Matrix")) * base_;
        if (!place.IsInvertible()) return GiveUp();
        const qv_rect box = ArrayToRect(cell->GetArray("BBox"));
        const double across = cell->GetNumber("XStep", 0), along = cell->GetNumber("YStep", 0);
        qv_rect shown = painted;
        shown.Transform(place.GetInverse());
        // The neighbours must not show.
        const bool is_alone = shown.GetMaxX() <= box.x + across && shown.x >= box.GetMaxX() - across &&
                              shown.GetMaxY() <= box.y + along && shown.y >= box.GetMaxY() - along;
        found_ = is_alone ? CPictureSearch(service_, place).Run(*cell, false) : std::nullopt;
        if (!found_) GiveUp();
    }

    void DrawImage(IStreamObject& image) override
    {
        if (++things_ > 1 || !IsPlain()) return GiveUp();
        // Clips may cut off half a pixel, which nobody sees.
        const double slack = 0.5 / std::max({image.GetNumber("Width", 1), image.GetNumber("Height", 1), 1.0});
        qv_rect whole(slack, slack, 1 - 2 * slack, 1 - 2 * slack);
        whole.Transform(GetState().matrix);
        if (clips_.back() && !clips_.back()->ContainsRect(whole)) return GiveUp();
        found_.emplace(SMaskPicture{&image, GetState().matrix});
    }

    void ShowGlyph(const PDF::Content::ShownGlyph&) override { GiveUp(); }
    void PaintShading(IDictionary&) override { GiveUp(); }
    void DrawInlineImage(const PDF::Content::Operator_BI&, IDictionary*) override { GiveUp(); }
    bool BeginForm(IStreamObject&) override
    {
        if (!IsPlain()) GiveUp();
        return true;
    }

    IDOMService& service_;
    /// Where patterns lie.
    qv_matrix base_;
    PDF::Content::CContentWalker walker_;
    std::vector<std::optional<qv_rect>> clips_{std::nullopt};
    int things_ = 0;
    std::optional<SMaskPicture> found_;
};

} // namespace

std::optional<SMaskPicture> FindMaskPicture(IDOMService& service, const IDictionary& mask)
{
    IStreamObject* group = mask.GetStream("G");
    if (!group || mask.GetNameValue("S") != "Alpha" || mask.Get("TR")) return std::nullopt;
    return CPictureSearch(service, {}).Run(*group, true);
}

} // namespace QV::XPS
