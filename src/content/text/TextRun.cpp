#include "content/text/TextRun.h"

#include "base/Unicode.h"
#include "fonts/encodings/UnicodeMap.h"
#include "graphics/text/GlyphsMeasure.h"
#include "pdf/core/objects/DocObject.h"
#include "system/text/Analysis.h"

namespace QV::Content {

namespace {

TextRunPtr Share(TextRun run)
{
    return std::make_shared<const TextRun>(std::move(run));
}

TextRun StartRun(CTextStyle& style, std::u16string_view text)
{
    TextRun run;
    run.style = &style;
    run.text = text;
    return run;
}

TextRunPtr WithPlace(const TextRunPtr& run, const TextPlace& place)
{
    TextRun copy = *run;
    copy.place = place;
    return Share(std::move(copy));
}

/// The length that all parts have in common.
std::uint8_t FindUnitLength(const std::vector<CodedPart>& parts)
{
    const std::uint32_t length = parts.empty() ? 0 : parts[0].end_byte;
    for (const CodedPart& part : parts)
        if (part.end_unit - part.first_unit != 1 || part.end_byte - part.first_byte != length) return 0;
    return std::uint8_t(length);
}

/// Accents and further glyphs of a syllable: a letter in front of them has all of the text.
class CSilentCodes {
public:
    explicit CSilentCodes(PDF::IFontEx& font)
    {
        if (!font.IsComposite()) return;
        PDF::IDictionary& dictionary = QueryInterface<PDF::IDocObject>(&font)->GetObject();
        texts_ = dictionary.GetOwner().GetUnicodeMap(dictionary.Get("ToUnicode"));
    }
    bool Has(std::uint32_t code) const
    {
        std::u16string text;
        return texts_ && texts_->GetUnicode(code, text) && text.empty();
    }

private:
    ISmartPtr<CUMap> texts_;
};

std::vector<CodedPart> ReadCodes(PDF::IFontEx& font, std::string_view codes, std::u16string& text)
{
    const CSilentCodes silent(font);
    std::vector<CodedPart> parts;
    std::string_view rest = codes;
    CodedPart part;
    while (const auto code = font.GetEncoding().NextCode(rest)) {
        part.end_byte = std::uint32_t(codes.size() - rest.size());
        if (silent.Has(*code)) {
            if (parts.empty()) parts.push_back(part);
            part.first_byte = parts.back().end_byte = part.end_byte;
            continue;
        }
        if (!font.GetEncoding().GetUnicode(*code, text, true) || text.size() == part.first_unit) {
            text.resize(part.first_unit);
            text += u'?';
        }
        // Fonts may call a glyph a line end. In a text these stand by themselves, without codes.
        std::replace_if(
            text.begin() + part.first_unit, text.end(), [](char16_t unit) { return unit == u'\n' || unit == u'\r'; },
            u' ');
        part.end_unit = std::uint32_t(text.size());
        parts.push_back(part);
        part = {part.end_byte, 0, part.end_unit, 0};
    }
    return parts;
}

/// Each cluster has as many entries, ended by semicolons, as it has glyphs. Text behind the last entry has none.
std::vector<CodedPart> ReadIndices(std::string_view indices, std::uint32_t units)
{
    std::vector<Graphics::GlyphEntry> entries;
    Graphics::ParseGlyphIndices(FromUtf8(indices), 1, entries);
    std::vector<CodedPart> parts;
    CodedPart part;
    for (std::size_t entry = 0; entry < entries.size() && part.first_unit < units;) {
        part.end_unit = std::min(units, part.first_unit + std::max(1u, entries[entry].unit_count));
        std::size_t end = part.first_byte;
        for (std::uint32_t glyph = std::max(1u, entries[entry].glyph_count); glyph > 0 && entry < entries.size();
             --glyph, ++entry)
            end = std::min(indices.find(';', end), indices.size() - 1) + 1;
        part.end_byte = std::uint32_t(end);
        parts.push_back(part);
        part = {part.end_byte, 0, part.end_unit, 0};
    }
    return parts;
}

std::u16string NormalizeLineEnds(std::u16string_view text)
{
    std::u16string normal;
    normal.reserve(text.size());
    for (std::size_t index = 0; index < text.size(); ++index) {
        const bool is_return = text[index] == u'\r';
        if (is_return && index + 1 < text.size() && text[index + 1] == u'\n') continue;
        normal += is_return ? u'\n' : text[index];
    }
    return normal;
}

/// Without codes where the document's font lacks the text.
TextRunPtr MakePlainRun(CTextStyle& style, std::u16string_view text, std::optional<std::string> codes)
{
    TextRun run = StartRun(style, text);
    if (codes) {
        run.codes = *std::move(codes);
        run.code_font = TextFontPtr(const_cast<CTextFont*>(&style.GetTextFont()));
        std::u16string decoded;
        run.unit_length = FindUnitLength(ReadCodes(*style.GetDocumentFont(), run.codes, decoded));
    }
    return Share(std::move(run));
}

/// Blanks, and signs that belong to no word: one that the font lacks must not take its neighbours along.
bool StandsAlone(char16_t unit)
{
    return unit == u' ' || unit == u'\t' || (unit >= 0x20A0 && unit < 0x2C00) || (unit >= 0xD83C && unit <= 0xD83E);
}

/// Fonts cut to the letters in use often have no blank.
bool NeedsGaps(const CTextStyle& style)
{
    PDF::IFontEx* font = style.GetDocumentFont();
    return font && !font->GetGlyphMetrics().IsVertical() && !style.GetTextFont().CanShow(u" ");
}

/// The style's own font for all that it has. Each word that it lacks gets one that has it, which goes on as long as it
/// can; a word in several scripts may need more than one.
class CMixedRuns {
public:
    CMixedRuns(CTextStyle& style, std::u16string_view text, std::vector<TextRunPtr>& runs)
        : style_(style),
          text_(text),
          boundaries_(Text::GetBoundaries(text)),
          runs_(runs)
    {}

