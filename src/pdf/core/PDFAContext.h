// What the parts of a document ask and tell while it is converted to PDF/A.
#pragma once

#include "pdf/core/Object.h"

#include <cstdint>

namespace QV::PDF {

/// Bits of a message; the low twelve are its number.
namespace PDFAMessage {
constexpr std::uint32_t Warning = 0x2000;
constexpr std::uint32_t Error = 0x4000;
} // namespace PDFAMessage

class IPDFAContext {
public:
    /// The part in the high digit, the conformance in the low one: 0x1A, 0x1B, 0x2A …
    virtual std::uint32_t GetLevel() const = 0;
    /// Call it once the problem is mended: it may end the conversion with an exception.
    virtual void ReportError(std::uint32_t message) = 0;

protected:
    ~IPDFAContext() = default;
};

/// True for none, too.
bool IsValidRenderingIntent(const IObject* intent);

} // namespace QV::PDF
