#include "metadata/PacketValidation.h"

#include "metadata/Properties.h"
#include "platform/App.h"
#include "platform/Log.h"
#include "platform/xml/XmlValidator.h"

namespace QV::XMP {

namespace {

struct SSchema {
    std::u16string_view uri, file;
};
constexpr SSchema Schemas[] = {
    {Namespace::Packet, u"xmpmeta.xsd"},
    {Namespace::RDF, u"rdf.xsd"},
    {u"http://purl.org/dc/elements/1.1/", u"dc.xsd"},
    {u"http://ns.adobe.com/xap/1.0/", u"xmp.xsd"},
    {u"http://www.aiim.org/pdfa/ns/id/", u"pdfaid.xsd"},
};

class CSchemaSet final : public XML::IXmlCallback {
public:
    explicit CSchemaSet(Validation rules) : rules_(rules) {}

    void OnError(std::uint32_t number, std::u16string_view text) override
    {
        Log::WriteLine(2, "XMP ERR ", number, " # ", text);
        valid_ = false;
    }
    std::optional<std::string> ReadSchema(std::u16string_view location) override
    {
        std::optional<std::string> schema;
        if (rules_ == Validation::PDFA1) schema = Read(u"xmp/pdfa1/", location);
        if (rules_ == Validation::PDFA3) schema = Read(u"xmp/pdfa3/", location);
        // PDF/A adds to what holds for all.
        return schema ? schema : Read(u"xmp/pdf/", location);
    }
    bool IsValid() const { return valid_; }

private:
    static std::optional<std::string> Read(std::u16string_view folder, std::u16string_view location)
    {
        const StreamPtr entry = CApp::Instance().OpenMainStorageStream(std::u16string(folder).append(location));
        return entry ? std::optional(ReadWholeStream(*entry)) : std::nullopt;
    }

    Validation rules_;
    bool valid_ = true;
};

} // namespace

bool IsValidPacket(std::string_view text, Validation rules)
{
    CSchemaSet schemas(rules);
    XML::CXmlValidator validator(schemas);
    for (const SSchema& schema : Schemas)
        if (schemas.ReadSchema(schema.file)) validator.AddSchema(schema.uri, schema.file);
    if (!validator.Validate(text)) {
        Log::WriteLine(2, "XMP exception!");
        return false;
    }
    return schemas.IsValid();
}

} // namespace QV::XMP
