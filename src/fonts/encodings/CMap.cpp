/*
 * Fills a character map from text or from its ready form, and answers look-ups of codes from it.
 * Text passes through `Read`, which hands each section to `ReadSection` and puts the table in
 * order at the end; the ready form must have been in order when it was written. A look-up asks the
 * map's own table first and then its parent, but how strings split into codes is up to the topmost
 * parent alone.
 */
#include "fonts/encodings/CMap.h"

#include "base/Ascii.h"

#include "fonts/programs/PostScriptReader.h"
#include "platform/App.h"

namespace QV {

ISmartPtr<CCMap> CCMap::Create(IStream* source, const ISmartPtr<CCMap>& parent)
{
    const auto map = Adopt(new CCMap);
    map->parent_ = parent;
    if (!source) {
        // One range that counts from CID 0: the bytes 12 34, held as code 0x3412, give CID 0x1234.
        map->spaces_.Add(2, 0, 0xFFFF);
        map->table_.Add(2, 0, 0xFFFF, 0);
        map->is_identity_ = true;
        return map;
    }
    // A failure on the way, such as a "<" without its ">", drops the whole map instead of leaving
    // half a table.
    try {
        map->Read(ReadMapText(*source));
    } catch (const std::exception&) {
        return nullptr;
    }
    return map;
}

ISmartPtr<CCMap> CCMap::Create(CReadyMapReader& reader)
{
    const auto map = Adopt(new CCMap);
    // The order of these reads must stay that of `Write`: parent, direction, spaces, table.
    map->SetParent(reader.ReadText());
    const std::uint32_t direction = reader.Read();
    // 0 means that the map didn't say, so that the parent decides.
    if (direction)
        map->is_vertical_ = direction == 2;
    else if (map->parent_)
        map->is_vertical_ = map->parent_->IsVertical();
    map->spaces_.Read(reader);
    map->table_.Read(reader);
    map->is_identity_ = map->IsTableIdentity();
    return map;
}

void CCMap::Write(CReadyMapWriter& writer) const
{
    writer.Add(parent_name_);
    writer.Add(!is_vertical_ ? 0 : *is_vertical_ ? 2 : 1);
    spaces_.Write(writer);
    table_.Write(writer);
}

void CCMap::SetParent(std::string_view name)
{
    // The name is kept even if no map is found for it, so that `Write` still passes it on.
    if (name.empty()) return;
    parent_name_ = name;
    parent_ = CApp::Instance().GetCMap(name);
}

void CCMap::Read(std::string_view text)
{
    CCMapReader reader(text);
    std::string_view token;
    for (bool is_comment; reader.ReadToken(token, is_comment);) {
        if (!is_comment) {
            // A parent given to `Create` comes before one that a comment names, and of several
            // comments the first that leads to a map counts.
            ReadSection(reader, token);
        } else if (!parent_) {
            SetParent(FindIncludedMap(token));
        }
    }
    // `Finish` has to come first: the check for identity goes through the ranges in rising order,
    // and `Find` searches them by halves.
    table_.Finish();
    is_identity_ = IsTableIdentity();
    // This takes a pass of its own, as `ReadToken` would make "ode" of "WMode".
    if (CPostScriptReader writing(text); writing.Find("/WMode"))
        is_vertical_ = writing.ReadCount() == 1;
    else if (parent_)
        is_vertical_ = parent_->IsVertical();
}

void CCMap::ReadSection(CCMapReader& reader, std::string_view keyword)
{
    std::uint32_t low, high;
    // Each loop stops at the "end..." word: no "<" stands there, so the length is 0.
    if (keyword == "begincodespacerange") {
        while (const std::uint32_t length = reader.ReadHexRange(low, high)) spaces_.Add(length, low, high);
    } else if (keyword == "begincidrange" || keyword == "beginnotdefrange") {
        // All codes of such a range share one CID: <00> <1f> 1 gives CID 1 to all 32.
        const bool is_constant = keyword == "beginnotdefrange";
        while (const std::uint32_t length = reader.ReadHexRange(low, high))
            table_.Add(length, low, high, reader.ReadNumber(), is_constant);
    } else if (keyword == "begincidchar") {
        // `ReadHexCode` sets no bound to the length, but the table has lists for 1 to 4 bytes
        // only.
        for (std::uint32_t length; (length = reader.ReadHexCode(low)) && length <= 4;)
            table_.Add(length, low, low, reader.ReadNumber());
    }
}

bool CCMap::IsTableIdentity() const
{
    // The ranges must follow each other from 0 to 0xFFFF without a gap, however many they are. An
    // empty table leaves this at 0 and fails.
    std::uint32_t next = 0;
    for (const CCodeTable::Range& range : table_.GetRanges(2)) {
        const bool goes_on = range.low == next && range.value == range.first && !range.is_constant;
        if (!goes_on) return false;
        next = range.high + 1;
    }
    return next == 0x10000 && table_.GetRanges(1).empty() && table_.GetRanges(3).empty() && table_.GetRanges(4).empty();
}

std::optional<std::uint32_t> CCMap::DecodeCode(std::string_view& bytes) const
{
    if (parent_) return parent_->DecodeCode(bytes);
    std::uint32_t code;
    return spaces_.Decode(bytes, code) ? std::optional(code) : std::nullopt;
}

std::uint16_t CCMap::GetCID(std::uint32_t code, std::uint16_t otherwise) const
{
    std::uint32_t distance;
    // The sum is cut to 16 bits: 0x10005 would come out as 5.
    if (const CCodeTable::Range* range = table_.Find(code, distance)) return std::uint16_t(range->value + distance);
    return parent_ ? parent_->GetCID(code, otherwise) : otherwise;
}

void CCMap::VisitCodes(const std::function<void(std::uint32_t)>& visit) const
{
    // The counter has 64 bits, since one of 32 would wrap at a range that ends with 0xFFFFFFFF and
    // never stop.
    for (std::uint32_t length = 1; length <= 4; ++length)
        for (const CCodeTable::Range& range : table_.GetRanges(length))
            for (std::uint64_t number = range.low; number <= range.high; ++number)
                visit(ToCodeOrder(std::uint32_t(number), length));
    if (!parent_) return;
    // Codes that the map's own table answers were visited above.
    parent_->VisitCodes([&](std::uint32_t code) {
        std::uint32_t distance;
        if (!table_.Find(code, distance)) visit(code);
    });
}

void CCMap::CollectCIDs(CIDsOfCodes& cids) const
{
    // Parents go first, so that the map's own entries replace theirs.
    if (parent_) parent_->CollectCIDs(cids);
    for (std::uint32_t length = 1; length <= 4; ++length)
        for (const CCodeTable::Range& range : table_.GetRanges(length))
            for (std::uint64_t number = range.low; number <= range.high; ++number)
                cids[{length, std::uint32_t(number)}] = range.value + range.GetDistance(std::uint32_t(number));
}

bool CCMap::ExceedsFonts() const
{
    constexpr std::uint64_t last = 0xFFFF;
    for (std::uint32_t length = 1; length <= 4; ++length)
        for (const CCodeTable::Range& range : table_.GetRanges(length))
            if (std::uint64_t(range.value) + range.GetDistance(range.high) > last) return true;
    return false;
}

std::string CCMap::WriteText(std::uint16_t first_cid) const
{
    CIDsOfCodes cids;
    CollectCIDs(cids);
    std::erase_if(cids, [](const auto& entry) { return entry.second > 0xFFFF; });
    // Before the ranges are made, as CIDs must rise by 1 to share one: codes that all get
    // `first_cid` end up in a range each.
    for (auto& [code, cid] : cids)
        if (!cid) cid = first_cid;
    std::vector<std::string> ranges;
    for (auto first = cids.begin(); first != cids.end();) {
        const auto [length, low] = first->first;
        auto last = first;
        // Codes 00FE to 0101 with CIDs 10 to 13 become two ranges, one from CID 10 and one from
        // CID 12.
        auto next = std::next(first);
        // Only the last byte may differ.
        while (next != cids.end() && next->first == std::pair(length, last->first.second + 1) &&
               next->second == last->second + 1 && next->first.second >> 8 == low >> 8)
            last = next++;
        std::string range = "<";
        Ascii::AppendHex(range, low, int(2 * length));
        range += "><";
        Ascii::AppendHex(range, last->first.second, int(2 * length));
        ranges.push_back(range + '>' + std::to_string(first->second) + '\n');
        first = next;
    }
    // The spaces come from the map that `DecodeCode` would ask.
    const CCMap* root = this;
    while (root->parent_) root = root->parent_.Get();
    std::string text = root->spaces_.WriteText();
    // 250 ranges make sections of 100, 100 and 50; without ranges there is no section.
    constexpr std::size_t most = 100;
    for (std::size_t index = 0; index < ranges.size(); ++index) {
        if (index % most == 0) text += std::to_string(std::min(most, ranges.size() - index)) + " begincidrange\n";
        text += ranges[index];
        if (index % most == most - 1 || index + 1 == ranges.size()) text += "endcidrange\n";
    }
    return text;
}

} // namespace QV