    void Append()
    {
        const bool lacks_blank = NeedsGaps(style_);
        for (std::size_t word = 0; word < text_.size();) {
            if (lacks_blank && text_[word] == u' ') {
                FinishRun(word);
                runs_.push_back(MakeGapRun(style_, UsualGap));
                run_start_ = ++word;
                continue;
            }
            const std::size_t end = StandsAlone(text_[word]) ? FindCharacterEnd(word) : FindWordEnd(word);
            AddWord(word, end);
            word = end;
        }
        FinishRun(text_.size());
    }

private:
    std::u16string_view GetPart(std::size_t first, std::size_t end) const { return text_.substr(first, end - first); }
    std::size_t FindCharacterEnd(std::size_t first) const
    {
        std::size_t end = first + 1;
        while (end < text_.size() && !boundaries_[end].begins_character) ++end;
        return end;
    }
    std::size_t FindWordEnd(std::size_t first) const
    {
        std::size_t end = first + 1;
        while (end < text_.size() && !boundaries_[end].begins_word && !StandsAlone(text_[end])) ++end;
        return end;
    }

    void AddWord(std::size_t first, std::size_t end)
    {
        CTextStyle& whole = ChooseStyle(GetPart(first, end));
        if (whole.GetTextFont().CanShow(GetPart(first, end))) return ShowIn(whole, first);
        while (first < end) {
            const std::size_t next = FindCharacterEnd(first);
            ShowIn(ChooseStyle(GetPart(first, next)), first);
            first = next;
        }
    }
    CTextStyle& ChooseStyle(std::u16string_view part) const
    {
        const bool goes_on =
            shown_ != &style_ && !style_.GetTextFont().CanShow(part) && shown_->GetTextFont().CanShow(part);
        return goes_on ? *shown_ : style_.ChooseFontFor(part);
    }
    /// The letters from there on.
    void ShowIn(CTextStyle& style, std::size_t first)
    {
        if (&style == shown_) return;
        FinishRun(first);
        shown_ = &style;
    }
    void FinishRun(std::size_t end)
    {
        const std::u16string_view part = GetPart(run_start_, end);
        if (!part.empty()) runs_.push_back(MakePlainRun(*shown_, part, shown_->GetTextFont().Encode(part)));
        run_start_ = end;
    }

