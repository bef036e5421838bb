/*
 * Decodes a line set from its blocks, predicting each value from what was decoded before. The
 * declaration has to come first: it sets the limits, scales and shadings that continuations rely
 * on. A continuation then goes through its positions, and for each one reads the place, the new
 * normals and the lines that end there. Finished lines add their normals, colours and texture
 * coordinates to sums kept by position, from which later positions that name this one as their
 * split take their expectations. Sums and running counts outlive a block, so continuations must be
 * read in file order.
 */
#include "media/scenes/LineSetReader.h"

#include <cmath>

namespace QV::U3D {

namespace {

template<std::size_t Count>
std::array<float, Count> operator+(std::array<float, Count> first, const std::array<float, Count>& second)
{
    for (std::size_t index = 0; index < Count; ++index) first[index] += second[index];
    return first;
}

template<std::size_t Count>
std::array<float, Count> operator/(std::array<float, Count> values, float divisor)
{
    // A position without normals has a sum of length 0. It stays zero instead of turning into NaN.
    if (divisor != 0)
        for (float& value : values) value /= divisor;
    return values;
}

// One byte holds all signs, the lowest bit for the first part, and each part has a context of its
// own. With signs 5, scale 0.5 and the numbers 2, 4, 6 the result is -1, 2, -3. The last parameter
// just gives type and size.
template<class Contexts>
auto ReadDifference(CNumberDecoder& numbers, const Contexts& contexts, float scale, auto difference)
{
    const std::uint8_t signs = numbers.ReadU8(contexts.signs);
    for (std::uint32_t index = 0; index < difference.size(); ++index) {
        const float distance = float(numbers.ReadU32(contexts.numbers + index)) * scale;
        difference[index] = signs >> index & 1 ? -distance : distance;
    }
    return difference;
}

template<class T>
T Find(const std::vector<T>& list, std::uint32_t index)
{
    // Sums grow only as far as lines need them, so a split position may have none yet. It then
    // counts as zero.
    return index < list.size() ? list[index] : T{};
}

} // namespace

// Checks the limit first, then pays, then grows, so that a number from the file can't demand room
// beyond what was declared. Skipped elements are zero. The reference lasts until the same list
// grows again.
template<class T>
T& CLineSetReader::Reach(std::vector<T>& list, std::uint64_t index, std::uint64_t declared)
{
    if (index >= declared) ThrowError(Error::InvalidFormat);
    if (index >= list.size()) {
        // One step for each new float: going from 2 vectors of three floats to 5 costs 9.
        budget_.Take((index + 1 - list.size()) * sizeof(T) / sizeof(float));
        list.resize(index + 1);
    }
    return list[index];
}

void CLineSetReader::ReadDeclaration(CBlockReader& data)
{
    data.Advance(2 * sizeof(std::uint32_t));
    declared_lines_ = data.ReadU32();
    declared_positions_ = data.ReadU32();
    // Some files declare fewer than they have.
    const auto read_count = [&]() -> std::uint64_t {
        // A line has two ends, each of which may bring a value: 10 lines with 5 normals declared
        // allow 20. A count of 0 stays 0, as it means that there are none at all.
        const std::uint64_t count = data.ReadU32();
        return count ? std::max(count, 2 * declared_lines_) : 0;
    };
    declared_normals_ = read_count();
    diffuse_.declared = read_count();
    specular_.declared = read_count();
    texture_.declared = read_count();
    // Needs the number of normals from above. A count that is too large runs into the end of the
    // block, as each shading takes at least 12 bytes.
    for (std::uint32_t left = data.ReadU32(); left; --left) lines_.shadings.push_back(ReadShading(data));
    // Each layer has as many.
    std::size_t layers = 1;
    for (const SLineShading& shading : lines_.shadings) layers = std::max(layers, shading.texture_dimensions.size());
    texture_.declared *= layers;
    // How good they are.
    data.Advance(3 * sizeof(std::uint32_t));
    for (float* scale : {&position_scale_, &normal_scale_, &texture_.scale, &diffuse_.scale, &specular_.scale})
        *scale = data.ReadF32();
}

SLineShading CLineSetReader::ReadShading(CBlockReader& data) const
{
    enum : std::uint32_t { HasDiffuse = 1, HasSpecular = 2 };
    const std::uint32_t attributes = data.ReadU32();
    SLineShading shading;
    // Normals depend on the whole set having some, not on the attributes of the shading.
    if (declared_normals_) shading.attributes |= SLineShading::HasNormals;
    if (attributes & HasDiffuse) shading.attributes |= SLineShading::HasDiffuseColors;
    if (attributes & HasSpecular) shading.attributes |= SLineShading::HasSpecularColors;
    const std::uint32_t layers = data.ReadU32();
    // ReadLine has an array of this many layers, so more must not get through.
    if (layers > SLitTexture::MostLayers) ThrowError(Error::InvalidParam);
    shading.texture_dimensions.resize(layers);
    for (std::uint32_t& dimension : shading.texture_dimensions) dimension = data.ReadU32();
    shading.source_id = data.ReadU32();
    return shading;
}

void CLineSetReader::ReadContinuation(CBlockReader& data)
{
    data.Advance(sizeof(std::uint32_t));
    const std::uint32_t start = data.ReadU32(), end = data.ReadU32();
    CNumberDecoder numbers(data, is_packed_, budget_);
    // The end is exclusive; if it isn't above the start, nothing is read.
    for (std::uint32_t position = start; position < end; ++position) ReadPosition(numbers, position);
}

void CLineSetReader::ReadPosition(CNumberDecoder& numbers, std::uint32_t position)
{
    // The first position has no neighbour. Its limit is raised from 0 to 1, and the difference
    // alone becomes its place.
    const std::uint32_t split = numbers.ReadIndex(std::max(position, 1u));
    const Vector difference = ReadDifference(numbers, Positions, position_scale_, Vector{});
    Vector& place = Reach(lines_.positions, position, declared_positions_);
    // The neighbour is looked up after Reach, which may have moved the whole list.
    place = position ? lines_.positions[split] + difference : difference;
    const std::uint32_t first_normal = ReadNormals(numbers, split);
    for (std::uint32_t left = numbers.ReadU32(Counts); left; --left) ReadLine(numbers, position, split, first_normal);
}

std::uint32_t CLineSetReader::ReadNormals(CNumberDecoder& numbers, std::uint32_t split)
{
    const std::uint32_t first = normal_count_;
    // The expected normal is the sum brought to length 1: {0, 3, 4} gives {0, 0.6, 0.8}.
    const Vector sum = Find(normal_sums_, split), expected = sum / std::hypot(sum[0], sum[1], sum[2]);
    for (std::uint32_t left = numbers.ReadU32(NormalCounts); left; --left) {
        const Vector normal = expected + ReadDifference(numbers, Normals, normal_scale_, Vector{});
        Reach(lines_.normals, normal_count_++, declared_normals_) = normal;
    }
    return first;
}

void CLineSetReader::ReadLine(CNumberDecoder& numbers, std::uint32_t position, std::uint32_t split,
                              std::uint32_t first_normal)
{
    const std::uint32_t line = line_count_++, shading_index = numbers.ReadU32(Counts);
    if (shading_index >= lines_.shadings.size()) ThrowError(Error::InvalidFormat);
    Reach(lines_.line_shadings, line, declared_lines_) = shading_index;
    // Must be stored before the normals and values below, which find the positions of their sums
    // here.
    Reach(lines_.line_positions, line, declared_lines_) = {numbers.ReadIndex(position), position};

    const SLineShading& shading = lines_.shadings[shading_index];
    // Without declared coordinates the file's layers are passed over, whatever the shading says.
    const std::size_t layers = texture_.declared ? shading.texture_dimensions.size() : 0;
    std::array<std::uint64_t, 2> normals;
    Ends diffuse, specular, texture[SLitTexture::MostLayers];
    for (std::size_t end = 0; end < 2; ++end) {
        // Read even if the shading has no normals, to stay in step with the coder. The sum has 64
        // bits, as 5 + 0xFFFFFFFF would wrap to 4 in 32 and name a wrong normal instead of failing
        // in Reach.
        normals[end] = std::uint64_t(first_normal) + numbers.ReadU32(NormalIndexes);
        if (shading.attributes & SLineShading::HasDiffuseColors)
            diffuse[end] = ReadValue(numbers, Colors, diffuse_, Find(diffuse_sums_, split));
        if (shading.attributes & SLineShading::HasSpecularColors)
            specular[end] = ReadValue(numbers, Colors, specular_, Find(specular_sums_, split));
        for (std::size_t layer = 0; layer < layers; ++layer) {
            // Before as many came, nothing is expected of a layer.
            const bool has_sums = layer < texture_.list.size();
            const SSum neighbours = has_sums ? Find(texture_sums_[layer], split) : SSum();
            texture[layer][end] = ReadValue(numbers, TextureCoordinates, texture_, neighbours);
        }
    }
    if (shading.attributes & SLineShading::HasNormals) StoreNormals(line, normals);
    if (shading.attributes & SLineShading::HasDiffuseColors)
        StoreValues(lines_.line_diffuse_colors, diffuse_sums_, diffuse_, line, diffuse);
    if (shading.attributes & SLineShading::HasSpecularColors)
        StoreValues(lines_.line_specular_colors, specular_sums_, specular_, line, specular);
    for (std::size_t layer = 0; layer < layers; ++layer)
        StoreValues(lines_.line_texture_coordinates[layer], texture_sums_[layer], texture_, line, texture[layer]);
}

std::uint32_t CLineSetReader::ReadValue(CNumberDecoder& numbers, SContexts contexts, SValues& values,
                                        const SSum& neighbours)
{
    if (numbers.ReadU8(contexts.repetitions) == 0) {
        // Diffuse and specular colours share contexts, and those tell them from texture
        // coordinates here. Red and blue change places before the neighbours are added, since the
        // sums are already in the order of the list. Two lines with 0.25 each have the sum 0.5 and
        // the count 2, so 1.0 is added.
        Quadruple value = ReadDifference(numbers, contexts, values.scale, Quadruple{});
        // Colours stand in the file with blue first.
        if (contexts.repetitions == Colors.repetitions) std::swap(value[0], value[2]);
        // Not the mean, as one would think.
        for (std::size_t part = 0; part < value.size(); ++part)
            value[part] += neighbours.values[part] * float(neighbours.count);
        Reach(values.list, values.list.size(), values.declared) = value;
    }
    // "The last one again" makes no sense before the first.
    if (values.list.empty()) ThrowError(Error::InvalidFormat);
    return std::uint32_t(values.list.size() - 1);
}

/// A line may name a normal that comes with a later position.
void CLineSetReader::StoreNormals(std::uint32_t line, const std::array<std::uint64_t, 2>& normals)
{
    Reach(lines_.line_normals, line, declared_lines_) = {std::uint32_t(normals[0]), std::uint32_t(normals[1])};
    for (std::size_t end = 0; end < 2; ++end) {
        Vector& sum = Reach(normal_sums_, lines_.line_positions[line][end], declared_positions_);
        // A normal that hasn't come yet is a zero vector here and adds nothing. Growing the
        // normals leaves `sum` valid, as it belongs to another list.
        sum = sum + Reach(lines_.normals, normals[end], declared_normals_);
    }
}

void CLineSetReader::StoreValues(std::vector<Ends>& target, Sums& sums, const SValues& values, std::uint32_t line,
                                 const Ends& ends)
{
    // Lines whose shading lacks this kind leave zeros in the list, or make it end early. Ask the
    // shading before using an entry.
    Reach(target, line, declared_lines_) = ends;
    // Only the second end counts, the position being read; normals are summed at both ends.
    SSum& sum = Reach(sums, lines_.line_positions[line][1], declared_positions_);
    sum.values = sum.values + values.list[ends[1]];
    ++sum.count;
}

} // namespace QV::U3D
