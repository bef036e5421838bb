/*
 * Checks the text of a packet against XML schemas read from the main storage. `IsValidPacket`
 * first bounds the number of names, then registers the schemas that exist and runs the validator,
 * which calls back into `CSchemaSet` for schema files and with its errors. A packet passes when
 * the validator has run and no error was reported.
 */
#include "metadata/PacketValidation.h"

#include "metadata/Properties.h"
#include "platform/App.h"
#include "platform/Log.h"
#include "platform/xml/XmlValidator.h"

#include <set>
#include <vector>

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

// Serves one validation: an error clears `valid_`, and nothing sets it again.
class CSchemaSet final : public XML::IXmlCallback {
public:
    explicit CSchemaSet(Validation rules) : rules_(rules) {}

    void OnError(std::uint32_t number, std::u16string_view text) override
    {
        Log::WriteLine(2, "XMP ERR ", number, " # ", text);
        valid_ = false;
    }
    // The first file found is taken, nothing is merged. Under `PDFA1`, `dc.xsd` is sought as
    // `xmp/pdfa1/dc.xsd` and then as `xmp/pdf/dc.xsd`; under rules other than the two here, in
    // `xmp/pdf/` at once.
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

/// For each element the validator looks through all names that no schema has. Real packets have some hundreds.
bool HasTooManyNames(const XML::Node& packet)
{
    constexpr std::size_t most_names = 5000;
    std::set<std::u16string_view> names;
    // A list of its own instead of recursion, so that deep nesting can't use up the call stack.
    std::vector<const XML::Node*> pending{&packet};
    // Ends as soon as name 5001 is in the set, so a huge packet isn't walked to its end. Exactly
    // 5000 names still pass.
    while (!pending.empty() && names.size() <= most_names) {
        const XML::Node& element = *pending.back();
        pending.pop_back();
        names.insert(element.GetName());
        for (const XML::Node* child = element.GetFirstChild(); child; child = child->GetNextSibling())
            if (child->GetType() == XML::NodeType::Element) pending.push_back(child);
    }
    return names.size() > most_names;
}

} // namespace

bool IsValidPacket(const XML::Node& packet, std::string_view text, Validation rules)
{
    // Has to come before the validator, whose work grows with these names.
    if (HasTooManyNames(packet)) {
        Log::WriteLine(2, "XMP ERR too many names");
        return false;
    }
    CSchemaSet schemas(rules);
    XML::CXmlValidator validator(schemas);
    for (const SSchema& schema : Schemas)
        if (schemas.ReadSchema(schema.file)) validator.AddSchema(schema.uri, schema.file);
    if (!validator.Validate(text)) {
        Log::WriteLine(2, "XMP exception!");
        return false;
    }
    // That `Validate` succeeded isn't enough: what it reported through `OnError` shows here alone.
    return schemas.IsValid();
}

} // namespace QV::XMP
