// The fonts that a document names, with what helps to find others for them, and those that it brings along.
#pragma once

#include "platform/streams/Stream.h"

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>

namespace QV::OPC {
class Package;
}
namespace QV::XML {
class Node;
}

namespace QV::OOXML::Word {

enum class FontFamily { Auto = 0, Decorative = 1, Modern = 2, Roman = 3, Script = 4, Swiss = 5 };
enum class FontPitch { Default = 0, Fixed = 1, Variable = 2 };

/// A font file in the package.
struct CFontRel {
    std::u16string id;
    /// With which it is disguised; empty for a plain file.
    std::u16string font_key;
};

struct CFontDescription {
    std::u16string name;
    /// Other names of the same font, with commas between them.
    std::u16string alt_name;
    std::optional<std::array<std::uint8_t, 10>> panose;
    /// Unicode ranges, then code pages.
    std::array<std::uint32_t, 6> signature{};
    std::u16string charset;
    FontPitch pitch = FontPitch::Default;
    FontFamily family = FontFamily::Auto;
    bool is_not_true_type = false;
    std::optional<CFontRel> embed_regular, embed_italic, embed_bold, embed_bold_italic;
};

/// In the order of their names.
class IFontTable {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// Code 0x4003 for one that isn't there.
    virtual std::u16string GetFontName(std::uint32_t index) const = 0;
    /// Null when there is none.
    virtual const CFontDescription* FindFont(std::u16string_view name) const = 0;
    /// The plain font file; null when the package lacks it. Code 0x4005 for one that is too short to be disguised.
    virtual StreamPtr OpenEmbeddedFont(const CFontRel& font) const = 0;

protected:
    ~IFontTable() = default;
};

class CFontTable final : public IFontTable {
public:
    /// From the root of the part, which may be null. The package must outlive the table.
    CFontTable(OPC::Package& package, std::string part_name, const XML::Node* root);

    std::uint32_t GetCount() const override { return std::uint32_t(fonts_.size()); }
    std::u16string GetFontName(std::uint32_t index) const override;
    const CFontDescription* FindFont(std::u16string_view name) const override;
    StreamPtr OpenEmbeddedFont(const CFontRel& font) const override;

private:
    OPC::Package& package_;
    std::string part_name_;
    std::map<std::u16string, CFontDescription, std::less<>> fonts_;
};

} // namespace QV::OOXML::Word
