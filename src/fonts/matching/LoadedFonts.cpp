#include "fonts/matching/LoadedFonts.h"

#include "fonts/programs/FontFile.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/text/FontRequest.h"
#include "platform/Log.h"

#include <algorithm>

namespace QV::PDF {

constexpr std::uint32_t LastNormalWeight = 500;

class CLoadedFonts::CStack final : public CBaseMemObject {
public:
    std::vector<CLoadedFonts*> lists;
};

CLoadedFonts::CLoadedFonts(IDOMService& service) : service_(service)
{
    service.GetCache<CStack>().lists.push_back(this);
}

CLoadedFonts::~CLoadedFonts()
{
    std::erase(service_.GetCache<CStack>().lists, this);
}

bool CLoadedFonts::LoadFontProgram(const StreamPtr& data, std::uint32_t package_key)
{
    if (package_key) Log::WriteLine(2, "Can't load FontSub library");
    const ISmartPtr<IFontFile> program = CFontFile::Create(data);
    if (!program) return false;
    SFontOptions options;
    options.is_composite = true;
    options.embed = true;
    const ISmartPtr<IFontEx> font = service_.CreateFontFromProgram(program, options);
    if (!font) return false;
    std::vector<SFace>& faces = fonts_[program->GetName()];
    const SFace face{program->GetWeight() > LastNormalWeight, program->IsItalic(), font, program};
    std::erase_if(faces,
                  [&](const SFace& old) { return old.is_bold == face.is_bold && old.is_italic == face.is_italic; });
    faces.push_back(face);
    Log::WriteLine(4, "Load font from stream: ", program->GetName());
    return true;
}

const CLoadedFonts::SFace* CLoadedFonts::FindFace(IDOMService& service, const SFontChoice& wanted)
{
    const bool is_bold = GetWeight(wanted.style) > LastNormalWeight, is_italic = GetSlant(wanted.style);
    const auto& lists = service.GetCache<CStack>().lists;
    for (auto list = lists.rbegin(); list != lists.rend(); ++list) {
        const auto found = (*list)->fonts_.find(wanted.family);
        if (found == (*list)->fonts_.end()) continue;
        return &*std::ranges::min_element(found->second, {}, [&](const SFace& face) {
            return 2 * (face.is_italic != is_italic) + (face.is_bold != is_bold);
        });
    }
    return nullptr;
}

ISmartPtr<IFontEx> CLoadedFonts::Find(IDOMService& service, const SFontChoice& wanted)
{
    const SFace* face = FindFace(service, wanted);
    return face ? face->font : nullptr;
}

ISmartPtr<IFontFile> CLoadedFonts::FindProgram(IDOMService& service, const SFontChoice& wanted)
{
    const SFace* face = FindFace(service, wanted);
    return face ? face->program : nullptr;
}

} // namespace QV::PDF
