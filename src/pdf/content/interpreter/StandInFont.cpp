#include "pdf/content/interpreter/StandInFont.h"

#include "pdf/core/DOMService.h"

namespace QV::PDF::Content {

namespace {

class CStandInFont final : public CBaseMemObject {
public:
    IDictionary* dictionary = nullptr;
};

} // namespace

ISmartPtr<IFontEx> GetStandInFont(IDOMService& service)
{
    IDictionary*& font = service.GetCache<CStandInFont>().dictionary;
    if (!font) {
        CObjectStorage& storage = service.GetObjectStorage();
        font = storage.MakeDictionary();
        for (const auto& [key, value] :
             {std::pair("Type", "Font"), std::pair("Subtype", "Type1"), std::pair("BaseFont", "Times-Roman"),
              std::pair("Encoding", "WinAnsiEncoding")})
            font->Set(key, storage.MakeName(value));
    }
    return IFontEx::FromObject(font);
}

} // namespace QV::PDF::Content
