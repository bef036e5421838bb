/*
 * Reads path data and lists of points and hands the pieces to a path saver as they are read.
 * CPathReader takes one command or one more set of numbers at a time: it notes the letter, reads
 * as many numbers as the command needs, then draws. The current point, the start of the figure and
 * the last control point carry over from one piece to the next, as relative and smooth commands
 * build on them. An error ends the reading, but what was drawn before stays.
 */
#include "import/vector/svg/PathData.h"

#include "base/Ascii.h"
#include "import/vector/svg/Values.h"

#include <array>

namespace QV::SVG {

namespace {

class CPathReader {
public:
    CPathReader(std::string_view text, Graphics::IPathSaver& path) : text_(text), path_(path) {}

    bool Read()
    {
        for (text_ = SkipSeparators(text_); !text_.empty(); text_ = SkipSeparators(text_))
            if (!ReadPiece()) break;
        // True after an error as well, if a figure had begun: "M 1 1 L 5" keeps its move.
        return has_start_;
    }

private:
    /// One command, or the numbers with which the last one goes on.
    bool ReadPiece()
    {
        if (Ascii::IsLetter(text_.front())) {
            command_ = Ascii::ToLower(text_.front());
            is_relative_ = command_ == text_.front();
            text_.remove_prefix(1);
            // Without a start there is no current point to draw from.
            if (!has_start_ && command_ != 'm') return false;
            // The command stays z, which takes no numbers, so numbers right after it end the
            // reading.
            if (command_ == 'z') return Close(), true;
            // Another command may follow at once.
            text_ = SkipSeparators(text_);
            if (text_.empty() || Ascii::IsLetter(text_.front())) return true;
        }
        const std::size_t count = CountNumbers();
        return count && ReadNumbers(count) && Draw();
    }

    /// 0 for what is no command, and for those that take none.
    std::size_t CountNumbers() const
    {
        switch (command_) {
        case 'h':
        case 'v': return 1;
        case 'm':
        case 'l':
        case 't': return 2;
        case 's':
        case 'q': return 4;
        case 'c': return 6;
        case 'a': return 7;
        default: return 0;
        }
    }

    // All numbers are read before Draw, so a set that breaks off draws nothing.
    bool ReadNumbers(std::size_t count)
    {
        for (std::size_t index = 0; index < count; ++index) {
            text_ = SkipSeparators(text_);
            if (command_ == 'a' && (index == 3 || index == 4)) {
                // Flags need nothing between them and what follows.
                if (!text_.starts_with('0') && !text_.starts_with('1')) return false;
                // In "a5 5 0 0110 10" the flags are 0 and 1, and the end is 10 10.
                numbers_[index] = text_.front() - '0';
                text_.remove_prefix(1);
                continue;
            }
            const std::optional<double> number = ParseNumber(text_);
            if (!number) return false;
            numbers_[index] = *number;
        }
        return true;
    }

    qv_point GetPoint(std::size_t index) const
    {
        const qv_point point(numbers_[index], numbers_[index + 1]);
        return is_relative_ ? current_ + point : point;
    }

    void Close()
    {
        path_.ClosePath();
        // A command that follows without a move goes on from the start of the closed figure.
        current_ = start_;
        last_curve_ = 0;
    }

    void LineTo(const qv_point& end)
    {
        path_.LineTo({&end, 1});
        current_ = end;
        last_curve_ = 0;
    }

    /// Where the last curve of this kind came from, seen from its end.
    qv_point MirrorControl(char kind) const { return last_curve_ == kind ? current_ + current_ - control_ : current_; }

    void CurveTo(const qv_point& first, const qv_point& second, const qv_point& end)
    {
        const qv_point curve[] = {first, second, end};
        path_.CurveTo(curve);
        FinishCurve('c', second, end);
    }

    void QuadTo(const qv_point& control, const qv_point& end)
    {
        const qv_point curve[] = {control, end};
        path_.QuadTo(curve);
        FinishCurve('q', control, end);
    }

    void FinishCurve(char kind, const qv_point& control, const qv_point& end)
    {
        last_curve_ = kind;
        control_ = control;
        current_ = end;
    }

    bool Draw()
    {
        switch (command_) {
        case 'm':
            start_ = current_ = GetPoint(0);
            path_.MoveTo(start_);
            has_start_ = true;
            last_curve_ = 0;
            // Further pairs are lines, relative if the move was: "m 10 10 5 0" moves to 10 10 and
            // draws to 15 10.
            command_ = 'l';
            break;
        case 'l': LineTo(GetPoint(0)); break;
        case 'h': LineTo({is_relative_ ? current_.x + numbers_[0] : numbers_[0], current_.y}); break;
        case 'v': LineTo({current_.x, is_relative_ ? current_.y + numbers_[0] : numbers_[0]}); break;
        case 'c': CurveTo(GetPoint(0), GetPoint(2), GetPoint(4)); break;
        // A last control point of 8 0 and an end of 10 5 give 12 10. After anything but c or s it
        // is the current point.
        case 's': CurveTo(MirrorControl('c'), GetPoint(0), GetPoint(2)); break;
        case 'q': QuadTo(GetPoint(0), GetPoint(2)); break;
        case 't': QuadTo(MirrorControl('q'), GetPoint(0)); break;
        case 'a':
            path_.ArcTo({numbers_[0], numbers_[1]}, numbers_[2], GetPoint(5), numbers_[3] != 0, numbers_[4] != 0);
            // Set after ArcTo, as GetPoint adds the old current point to a relative end.
            current_ = GetPoint(5);
            last_curve_ = 0;
            break;
        }
        return true;
    }

    std::string_view text_;
    Graphics::IPathSaver& path_;
    /// In small letters.
    char command_ = 0;
    bool is_relative_ = false;
    bool has_start_ = false;
    std::array<double, 7> numbers_{};
    qv_point start_, current_, control_;
    char last_curve_ = 0;
};

} // namespace

bool ParsePathData(std::string_view text, Graphics::IPathSaver& path)
{
    return CPathReader(text, path).Read();
}

bool ParsePoints(std::string_view text, bool closes, Graphics::IPathSaver& path)
{
    const std::vector<double> numbers = ParseNumberList(text);
    if (numbers.size() < 2) return false;
    path.MoveTo({numbers[0], numbers[1]});
    // A number without a partner at the end is dropped: of "0 0 10 0 10" the last 10 makes no
    // corner.
    for (std::size_t index = 2; index + 1 < numbers.size(); index += 2) {
        const qv_point corner(numbers[index], numbers[index + 1]);
        path.LineTo({&corner, 1});
    }
    if (closes) path.ClosePath();
    return true;
}

} // namespace QV::SVG
