// The words in which the two families of the format differ: XPS 1.0 and OpenXPS.
#pragma once

#include <cstdint>
#include <string_view>

namespace QV::XPS {

/// Hosts know the numbers.
enum class Format : std::uint32_t { XPS = 1, OpenXPS = 2 };

/// Most name both a relationship and the elements of the part that it leads to.
enum class Word : std::uint32_t {
    FixedRepresentation,
    SignatureDefinitions,
    DiscardControl,
    DocumentStructure,
    PrintTicket,
    RequiredResource,
    RestrictedFont,
    StoryFragments,
    /// Elements of pages, documents and sequences.
    Markup,
    /// Keys of resources.
    ResourceKey,
    /// No namespace, but the content type of signature definitions.
    SignatureDefinitionsType
};

std::u16string_view GetNamespace(Format format, Word word);
constexpr Format GetOtherFormat(Format format)
{
    return format == Format::XPS ? Format::OpenXPS : Format::XPS;
}
inline std::u16string_view GetOtherNamespace(Format format, Word word)
{
    return GetNamespace(GetOtherFormat(format), word);
}

// Relationships that all packages have.
constexpr std::u16string_view CorePropertiesRelationship =
    u"http://schemas.openxmlformats.org/package/2006/relationships/metadata/core-properties";
constexpr std::u16string_view CorePropertiesNamespace =
    u"http://schemas.openxmlformats.org/package/2006/metadata/core-properties";
constexpr std::u16string_view ThumbnailRelationship =
    u"http://schemas.openxmlformats.org/package/2006/relationships/metadata/thumbnail";

constexpr std::u16string_view SignatureOriginRelationship =
    u"http://schemas.openxmlformats.org/package/2006/relationships/digital-signature/origin";
constexpr std::u16string_view SignatureRelationship =
    u"http://schemas.openxmlformats.org/package/2006/relationships/digital-signature/signature";
constexpr std::u16string_view CertificateRelationship =
    u"http://schemas.openxmlformats.org/package/2006/relationships/digital-signature/certificate";

// What parts are.
namespace ContentType {
constexpr std::string_view Sequence = "application/vnd.ms-package.xps-fixeddocumentsequence+xml";
constexpr std::string_view Document = "application/vnd.ms-package.xps-fixeddocument+xml";
constexpr std::string_view Page = "application/vnd.ms-package.xps-fixedpage+xml";
constexpr std::string_view Structure = "application/vnd.ms-package.xps-documentstructure+xml";
constexpr std::string_view StoryFragments = "application/vnd.ms-package.xps-storyfragments+xml";
constexpr std::string_view Dictionary = "application/vnd.ms-package.xps-resourcedictionary+xml";
constexpr std::string_view Font = "application/vnd.ms-opentype";
constexpr std::string_view ObfuscatedFont = "application/vnd.ms-package.obfuscated-opentype";
constexpr std::string_view Profile = "application/vnd.ms-color.iccprofile";
constexpr std::string_view CoreProperties = "application/vnd.openxmlformats-package.core-properties+xml";
} // namespace ContentType

} // namespace QV::XPS
