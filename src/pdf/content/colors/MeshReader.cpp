#include "pdf/content/colors/MeshReader.h"

#include "base/Numbers.h"
#include "pdf/content/colors/Function.h"
#include "platform/streams/BitStreams.h"

namespace QV::PDF {

namespace {

using Numbers = std::array<float, MostComponents>;

class CMeshReader {
public:
    CMeshReader(IStreamObject& shading, std::uint32_t numbers, IMeshReceiver& receiver)
        : shading_(shading),
          receiver_(receiver),
          count_(std::min<std::uint32_t>(numbers, MostComponents)),
          coordinate_bits_(GetBits("BitsPerCoordinate")),
          component_bits_(GetBits("BitsPerComponent")),
          flag_bits_(GetBits("BitsPerFlag")),
          decode_(ReadNumbers(shading.GetArray("Decode"))),
          bytes_(shading.GetDecodedData(), 0),
          bits_(bytes_)
    {}

    void Read()
    {
        if (!coordinate_bits_ || !component_bits_ || decode_.size() < 4 + 2 * count_) return;
        switch (std::int32_t(shading_.GetNumber("ShadingType", 0))) {
        case 4: return ReadTriangles();
        case 5: return ReadLattice();
        case 6: return ReadPatches(12);
        case 7: return ReadPatches(16);
        }
    }

private:
    unsigned GetBits(std::string_view key) const { return unsigned(std::clamp(shading_.GetNumber(key, 0), 0.0, 32.0)); }
    double ReadNumber(unsigned bits, std::size_t pair)
    {
        const std::uint32_t value = bits_.ReadBits(bits);
        const double low = decode_[2 * pair], high = decode_[2 * pair + 1];
        return low + (high - low) * value / double((std::uint64_t(1) << bits) - 1);
    }
    /// Whether so much is left, from a whole byte on.
    bool HasData(std::size_t points, std::size_t colors, unsigned flag_bits)
    {
        const std::uint64_t bits = flag_bits + 2 * points * coordinate_bits_ + colors * count_ * component_bits_;
        return bytes_.GetPosition() + (bits + 7) / 8 <= bytes_.GetStreamSize();
    }
    qv_point ReadPoint()
    {
        const double x = ReadNumber(coordinate_bits_, 0);
        return {x, ReadNumber(coordinate_bits_, 1)};
    }
    void ReadColor(Numbers& numbers)
    {
        for (std::uint32_t index = 0; index < count_; ++index)
            numbers[index] = float(ReadNumber(component_bits_, 2 + index));
    }
    MeshVertex ReadVertex()
    {
        MeshVertex vertex;
        vertex.place = ReadPoint();
        ReadColor(vertex.numbers);
        bits_.AlignToByte();
        return vertex;
    }

    void ReadTriangles()
    {
        MeshVertex a, b, c;
        bool has_triangle = false;
        const auto read = [&](MeshVertex& vertex) {
            if (!HasData(1, 1, flag_bits_)) return 0u;
            const std::uint32_t flag = bits_.ReadBits(flag_bits_) & 3;
            vertex = ReadVertex();
            return flag + 1;
        };
        MeshVertex next;
        while (const std::uint32_t flag = read(next)) {
            if (flag == 1 || !has_triangle) {
                a = next;
                if (!read(b) || !read(c)) return;
                has_triangle = true;
            } else {
                // On the side between the last two points, or between the first and the last.
                if (flag == 2) a = b;
                b = c;
                c = next;
            }
            receiver_.AddTriangle(a, b, c);
        }
    }

    void ReadLattice()
    {
        constexpr std::uint32_t most = 1 << 20;
        const std::uint32_t width = ClampTo<std::uint32_t>(shading_.GetNumber("VerticesPerRow", 0));
        if (width < 2 || width > most) return;
        std::vector<MeshVertex> last, row;
        for (;; last.swap(row)) {
            row.clear();
            for (; row.size() < width; row.push_back(ReadVertex()))
                if (!HasData(1, 1, 0)) return;
            for (std::size_t index = 1; index < last.size(); ++index) {
                receiver_.AddTriangle(last[index - 1], last[index], row[index - 1]);
                receiver_.AddTriangle(last[index], row[index - 1], row[index]);
            }
        }
    }

    /// The first 12 points run round the edge, from corner to corner; four more may lie inside.
    void ReadPatches(std::size_t count)
    {
        qv_point points[16];
        Numbers colors[4] = {};
        bool has_patch = false;
        while (HasData(count - 4, 2, flag_bits_)) {
            const std::uint32_t flag = bits_.ReadBits(flag_bits_) & 3;
            const std::size_t side = has_patch ? flag : 0;
            if (side) {
                // The patch before shares this side with it.
                const std::array edge{points[3 * side], points[3 * side + 1], points[3 * side + 2],
                                      points[(3 * side + 3) % 12]};
                const std::array ends{colors[side], colors[(side + 1) % 4]};
                std::copy(edge.begin(), edge.end(), points);
                std::copy(ends.begin(), ends.end(), colors);
            }
            for (std::size_t index = side ? 4 : 0; index < count; ++index) points[index] = ReadPoint();
            for (std::size_t index = side ? 2 : 0; index < 4; ++index) ReadColor(colors[index]);
            bits_.AlignToByte();
            has_patch = true;
            receiver_.AddPatch(MakePatch(points, count == 16, colors));
        }
    }

    static MeshPatch MakePatch(const qv_point (&points)[16], bool has_inner_points, const Numbers (&colors)[4])
    {
        static constexpr std::pair<int, int> places[16] = {{0, 0}, {0, 1}, {0, 2}, {0, 3}, {1, 3}, {2, 3},
                                                           {3, 3}, {3, 2}, {3, 1}, {3, 0}, {2, 0}, {1, 0},
                                                           {1, 1}, {1, 2}, {2, 2}, {2, 1}};
        MeshPatch patch;
        for (std::size_t index = 0; index < 16; ++index)
            patch.points[places[index].first][places[index].second] = points[index];
        std::copy(std::begin(colors), std::end(colors), patch.corners);
        if (has_inner_points) return patch;
        // Where they would lie so that the edges alone shape the surface. `near` is the corner next to the point.
        const auto p = [&](int i, int j) { return patch.points[i][j]; };
        const auto inner = [&](int i, int j) {
            const int near_i = i == 1 ? 0 : 3, near_j = j == 1 ? 0 : 3, far_i = 3 - near_i, far_j = 3 - near_j;
            const auto mix = [&](auto get) {
                return (-4 * get(p(near_i, near_j)) + 6 * (get(p(near_i, j)) + get(p(i, near_j))) -
                        2 * (get(p(near_i, far_j)) + get(p(far_i, near_j))) +
                        3 * (get(p(far_i, j)) + get(p(i, far_j))) - get(p(far_i, far_j))) /
                       9;
            };
            return qv_point(mix([](const qv_point& q) { return q.x; }), mix([](const qv_point& q) { return q.y; }));
        };
        for (const int i : {1, 2})
            for (const int j : {1, 2}) patch.points[i][j] = inner(i, j);
        return patch;
    }

    IStreamObject& shading_;
    IMeshReceiver& receiver_;
    std::uint32_t count_;
    unsigned coordinate_bits_, component_bits_, flag_bits_;
    FunctionNumbers decode_;
    CStreamIterator bytes_;
    CBitReader bits_;
};

} // namespace

void ReadMesh(IStreamObject& shading, std::uint32_t numbers, IMeshReceiver& receiver)
{
    CMeshReader(shading, numbers, receiver).Read();
}

} // namespace QV::PDF
