// Xerces-C judges by schemas.
#include "system/SchemasModule.h"

#include <xercesc/framework/MemBufInputSource.hpp>
#include <xercesc/parsers/SAX2XMLReaderImpl.hpp>
#include <xercesc/sax2/DefaultHandler.hpp>
#include <xercesc/util/OutOfMemoryException.hpp>
#include <xercesc/util/PlatformUtils.hpp>
#include <xercesc/util/SecurityManager.hpp>
#include <xercesc/util/XMLUni.hpp>

namespace QV::OS {

namespace {

namespace X = xercesc;

/// Problems come with their number only here, not to handlers.
class CReader final : public X::SAX2XMLReaderImpl {
public:
    explicit CReader(ISchemaClient& client) : client_(client) {}

    void error(unsigned number, const XMLCh*, X::XMLErrorReporter::ErrTypes, const XMLCh* text, const XMLCh*,
               const XMLCh*, XMLFileLoc, XMLFileLoc) override
    {
        client_.OnProblem(number, text ? text : u"");
    }

private:
    ISchemaClient& client_;
};

class CHandler final : public X::DefaultHandler {
public:
    explicit CHandler(ISchemaClient& client) : client_(client) {}

    X::InputSource* resolveEntity(const XMLCh*, const XMLCh* location) override
    {
        const auto schema = client_.ReadSchema(location ? location : u"");
        if (!schema) return nullptr;
        auto* bytes = new XMLByte[schema->size()];
        std::copy(schema->begin(), schema->end(), bytes);
        return new X::MemBufInputSource(bytes, schema->size(), location, true);
    }

private:
    ISchemaClient& client_;
};

bool Validate(std::string_view text, const std::u16string& locations, std::size_t entities, ISchemaClient& client)
try {
    // Stays started: each start costs more than most texts.
    static const bool started = (X::XMLPlatformUtils::Initialize("en_US"), true);
    static_cast<void>(started);

    X::SecurityManager limits;
    limits.setEntityExpansionLimit(entities);
    CHandler handler(client);
    CReader reader(client);
    reader.setFeature(X::XMLUni::fgSAX2CoreNameSpaces, true);
    reader.setFeature(X::XMLUni::fgSAX2CoreNameSpacePrefixes, true);
    reader.setFeature(X::XMLUni::fgSAX2CoreValidation, true);
    reader.setFeature(X::XMLUni::fgXercesDynamic, false);
    reader.setFeature(X::XMLUni::fgXercesDisableDefaultEntityResolution, true);
    reader.setProperty(X::XMLUni::fgXercesSecurityManager, &limits);
    reader.setProperty(X::XMLUni::fgXercesSchemaExternalSchemaLocation, const_cast<char16_t*>(locations.c_str()));
    // Without a handler no problem is told at all.
    reader.setErrorHandler(&handler);
    reader.setEntityResolver(&handler);
    const X::MemBufInputSource source(reinterpret_cast<const XMLByte*>(text.data()), text.size(), u"");
    reader.parse(source);
    return true;
} catch (const X::XMLException&) {
    return false;
} catch (const X::SAXException&) {
    return false;
} catch (const X::OutOfMemoryException&) {
    return false;
}

} // namespace

} // namespace QV::OS

extern "C" __attribute__((visibility("default"))) const QV::OS::SSchemasModule* GetModuleTable()
{
    static constexpr QV::OS::SSchemasModule table{QV::OS::SSchemasModule::Version, QV::OS::Validate};
    return &table;
}
