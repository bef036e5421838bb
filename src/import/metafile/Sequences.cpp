/*
 * Looks ahead for drawings that belong together, and handles shapes drawn with exclusive-or around
 * another shape. CDrawingsAhead moves to the next record that draws and follows mix and path on
 * the way. CCutShapes uses it to find shapes that are repeated after a middle one, then draws only
 * the repetition, framed by the middle shape if that is black.
 */
#include "import/metafile/Sequences.h"

#include "pdf/core/document/MetafileFlags.h"

namespace QV::GDI {

std::optional<SRecord> CDrawingsAhead::ReadNext()
{
    enum : std::uint32_t {
        SetMix = 20,
        MoveTo = 27,
        SaveDC = 33,
        RestoreDC = 34,
        BeginPath = 59,
        EndPath = 60,
        AbortPath = 68
    };
    // Sequences stand close together; damaged files have paths without end.
    for (int left = 1000; left > 0; --left) {
        // The limit counts records, not drawings, and starts anew with each call.
        const std::optional<SRecord> record = reader_.ReadNext();
        if (!record) break;
        switch (record->type) {
        case Record::EndOfFile: return std::nullopt;
        case SetMix:
            // A record that is too short is passed over, so looking ahead doesn't throw here.
            if (record->data.GetSize() >= 12) mix_ = record->data.Get<std::uint32_t>(8);
            break;
        case SaveDC: saved_mixes_.push_back(mix_); break;
        case RestoreDC:
            mix_ = saved_mixes_.empty() ? CDeviceContext::CopyMix : saved_mixes_.back();
            if (!saved_mixes_.empty()) saved_mixes_.pop_back();
            break;
        case BeginPath:
        case EndPath:
        case AbortPath: is_in_path_ = record->type == BeginPath; break;
        case MoveTo:
        case Record::Comment: break;
        default:
            // Shapes inside a path only add to it and draw nothing by themselves.
            if (!is_in_path_ && !CDeviceContext::IsStateRecord(record->type)) return record;
        }
    }
    return std::nullopt;
}

bool IsSame(const SRecord& first, const SRecord& second)
{
    return first.type == second.type && std::ranges::equal(first.data.GetBytes(), second.data.GetBytes());
}

// Compares addresses, not contents: the first and last records of a sequence have equal bytes and
// must still be told apart.
bool IsOne(const SRecord& first, const SRecord& second)
{
    return first.data.GetBytes().data() == second.data.GetBytes().data();
}

// Expects shapes with exclusive-or, one without, then the first ones again in the same order: A,
// B, S, A, B gives S and the second B. Any other drawing ends the search.
std::optional<CCutShapes::SSequence> CCutShapes::FindSequence(const SRecord& first, const CEMFReader& next)
{
    std::vector<SRecord> mixed{first};
    std::optional<SRecord> shape;
    std::size_t repeated = 0;
    CDrawingsAhead ahead(next, CDeviceContext::ExclusiveMix);
    while (const std::optional<SRecord> record = ahead.ReadNext()) {
        if (!CShapeRecords::FillsShape(record->type)) return std::nullopt;
        const bool is_mixed = ahead.GetMix() == CDeviceContext::ExclusiveMix;
        if (!shape && is_mixed) {
            mixed.push_back(*record);
        } else if (!shape) {
            shape = record;
        } else {
            if (!is_mixed || !IsSame(mixed[repeated], *record)) return std::nullopt;
            if (++repeated == mixed.size()) return SSequence{*shape, *record};
        }
    }
    return std::nullopt;
}

bool CCutShapes::Handle(const SRecord& record, const CEMFReader& next)
{
    if (!CShapeRecords::FillsShape(record.type) || painter_.GetContext().IsPathOpen()) return false;
    if (sequence_) return Continue(record);
    const bool is_mixed = painter_.GetContext().GetState().mix == CDeviceContext::ExclusiveMix;
    // A run of mixed shapes is searched once, at its first shape; otherwise each one would read
    // ahead again. A shape with another mix allows a new search.
    const bool was_looked_for = std::exchange(is_looked_for_, is_mixed);
    if (!is_mixed || was_looked_for || !(painter_.GetFlags() & PDF::MetafileFlag::RasterSequences)) return false;
    sequence_ = FindSequence(record, next);
    return sequence_ && Continue(record);
}

bool CCutShapes::Continue(const SRecord& record)
{
    if (IsOne(record, sequence_->shape)) {
        sequence_->has_shape = true;
        // If it isn't black, it is left to be drawn as usual and no frame is set.
        if (!shapes_.FillsBlack(record)) return false;
        painter_.SetFrame(Metafile::CArea(painter_.Capture([&] { shapes_.Handle(record); })));
        return true;
    }
    if (!sequence_->has_shape) {
        // Captured and dropped, since the same shape comes again behind the middle one.
        painter_.Capture([&] { shapes_.Handle(record); });
        return true;
    }
    shapes_.Handle(record);
    if (IsOne(record, sequence_->last)) {
        // The frame must go with the last shape, or it would cut the drawings that follow.
        painter_.SetFrame({});
        sequence_.reset();
        is_looked_for_ = false;
    }
    return true;
}

} // namespace QV::GDI
