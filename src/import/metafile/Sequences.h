// Drawings that only make sense together with those behind them.
#pragma once

#include "import/metafile/ShapeRecords.h"

namespace QV::GDI {

/// Looks ahead at the records that draw something.
class CDrawingsAhead {
public:
    /// `mix` is what `CDeviceContext` says at that place.
    CDrawingsAhead(const CEMFReader& next, std::uint32_t mix) : reader_(next), mix_(mix) {}

    /// Nothing at the end. Pieces of a path don't count, but what paints it.
    std::optional<SRecord> ReadNext();
    /// How that record mixes with the ground.
    std::uint32_t GetMix() const { return mix_; }

private:
    CEMFReader reader_;
    std::uint32_t mix_;
    std::vector<std::uint32_t> saved_mixes_;
    bool is_in_path_ = false;
};

/// Whether two records say the same.
bool IsSame(const SRecord& first, const SRecord& second);
/// Whether they are one and the same.
bool IsOne(const SRecord& first, const SRecord& second);

/// Programs cut shapes out of a gradient by drawing it with exclusive or, then the shape in black, then the gradient
/// once more: around the shape it has taken itself back.
class CCutShapes {
public:
    CCutShapes(CGDIPainter& painter, CShapeRecords& shapes) : painter_(painter), shapes_(shapes) {}

    /// `next` stands behind the record. False when it is to be drawn as if it were alone.
    bool Handle(const SRecord& record, const CEMFReader& next);

private:
    struct SSequence {
        /// The one in black, and the last of the others.
        SRecord shape, last;
        bool has_shape = false;
    };
    static std::optional<SSequence> FindSequence(const SRecord& first, const CEMFReader& next);
    bool Continue(const SRecord& record);

    CGDIPainter& painter_;
    CShapeRecords& shapes_;
    std::optional<SSequence> sequence_;
    /// Looked for since the last drawing without exclusive or, so that no record is looked at again and again.
    bool is_looked_for_ = false;
};

} // namespace QV::GDI
