#include "pdf/content/xoforms/BorrowedNames.h"

#include "base/Ascii.h"
#include "pdf/content/Limits.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/reading/CharClass.h"

#include <algorithm>
#include <map>

namespace QV::PDF {

namespace {

/// Found once for each drawing, since every look goes through its content, and many may show the same one.
class CBorrowedNames final : public CBaseMemObject {
public:
    /// `depth` counts the drawings around this one.
    const ResourceNames& Get(IDictionary& drawing, IDictionary& resources, std::uint32_t depth = 0)
    {
        const std::uint64_t stamp = drawing.GetLastChange();
        const auto [known, is_new] = found_.try_emplace({&drawing, &resources});
        Found& found = known->second;
        if (!is_new && found.stamp == stamp) return found.names;
        // Whoever shows itself meets this, and finds nothing new there.
        found = {stamp, {}};
        found.names = Find(drawing, resources, depth);
        return found.names;
    }
    /// Of content with resources of its own, which may be null.
    ResourceNames FindIn(const std::string& content, IDictionary* own, IDictionary& resources, std::uint32_t depth);

private:
    struct Found {
        std::uint64_t stamp = 0;
        ResourceNames names;
    };

    ResourceNames Find(IDictionary& drawing, IDictionary& resources, std::uint32_t depth);

    std::map<std::pair<const IDictionary*, const IDictionary*>, Found> found_;
};

/// "Im#201" means "Im 1".
std::string UnescapeName(std::string_view text)
{
    std::string name;
    for (std::size_t index = 0; index < text.size(); ++index) {
        const bool is_escape = text[index] == '#' && index + 2 < text.size();
        const int high = is_escape ? Ascii::GetHexValue(text[index + 1]) : -1,
                  low = is_escape ? Ascii::GetHexValue(text[index + 2]) : -1;
        const bool has_digits = high >= 0 && low >= 0;
        name += has_digits ? char(high << 4 | low) : text[index];
        if (has_digits) index += 2;
    }
    return name;
}

/// All names in the content; a few may stand in strings.
std::set<std::string, std::less<>> ReadNames(const std::string& content)
{
    std::set<std::string, std::less<>> names;
    for (std::size_t slash = content.find('/'); slash != content.npos; slash = content.find('/', slash + 1)) {
        const auto begin = content.begin() + std::ptrdiff_t(slash) + 1;
        names.insert(UnescapeName({begin, std::find_if_not(begin, content.end(), IsRegular)}));
    }
    return names;
}

/// What an entry of the resources draws; null for one that draws nothing with resources.
IDictionary* GetDrawing(Resource category, IObject* object)
{
    IDictionary* entry = AsDictionary(object);
    if (!entry) return nullptr;
    switch (category) {
    case Resource::XObject: return entry->GetNameValue("Subtype") == "Form" ? entry : nullptr;
    case Resource::Pattern: return As<IStreamObject>(object);
    case Resource::Font: return entry->GetDictionary("CharProcs") ? entry : nullptr;
    case Resource::ExtGState: {
        const IDictionary* mask = entry->GetDictionary("SMask");
        return mask ? mask->GetStream("G") : nullptr;
    }
    default: return nullptr;
    }
}

ResourceNames CBorrowedNames::Find(IDictionary& drawing, IDictionary& resources, std::uint32_t depth)
{
    IDictionary* own = drawing.GetDictionary("Resources");
    if (IStreamObject* stream = As<IStreamObject>(&drawing)) {
        std::string content;
        try {
            content = ReadWholeStream(*stream->GetDecodedData());
        } catch (const CException& error) {
            // Nobody can draw it, whatever it has.
            if (error.GetCode() == Error::OutOfMemory) throw;
        }
        return FindIn(content, own, resources, depth);
    }
    // A font, whose glyphs are drawings.
    ResourceNames borrowed;
    IDictionary* glyphs = own ? nullptr : drawing.GetDictionary("CharProcs");
    if (glyphs && depth + 1 < Content::Limits::ContentDepth)
        for (const auto& entry : glyphs->GetEntries())
            if (auto* glyph = As<IStreamObject>(ResolveObject(entry.value)))
                borrowed.merge(ResourceNames(Get(*glyph, resources, depth + 1)));
    return borrowed;
}

ResourceNames CBorrowedNames::FindIn(const std::string& content, IDictionary* own, IDictionary& resources,
                                     std::uint32_t depth)
{
    ResourceNames borrowed;
    const auto add = [&](Resource category, const std::string& name) {
        if (!CContentResources::Find(own, category, name)) borrowed.emplace(category, name);
    };
    // What lies deeper is never shown.
    const bool is_deepest = depth + 1 >= Content::Limits::ContentDepth;
    std::set<std::string, std::less<>> names = ReadNames(content);
    // These count without being named.
    if (!own) names.insert({"DefaultGray", "DefaultRGB", "DefaultCMYK"});
    for (const std::string& name : names)
        for (const Resource category : AllResources) {
            IObject* entry = CContentResources::Find(&resources, category, name);
            if (entry) add(category, name);
            // What the drawing shows looks through both.
            if (IObject* nearer = CContentResources::Find(own, category, name)) entry = nearer;
            IDictionary* shown = is_deepest ? nullptr : GetDrawing(category, entry);
            if (!shown) continue;
            for (const auto& [missing_category, missing] : Get(*shown, resources, depth + 1))
                add(missing_category, missing);
        }
    return borrowed;
}

} // namespace

const ResourceNames& FindBorrowedNames(IDictionary& drawing, IDictionary& resources)
{
    return drawing.GetOwner().GetCache<CBorrowedNames>().Get(drawing, resources);
}

ResourceNames FindUsedNames(IStream& content, IDictionary& resources)
{
    return resources.GetOwner().GetCache<CBorrowedNames>().FindIn(ReadWholeStream(content), nullptr, resources, 0);
}

} // namespace QV::PDF
