#include "codecs/images/ColorQuantizer.h"

#include "base/Exception.h"
#include "codecs/images/Samples.h"

#include <array>
#include <limits>

namespace QV::Encoders {

namespace {

struct Color {
    std::int32_t red, green, blue;
};

/// The cube of colours in cells of 4 × 4 × 8 values.
constexpr int Reds = 64, Greens = 64, Blues = 32;

constexpr std::size_t GetCell(int red, int green, int blue)
{
    return std::size_t((red * Greens + green) * Blues + blue);
}

struct Box {
    int low[3] = {0, 0, 0};
    int high[3] = {Reds - 1, Greens - 1, Blues - 1};
    std::int64_t volume = 0;
    std::int64_t population = 0;
};

class CColorQuantizer {
public:
    explicit CColorQuantizer(std::uint32_t budget)
        : budget_(budget),
          cells_(std::size_t(Reds) * Greens * Blues),
          sums_(cells_.size())
    {
        if (budget < 1 || budget > 256) ThrowError(Error::InvalidParam);
    }

    void Count(std::uint8_t red, std::uint8_t green, std::uint8_t blue)
    {
        const std::size_t cell = GetCell(red >> 2, green >> 2, blue >> 3);
        ++cells_[cell];
        sums_[cell][0] += red;
        sums_[cell][1] += green;
        sums_[cell][2] += blue;
    }
    /// Once all pixels are counted.
    void ChooseColors()
    {
        std::vector<Box> boxes(1);
        Shrink(boxes[0]);
        while (boxes.size() < budget_ && Split(boxes)) {
        }
        for (const Box& box : boxes) colors_.push_back(GetMean(box));
        // From here on a cell holds the number of its nearest colour + 1, once that was looked up.
        std::fill(cells_.begin(), cells_.end(), 0);
    }
    std::uint8_t Find(int red, int green, int blue)
    {
        const int cell[3] = {red >> 2, green >> 2, blue >> 3};
        std::uint32_t& known = cells_[GetCell(cell[0], cell[1], cell[2])];
        if (!known) FillAround(cell);
        return std::uint8_t(known - 1);
    }
    const std::vector<Color>& GetColors() const { return colors_; }

    void WritePalette(bool grey, std::uint8_t* palette) const
    {
        for (const Color& color : colors_) {
            if (grey) {
                *palette++ = std::uint8_t(color.red);
                continue;
            }
            palette[0] = std::uint8_t(color.blue);
            palette[1] = std::uint8_t(color.green);
            palette[2] = std::uint8_t(color.red);
            palette += 4;
        }
    }

private:
    template<class Visit>
    void ForEachCell(const Box& box, Visit visit) const
    {
        for (int red = box.low[0]; red <= box.high[0]; ++red)
            for (int green = box.low[1]; green <= box.high[1]; ++green)
                for (int blue = box.low[2]; blue <= box.high[2]; ++blue)
                    if (const std::uint32_t count = cells_[GetCell(red, green, blue)]) visit(red, green, blue, count);
    }

    void Shrink(Box& box) const
    {
        Box tight{{Reds, Greens, Blues}, {0, 0, 0}, 0, 0};
        ForEachCell(box, [&](int red, int green, int blue, std::uint32_t) {
            const int cell[3] = {red, green, blue};
            for (int axis = 0; axis < 3; ++axis) {
                tight.low[axis] = std::min(tight.low[axis], cell[axis]);
                tight.high[axis] = std::max(tight.high[axis], cell[axis]);
            }
            ++tight.population;
        });
        if (tight.population) {
            for (int axis = 0; axis < 3; ++axis) {
                const std::int64_t length = GetLength(tight, axis);
                tight.volume += length * length;
            }
        }
        box = tight;
    }
    /// The eye tells greens apart best.
    static std::int64_t GetLength(const Box& box, int axis)
    {
        return std::int64_t(box.high[axis] - box.low[axis]) * (axis == 1 ? 12 : 8);
    }

    bool Split(std::vector<Box>& boxes) const
    {
        const bool by_population = boxes.size() * 2 <= budget_;
        Box* chosen = nullptr;
        for (Box& box : boxes) {
            if (box.volume == 0) continue;
            const auto size = [&](const Box& candidate) {
                return by_population ? candidate.population : candidate.volume;
            };
            if (!chosen || size(box) > size(*chosen)) chosen = &box;
        }
        if (!chosen) return false;
        int axis = 1;
        if (GetLength(*chosen, 0) > GetLength(*chosen, axis)) axis = 0;
        if (GetLength(*chosen, 2) > GetLength(*chosen, axis)) axis = 2;
        Box rest = *chosen;
        const int middle = (chosen->low[axis] + chosen->high[axis]) / 2;
        chosen->high[axis] = middle;
        rest.low[axis] = middle + 1;
        Shrink(*chosen);
        Shrink(rest);
        boxes.push_back(rest);
        return true;
    }

