#include "content/objects/PageText.h"

#include "content/objects/ContentWalk.h"
#include "content/objects/RichText.h"

namespace QV::Content {

namespace {

class CTextJoiner {
public:
    explicit CTextJoiner(std::uint32_t options) : options_(options) {}

    void Add(CRichText& text, const qv_matrix& matrix)
    {
        const ISmartPtr<CTextRegion> region = text.CreateTransformedTextRegion(matrix);
        const qv_quad_list& quads = region->GetQuads();
        if (quads.empty()) return;
        AddSeparator(GetSeparator(quads.front()));
        for (std::uint32_t unit = 0; unit < region->GetLength(); ++unit) {
            if (region->GetText()[unit] == u'\n') {
                AddSeparator(PDF::Content::GetLineEnd(options_));
                continue;
            }
            result_.text += region->GetText()[unit];
            result_.quads.push_back(quads[unit]);
        }
    }
    SPageText Take() { return std::move(result_); }

private:
    /// What stands between the text so far and a text that begins there.
    std::u16string_view GetSeparator(const qv_quad& next) const
    {
        if (result_.quads.empty() || result_.text.back() == u'\n' || result_.text.back() == u'\r') return {};
        // As if lines ran to the right.
        const qv_matrix upright = qv_matrix::Rotation(-next.GetAngle());
        const auto get_box = [&](qv_quad quad) { return quad.Transform(upright).GetBounds(); };
        const qv_rect last = get_box(result_.quads.back()), first = get_box(next);
        const double height = std::max(last.height, first.height);
        if (std::fabs(last.GetCenter().y - first.GetCenter().y) > height / 2) return PDF::Content::GetLineEnd(options_);
        if (result_.text.back() == u' ') return {};
        constexpr double share_of_height = 0.2;
        const bool goes_on = first.x >= last.x;
        const auto gap =
            PDF::Content::MeasureGap(goes_on ? last : first, goes_on ? first : last, share_of_height * height);
        return PDF::Content::GetGapText(gap, options_);
    }
    void AddSeparator(std::u16string_view separator)
    {
        if (separator.empty()) return;
        const qv_quad last = result_.quads.empty() ? qv_quad() : result_.quads.back();
        result_.text += separator;
        result_.quads.insert(result_.quads.end(), separator.size(), {last.p1, last.p1, last.p3, last.p3});
    }

    std::uint32_t options_;
    SPageText result_;
};

} // namespace

SPageText ReadPageText(CRichContent& content, std::uint32_t options)
{
    CTextJoiner joiner(options);
    VisitPlaced(content, [&](CBaseObject& object, const qv_matrix& matrix) {
        if (object.GetObjectType() == ObjectType::Text) joiner.Add(static_cast<CRichText&>(object), matrix);
    });
    return joiner.Take();
}

} // namespace QV::Content
