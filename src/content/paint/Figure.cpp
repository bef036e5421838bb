// Views on the figures of a path, and the builder of new ones, for hosts.
#include "content/paint/FigureShape.h"
#include "content/paint/Path.h"

namespace QV::Content {

/// Knows the place of its figure, and of the segment that was asked for last, so that going through all takes one pass.
class CFigure final : public CRefCounter<IFigure> {
public:
    CFigure(CPath& path, std::uint32_t index) : content_(&path.GetRootContent()), path_(path), index_(index) {}

    bool IsClosed() const override { return ReadStart().is_closed; }
    void SetClosed(bool closed) override
    {
        EditStart([closed](CPath::FigureStart& start) { start.is_closed = closed; });
    }
    bool IsFilled() const override { return ReadStart().is_filled; }
    void SetFilled(bool filled) override
    {
        EditStart([filled](CPath::FigureStart& start) { start.is_filled = filled; });
    }
    qv_point GetStartPoint() const override { return ReadStart().point; }
    void SetStartPoint(const qv_point& point) override
    {
        EditStart([&point](CPath::FigureStart& start) { start.point = point; });
    }

    // The count runs to the next code with `FigureBit` or to the end of the codes. With the start
    // at code 5 and the next figure at code 9 it is 9 - 5 - 1 = 3; a start without segments gives
    // 0.
    std::uint32_t GetSegmentCount() const override
    {
        std::uint32_t end = FindStart().code + 1;
        while (end < path_.codes_.size() && !(path_.codes_[end] & CPath::FigureBit)) ++end;
        return end - start_.code - 1;
    }

    SSegment GetSegment(std::uint32_t index) const override
    {
        const Place start = FindStart();
        // The remembered segment only helps when it does not lie behind the one asked for. A new
        // search in `FindStart` sets it to code 0, which is never greater than the start's code,
        // so the walk then begins at the first segment, after the two numbers of the start point.
        if (index < segment_index_ || segment_.code <= start.code) {
            segment_ = {start.code + 1, start.number + 2};
            segment_index_ = 0;
        }
        // A hit leaves the place on that segment, so that asking for 0, 1, 2 in turn takes at most
        // one step per call.
        for (; segment_.code < path_.codes_.size() && !(path_.codes_[segment_.code] & CPath::FigureBit);
             Step(segment_), ++segment_index_)
            if (segment_index_ == index) {
                const float* number = path_.numbers_.begin() + segment_.number;
                return CPath::ReadSegment(path_.codes_[segment_.code], number);
            }
        segment_ = {};
        segment_index_ = 0;
        ThrowError(Error::OutOfRange);
    }

    void SetSegment(std::uint32_t index, const SSegment& segment) override
    {
        Change([&](CPath::Figure& figure) {
            if (index >= figure.segments.size()) ThrowError(Error::OutOfRange);
            figure.segments[index] = segment;
        });
    }
    void InsertSegment(std::uint32_t index, const SSegment& segment) override
    {
        Change([&](CPath::Figure& figure) {
            // An index equal to the size is allowed and appends.
            if (index > figure.segments.size()) ThrowError(Error::OutOfRange);
            figure.segments.insert(figure.segments.begin() + index, segment);
        });
    }
    void RemoveSegments(std::uint32_t index, std::uint32_t count) override
    {
        if (count == 0) ThrowError(Error::InvalidParam);
        Change([&](CPath::Figure& figure) {
            // The index is checked first, so the subtraction cannot go below zero, and no sum of
            // index and count can wrap. Of 4 segments, index 3 with count 2 fails because 2 > 1.
            if (index >= figure.segments.size() || count > figure.segments.size() - index)
                ThrowError(Error::OutOfRange);
            figure.segments.erase(figure.segments.begin() + index, figure.segments.begin() + index + count);
        });
    }
    std::uint32_t ClassifyShape() const override { return std::uint32_t(ClassifyFigure(*this)); }
    void Transform(const qv_matrix& matrix) override
    {
        // A scratch path in the same content holds just this figure, so that the path's own
        // `Transform` does the work and the other figures stay as they are.
        CPath& single = CPath::Create(*content_);
        Change([&](CPath::Figure& figure) {
            single.WriteFigures({figure});
            single.Transform(matrix);
            figure = single.ReadFigures().front();
        });
    }

private:
    // An index into the path's codes and the matching one into its numbers. How many numbers a
    // code takes depends on the code, so both have to be moved together, by `Step`.
    struct Place {
        std::uint32_t code = 0, number = 0;
    };

    void Step(Place& place) const
    {
        place.number += CPath::CountNumbers(path_.codes_[place.code]);
        ++place.code;
    }

    // Walks from the beginning of the path unless `edits_` is still what it was at the last
    // search. The check against `figure_count_` comes first because the loop has no end of its
    // own.
    Place FindStart() const
    {
        if (index_ >= path_.figure_count_) ThrowError(Error::OutOfRange);
        if (is_found_ && edit_ == path_.edits_) return start_;
        start_ = segment_ = {};
        segment_index_ = 0;
        // `figure` counts starts only: for index 1 the first start compares 0 and the second
        // compares 1, which ends the loop.
        for (std::uint32_t figure = 0;; Step(start_))
            if (path_.codes_[start_.code] & CPath::FigureBit && figure++ == index_) break;
        is_found_ = true;
        edit_ = path_.edits_;
        return start_;
    }

