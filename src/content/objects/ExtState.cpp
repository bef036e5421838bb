#include "content/objects/ExtState.h"

#include "content/RichContent.h"
#include "pdf/content/operators/GraphicsState.h"

namespace QV::Content {

std::string CRichExtState::GetBlendMode() const
{
    const auto found = entries_.find("BM");
    if (found == entries_.end()) return {};
    const auto* name = PDF::As<PDF::IName>(PDF::ResolveObject(found->second.object));
    return name ? std::string(name->GetName()) : found->second.name;
}

std::optional<std::int8_t> CRichExtState::FindBlendMode() const
{
    const auto found = entries_.find("BM");
    if (found == entries_.end()) return std::nullopt;
    return found->second.object ? PDF::Content::ReadBlendMode(PDF::ResolveObject(found->second.object))
                                : PDF::Content::BlendModeFromName(found->second.name);
}

const CRichExtState* CRichExtState::CloneTo(CRichContent& target) const
{
    if (const CRichExtState* known = target.FindCopy(this)) return known;
    Entries entries;
    for (const auto& [key, value] : entries_) {
        Value taken = value;
        taken.object = target.TakeObject(value.object);
        if (key == "BM" && !taken.object) taken.name = GetBlendMode();
        if (taken.object || !taken.name.empty()) entries.emplace(key, taken);
    }
    CRichExtState* copy = target.GetHeap().New<CRichExtState>(std::move(entries));
    target.NoteCopy<const CRichExtState>(this, copy);
    return copy;
}

} // namespace QV::Content
