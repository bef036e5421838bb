#include "fonts/matching/StandardFonts.h"

#include "fonts/programs/Type1Font.h"
#include "platform/App.h"

namespace QV {

ISmartPtr<IFontFile> OpenStandardFont(std::u16string_view name)
{
    thread_local std::map<std::u16string, ISmartPtr<IFontFile>, std::less<>> fonts;
    if (const auto known = fonts.find(name); known != fonts.end()) return known->second;
    const StreamPtr stream = CApp::Instance().GetStdFontStream(name);
    if (!stream) return nullptr;
    const auto font = MakeRef<CType1Font>(stream);
    if (!font->IsValid()) return nullptr;
    fonts.emplace(name, font);
    return font;
}

} // namespace QV
