#include "fonts/objects/FileFonts.h"

#include "pdf/core/text/FontRequest.h"

#include <map>

namespace QV::PDF {

namespace {

/// One program for each font file: by this the document knows its fonts again.
class CFontFiles final : public CBaseMemObject {
public:
    const ISmartPtr<IFontFile>& Get(const ISmartPtr<IFontFile>& program)
    {
        return programs_.try_emplace(program->GetDigest(), program).first->second;
    }

private:
    std::map<std::string, ISmartPtr<IFontFile>> programs_;
};

} // namespace

ISmartPtr<IFontEx> CreateFileFont(IDOMService& document, const ISmartPtr<IFontFile>& program, bool is_vertical)
{
    SFontOptions options;
    options.is_composite = options.is_deferred = options.use_cache = true;
    options.is_vertical = is_vertical;
    return document.CreateFontFromProgram(document.GetCache<CFontFiles>().Get(program), options);
}

} // namespace QV::PDF
