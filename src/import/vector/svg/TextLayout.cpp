/*
 * Turns the spans of a text into glyphs with a matrix for each piece. Run first makes all parts:
 * it cuts spans where the direction or the face changes, shapes the glyphs, and cuts again where
 * letters have a place or a turn of their own. Then it gathers parts into chunks, moves each chunk
 * by its anchor and places its parts in visual order. The pen and the last path carry over from
 * one chunk to the next, so chunks have to be placed in the order of the text.
 */
#include "import/vector/svg/TextLayout.h"

#include "css/ValueReader.h"
#include "fonts/matching/FaceStretches.h"
#include "fonts/objects/ShapedText.h"
#include "import/vector/svg/LineWalk.h"
#include "pdf/core/text/FontRequest.h"

namespace QV::SVG {

namespace {

/// Of a list only the first family counts.
std::u16string GetFamily(const std::string& families)
{
    const std::vector<std::string_view> names = CSS::SplitAtCommas(families);
    return names.empty() ? std::u16string() : CSS::ReadFontFamilies(names.front());
}

SFontChoice GetWantedFont(const CStyle& style)
{
    return {GetFamily(style.GetFontFamily()),
            MakeStyleWord(std::uint32_t(style.GetFontWeight()), std::uint32_t(style.GetFontStretch()),
                          std::uint32_t(style.GetFontStyle()))};
}

class CTextLayout {
public:
    CTextLayout(PDF::IDOMService& document, const CTextSource& source)
        : document_(document),
          source_(source),
          text_(source.GetText()),
          levels_(Text::GetBidiLevels(text_, false)),
          boundaries_(Text::GetBoundaries(text_))
    {}

    std::vector<SPlacedText> Run()
    {
        MakeParts();
        for (std::size_t first = 0; first < parts_.size();) {
            std::size_t end = first + 1;
            while (end < parts_.size() && !parts_[end].begins_chunk) ++end;
            PlaceChunk({parts_.data() + first, end - first});
            first = end;
        }
        // Empties the member, so an object is good for one run.
        return std::move(placed_);
    }

private:
    /// What can be written at once.
    struct SPart {
        std::uint32_t first, end;
        SPlacedText text;
        bool begins_chunk = false;
    };

    static bool IsOnPath(std::int32_t path) { return path >= 0; }
    const CLineWalk& GetLine(std::int32_t path) const { return *source_.GetPaths()[std::size_t(path)].line; }

    void MakeParts()
    {
        const std::vector<std::uint32_t> run_ends = Text::GetRunEnds(text_, levels_);
        // Only moves forward, so the spans have to come in the order of the text. With run ends at
        // 4 and 10, a span from 2 to 8 gives 2 to 4 and 4 to 8.
        auto run_end = run_ends.begin();
        for (const STextSpan& span : source_.GetSpans()) {
            for (std::uint32_t first = span.first; first < span.end;) {
                while (*run_end <= first) ++run_end;
                const std::uint32_t end = std::min(*run_end, span.end);
                AddFonts(span, first, end);
                first = end;
            }
        }
    }

    /// Letters that are told another place join none before them, and keep their own distance.
    void BeginChunk(std::uint32_t first)
    {
        chunk_first_ = chunk_end_ = first;
        const std::vector<STextPlace>& places = source_.GetPlaces();
        // Steps once before it tests, since the first letter may itself have the place that began
        // this chunk. Only x and y end it, and only where a character begins.
        do ++chunk_end_;
        while (chunk_end_ < text_.size() &&
               !(boundaries_[chunk_end_].begins_character && (places[chunk_end_].x || places[chunk_end_].y)));
    }

    void AddFonts(const STextSpan& span, std::uint32_t first, std::uint32_t end)
    {
        for (const SFaceStretch& stretch : FindFaces(text_, boundaries_, first, end, GetWantedFont(*span.style))) {
            const ISmartPtr<PDF::IFontEx> font = document_.CreateFont({stretch.choice, true});
            const Text::FacePtr face = stretch.face ? stretch.face->GetTextFace() : nullptr;
            // Without a font or a face the stretch gets no parts, and so takes up no width.
            for (std::uint32_t place = stretch.first; font && face && place < stretch.end;) {
                if (place >= chunk_end_) BeginChunk(place);
                const std::uint32_t next = std::min(stretch.end, chunk_end_);
                AddStretch(span, place, next, font, face);
                place = next;
            }
        }
    }

