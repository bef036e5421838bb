#include "codecs/images/ColorProfile.h"

#include "base/Digest.h"
#include "codecs/images/InkTable.h"
#include "system/LibraryMessages.h"

#include <array>
#include <numeric>
#include <tuple>

#include <lcms2.h>

namespace QV::Encoders {

/// Of our own, since the host may use the library, too: its messages are its business. Lives as long as the process.
static cmsContext GetContext()
{
    static const cmsContext context = [] {
        const cmsContext made = cmsCreateContext(nullptr, nullptr);
        const auto report = [](cmsContext, cmsUInt32Number, const char* message) {
            ReportLibraryMessage("Little CMS", message);
        };
        if (made) cmsSetLogErrorHandlerTHR(made, report);
        return made;
    }();
    return context;
}

/// Files bring the screen space along under several names. Its own description tells, since conversions are not exact.
static bool IsDescribedAsSRGB(cmsHPROFILE profile)
{
    char text[128] = {};
    cmsGetProfileInfoASCII(profile, cmsInfoDescription, "en", "US", text, sizeof text);
    return std::string_view(text).starts_with("sRGB");
}

CColorProfile::CColorProfile(void* handle, std::string digest)
    : handle_(handle),
      digest_(std::move(digest)),
      channels_(cmsChannelsOf(cmsGetColorSpace(handle)))
{
    is_srgb_ = cmsGetColorSpace(handle) == cmsSigRgbData && IsDescribedAsSRGB(handle);
}

CColorProfile::~CColorProfile()
{
    cmsCloseProfile(handle_);
}

ISmartPtr<CColorProfile> CColorProfile::Create(std::span<const std::uint8_t> data)
{
    if (data.size() > 64 << 20) return nullptr;
    const cmsHPROFILE handle = cmsOpenProfileFromMemTHR(GetContext(), data.data(), cmsUInt32Number(data.size()));
    if (!handle) return nullptr;
    return Adopt(new CColorProfile(handle, GetDigest({reinterpret_cast<const char*>(data.data()), data.size()})));
}

ISmartPtr<CColorProfile> CColorProfile::GetSRGB()
{
    thread_local const ISmartPtr<CColorProfile> screen = [] {
        const cmsHPROFILE handle = cmsCreate_sRGBProfileTHR(GetContext());
        if (!handle) ThrowError(Error::Library);
        return Adopt(new CColorProfile(handle, "sRGB"));
    }();
    return screen;
}

std::string CColorProfile::WriteVersion2() const
{
    using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;
    const Profile old(cmsCreateProfilePlaceholder(GetContext()), cmsCloseProfile);
    if (!old || !cmsIsMatrixShaper(handle_)) return {};
    cmsSetProfileVersion(old.get(), 2.1);
    cmsSetDeviceClass(old.get(), cmsGetDeviceClass(handle_));
    cmsSetColorSpace(old.get(), cmsGetColorSpace(handle_));
    cmsSetPCS(old.get(), cmsGetPCS(handle_));
    cmsSetHeaderRenderingIntent(old.get(), cmsGetHeaderRenderingIntent(handle_));
    for (const cmsTagSignature tag : {cmsSigProfileDescriptionTag, cmsSigCopyrightTag, cmsSigMediaWhitePointTag,
                                      cmsSigRedColorantTag, cmsSigGreenColorantTag, cmsSigBlueColorantTag,
                                      cmsSigRedTRCTag, cmsSigGreenTRCTag, cmsSigBlueTRCTag, cmsSigGrayTRCTag}) {
        const void* value = cmsReadTag(handle_, tag);
        if (value && !cmsWriteTag(old.get(), tag, value)) return {};
    }
    cmsUInt32Number size = 0;
    if (!cmsSaveProfileToMem(old.get(), nullptr, &size)) return {};
    std::string data(size, '\0');
    return cmsSaveProfileToMem(old.get(), data.data(), &size) ? data : std::string();
}

static cmsCIExyY GetChromaticity(std::span<const float> xyz)
{
    const double sum = double(xyz[0]) + xyz[1] + xyz[2];
    return sum > 0 ? cmsCIExyY{xyz[0] / sum, xyz[1] / sum, xyz[1]} : cmsCIExyY{};
}

ISmartPtr<CColorProfile> CColorProfile::CreateCalibrated(std::span<const float> values)
{
    if (values.size() != 4 && values.size() != 7 && values.size() != 15) return nullptr;
    const cmsCIExyY white = GetChromaticity(values.first(3));
    if (!(white.Y > 0)) return nullptr;
    using Curve = std::unique_ptr<cmsToneCurve, void (*)(cmsToneCurve*)>;
    const auto make_curve = [](float gamma) { return Curve(cmsBuildGamma(GetContext(), gamma), cmsFreeToneCurve); };
    cmsHPROFILE handle = nullptr;
    if (values.size() == 4) {
        handle = cmsCreateGrayProfileTHR(GetContext(), &white, make_curve(values[3]).get());
    } else if (values.size() == 7) {
        handle = cmsCreateLab4ProfileTHR(GetContext(), &white);
    } else {
        const cmsCIExyYTRIPLE primaries{GetChromaticity(values.subspan(3, 3)), GetChromaticity(values.subspan(6, 3)),
                                        GetChromaticity(values.subspan(9, 3))};
        const Curve curves[] = {make_curve(values[12]), make_curve(values[13]), make_curve(values[14])};
        cmsToneCurve* const pointers[] = {curves[0].get(), curves[1].get(), curves[2].get()};
        handle = cmsCreateRGBProfileTHR(GetContext(), &white, &primaries, pointers);
    }
    const std::string_view bytes(reinterpret_cast<const char*>(values.data()), values.size_bytes());
    return handle ? Adopt(new CColorProfile(handle, "calibrated" + GetDigest(bytes))) : nullptr;
}

bool CColorProfile::IsInkSpace() const
{
    const cmsColorSpaceSignature space = cmsGetColorSpace(handle_);
    return space == cmsSigCmykData || space == cmsSigCmyData || channels_ > 4;
}

bool CColorProfile::IsLab() const
{
    return cmsGetColorSpace(handle_) == cmsSigLabData;
}

static cmsUInt32Number GetFormat(cmsHPROFILE profile, std::uint32_t channels, bool floating)
{
    const int space = _cmsLCMScolorSpace(cmsGetColorSpace(profile));
    return COLORSPACE_SH(cmsUInt32Number(space)) | CHANNELS_SH(channels) |
           (floating ? FLOAT_SH(1) | BYTES_SH(4) : BYTES_SH(1));
}

ISmartPtr<CColorTransform> CColorTransform::Create(const CColorProfile& from, const CColorProfile& to,
                                                   RenderingIntent intent, bool floating)
{
    // To make one takes longer than to convert a small picture, and those of a document mostly have the same profile.
    struct SKnown {
        std::tuple<std::string, std::string, RenderingIntent, bool> key;
        ISmartPtr<CColorTransform> transform;
    };
    thread_local std::array<SKnown, 4> known;
    thread_local std::size_t next = 0;
    std::tuple key(from.digest_, to.digest_, intent, floating);
    const auto found = std::ranges::find(known, key, &SKnown::key);
    if (found != known.end()) return found->transform;
    const ISmartPtr<CColorTransform> made = Make(from, to, intent, floating);
    if (made) known[next++ % known.size()] = {std::move(key), made};
    return made;
}

ISmartPtr<CColorTransform> CColorTransform::Make(const CColorProfile& from, const CColorProfile& to,
                                                 RenderingIntent intent, bool floating)
{
    if (from.channels_ == 0 || to.channels_ == 0) return nullptr;
    if (!floating && to.is_srgb_ && cmsGetColorSpace(from.handle_) == cmsSigCmykData)
        if (std::unique_ptr<CInkTable> table = CInkTable::Create(from.handle_, to.handle_, intent))
            return Adopt(new CColorTransform(nullptr, std::move(table), true));
    const cmsHTRANSFORM handle = cmsCreateTransformTHR(
        GetContext(), from.handle_, GetFormat(from.handle_, from.channels_, floating), to.handle_,
        GetFormat(to.handle_, to.channels_, floating), cmsUInt32Number(intent) - 1, cmsFLAGS_BLACKPOINTCOMPENSATION);
    if (!handle) return nullptr;
    const ISmartPtr<CColorTransform> made = Adopt(new CColorTransform(handle, nullptr, floating));
    if (floating || from.channels_ != 1 || to.channels_ != 3) return made;
    std::array<std::uint8_t, 256> all;
    std::iota(all.begin(), all.end(), std::uint8_t(0));
    std::vector<std::uint8_t> greys(3 * all.size());
    made->Convert(all.data(), greys.data(), std::uint32_t(all.size()));
    made->greys_ = std::move(greys);
    return made;
}

CColorTransform::CColorTransform(void* handle, std::unique_ptr<CInkTable> table, bool is_exact)
    : handle_(handle),
      table_(std::move(table)),
      is_exact_(is_exact)
{}

CColorTransform::~CColorTransform()
{
    if (handle_) cmsDeleteTransform(handle_);
}

void CColorTransform::Convert(const void* input, void* output, std::uint32_t pixels) const
{
    const auto* samples = static_cast<const std::uint8_t*>(input);
    auto* rgb = static_cast<std::uint8_t*>(output);
    if (table_)
        table_->Convert(samples, rgb, pixels);
    else if (!greys_.empty())
        for (; pixels; --pixels, rgb += 3) std::copy_n(greys_.data() + 3 * *samples++, 3, rgb);
    else
        cmsDoTransform(handle_, input, output, pixels);
}

} // namespace QV::Encoders