    CTextStyle& style_;
    const std::u16string_view text_;
    const std::vector<Text::Boundary> boundaries_;
    std::vector<TextRunPtr>& runs_;
    CTextStyle* shown_ = &style_;
    std::size_t run_start_ = 0;
};

/// What `AppendPart` has to know of codes of different lengths.
std::vector<CodedPart> GetUnevenParts(const TextRun& run)
{
    return run.HasCodes() && !run.unit_length ? GetCodedParts(run) : std::vector<CodedPart>();
}

/// Units from `first` up to `end`; several runs where a code is cut, as its letters then need codes of their own.
void AppendPart(const TextRunPtr& run, const std::vector<CodedPart>& parts, std::uint32_t first, std::uint32_t end,
                std::vector<TextRunPtr>& runs)
{
    if (first >= end) return;
    if (first == 0 && end == run->text.size()) {
        runs.push_back(run);
        return;
    }
    const std::size_t begin = runs.size();
    const auto text = [&](std::uint32_t from, std::uint32_t to) {
        return std::u16string_view(run->text).substr(from, to - from);
    };
    CodedPart whole{0, 0, first, end};
    if (run->HasCodes() && run->unit_length) {
        whole.first_byte = first * run->unit_length, whole.end_byte = end * run->unit_length;
    } else if (run->HasCodes()) {
        whole = {0, 0, end, end};
        for (auto part = std::ranges::lower_bound(parts, first, {}, &CodedPart::first_unit);
             part != parts.end() && part->first_unit <= end; ++part) {
            if (part->end_unit > end) continue;
            if (whole.first_unit == end) whole.first_unit = part->first_unit, whole.first_byte = part->first_byte;
            whole.end_unit = part->end_unit, whole.end_byte = part->end_byte;
        }
    }
    const auto remake = [&](std::uint32_t from, std::uint32_t to) {
        if (from >= to) return;
        for (TextRunPtr& made : MakeRuns(*run->style, text(from, to))) runs.push_back(std::move(made));
    };
    remake(first, whole.first_unit);
    if (whole.first_unit < whole.end_unit) {
        TextRun part = StartRun(*run->style, text(whole.first_unit, whole.end_unit));
        part.codes = run->codes.substr(whole.first_byte, whole.end_byte - whole.first_byte);
        if (run->HasGlyphIndices() && part.codes.ends_with(';')) part.codes.pop_back();
        if (!part.codes.empty()) part.code_font = run->code_font, part.unit_length = run->unit_length;
        runs.push_back(Share(std::move(part)));
        remake(whole.end_unit, end);
    }
    if (first == 0 && run->place.IsSet() && runs.size() > begin) runs[begin] = WithPlace(runs[begin], run->place);
}

bool CanJoin(const TextRun& left, const TextRun& right)
{
    if (left.style != right.style || right.place.IsSet() || left.HasCodes() != right.HasCodes()) return false;
    if (left.IsGap() || right.IsGap()) return false;
    return !left.HasGlyphIndices();
}

TextRunPtr Join(const TextRun& left, const TextRun& right)
{
    TextRun joined = left;
    joined.text += right.text;
    if (left.HasCodes())
        joined.codes += right.codes;
    else
        joined.codes.clear(), joined.code_font = nullptr;
    if (left.unit_length != right.unit_length) joined.unit_length = 0;
    return Share(std::move(joined));
}

} // namespace

const std::vector<Text::ShapedGlyph>& CShapedLetters::Get(const Text::FacePtr& face, std::u16string_view text,
                                                          std::uint32_t first, std::uint8_t level)
{
    Part& part = parts_[first];
    if (part.face == face && part.end == text.size() && part.level == level) return part.glyphs;
    const std::u16string_view letters = text.substr(first);
    part = {face, text.size(), level,
            Text::ShapeText(*face, letters, std::vector<std::uint8_t>(letters.size(), level))};
    return part.glyphs;
}

double GetAdjustmentLength(const CTextStyle& style, double adjustment)
{
    const CTextStyle::State& state = style.GetState();
    return -adjustment / 1000 * state.size * state.scaling / 100;
}

double MakeAdjustment(const CTextStyle& style, double length)
{
    const double unit = GetAdjustmentLength(style, 1);
    return unit == 0 ? 0 : length / unit;
}

CTextStyle& GetLineEndStyle(CTextStyle* line_end, CTextStyle& letters)
{
    const bool fits = line_end && letters.GetState().line_height < 1 &&
                      line_end->GetState().size == letters.GetState().size &&
                      line_end->GetTextFont().IsSame(letters.GetTextFont());
    return fits ? *line_end : letters;
}

TextRunPtr TextRun::CloneTo(CRichContent& target) const
{
    TextRun copy = *this;
    copy.style = &style->CloneTo(target);
    // The copy's font may be another object, or the nearest face of this one.
    const bool has_codes = HasCodes() && bool(copy.style->GetDocumentFont()) == bool(style->GetDocumentFont());
    copy.code_font = has_codes ? TextFontPtr(const_cast<CTextFont*>(&copy.style->GetTextFont())) : nullptr;
    if (!has_codes) copy.codes.clear();
    return Share(std::move(copy));
}

std::vector<CodedPart> GetCodedParts(const TextRun& run)
{
    const auto units = std::uint32_t(run.text.size());
    if (run.HasGlyphIndices()) return ReadIndices(run.codes, units);
    std::u16string text;
    std::vector<CodedPart> parts = ReadCodes(*run.style->GetDocumentFont(), run.codes, text);
    // The font may have learnt since what its codes mean.
    for (CodedPart& part : parts)
        part.first_unit = std::min(part.first_unit, units), part.end_unit = std::min(part.end_unit, units);
    return parts;
}

TextRunPtr MakeCodedRun(CTextStyle& style, std::string codes, const TextPlace& place)
{
    TextRun run = StartRun(style, {});
    run.codes = std::move(codes);
    run.place = place;
    run.code_font = TextFontPtr(const_cast<CTextFont*>(&style.GetTextFont()));
    const std::vector<CodedPart> parts = ReadCodes(*style.GetDocumentFont(), run.codes, run.text);
    // A font whose character map nobody knows: written back, the text would be gone.
    if (parts.empty() && !run.codes.empty()) ThrowError(Error::InvalidFormat);
    run.unit_length = FindUnitLength(parts);
    return Share(std::move(run));
}

TextRunPtr MakeGapRun(CTextStyle& style, double width, const TextPlace& place)
{
    TextRun run = StartRun(style, u" ");
    run.gap = width;
    run.place = place;
    run.code_font = TextFontPtr(const_cast<CTextFont*>(&style.GetTextFont()));
    return Share(std::move(run));
}

TextRunPtr MakeGlyphRun(CTextStyle& style, std::u16string_view text, std::string indices, const TextPlace& place)
{
    TextRun run = StartRun(style, text);
    run.codes = std::move(indices);
    run.place = place;
    if (!run.codes.empty()) run.code_font = TextFontPtr(const_cast<CTextFont*>(&style.GetTextFont()));
    return Share(std::move(run));
}

std::vector<TextRunPtr> MakeRuns(CTextStyle& style, std::u16string_view source)
{
    const std::u16string normal = NormalizeLineEnds(source);
    std::vector<TextRunPtr> runs;
    // The strings of documents have no line ends.
    const bool has_codes = style.GetDocumentFont();
    for (std::size_t first = 0; first < normal.size();) {
        const bool is_end = has_codes && normal[first] == u'\n';
        const std::size_t end = has_codes ? std::min(normal.find(u'\n', first), normal.size()) : normal.size();
        const std::u16string_view text = std::u16string_view(normal).substr(first, is_end ? 1 : end - first);
        if (is_end)
            runs.push_back(Share(StartRun(style, text)));
        else if (auto codes = style.GetTextFont().Encode(text);
                 codes || (!has_codes && style.GetTextFont().CanShow(text)))
            runs.push_back(MakePlainRun(style, text, std::move(codes)));
        else
            CMixedRuns(style, text, runs).Append();
        first += text.size();
    }
    return runs;
}

std::u16string CTextRuns::GetText() const
{
    std::u16string text;
    text.reserve(length_);
    for (const TextRunPtr& run : runs_) text += run->text;
    return text;
}

char16_t CTextRuns::GetUnit(std::uint32_t position) const
{
    const std::size_t run = Find(position);
    return runs_[run]->text[position - starts_[run]];
}

std::size_t CTextRuns::Find(std::uint32_t position) const
{
    if (position >= length_) return runs_.size();
    return std::size_t(std::upper_bound(starts_.begin(), starts_.end(), position) - starts_.begin()) - 1;
}

CTextStyle* CTextRuns::FindLineEndStyle(std::uint32_t position) const
{
    const auto is_line_end = [](const TextRunPtr& run) { return run->text == u"\n"; };
    const auto here = runs_.begin() + std::ptrdiff_t(Find(position));
    const auto next = std::find_if(here, runs_.end(), is_line_end);
    if (next != runs_.end()) return (*next)->style;
    const auto before = std::find_if(std::reverse_iterator(here), runs_.rend(), is_line_end);
    return before == runs_.rend() ? nullptr : (*before)->style;
}

bool CTextRuns::IsBetweenCharacters(std::uint32_t position) const
{
    if (position == 0 || position >= length_) return true;
    const char16_t before = GetUnit(position - 1), behind = GetUnit(position);
    return !(before >= 0xD800 && before < 0xDC00 && behind >= 0xDC00 && behind < 0xE000);
}

CTextRuns CTextRuns::CloneTo(CRichContent& target) const
{
    CTextRuns copy;
    for (const TextRunPtr& run : runs_) copy.Append(run->CloneTo(target));
    return copy;
}

void CTextRuns::Append(TextRunPtr run)
{
    if (run->text.empty() && !run->HasCodes()) return;
    starts_.push_back(length_);
    length_ += std::uint32_t(run->text.size());
    runs_.push_back(std::move(run));
}

void CTextRuns::UpdateStarts(std::size_t first)
{
    starts_.resize(runs_.size());
    std::uint32_t start = first ? starts_[first - 1] + std::uint32_t(runs_[first - 1]->text.size()) : 0;
    for (std::size_t run = first; run < runs_.size(); ++run) {
        starts_[run] = start;
        start += std::uint32_t(runs_[run]->text.size());
    }
    length_ = start;
}

void CTextRuns::Exchange(std::size_t first, std::size_t end, std::span<const TextRunPtr> runs)
{
    const auto place = runs_.erase(runs_.begin() + std::ptrdiff_t(first), runs_.begin() + std::ptrdiff_t(end));
    runs_.insert(place, runs.begin(), runs.end());
    UpdateStarts(first);
}

void CTextRuns::Replace(std::size_t first, std::size_t end, std::vector<TextRunPtr> runs)
{
    if (first > 0) runs.insert(runs.begin(), runs_[--first]);
    if (end < runs_.size()) runs.push_back(runs_[end++]);
    std::vector<TextRunPtr> joined;
    for (TextRunPtr& run : runs) {
        if (!joined.empty() && CanJoin(*joined.back(), *run))
            joined.back() = Join(*joined.back(), *run);
        else
            joined.push_back(std::move(run));
    }
    Exchange(first, end, joined);
}

std::size_t CTextRuns::Split(std::uint32_t position)
{
    const std::size_t run = Find(position);
    if (run == runs_.size() || starts_[run] == position) return run;
    const TextRunPtr whole = runs_[run];
    const std::uint32_t offset = position - starts_[run];
    const std::vector<CodedPart> coded = GetUnevenParts(*whole);
    std::vector<TextRunPtr> parts;
    AppendPart(whole, coded, 0, offset, parts);
    const std::size_t left = parts.size();
    AppendPart(whole, coded, offset, std::uint32_t(whole->text.size()), parts);
    Exchange(run, run + 1, parts);
    return run + left;
}

void CTextRuns::SplitAll(std::span<const std::uint32_t> positions)
{
    std::vector<TextRunPtr> parts;
    auto next = positions.begin();
    for (std::size_t run = 0; run < runs_.size(); ++run) {
        const TextRunPtr& whole = runs_[run];
        const auto length = std::uint32_t(whole->text.size());
        while (next != positions.end() && *next <= starts_[run]) ++next;
        if (next == positions.end() || *next >= starts_[run] + length) {
            parts.push_back(whole);
            continue;
        }
        const std::vector<CodedPart> coded = GetUnevenParts(*whole);
        std::uint32_t first = 0;
        for (; next != positions.end() && *next < starts_[run] + length; ++next) {
            const std::uint32_t end = *next - starts_[run];
            AppendPart(whole, coded, first, end, parts);
            first = end;
        }
        AppendPart(whole, coded, first, length, parts);
    }
    Exchange(0, runs_.size(), parts);
}

void CTextRuns::SetPlace(std::size_t run, const TextPlace& place)
{
    runs_[run] = WithPlace(runs_[run], place);
}

TextPlace CTextRuns::GetPlaceFor(const CTextStyle& style, const TextRun& run)
{
    return {MakeAdjustment(style, GetAdjustmentLength(*run.style, run.place.adjustment)), run.place.matrix,
            run.place.is_fixed};
}

void CTextRuns::Insert(std::uint32_t position, std::u16string_view text, CTextStyle& style)
{
    std::vector<TextRunPtr> runs = MakeRuns(style, text);
    if (runs.empty()) return;
    const std::size_t next = Split(position);
    if (next < runs_.size() && BeginsLine(position) && runs_[next]->place.IsSet()) {
        runs.front() = WithPlace(runs.front(), GetPlaceFor(*runs.front()->style, *runs_[next]));
        SetPlace(next, {});
    }
    Replace(next, next, std::move(runs));
}

void CTextRuns::Erase(std::uint32_t position, std::uint32_t count)
{
    const bool begins_line = BeginsLine(position);
    const std::size_t first = Split(position);
    const std::size_t next = Split(position + count);
    if (next < runs_.size() && !runs_[next]->place.matrix) {
        // What began a line may follow other text now, or the other way round.
        const TextPlace old = GetPlaceFor(*runs_[next]->style, *runs_[first]);
        TextPlace place = runs_[next]->place;
        const bool is_start = begins_line || old.matrix, was_start = BeginsLine(position + count);
        if (is_start != was_start)
            place.adjustment = is_start ? old.adjustment : 0;
        else if (!is_start && GetAdjustmentLength(*runs_[next]->style, place.adjustment - old.adjustment) < 0)
            // The rest of a word still stands apart from the word before.
            place.adjustment = old.adjustment;
        place.matrix = old.matrix;
        SetPlace(next, place);
    }
    Replace(first, next, {});
}

void CTextRuns::SetStyle(std::uint32_t position, std::uint32_t count, CTextStyle& style)
{
    const std::size_t first = Split(position);
    const std::size_t end = Split(position + count);
    std::vector<TextRunPtr> runs;
    for (std::size_t index = first; index < end; ++index) {
        const TextRun& old = *runs_[index];
        if (old.style == &style) {
            runs.push_back(runs_[index]);
        } else if (old.HasCodes() && old.code_font->IsSame(style.GetTextFont())) {
            TextRun restyled = old;
            // Room between letters and words grows with them. Lines and columns stay where they are.
            constexpr double widest_blank = 1;
            const bool goes_on = !old.place.matrix && !BeginsLine(starts_[index]) &&
                                 std::fabs(old.place.adjustment) < WidestLetterGap * 1000;
            if (!goes_on) restyled.place = GetPlaceFor(style, old);
            const double growth = GetAdjustmentLength(style, 1) / GetAdjustmentLength(*old.style, 1);
            if (old.gap > widest_blank && growth > 0 && std::isfinite(growth)) restyled.gap /= growth;
            restyled.style = &style;
            restyled.code_font = TextFontPtr(const_cast<CTextFont*>(&style.GetTextFont()));
            runs.push_back(Share(std::move(restyled)));
        } else {
            // Accents that the letters before have left to a run of their own come anew with these.
            std::vector<TextRunPtr> made = MakeRuns(style, old.text);
            if (!made.empty() && old.place.IsSet())
                made.front() = WithPlace(made.front(), GetPlaceFor(*made.front()->style, old));
            runs.insert(runs.end(), made.begin(), made.end());
        }
    }
    Replace(first, end, std::move(runs));
}

} // namespace QV::Content
