// Rebuilds the lines of a 3D file. They come position by position, each with the lines that end there.
#pragma once

#include "media/scenes/NumberDecoder.h"
#include "media/scenes/SceneResources.h"

namespace QV::U3D {

/// Numbers are differences from what the lines at a neighbour, the split position, let expect. Code 0x4005 for more of
/// anything than was declared.
class CLineSetReader {
public:
    CLineSetReader(SLineSet& lines, bool is_packed, CStepBudget& budget)
        : lines_(lines),
          is_packed_(is_packed),
          budget_(budget)
    {}

    // Both start behind the name.
    void ReadDeclaration(CBlockReader& data);
    void ReadContinuation(CBlockReader& data);

private:
    using Vector = SLineSet::Vector;
    using Quadruple = SLineSet::Quadruple;
    using Ends = SLineSet::Ends;

    /// Of what the lines that end at one position have there.
    struct SSum {
        Quadruple values{};
        std::uint32_t count = 0;
    };
    using Sums = std::vector<SSum>;
    /// Colours or texture coordinates. Lines share the last one until a new one comes.
    struct SValues {
        std::vector<Quadruple>& list;
        std::uint64_t declared = 0;
        float scale = 1;
    };
    /// Contexts of the coder: for the signs, for the first of the numbers, and for "the last one again".
    struct SContexts {
        std::uint32_t signs, numbers, repetitions;
    };
    static constexpr SContexts Positions{20, 21, 0}, TextureCoordinates{32, 33, 39}, Normals{41, 42, 0},
        Colors{41, 60, 56};
    static constexpr std::uint32_t Counts = 1, NormalCounts = 40, NormalIndexes = 45;

    SLineShading ReadShading(CBlockReader& data) const;
    void ReadPosition(CNumberDecoder& numbers, std::uint32_t position);
    /// Answers the index of the first one.
    std::uint32_t ReadNormals(CNumberDecoder& numbers, std::uint32_t split);
    void ReadLine(CNumberDecoder& numbers, std::uint32_t position, std::uint32_t split, std::uint32_t first_normal);
    std::uint32_t ReadValue(CNumberDecoder& numbers, SContexts contexts, SValues& values, const SSum& neighbours);
    void StoreNormals(std::uint32_t line, const std::array<std::uint64_t, 2>& normals);
    void StoreValues(std::vector<Ends>& target, Sums& sums, const SValues& values, std::uint32_t line,
                     const Ends& ends);
    /// Grows the list where it must.
    template<class T>
    T& Reach(std::vector<T>& list, std::uint64_t index, std::uint64_t declared);

    SLineSet& lines_;
    const bool is_packed_;
    CStepBudget& budget_;

    std::uint64_t declared_lines_ = 0, declared_positions_ = 0, declared_normals_ = 0;
    float position_scale_ = 1, normal_scale_ = 1;
    std::uint32_t line_count_ = 0, normal_count_ = 0;
    SValues diffuse_{lines_.diffuse_colors}, specular_{lines_.specular_colors}, texture_{lines_.texture_coordinates};

    // By position.
    std::vector<Vector> normal_sums_;
    Sums diffuse_sums_, specular_sums_;
    std::array<Sums, SLitTexture::MostLayers> texture_sums_;
};

} // namespace QV::U3D
