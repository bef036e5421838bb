/*
 * Hands a text to a module that checks it against schemas. The schemas are gathered beforehand in
 * one string, and a small client passes problems and requests for schemas back to the caller's
 * callback, so AddSchema has to come before Validate.
 */
#include "platform/xml/XmlValidator.h"

#include "platform/Limits.h"
#include "system/Module.h"
#include "system/SchemasModule.h"

namespace QV::XML {

namespace {

class CClient final : public OS::ISchemaClient {
public:
    explicit CClient(IXmlCallback& callback) : callback_(callback) {}

    void OnProblem(std::uint32_t number, std::u16string_view text) override { callback_.OnError(number, text); }
    std::optional<std::string> ReadSchema(std::u16string_view location) override
    {
        return callback_.ReadSchema(location);
    }

private:
    IXmlCallback& callback_;
};

} // namespace

bool CXmlValidator::IsAvailable()
{
    return OS::OpenModule<OS::SSchemasModule>() != nullptr;
}

void CXmlValidator::AddSchema(std::u16string_view uri, std::u16string_view location)
{
    // Two schemas become "a a.xsd b b.xsd", pairs parted by single blanks.
    if (!locations_.empty()) locations_ += u' ';
    locations_.append(uri).append(1, u' ').append(location);
}

bool CXmlValidator::Validate(std::string_view text)
{
    const auto* module = OS::OpenModule<OS::SSchemasModule>();
    CClient client(callback_);
    // Without the module the callback hears nothing.
    return module && module->validate(text, locations_, Limits::XmlEntities, client);
}

} // namespace QV::XML