    void AddStretch(const STextSpan& span, std::uint32_t first, std::uint32_t end, const ISmartPtr<PDF::IFontEx>& font,
                    const Text::FacePtr& face)
    {
        // As one text, since letters join and move together, even if each of them is moved a little then.
        const std::u16string_view chunk = std::u16string_view(text_).substr(chunk_first_, chunk_end_ - chunk_first_);
        // Odd levels run from right to left.
        const bool is_reversed = levels_[first] & 1;
        std::vector<Text::ShapedGlyph> glyphs;
        Text::ShapeRun(*face, chunk, first - chunk_first_, end - chunk_first_, is_reversed, glyphs);
        // Shaping counts clusters from the start of the chunk, while places and boundaries count
        // from that of the text.
        for (Text::ShapedGlyph& glyph : glyphs) glyph.cluster += chunk_first_;
        // Puts the glyphs in the order of the text, so that clusters rise and parts can be cut
        // from front to back. Each part is turned back below.
        if (is_reversed) std::ranges::reverse(glyphs);
        for (std::size_t glyph = 0; glyph < glyphs.size();) {
            // The first part begins with the stretch and the last one ends with it, so the parts
            // cover it without gaps.
            const std::uint32_t part_first = glyph ? glyphs[glyph].cluster : first;
            const std::size_t next = FindPartEnd(span, glyphs, glyph);
            const std::uint32_t part_end = next < glyphs.size() ? glyphs[next].cluster : end;
            AddPart(span, part_first, part_end);
            SPlacedText& text = parts_.back().text;
            text.font = font;
            text.face = face;
            text.glyphs.assign(glyphs.begin() + std::ptrdiff_t(glyph), glyphs.begin() + std::ptrdiff_t(next));
            if (is_reversed) std::ranges::reverse(text.glyphs);
            text.texts = PDF::GetGlyphTexts(text.glyphs, text_, part_end);
            // Advances are shares of the font size: 0.5 at size 16 adds 8.
            for (const Text::ShapedGlyph& shown : text.glyphs) text.width += shown.advance * span.style->GetFontSize();
            glyph = next;
        }
    }

    void AddPart(const STextSpan& span, std::uint32_t first, std::uint32_t end)
    {
        const STextPlace& place = source_.GetPlaces()[first];
        SPart& part = parts_.emplace_back();
        part.first = first;
        part.end = end;
        // The part before lies next to this one in the vector. The test for the size comes first,
        // since the first part has none before it.
        part.begins_chunk = parts_.size() == 1 || place.x || place.y || span.path != (&part - 1)->text.span->path;
        part.text.span = &span;
    }

    /// Letters on a line, and those that are turned, stand alone; others up to the next one that is told its place.
    std::size_t FindPartEnd(const STextSpan& span, std::span<const Text::ShapedGlyph> glyphs, std::size_t first) const
    {
        const std::vector<STextPlace>& places = source_.GetPlaces();
        const bool stands_alone = IsOnPath(span.path) || places[glyphs[first].cluster].rotation != 0;
        std::size_t end = first + 1;
        for (; end < glyphs.size(); ++end) {
            const std::uint32_t cluster = glyphs[end].cluster;
            // Glyphs of one cluster, and those that go on with a character, stay together even on
            // a line.
            if (cluster == glyphs[end - 1].cluster || !boundaries_[cluster].begins_character) continue;
            if (stands_alone || places[cluster].IsPlaced() || places[cluster].rotation != 0) break;
        }
        return end;
    }

