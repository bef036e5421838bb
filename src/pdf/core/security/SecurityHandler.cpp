/*
 * Chooses the crypt filter for one stream: its own "Crypt" filter decides first, then the embedded
 * file flag, then the "Type" entry.
 */
#include "pdf/core/security/SecurityHandler.h"

#include "pdf/core/objects/Containers.h"

#include <optional>

namespace QV::PDF {

/// The name that a leading "Crypt" filter asks for; none without such a filter.
static std::optional<std::string_view> GetOwnCryptFilter(IStreamObject& stream)
{
    IObject* filter = stream.Get("Filter");
    IObject* parameters = stream.Get("DecodeParms");
    // In an array only the first filter counts, with the first parameters beside it: for "Crypt"
    // followed by "FlateDecode" the name is read, the other way round there is none.
    if (IArray* filters = As<IArray>(filter)) {
        filter = filters->GetCount() ? filters->Get(0) : nullptr;
        IArray* list = As<IArray>(parameters);
        parameters = list && list->GetCount() ? list->Get(0) : nullptr;
    }
    const IName* name = As<IName>(filter);
    if (!name || name->GetName() != "Crypt") return std::nullopt;
    IDictionary* settings = As<IDictionary>(parameters);
    const std::string_view wanted = settings ? settings->GetNameValue("Name") : std::string_view();
    // Without a name the stream stays as it is, since "Identity" enciphers nothing.
    return wanted.empty() ? "Identity" : wanted;
}

ICryptoFilter& FindCryptFilter(IStandardSecurityHandler& handler, IStreamObject& stream)
{
    const auto find = [&] {
        // A name that the handler lacks gives null and ends in the error below; it doesn't fall
        // back to the filter for the stream's kind.
        if (const auto own = GetOwnCryptFilter(stream)) return handler.FindCryptFilter(*own);
        if (stream.HasFlag(ObjectFlag::EmbeddedFile)) return handler.GetCryptFilter(CryptoDataKind::EmbeddedFiles);
        const bool is_metadata = stream.GetNameValue("Type") == "Metadata";
        return handler.GetCryptFilter(is_metadata ? CryptoDataKind::Metadata : CryptoDataKind::Streams);
    };
    ICryptoFilter* filter = find();
    if (!filter) ThrowError(Error::DocSecurity);
    return *filter;
}

} // namespace QV::PDF
