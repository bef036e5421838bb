// What the parts of a document ask and tell while it is converted to PDF/A.
#pragma once

#include "pdf/core/objects/Object.h"

#include <cstdint>

namespace QV::PDF {

/// Bits of a message; the low twelve are its number.
namespace PDFAMessage {
constexpr std::uint32_t Information = 0x1000;
constexpr std::uint32_t Warning = 0x2000;
constexpr std::uint32_t Error = 0x4000;
} // namespace PDFAMessage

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
