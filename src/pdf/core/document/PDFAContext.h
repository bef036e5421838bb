// What the parts of a document ask and tell while it is converted to PDF/A.
#pragma once

#include "pdf/core/objects/Object.h"

#include <cstdint>

namespace QV::PDF {

/// Bits of a message; the low twelve are its subject.
namespace PDFAMessage {
/// 1 when the conversion begins, 2 when it has ended.
constexpr std::uint32_t Information = 0x1000;
constexpr std::uint32_t Warning = 0x2000;
constexpr std::uint32_t Error = 0x4000;
} // namespace PDFAMessage

/// What a message is about. Hosts know the numbers.
namespace PDFASubject {
constexpr std::uint32_t Encryption = 0x03;
constexpr std::uint32_t Version = 0x04;
constexpr std::uint32_t FileIdentifier = 0x05;
constexpr std::uint32_t DocumentActions = 0x06;
constexpr std::uint32_t Layers = 0x07;
/// Fields whose looks were left to the viewer.
constexpr std::uint32_t FieldAppearances = 0x08;
constexpr std::uint32_t FieldActions = 0x09;
constexpr std::uint32_t AnnotAppearance = 0x0A;
constexpr std::uint32_t Portfolio = 0x0B;
/// All of them, which the first part of the standard forbids.
constexpr std::uint32_t AttachedFiles = 0x0C;
constexpr std::uint32_t XMLForm = 0x0D;
/// Whether the document says that it is tagged.
constexpr std::uint32_t TagMark = 0x0E;
/// Scripts by name, and what only scripts show.
constexpr std::uint32_t NamedScripts = 0x0F;
constexpr std::uint32_t Language = 0x10;
constexpr std::uint32_t TagTree = 0x11;
constexpr std::uint32_t OutputIntent = 0x12;
constexpr std::uint32_t AnnotKind = 0x13;
constexpr std::uint32_t Action = 0x14;
constexpr std::uint32_t WidgetActions = 0x15;
constexpr std::uint32_t AnnotOpacity = 0x16;
constexpr std::uint32_t AnnotFlags = 0x17;
constexpr std::uint32_t PageActions = 0x18;
constexpr std::uint32_t AlternateImages = 0x19;
/// Directions for programs that put another picture in its place, here and in forms.
constexpr std::uint32_t ImageProxy = 0x1A;
constexpr std::uint32_t Interpolation = 0x1B;
constexpr std::uint32_t RenderingIntent = 0x1C;
constexpr std::uint32_t EmbeddedFont = 0x1D;
constexpr std::uint32_t FormProxy = 0x1E;
constexpr std::uint32_t PostScript = 0x1F;
constexpr std::uint32_t ReferencedPage = 0x20;
constexpr std::uint32_t SoftMask = 0x21;
constexpr std::uint32_t Transparency = 0x22;
constexpr std::uint32_t JPEG2000 = 0x23;
constexpr std::uint32_t Filter = 0x24;
constexpr std::uint32_t ExternalData = 0x26;
constexpr std::uint32_t Permissions = 0x27;
/// Transfer functions, halftones, and blend modes that nobody knows.
constexpr std::uint32_t DeviceSettings = 0x28;
constexpr std::uint32_t MissingWidths = 0x29;
constexpr std::uint32_t CIDSet = 0x2A;
constexpr std::uint32_t ToUnicode = 0x2B;
constexpr std::uint32_t PageUnit = 0x2C;
constexpr std::uint32_t MissingGlyph = 0x2D;
constexpr std::uint32_t TagType = 0x2E;
constexpr std::uint32_t TagLanguage = 0x2F;
constexpr std::uint32_t ForbiddenFile = 0x30;
constexpr std::uint32_t Renditions = 0x31;
constexpr std::uint32_t AlternatePresentations = 0x32;
constexpr std::uint32_t PresentationSteps = 0x33;
constexpr std::uint32_t FileRelationship = 0x34;
constexpr std::uint32_t FontDescriptor = 0x35;
constexpr std::uint32_t FontWidths = 0x36;
constexpr std::uint32_t DeviceColor = 0x37;
/// Stencils are pictures that are painted in one colour.
constexpr std::uint32_t StencilColors = 0x38;
constexpr std::uint32_t StencilDepth = 0x39;
constexpr std::uint32_t StencilMask = 0x3A;
constexpr std::uint32_t CharSet = 0x3B;
/// They break with what is mended.
constexpr std::uint32_t Signature = 0x3C;
constexpr std::uint32_t UnnamedGlyph = 0x3D;
/// Those of pages, pictures, forms and fonts.
constexpr std::uint32_t Metadata = 0x3F;
constexpr std::uint32_t OverprintMode = 0x40;
constexpr std::uint32_t FileEntries = 0x41;
constexpr std::uint32_t FontOutlines = 0x42;
constexpr std::uint32_t Inks = 0x43;
constexpr std::uint32_t CMapName = 0x44;
/// Damage, unknown operators, and what is too large for the standard.
constexpr std::uint32_t Other = 0x45;
} // namespace PDFASubject

/// How the host hears of what was mended, and of what can't be.
class IPDFAMessages {
public:
    /// False ends the conversion.
    virtual bool OnMessage(std::uint32_t message) = 0;

protected:
    ~IPDFAMessages() = default;
};

/// Contexts that only listen leave out the last two.
class IPDFAContext {
public:
    /// The part in the high digit, the conformance in the low one: 0x1A, 0x1B, 0x2A …
    virtual std::uint32_t GetLevel() const = 0;
    /// Call it once the problem is mended: it may end the conversion with an exception.
    virtual void ReportError(std::uint32_t message) = 0;

    /// Mends whatever can be drawn with them.
    virtual void WalkResources(IDictionary& resources) { (void)resources; }
    /// The same for a page, its content and its annotations.
    virtual void WalkPage(IDictionary& page) { (void)page; }

protected:
    ~IPDFAContext() = default;
};

/// True for none, too.
bool IsValidRenderingIntent(const IObject* intent);
bool IsValidRenderingIntent(std::string_view name);
/// Whether a tag may stand as it is in files of this level.
bool IsStandardStructureType(std::uint32_t level, std::string_view type);

} // namespace QV::PDF
