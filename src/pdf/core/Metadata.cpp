#include "pdf/core/Metadata.h"

#include "base/Unicode.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/StreamData.h"

namespace QV::PDF {

StreamPtr GetMetadataStream(IDictionary& owner)
{
    IStreamObject* stream = owner.GetStream("Metadata");
    const bool is_packet =
        stream && stream->GetNameValue("Type") == "Metadata" && stream->GetNameValue("Subtype") == "XML";
    return is_packet ? stream->GetDecodedData() : nullptr;
}

void SetMetadataStream(IDictionary& owner, const StreamPtr& packet)
{
    CObjectStorage& storage = owner.GetFactory();
    IStreamObject* stream = WriteStreamData(owner.GetOwner(), packet, owner.GetStream("Metadata"), Compression::None);
    const auto ensure = [&](std::string_view key, std::string_view name) {
        if (stream->GetNameValue(key) != name) stream->Set(key, storage.MakeName(name));
    };
    ensure("Type", "Metadata");
    ensure("Subtype", "XML");
    if (owner.GetStream("Metadata") != stream) owner.Set("Metadata", storage.MakeReference(stream));
}

CCommonDocProps& CDocProps::GetSaveOptions()
{
    if (options_.pdfa_level == PDFALevelUndecided) DecidePDFALevel();
    return options_;
}

void CDocProps::DecidePDFALevel()
{
    options_.pdfa_level = 0;
}

std::optional<std::u16string> CDocProps::GetMetadata()
{
    const StreamPtr packet = GetMetadataStream(GetCatalog());
    if (!packet) return std::nullopt;
    return FromUtf8(ReadWholeStream(*packet));
}

void CDocProps::SetMetadata(std::optional<std::u16string_view> packet)
{
    if (!packet) {
        GetCatalog().Remove("Metadata");
        return;
    }
    const std::string text = ToUtf8(*packet);
    SetMetadataStream(GetCatalog(), CreateMemoryStream(text.data(), text.size()));
}

} // namespace QV::PDF
