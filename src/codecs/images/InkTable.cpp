#include "codecs/images/InkTable.h"

#include "base/ScreenCurve.h"

#include <lcms2_plugin.h>

#include <array>
#include <bit>
#include <cmath>

namespace QV::Encoders {

namespace {

constexpr float Delta = 6.0f / 29;
/// Three numbers for each mixture of inks. Profiles have some ten thousand mixtures.
constexpr std::uint32_t MostEntries = 3 << 20;

/// The table, and the curves in front of it and behind it.
struct ProfileParts {
    std::vector<const _cmsStageToneCurvesData*> before, behind;
    const _cmsStageCLutData* table = nullptr;
    /// 16-bit tables of old profiles end at 0xFF00.
    double scale = 1;
};

float Follow(const std::vector<const _cmsStageToneCurvesData*>& curves, std::size_t channel, float value)
{
    for (const _cmsStageToneCurvesData* set : curves) {
        value = cmsEvalToneCurveFloat(set->TheCurves[channel], value);
        // Not every curve leads to a number.
        value = value > 0 ? std::min(value, 1.0f) : 0;
    }
    return value;
}

bool FindParts(cmsHPROFILE profile, RenderingIntent intent, ProfileParts& parts)
{
    // Only the first is always there. The absolute intent uses the relative one's.
    const cmsTagSignature tags[] = {cmsSigAToB0Tag, cmsSigAToB1Tag, cmsSigAToB2Tag, cmsSigAToB1Tag};
    const cmsTagSignature exact_tags[] = {cmsSigDToB0Tag, cmsSigDToB1Tag, cmsSigDToB2Tag, cmsSigDToB3Tag};
    const std::size_t index = std::size_t(intent) - 1;
    if (cmsIsTag(profile, exact_tags[index])) return false;
    const cmsTagSignature tag = cmsIsTag(profile, tags[index]) ? tags[index] : cmsSigAToB0Tag;
    const auto* steps = static_cast<const cmsPipeline*>(cmsReadTag(profile, tag));
    if (!steps || cmsGetPCS(profile) != cmsSigLabData) return false;
    for (const cmsStage* step = cmsPipelineGetPtrToFirstStage(steps); step; step = cmsStageNext(step)) {
        const void* data = cmsStageData(step);
        if (cmsStageType(step) == cmsSigCurveSetElemType) {
            const auto* curves = static_cast<const _cmsStageToneCurvesData*>(data);
            if (curves->nCurves != (parts.table ? 3u : 4u)) return false;
            (parts.table ? parts.behind : parts.before).push_back(curves);
        } else if (cmsStageType(step) == cmsSigCLutElemType && !parts.table) {
            parts.table = static_cast<const _cmsStageCLutData*>(data);
        } else {
            return false;
        }
    }
    char type[4] = {};
    cmsReadRawTag(profile, tag, type, sizeof type);
    if (std::equal(type, type + 4, "mft2")) parts.scale = 65535.0 / 65280;
    const cmsInterpParams* grid = parts.table ? parts.table->Params : nullptr;
    return grid && !parts.table->HasFloatValues && parts.table->nEntries <= MostEntries && grid->nInputs == 4 &&
           grid->nOutputs == 3 && *std::min_element(grid->nSamples, grid->nSamples + 4) > 1;
}

/// What maps the light of the paper's black, or of its white, to that of the screen: factor and addend for X, Y and Z.
struct LightScale {
    double factor[3], addend[3];
};

LightScale GetLightScale(cmsHPROFILE profile, cmsHPROFILE screen, RenderingIntent intent)
{
    const cmsCIEXYZ& white = *cmsD50_XYZ();
    const double whites[3] = {white.X, white.Y, white.Z};
    if (intent == RenderingIntent::AbsoluteColorimetric) {
        const auto* tag = static_cast<const cmsCIEXYZ*>(cmsReadTag(profile, cmsSigMediaWhitePointTag));
        const cmsCIEXYZ& paper = tag ? *tag : white;
        return {{paper.X / white.X, paper.Y / white.Y, paper.Z / white.Z}, {}};
    }
    LightScale scale;
    cmsCIEXYZ from{}, to{};
    cmsDetectBlackPoint(&from, profile, cmsUInt32Number(intent) - 1, 0);
    cmsDetectDestinationBlackPoint(&to, screen, cmsUInt32Number(intent) - 1, 0);
    const double darkest[3] = {from.X, from.Y, from.Z}, shown[3] = {to.X, to.Y, to.Z};
    for (int index = 0; index < 3; ++index) {
        const double range = darkest[index] - whites[index];
        scale.factor[index] = (shown[index] - whites[index]) / range;
        scale.addend[index] = -whites[index] * (shown[index] - darkest[index]) / range;
    }
    return scale;
}

/// Bytes of the screen for even steps of light.
constexpr std::int32_t LightSteps = 8191;
const std::array<std::uint8_t, LightSteps + 1>& GetScreenCurve()
{
    static const std::array<std::uint8_t, LightSteps + 1> curve = [] {
        std::array<std::uint8_t, LightSteps + 1> bytes;
        for (std::int32_t step = 0; step <= LightSteps; ++step) {
            bytes[std::size_t(step)] = std::uint8_t(ToScreenValue(double(step) / LightSteps) * 255 + 0.5);
        }
        return bytes;
    }();
    return curve;
}

} // namespace

std::unique_ptr<CInkTable> CInkTable::Create(void* profile, void* screen, RenderingIntent intent)
{
    ProfileParts parts;
    if (!FindParts(profile, intent, parts)) return nullptr;
    auto made = std::make_unique<CInkTable>();
    const cmsInterpParams& grid = *parts.table->Params;
    std::uint32_t size = 1;
    for (std::size_t ink = 4; ink-- > 0; size *= grid.nSamples[ink]) {
        const std::uint32_t last = grid.nSamples[ink] - 1;
        for (int byte = 0; byte < 256; ++byte) {
            const float value = Follow(parts.before, ink, float(byte) / 255);
            const std::uint32_t node = std::min(std::uint32_t(value * float(last)), last - 1);
            const float share = value * float(last) - float(node);
            made->places_[ink][byte] = {std::uint64_t(std::bit_cast<std::uint32_t>(share)) << 32 | size, node * size};
        }
    }
    made->nodes_.resize(size);
    const cmsUInt16Number* entry = parts.table->Tab.T;
    for (Four& node : made->nodes_) {
        for (int index = 0; index < 3; ++index) node[index] = float(entry[index]) / 65535 * LabSteps;
        node[3] = 0;
        entry += 3;
    }
    constexpr double factors[3] = {100.0 / 116, 255.0 / 500, 255.0 / 200},
                     addends[3] = {16.0 / 116, -128.0 / 500, -128.0 / 200};
    for (std::size_t channel = 0; channel < 3; ++channel) {
        Root* const roots = made->roots_[channel];
        for (std::size_t step = 0; step <= LabSteps; ++step) {
            const double value = Follow(parts.behind, channel, float(step) / LabSteps) * parts.scale;
            roots[step] = {float(value * factors[channel] + addends[channel]), 0};
            if (step) roots[step - 1].rise = roots[step].start - roots[step - 1].start;
        }
    }

    constexpr double to_rgb[3][3] = {
        {3.1338561, -1.6168667, -0.4906146}, {-0.9787684, 1.9161415, 0.0334540}, {0.0719453, -0.2289914, 1.4052427}};
    const LightScale scale = GetLightScale(profile, screen, intent);
    const double whites[3] = {cmsD50_XYZ()->X, cmsD50_XYZ()->Y, cmsD50_XYZ()->Z};
    made->offset_ = Four{};
    for (int color = 0; color < 3; ++color)
        for (int index = 0; index < 3; ++index) {
            made->columns_[index][color] = float(to_rgb[color][index] * whites[index] * scale.factor[index]);
            made->offset_[color] += float(to_rgb[color][index] * scale.addend[index]);
        }
    for (Four& column : made->columns_) column[3] = 0;
    return made;
}

/// Between the corners of the tetrahedron around the last three inks, and so twice along the first.
inline CInkTable::Four CInkTable::Interpolate(const std::uint8_t* inks) const
{
    const Place& first = places_[0][inks[0]];
    std::uint32_t node = first.node;
    std::uint64_t steps[3];
    for (int index = 0; index < 3; ++index) {
        const Place& place = places_[index + 1][inks[index + 1]];
        node += place.node;
        steps[index] = place.step;
    }
    // Without branches, which nobody could foretell.
    const auto sort = [](std::uint64_t& a, std::uint64_t& b) {
        const std::uint64_t larger = std::max(a, b), smaller = std::min(a, b);
        a = larger, b = smaller;
    };
    sort(steps[0], steps[1]);
    sort(steps[1], steps[2]);
    sort(steps[0], steps[1]);
    const float shares[3] = {GetShare(steps[0]), GetShare(steps[1]), GetShare(steps[2])};
    const auto read = [&](const Four* corner) {
        Four sum = *corner * (1 - shares[0]);
        sum += *(corner += std::uint32_t(steps[0])) * (shares[0] - shares[1]);
        sum += *(corner += std::uint32_t(steps[1])) * (shares[1] - shares[2]);
        return sum + *(corner += std::uint32_t(steps[2])) * shares[2];
    };
    const Four near = read(nodes_.data() + node), far = read(nodes_.data() + node + std::uint32_t(first.step));
    return near + (far - near) * GetShare(first.step);
}

void CInkTable::Convert(const std::uint8_t* inks, std::uint8_t* rgb, std::uint32_t pixels) const
{
    const std::uint8_t* curve = GetScreenCurve().data();
    const Four zero{}, one = zero + 1;
    for (; pixels; --pixels, inks += 4, rgb += 3) {
        const Four lab = Interpolate(inks);
        const Ints step = __builtin_convertvector(lab, Ints);
        const Four share = lab - __builtin_convertvector(step, Four);
        const float x = roots_[1][step[1]].Get(share[1]), y = roots_[0][step[0]].Get(share[0]),
                    z = roots_[2][step[2]].Get(share[2]);
        const Four root{y + x, y, y - z, 0};
        const Four light = root > Delta ? root * root * root : (root - 4.0f / 29) * (3 * Delta * Delta);
        Four color = offset_ + columns_[0] * light[0] + columns_[1] * light[1] + columns_[2] * light[2];
        color = color > zero ? color : zero;
        color = color < one ? color : one;
        const Ints steps = __builtin_convertvector(color * float(LightSteps) + 0.5f, Ints);
        for (int index = 0; index < 3; ++index) rgb[index] = curve[steps[index]];
    }
}

} // namespace QV::Encoders