    /// Letters from one absolute place to the next: the anchor counts for all of them.
    void PlaceChunk(std::span<SPart> parts)
    {
        const STextPlace& start = source_.GetPlaces()[parts.front().first];
        const STextSpan& span = *parts.front().text.span;
        // Has to come first: it sets the pen, which a given x then replaces. On a line a given y
        // is passed over.
        if (span.path != last_path_) ChangePath(span.path);
        if (start.x) pen_.x = *start.x + (IsOnPath(span.path) ? GetPathStart(span.path) : 0);
        if (start.y && !IsOnPath(span.path)) pen_.y = *start.y;

        double width = 0;
        std::vector<std::uint8_t> levels;
        for (const SPart& part : parts) {
            width += part.text.width + source_.GetPlaces()[part.first].dx;
            levels.push_back(levels_[part.first]);
        }
        const TextAnchor anchor = span.style->GetTextAnchor();
        // For a chunk 100 wide, the middle anchor moves the pen back by 50 and the end anchor by
        // 100.
        pen_.x -= anchor == TextAnchor::Start ? 0 : anchor == TextAnchor::End ? width : width / 2;
        // Parts are placed in the order in which they are seen, so the pen can move forward even
        // for text from right to left.
        for (const std::uint32_t index : Text::GetVisualOrder(levels)) PlacePart(parts[index]);
    }

    /// Where text begins on a line, and x counts from.
    double GetPathStart(std::int32_t index) const
    {
        const STextPath& path = source_.GetPaths()[std::size_t(index)];
        return path.is_share ? path.offset * GetLine(index).GetLength() : path.offset;
    }

    /// From one line to another one, or to none: there text goes on where it has left the line.
    void ChangePath(std::int32_t next)
    {
        if (IsOnPath(next)) {
            pen_ = {GetPathStart(next), 0};
        } else {
            const CLineWalk& line = GetLine(last_path_);
            // Text may have run past the end of the line or begun before it, so the pen is first
            // brought back onto it.
            const auto end = line.Find(std::clamp(pen_.x, 0., line.GetLength()));
            pen_ = end ? end->point : qv_point();
        }
        last_path_ = next;
    }

    void PlacePart(SPart& part)
    {
        const STextPlace& place = source_.GetPlaces()[part.first];
        const STextSpan& span = *part.text.span;
        pen_ += {place.dx, place.dy};
        SPlacedText& text = part.text;
        const double width = text.width;
        // Text stands upright, while the drawing's y axis points down.
        text.matrix = qv_matrix(1, 0, 0, -1, 0, -span.rise) * qv_matrix::Rotation(place.rotation);
        // A part that isn't shown still moves the pen below, so those after it keep their places.
        bool is_shown = text.font && !text.glyphs.empty();
        if (IsOnPath(span.path)) {
            // The letter is turned about its middle: with the pen at 30 and a width of 10, the
            // line is asked at 35, and the letter is moved back by 5 before the turn. Where the
            // line has no such point, the letter is dropped.
            const auto middle = GetLine(span.path).Find(pen_.x + width / 2);
            if (middle)
                text.matrix *= qv_matrix::Translation(-width / 2, pen_.y) * qv_matrix::Rotation(middle->angle) *
                               qv_matrix::Translation(middle->point.x, middle->point.y);
            is_shown = is_shown && middle;
        } else {
            text.matrix *= qv_matrix::Translation(pen_.x, pen_.y);
        }
        if (is_shown) placed_.push_back(std::move(text));
        pen_.x += width;
    }

    PDF::IDOMService& document_;
    const CTextSource& source_;
    // Belongs to the source, which has to outlive this object. Must stay declared before levels_
    // and boundaries_, which are made from it.
    const std::u16string& text_;
    std::vector<std::uint8_t> levels_;
    std::vector<Text::Boundary> boundaries_;
    /// From one letter that is told its place to the next.
    std::uint32_t chunk_first_ = 0, chunk_end_ = 0;
    std::vector<SPart> parts_;
    std::vector<SPlacedText> placed_;
    /// On a line x counts along it, and y away from it.
    qv_point pen_;
    std::int32_t last_path_ = -1;
};

} // namespace

std::vector<SPlacedText> LayOutText(PDF::IDOMService& document, const CTextSource& source)
{
    if (source.GetText().empty()) return {};
    return CTextLayout(document, source).Run();
}

} // namespace QV::SVG
