#include "fonts/matching/LoadedFonts.h"

#include "fonts/programs/FontFile.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/text/FontRequest.h"
#include "platform/Log.h"

namespace QV::PDF {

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
    fonts_[program->GetName()] = font;
    Log::WriteLine(4, "Load font from stream: ", program->GetName());
    return true;
}

ISmartPtr<IFontEx> CLoadedFonts::Find(IDOMService& service, std::u16string_view family)
{
    const auto& lists = service.GetCache<CStack>().lists;
    for (auto list = lists.rbegin(); list != lists.rend(); ++list)
        if (const auto found = (*list)->fonts_.find(family); found != (*list)->fonts_.end()) return found->second;
    return nullptr;
}

} // namespace QV::PDF
