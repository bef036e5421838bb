// Fonts that come with what is being imported, such as a print job.
#pragma once

#include "base/FontChoice.h"
#include "pdf/core/text/Font.h"

#include <map>

namespace QV::PDF {

class IDOMService;

/// While one lives, `IDOMService::CreateFont` searches its fonts first. They hold only the glyphs of the content that
/// brought them, so they are forgotten with it.
class CLoadedFonts {
public:
    explicit CLoadedFonts(IDOMService& service);
    ~CLoadedFonts();
    CLoadedFonts(const CLoadedFonts&) = delete;
    CLoadedFonts& operator=(const CLoadedFonts&) = delete;

    /// Makes a font of a program and embeds it. False for what is no font. A key other than 0 says that the program
    /// came as a package of glyphs, which others of that key add to: each is read as it is.
    bool LoadFontProgram(const StreamPtr& data, std::uint32_t package_key = 0);

    /// The font of that family whose style comes nearest, in the newest of a document's lists that has one; null when
    /// there is none.
    static ISmartPtr<IFontEx> Find(IDOMService& service, const SFontChoice& face);
    /// The program of that font as it came; the embedded one lacks what only print jobs know.
    static ISmartPtr<IFontFile> FindProgram(IDOMService& service, const SFontChoice& face);

private:
    class CStack;

    IDOMService& service_;
    struct SFace {
        bool is_bold = false, is_italic = false;
        ISmartPtr<IFontEx> font;
        ISmartPtr<IFontFile> program;
    };
    static const SFace* FindFace(IDOMService& service, const SFontChoice& wanted);

    std::map<std::u16string, std::vector<SFace>> fonts_;
};

} // namespace QV::PDF