    Color GetMean(const Box& box) const
    {
        // Of the pixels themselves, so that a picture with few colours keeps them.
        std::uint64_t total = 0, sums[3] = {};
        ForEachCell(box, [&](int red, int green, int blue, std::uint32_t count) {
            total += count;
            for (std::size_t channel = 0; channel < 3; ++channel)
                sums[channel] += sums_[GetCell(red, green, blue)][channel];
        });
        if (total == 0) return {};
        const auto mean = [&](std::uint64_t sum) { return std::int32_t((sum + total / 2) / total); };
        return {mean(sums[0]), mean(sums[1]), mean(sums[2])};
    }

    static std::int32_t GetDistance(const Color& color, const Color& point)
    {
        const std::int32_t red = 2 * (color.red - point.red), green = 3 * (color.green - point.green),
                           blue = color.blue - point.blue;
        return red * red + green * green + blue * blue;
    }

    /// Colours that can be the nearest one somewhere in a block of cells; few of all that there are.
    std::vector<std::uint32_t> FindCandidates(const Color& low, const Color& high) const
    {
        std::vector<std::int32_t> nearest(colors_.size());
        std::int32_t reach = std::numeric_limits<std::int32_t>::max();
        for (std::size_t index = 0; index < colors_.size(); ++index) {
            const Color& color = colors_[index];
            const Color near = {std::clamp(color.red, low.red, high.red),
                                std::clamp(color.green, low.green, high.green),
                                std::clamp(color.blue, low.blue, high.blue)};
            const auto farther = [](std::int32_t value, std::int32_t from, std::int32_t to) {
                return value <= (from + to) / 2 ? to : from;
            };
            const Color far = {farther(color.red, low.red, high.red), farther(color.green, low.green, high.green),
                               farther(color.blue, low.blue, high.blue)};
            nearest[index] = GetDistance(color, near);
            reach = std::min(reach, GetDistance(color, far));
        }
        std::vector<std::uint32_t> candidates;
        for (std::uint32_t index = 0; index < colors_.size(); ++index)
            if (nearest[index] <= reach) candidates.push_back(index);
        return candidates;
    }

    /// Looks up the nearest colours of a whole block of 8 × 8 × 4 cells at once.
    void FillAround(const int (&cell)[3])
    {
        const int first[3] = {cell[0] & ~7, cell[1] & ~7, cell[2] & ~3};
        const auto center = [](int red, int green, int blue) {
            return Color{red * 4 + 2, green * 4 + 2, blue * 8 + 4};
        };
        const std::vector<std::uint32_t> candidates =
            FindCandidates(center(first[0], first[1], first[2]), center(first[0] + 7, first[1] + 7, first[2] + 3));
        for (int red = first[0]; red < first[0] + 8; ++red)
            for (int green = first[1]; green < first[1] + 8; ++green)
                for (int blue = first[2]; blue < first[2] + 4; ++blue) {
                    std::int32_t least = std::numeric_limits<std::int32_t>::max();
                    for (const std::uint32_t index : candidates) {
                        const std::int32_t distance = GetDistance(colors_[index], center(red, green, blue));
                        if (distance >= least) continue;
                        least = distance;
                        cells_[GetCell(red, green, blue)] = index + 1;
                    }
                }
    }

    std::uint32_t budget_;
    std::vector<std::uint32_t> cells_;
    std::vector<std::array<std::uint64_t, 3>> sums_;
    std::vector<Color> colors_;
};

/// Spreads what each pixel is off over its neighbours, rows alternately in both directions.
class CDithering {
public:
    CDithering(CColorQuantizer& quantizer, const QuantizedPixels& source)
        : quantizer_(quantizer),
          source_(source),
          step_(source.has_fourth_byte ? 4 : 3),
          here_((source.width + 2) * 3),
          below_((source.width + 2) * 3)
    {}

    void MapRow(std::uint32_t y, std::uint8_t* indices)
    {
        const std::int32_t width = std::int32_t(source_.width);
        const std::int32_t ahead = y % 2 ? -1 : 1;
        const std::uint8_t* row = source_.pixels + std::size_t(y) * source_.width * step_;
        std::fill(below_.begin(), below_.end(), 0);
        for (std::int32_t x = ahead > 0 ? 0 : width - 1; x >= 0 && x < width; x += ahead) {
            std::int32_t wanted[3];
            for (int channel = 0; channel < 3; ++channel)
                wanted[channel] = std::clamp(
                    row[std::size_t(x) * step_ + std::size_t(channel)] + Soften(At(here_, x, channel)), 0, 255);
            const std::uint8_t index = quantizer_.Find(wanted[0], wanted[1], wanted[2]);
            indices[x] = index;
            const Color& color = quantizer_.GetColors()[index];
            const std::int32_t got[3] = {color.red, color.green, color.blue};
            for (int channel = 0; channel < 3; ++channel) {
                const std::int32_t error = wanted[channel] - got[channel];
                const std::int32_t next = error * 7 / 16, behind = error * 3 / 16, under = error * 5 / 16;
                At(here_, x + ahead, channel) += next;
                At(below_, x - ahead, channel) += behind;
                At(below_, x, channel) += under;
                At(below_, x + ahead, channel) += error - next - behind - under;
            }
        }
        here_.swap(below_);
    }

private:
    static std::int32_t& At(std::vector<std::int32_t>& errors, std::int32_t x, int channel)
    {
        return errors[std::size_t(x + 1) * 3 + std::size_t(channel)];
    }
    /// Large errors would draw streaks.
    static std::int32_t Soften(std::int32_t error)
    {
        const std::int32_t size = std::abs(error);
        const std::int32_t limited = size < 16 ? size : size < 48 ? 16 + (size - 16) / 2 : 32;
        return error < 0 ? -limited : limited;
    }

