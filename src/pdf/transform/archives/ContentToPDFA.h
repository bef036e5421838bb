// What PDF/A asks of content, whether of pages, forms, cells or glyphs, and of the data of streams.
#pragma once

#include "pdf/content/operators/ContentStream.h"

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace QV::PDF {

class IDOMService;
class IStreamObject;

/// Device colours that say nothing of what they look like. Grey is understood by every output intent.
namespace DeviceColor {
constexpr std::uint32_t RGB = 1;
constexpr std::uint32_t CMYK = 2;
} // namespace DeviceColor

/// Which of them a colour space names, or falls back on. Those of inline images have short names.
std::uint32_t FindDeviceColors(IObject* space);

/// Undoes LZW, which archives don't take, and damaged data, with what lies around them; the filters below stay. False
/// when there is neither.
bool ReplaceForbiddenFilters(IStreamObject& stream);
/// False where readers get only a part of what a page, form, cell or glyph draws.
bool HasWholeContent(IDictionary& owner);

/// Whether an operator names something that the resources have to explain.
bool UsesResources(const Content::CContentStream& content);

/// Bytes that a name may have in archives.
constexpr std::size_t LongestArchiveName = 127;
/// Word gives tags the names of its styles, which may be longer. A name always becomes the same one, and no two the
/// same.
std::string ShortenTag(std::string_view name);

/// Some programs write a locale, such as "en_US", or a zero behind it. Nothing for a language that is written as `part`
/// of the standard wants it. What is none becomes an unknown one.
std::optional<std::string> MendLanguage(std::string_view text, std::uint32_t part);

struct SContentForPDFA {
    /// See `DeviceColor`.
    std::uint32_t device_colors = 0;
    /// For the context, once the content is written.
    std::vector<std::uint32_t> messages;
    /// Texts, numbers or states within states beyond what archives take. Nothing mends that.
    bool is_beyond_bounds = false;
    /// What it draws, by the names of the resources.
    std::set<std::string, std::less<>> drawn;
};

/// Mends the operators for a part of the standard, and marks the content as modified when there was something to mend.
/// Its resources stay as they are.
SContentForPDFA ConvertContentToPDFA(Content::CContentStream& content, IDOMService& service, std::uint32_t part);

} // namespace QV::PDF
