/*
 * Reads and writes the two places where a PDF tells of its invoice: the XMP metadata and the list
 * of embedded files. `CheckPacket` demands the fields and the schema description that
 * `WritePacket` puts in, and besides them a PDF/A part of 3, which must come from elsewhere. Both
 * draw on the constants below, so a change to one of these alters what is accepted as well as what
 * is written. The embedded file is found by its name; its MIME type and relationship count only
 * for `FindAttachedInvoice`. Nothing is kept between calls.
 */
#include "metadata/invoices/InvoiceAttachment.h"

#include "metadata/Document.h"
#include "metadata/invoices/InvoiceStream.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/AssociatedFiles.h"
#include "pdf/navigation/files/EmbeddedFiles.h"
#include "platform/Log.h"

namespace QV::ZUGFeRD {

namespace {

constexpr std::u16string_view FileName = u"ZUGFeRD-invoice.xml", MimeType = u"text/xml", Relationship = u"Alternative",
                              KindOfDocument = u"INVOICE", Version = u"1.0",
                              SchemaURI = u"urn:ferd:pdfa:CrossIndustryDocument:invoice:1p0#", SchemaPrefix = u"zf",
                              SchemaName = u"ZUGFeRD PDFA Extension Schema";
// The order matters: index plus 1 is the profile number. COMFORT at index 1 is read as 2, and
// `WritePacket` goes back with `profile - 1`.
constexpr std::u16string_view ConformanceLevels[] = {u"BASIC", u"COMFORT", u"EXTENDED"};

// `HasAllProperties` compares the names alone; the descriptions are only written.
constexpr struct SProperty {
    std::u16string_view name, description;
} Properties[] = {
    {u"DocumentFileName", u"name of the embedded XML invoice file"},
    {u"DocumentType", u"INVOICE"},
    {u"ConformanceLevel", u"The conformance level of the ZUGFeRD data"},
    {u"Version", u"The actual version of the ZUGFeRD data"},
};

/// The profile that the metadata name; 0 when they don't describe an invoice.
std::uint32_t ReadConformance(XMP::CDocument& packet)
{
    const auto scheme = packet.Get<XMP::IZUGFeRDScheme>(XMP::SchemeType::Invoice);
    if (scheme->GetDocumentType() != KindOfDocument || scheme->GetDocumentFileName() != FileName ||
        scheme->GetVersion() != Version)
        return 0;
    // A missing level becomes empty text, which matches no entry and so ends in 0 just as an
    // unknown level does.
    const std::u16string level = scheme->GetConformanceLevel().value_or(u"");
    const auto name = std::ranges::find(ConformanceLevels, level);
    return name == std::end(ConformanceLevels) ? 0 : std::uint32_t(name - std::begin(ConformanceLevels)) + 1;
}

/// Each property once, and no others.
bool HasAllProperties(XMP::IRdfContainer& properties)
{
    // Multisets ignore the order but count duplicates: with `Version` listed twice there are five
    // names against the four wanted, and the check fails.
    std::multiset<std::u16string> names, wanted;
    for (const SProperty& property : Properties) wanted.emplace(property.name);
    for (std::uint32_t index = 0; index < properties.GetCount(); ++index) {
        const auto property = QueryInterface<XMP::IPDFAPropScheme>(properties.GetItem(index)->GetStructure());
        // An item that is no property description, or that has no name, is passed over and not
        // counted as one too many.
        if (const auto name = property ? property->GetName() : std::nullopt) names.insert(*name);
    }
    return names == wanted;
}

void DescribeScheme(XMP::IPDFAExtScheme& extension)
{
    // A schema that is described already stays as it is, so saving again adds no second
    // description.
    if (extension.FindSchema(SchemaURI)) return;
    XMP::IRdfContainer* schemas = extension.GetSchemasContainer(false);
    if (!schemas) schemas = extension.GetSchemasContainer(true);
    const auto schema = QueryInterface<XMP::IPDFASchemaScheme>(schemas->AddItem()->GetStructure());
    schema->SetNamespaceURI(SchemaURI);
    schema->SetSchema(SchemaName);
    schema->SetPrefix(SchemaPrefix);
    XMP::IRdfContainer* properties = schema->GetProperties(true);
    for (const SProperty& row : Properties) {
        const auto property = QueryInterface<XMP::IPDFAPropScheme>(properties->AddItem()->GetStructure());
        property->SetName(row.name);
        property->SetValueType(u"Text");
        property->SetCategory(u"external");
        property->SetDescription(row.description);
    }
    schema->GetValueTypes(true);
}

} // namespace

// `profile` is set before the later checks, so it can be above 0 although the result is
// `NotDescribed`, and it is untouched after `NoMetadata`. Callers must go by the status first.
OpenStatus CheckPacket(PDF::CDocProps& document, std::uint32_t& profile)
{
    const auto fail = [](OpenStatus status, const char* reason) {
        Log::WriteLine(4, reason);
        return status;
    };
    XMP::CDocument packet;
    const auto text = document.GetMetadata();
    // Loading under the PDF/A-3 rules is stricter than in `WritePacket`, which loads without
    // validation. Metadata that fail here can still be kept there.
    if (!text || packet.LoadText(*text, XMP::Validation::PDFA3) != XMP::LoadStatus::Loaded)
        return fail(OpenStatus::NoMetadata, "No XMP found");
    profile = ReadConformance(packet);
    if (!profile) Log::WriteLine(4, "No ZF schema found");
    // With profile 0 the condition is settled before the part is asked for, and both messages are
    // logged.
    if (!profile || packet.Get<XMP::IPDFAIdentScheme>(XMP::SchemeType::PDFAIdentification)->GetPart() != 3)
        return fail(OpenStatus::NotDescribed, "No PDF/A schema found");
    const auto schema = packet.Get<XMP::IPDFAExtScheme>(XMP::SchemeType::PDFAExtension)->FindSchema(SchemaURI);
    if (!schema) return fail(OpenStatus::NotDescribed, "No ZF extension found");
    XMP::IRdfContainer* properties = schema->GetProperties(false);
    if (!properties || schema->GetPrefix() != SchemaPrefix || schema->GetSchema() != SchemaName)
        return OpenStatus::NotDescribed;
    if (!HasAllProperties(*properties)) return fail(OpenStatus::NotDescribed, "Invalid ZF extension");
    return OpenStatus::Valid;
}

void WritePacket(PDF::CDocProps& document, std::uint32_t profile)
{
    XMP::CDocument packet;
    const auto text = document.GetMetadata();
    // Absent metadata are an ordinary case and start an empty packet silently; only text that
    // can't be loaded is logged before it is replaced.
    if (!text || packet.LoadText(*text, XMP::Validation::None) != XMP::LoadStatus::Loaded) {
        if (text) Log::WriteLine(4, "Can't use existing XMP");
        packet.CreateEmpty();
    }
    DescribeScheme(*packet.Get<XMP::IPDFAExtScheme>(XMP::SchemeType::PDFAExtension));
    const auto scheme = packet.Get<XMP::IZUGFeRDScheme>(XMP::SchemeType::Invoice);
    scheme->SetDocumentType(KindOfDocument);
    scheme->SetDocumentFileName(FileName);
    scheme->SetVersion(Version);
    // The range check guards the index: a profile of 0 would wrap around in `profile - 1`. Outside
    // the range the packet keeps the level it has, if any.
    if (profile >= Basic && profile <= Extended) scheme->SetConformanceLevel(ConformanceLevels[profile - 1]);
    document.SetMetadata(packet.GetText());
}

static ISmartPtr<PDF::IFileRef> FindInvoice(PDF::CDocProps& document)
{
    const auto files = document.GetEmbeddedFiles();
    for (std::uint32_t index = 0; index < files->GetCount(); ++index) {
        // Portfolios put the folder in front of the name.
        const std::u16string key(files->GetFileName(index));
        // Only the name part is compared, but the file is fetched by its whole key, folder
        // included. The first match wins.
        if (PDF::ParseFileKey(key).name == FileName) return files->GetFile(key);
    }
    return nullptr;
}

bool HasInvoice(PDF::CDocProps& document)
{
    // The name alone decides, so a file with another MIME type counts here too, while
    // `FindAttachedInvoice` returns null for it.
    return FindInvoice(document) != nullptr;
}

ISmartPtr<PDF::IFileRef> FindAttachedInvoice(PDF::CDocProps& document)
{
    const auto file = FindInvoice(document);
    return file && file->GetMimeType() == MimeType && file->GetRelationship() == Relationship ? file : nullptr;
}

void EmbedInvoice(PDF::CDocProps& document, CInvoiceStream& invoice)
{
    const StreamPtr data = CreateMemoryStream();
    // The invoice is written to memory first, so if that throws, the PDF is still unchanged.
    invoice.Save(*data);
    auto file = FindInvoice(document);
    if (!file) {
        file = document.GetEmbeddedFiles()->CreateFile(FileName);
        // The relationship is set for a new file only. One that was found by its name keeps its
        // own and gets new data, description and MIME type.
        document.GetAssociatedFiles()->AddFile(*file, Relationship);
    }
    file->Embed(data, true);
    file->SetDescription(FileName);
    file->SetMimeType(MimeType);
}

} // namespace QV::ZUGFeRD