    CColorQuantizer& quantizer_;
    const QuantizedPixels& source_;
    std::size_t step_;
    std::vector<std::int32_t> here_, below_;
};

} // namespace

std::uint32_t QuantizeRGB(const QuantizedPixels& source, std::uint32_t budget, bool dither, bool grey,
                          std::uint8_t* indices, std::uint8_t* palette)
{
    CColorQuantizer quantizer(budget);
    const std::size_t count = std::size_t(source.width) * source.height;
    if (count == 0) return 0;
    const std::size_t step = source.has_fourth_byte ? 4 : 3;
    const std::uint8_t* const end = source.pixels + count * step;
    for (const std::uint8_t* pixel = source.pixels; pixel != end; pixel += step)
        quantizer.Count(pixel[0], pixel[1], pixel[2]);
    quantizer.ChooseColors();
    quantizer.WritePalette(grey, palette);
    if (dither) {
        CDithering dithering(quantizer, source);
        for (std::uint32_t y = 0; y < source.height; ++y, indices += source.width) dithering.MapRow(y, indices);
    } else {
        for (const std::uint8_t* pixel = source.pixels; pixel != end; pixel += step)
            *indices++ = quantizer.Find(pixel[0], pixel[1], pixel[2]);
    }
    return std::uint32_t(quantizer.GetColors().size());
}

// In full, unlike errors of colours: between black and white they are all that makes a grey.
void CDotDithering::MapRow(std::vector<std::uint8_t>& greys)
{
    const std::ptrdiff_t ahead = is_leftward_ ? -1 : 1, width = std::ptrdiff_t(greys.size());
    std::fill(below_.begin(), below_.end(), 0);
    for (std::ptrdiff_t x = is_leftward_ ? width - 1 : 0; x >= 0 && x < width; x += ahead) {
        std::int32_t* const here = here_.data() + x + 1;
        std::int32_t* const below = below_.data() + x + 1;
        const std::int32_t wanted = greys[std::size_t(x)] + *here;
        const bool is_white = wanted >= 128;
        greys[std::size_t(x)] = is_white;
        const std::int32_t error = wanted - (is_white ? 255 : 0);
        const std::int32_t next = error * 7 / 16, behind = error * 3 / 16, under = error * 5 / 16;
        here[ahead] += next;
        below[-ahead] += behind;
        below[0] += under;
        below[ahead] += error - next - behind - under;
    }
    here_.swap(below_);
    is_leftward_ = !is_leftward_;
}

std::uint32_t QuantizeIndexed(const QuantizedRows& source, std::uint32_t target_bits, bool grey,
                              std::uint8_t* target_rows, std::uint8_t* palette)
{
    CColorQuantizer quantizer(1u << target_bits);
    if (source.width == 0 || source.height == 0) return 0;
    // Entries count as often as pixels use them.
    const std::size_t entry_size = grey ? 1 : 4, entries = source.palette.size() / entry_size;
    const auto color = [&](std::size_t value) {
        if (entries == 0) return Color{};
        const std::uint8_t* entry = source.palette.data() + std::min(value, entries - 1) * entry_size;
        return grey ? Color{entry[0], entry[0], entry[0]} : Color{entry[2], entry[1], entry[0]};
    };
    const std::size_t stride = (std::size_t(source.width) * source.bits + 7) / 8;
    const std::size_t target_stride = (std::size_t(source.width) * target_bits + 7) / 8;
    std::vector<std::uint8_t> samples(source.width);
    const auto read = [&](std::uint32_t y) {
        Graphics::UnpackSamples(source.rows + y * stride, 0, source.width, source.bits, samples.data());
    };
    for (std::uint32_t y = 0; y < source.height; ++y) {
        read(y);
        for (const std::uint8_t sample : samples) {
            const Color counted = color(sample);
            quantizer.Count(std::uint8_t(counted.red), std::uint8_t(counted.green), std::uint8_t(counted.blue));
        }
    }
    quantizer.ChooseColors();
    quantizer.WritePalette(grey, palette);
    std::uint8_t nearest[256];
    for (std::size_t value = 0; value < 256; ++value) {
        const Color wanted = color(value);
        nearest[value] = quantizer.Find(wanted.red, wanted.green, wanted.blue);
    }
    for (std::uint32_t y = 0; y < source.height; ++y) {
        read(y);
        for (std::uint8_t& sample : samples) sample = nearest[sample];
        Graphics::PackSamples(samples.data(), samples.size(), target_bits, target_rows + y * target_stride);
    }
    return std::uint32_t(quantizer.GetColors().size());
}

} // namespace QV::Encoders
