#include "EntryCheck.h"

#include "base/Unicode.h"
#include "codecs/images/ColorProfile.h"
#include "fonts/encodings/CMap.h"
#include "fonts/encodings/UnicodeMap.h"
#include "fonts/programs/Type1Cipher.h"
#include "fonts/programs/Type1Font.h"
#include "pdf/core/Dom.h"
#include "pdf/core/packs/AppearanceTemplates.h"
#include "pdf/core/reading/StreamReader.h"
#include "platform/xml/XmlFunctions.h"

#include <stdexcept>

namespace Packs {

using namespace QV;

namespace {

void Require(bool condition, const char* reason)
{
    if (!condition) throw std::runtime_error(reason);
}

StreamPtr MakeStream(const std::string& data)
{
    return CreateMemoryStream(data.data(), data.size());
}

/// Documents ask for glyphs by their usual names. Each keeps its length, and with it all that stands behind it.
void GiveUsualNames(std::string& open_font)
{
    for (const std::string_view digit : {"one", "two", "three"}) {
        const std::string own = "/" + std::string(digit) + ".superior ",
                          usual = "/" + std::string(digit) + "superior  ";
        const std::size_t place = open_font.find(own);
        if (place != open_font.npos && open_font.find(usual.substr(0, own.size() - 1)) == open_font.npos)
            open_font.replace(place, own.size(), usual);
    }
}

std::string PrepareFont(const std::string& data)
{
    // Programs are copied into documents as they are.
    Require(data.starts_with("%!"), "is no Type 1 font, or still has segment marks");
    const auto font = MakeRef<CType1Font>(MakeStream(data));
    std::set<std::string> glyphs;
    Require(font->IsValid() && font->GetGlyphNames(glyphs) && glyphs.size() > 100, "has no glyphs");
    std::string open = MakeOpenType1(data);
    Require(!open.empty() && MakeUsualType1(open) == data, "has no line end behind \"eexec\"");
    GiveUsualNames(open);
    return open;
}

void CheckProfile(const std::string& data)
{
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(data.data());
    Require(bool(Encoders::CColorProfile::Create({bytes, data.size()})), "is no colour profile");
}

void CheckTemplate(const std::string& data)
{
    PDF::CDom document;
    PDF::CStreamReader reader(MakeStream(data), document.GetObjectStorage());
    PDF::IStreamObject* form = PDF::As<PDF::IStreamObject>(reader.ParseObject());
    Require(form && form->GetNameValue("Subtype") == "Form", "is no form");
    Require(PDF::HasNoReferences(*form), "holds references, which would lead astray in a document");
    const PDF::IArray* box = form->GetArray("BBox");
    Require(box && box->GetCount() == 4, "has no box");
    const StreamPtr content = form->GetRawData();
    Require(content && double(content->GetSize()) == form->GetNumber("Length", -1), "has the wrong length");
    Require(!form->Get("Resources") || !PDF::As<PDF::IDictionary>(form->Get("Resources"))->Get("Font"),
            "needs fonts, which a document doesn't have");
}

template<class Map>
std::string MakeReady(const std::string& data)
{
    const auto map = Map::Create(MakeStream(data).Get());
    Require(bool(map), "is no character map");
    CReadyMapWriter writer(Map::Kind);
    map->Write(writer);
    return writer.GetData();
}

std::string PrepareMap(const std::string& data, const std::function<bool(const std::string&)>& has_entry)
{
    CCMapReader reader(data);
    std::string_view token;
    bool is_unicode = false;
    for (bool is_comment; reader.ReadToken(token, is_comment);) {
        const std::string parent(is_comment ? FindIncludedMap(token) : std::string_view());
        if (!parent.empty() && !has_entry(parent))
            throw std::runtime_error("is built on " + parent + ", which is not in the pack");
        is_unicode |= token == "beginbfchar" || token == "beginbfrange";
    }
    return is_unicode ? MakeReady<CUMap>(data) : MakeReady<CCMap>(data);
}

/// A schema whose import is missing makes every text invalid.
void CheckSchema(const std::string& name, const std::string& data,
                 const std::function<bool(const std::string&)>& has_entry)
{
    XML::Document document;
    document.LoadFromMemory(data.data(), data.size());
    const std::string folder = name.substr(0, name.rfind('/') + 1);
    for (const XML::Node* node = document.GetRoot(); node; node = XML::GetNextNode(*node)) {
        const std::string location = ToUtf8(node->GetAttributeValue(u"schemaLocation"));
        if (!location.empty() && !has_entry(folder + location))
            throw std::runtime_error("imports " + location + ", which is not beside it");
    }
}

} // namespace

std::string PrepareEntry(const std::string& name, const std::string& data,
                         const std::function<bool(const std::string&)>& has_entry)
{
    if (name.find('/') == name.npos) return PrepareMap(data, has_entry);
    if (name.starts_with("fonts/")) return PrepareFont(data);
    if (name.starts_with("icm/"))
        CheckProfile(data);
    else if (name.starts_with("appear/") || name.starts_with("stamps/"))
        CheckTemplate(data);
    else if (name.ends_with(".xsd"))
        CheckSchema(name, data, has_entry);
    else
        Require(!data.empty(), "is empty");
    return data;
}

} // namespace Packs
