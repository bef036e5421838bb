#include "fonts/matching/StandardFonts.h"

#include "fonts/programs/Type1Cipher.h"
#include "platform/App.h"
#include "platform/Log.h"

namespace QV {

/// As it lies in the pack.
static StreamPtr OpenPackFontStream(std::u16string_view name)
{
    // Names come from documents: none may lead anywhere but to an entry of its own.
    if (name.find(u'/') != name.npos) return nullptr;
    const StreamPtr stream = CApp::Instance().OpenMainStorageStream(u"fonts/" + std::u16string(name) + u".pfb");
    if (!stream && CApp::Instance().IsStorageMissing(ResourcePack::Main))
        Log::WriteLine(4, "Std font stream is not available: ", name);
    return stream;
}

StreamPtr CApp::GetStdFontStream(std::u16string_view name)
{
    const StreamPtr stream = OpenPackFontStream(name);
    if (!stream) return nullptr;
    std::string open(stream->GetSize(), '\0');
    open.resize(stream->Read(open.data(), std::uint32_t(open.size())));
    const std::string font = MakeUsualType1(open);
    return CreateMemoryStream(font.data(), font.size());
}

ISmartPtr<IFontFile> OpenPackFont(std::u16string_view name, Type1Options options)
{
    const StreamPtr stream = OpenPackFontStream(name);
    if (!stream) return nullptr;
    options.is_open = true;
    const auto font = MakeRef<CType1Font>(stream, options);
    return font->IsValid() ? font : nullptr;
}

ISmartPtr<IFontFile> OpenStandardFont(std::u16string_view name)
{
    thread_local std::map<std::u16string, ISmartPtr<IFontFile>, std::less<>> fonts;
    if (const auto known = fonts.find(name); known != fonts.end()) return known->second;
    const ISmartPtr<IFontFile> font = OpenPackFont(name);
    if (font) fonts.emplace(name, font);
    return font;
}

} // namespace QV
