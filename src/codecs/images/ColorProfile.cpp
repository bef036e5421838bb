#include "codecs/images/ColorProfile.h"

#include "codecs/images/InkTable.h"
#include "system/LibraryMessages.h"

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

CColorProfile::CColorProfile(void* handle) : handle_(handle), channels_(cmsChannelsOf(cmsGetColorSpace(handle)))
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
    return Adopt(new CColorProfile(handle));
}

ISmartPtr<CColorProfile> CColorProfile::CreateSRGB()
{
    const cmsHPROFILE handle = cmsCreate_sRGBProfileTHR(GetContext());
    if (!handle) ThrowError(Error::Library);
    return Adopt(new CColorProfile(handle));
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
    return handle ? Adopt(new CColorProfile(handle)) : nullptr;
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
    if (from.channels_ == 0 || to.channels_ == 0) return nullptr;
    if (!floating && to.is_srgb_ && cmsGetColorSpace(from.handle_) == cmsSigCmykData)
        if (std::unique_ptr<CInkTable> table = CInkTable::Create(from.handle_, to.handle_, intent))
            return Adopt(new CColorTransform(nullptr, std::move(table), true));
    const cmsHTRANSFORM handle = cmsCreateTransformTHR(
        GetContext(), from.handle_, GetFormat(from.handle_, from.channels_, floating), to.handle_,
        GetFormat(to.handle_, to.channels_, floating), cmsUInt32Number(intent) - 1, cmsFLAGS_BLACKPOINTCOMPENSATION);
    return handle ? Adopt(new CColorTransform(handle, nullptr, floating)) : nullptr;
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
    if (table_)
        table_->Convert(static_cast<const std::uint8_t*>(input), static_cast<std::uint8_t*>(output), pixels);
    else
        cmsDoTransform(handle_, input, output, pixels);
}

} // namespace QV::Encoders