    CPath::FigureStart ReadStart() const
    {
        const Place start = FindStart();
        const float* number = path_.numbers_.begin() + start.number;
        return CPath::ReadFigure(path_.codes_[start.code], number);
    }

    // Overwrites the start where it lies. Neither array changes its length, so no other figure
    // moves. `ReadStart` has to come first, as it brings `start_` up to date; the point is
    // narrowed to floats.
    template<class Edit>
    void EditStart(Edit edit)
    {
        CPath::FigureStart start = ReadStart();
        edit(start);
        path_.codes_[start_.code] =
            CPath::FigureBit | (start.is_closed ? CPath::ClosedBit : 0) | (start.is_filled ? CPath::FilledBit : 0);
        path_.numbers_[start_.number] = float(start.point.x);
        path_.numbers_[start_.number + 1] = float(start.point.y);
        path_.MarkModified();
    }

    // For edits that may change how many codes or numbers there are: all figures are unpacked, one
    // is edited, and all are written again. If `edit` throws, nothing has been written and the
    // path is as before.
    template<class Edit>
    void Change(Edit edit)
    {
        std::vector<CPath::Figure> figures = path_.ReadFigures();
        if (index_ >= figures.size()) ThrowError(Error::OutOfRange);
        edit(figures[index_]);
        path_.WriteFigures(figures);
    }

    // Keeps the content while a host holds this view; `path_` is a plain reference and keeps
    // nothing.
    ISmartPtr<CRichContent> content_;
    CPath& path_;
    // A position, not an identity: once a figure before it is inserted or removed, the view stands
    // for whichever figure has this position then.
    std::uint32_t index_;
    mutable Place start_, segment_;
    mutable std::uint32_t segment_index_ = 0, edit_ = 0;
    mutable bool is_found_ = false;
};

// Appends to the path straight away, one figure at a time: `BeginFigure`, then segments, then
// `EndFigure`. Any other order throws `InvalidUse`.
class CPathBuilder final : public CRefCounter<IPathBuilder> {
public:
    explicit CPathBuilder(CPath& path) : content_(&path.GetRootContent()), path_(path) {}

    void BeginFigure(const qv_point& start) override
    {
        if (is_open_) ThrowError(Error::InvalidUse);
        path_.BeginFigure({start});
        is_open_ = true;
        current_ = start;
    }
    void EndFigure(bool closed) override
    {
        CheckOpen();
        if (closed) path_.CloseFigure();
        is_open_ = false;
        // The builder reports the change here, once for the whole figure, and not with each
        // segment.
        path_.MarkModified();
    }
    void LineTo(const qv_point& end) override { Add(MakeSegment(SegmentKind::Line, {end})); }
    void ArcTo(const qv_point& end) override
    {
        SSegment arc = MakeSegment(SegmentKind::Arc, {end});
        // The radii come from the way between the current point and the end, which is why every
        // segment has to update `current_`.
        arc.radii = (end - current_).Abs();
        arc.is_positive = true;
        Add(arc);
    }
    void BezierTo(const qv_point& control1, const qv_point& control2, const qv_point& end) override
    {
        Add(MakeSegment(SegmentKind::Curve, {control1, control2, end}));
    }

private:
    void CheckOpen() const
    {
        if (!is_open_) ThrowError(Error::InvalidUse);
    }
    void Add(const SSegment& segment)
    {
        CheckOpen();
        path_.AddSegment(segment);
        current_ = segment.GetEnd();
    }

    ISmartPtr<CRichContent> content_;
    CPath& path_;
    qv_point current_;
    bool is_open_ = false;
};

ISmartPtr<IFigure> CPath::GetFigure(std::uint32_t index)
{
    // Checked here so that a wrong index fails at once; the view checks again at each use, since
    // figures may be removed later.
    if (index >= figure_count_) ThrowError(Error::OutOfRange);
    return MakeRef<CFigure>(*this, index);
}

ISmartPtr<IFigure> CPath::InsertFigure(std::uint32_t index)
{
    if (index > figure_count_) ThrowError(Error::OutOfRange);
    // Appending leaves the stored figures alone; anywhere else they are all read and written again
    // to make room. The new figure has no segments yet.
    if (index == figure_count_) {
        BeginFigure({});
        MarkModified();
    } else {
        std::vector<Figure> figures = ReadFigures();
        figures.insert(figures.begin() + index, Figure{});
        WriteFigures(figures);
    }
    return MakeRef<CFigure>(*this, index);
}

void CPath::RemoveFigure(std::uint32_t index)
{
    if (index >= figure_count_) ThrowError(Error::OutOfRange);
    std::vector<Figure> figures = ReadFigures();
    figures.erase(figures.begin() + index);
    WriteFigures(figures);
}

ISmartPtr<IPathBuilder> CPath::CreateBuilder()
{
    return MakeRef<CPathBuilder>(*this);
}

} // namespace QV::Content
