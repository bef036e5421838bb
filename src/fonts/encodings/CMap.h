// CMaps: how the bytes of a composite font's strings split into codes, and which CID each code stands for.
#pragma once

#include "base/SharedRefCounter.h"
#include "fonts/encodings/CMapTable.h"

#include <functional>
#include <map>
#include <optional>

namespace QV {

/// Never changes once made; predefined ones are the same for all threads.
class CCMap final : public CSharedRefCounter<IRefObject> {
public:
    static constexpr MapKind Kind = MapKind::CIDs;

    /// Null when the text is damaged. What a map leaves out its parent answers. Without a source: the identity, two
    /// bytes a code.
    static ISmartPtr<CCMap> Create(IStream* source, const ISmartPtr<CCMap>& parent = nullptr);

    /// The same from what `Write` left.
    static ISmartPtr<CCMap> Create(CReadyMapReader& reader);
    /// Without what the parent answers, which is kept by its name.
    void Write(CReadyMapWriter& writer) const;

    /// Reads one code and takes it from the front of `bytes`; nothing at the end.
    std::optional<std::uint32_t> DecodeCode(std::string_view& bytes) const;
    std::uint16_t GetCID(std::uint32_t code, std::uint16_t otherwise = 0) const;
    bool IsIdentity() const { return is_identity_; }
    /// Nothing when the map doesn't say.
    std::optional<bool> IsVertical() const { return is_vertical_; }

    /// Calls `visit` for each code, those that a parent answers last.
    void VisitCodes(const std::function<void(std::uint32_t code)>& visit) const;
    /// Whether some CID has more than 16 bits, which no font has.
    bool ExceedsFonts() const;
    /// The spaces and ranges of a map's text, with all that parents answer. Codes with CID 0 get the one given.
    std::string WriteText(std::uint16_t first_cid = 0) const;

private:
    CCMap() = default;
    void Read(std::string_view text);
    void SetParent(std::string_view name);
    void ReadSection(CCMapReader& reader, std::string_view keyword);
    bool IsTableIdentity() const;
    /// By length and code, in counting order.
    using CIDsOfCodes = std::map<std::pair<std::uint32_t, std::uint32_t>, std::uint32_t>;
    void CollectCIDs(CIDsOfCodes& cids) const;

    CCodeSpaces spaces_;
    CCodeTable table_;
    bool is_identity_ = false;
    std::optional<bool> is_vertical_;
    ISmartPtr<CCMap> parent_;
    std::string parent_name_;
};

} // namespace QV
