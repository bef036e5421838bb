#include "platform/xml/XmlValidator.h"

#include "TestTools.h"

#include <map>

using namespace QV;

namespace {

class CSchemas final : public XML::IXmlCallback {
public:
    void OnError(std::uint32_t number, std::u16string_view) override
    {
        errors.push_back(number);
        if (throws) ThrowError(Error::BreakProcessing);
    }
    std::optional<std::string> ReadSchema(std::u16string_view location) override
    {
        asked.emplace_back(location);
        if (location != u"a.xsd") return std::nullopt;
        return "<xs:schema xmlns:xs='http://www.w3.org/2001/XMLSchema' targetNamespace='urn:a'>"
               "<xs:element name='a' type='xs:integer'/></xs:schema>";
    }
    std::vector<std::uint32_t> errors;
    std::vector<std::u16string> asked;
    bool throws = false;
};

/// How many errors there are; -1 when the validator breaks off.
int Validate(const std::string& text, CSchemas& schemas)
{
    XML::CXmlValidator validator(schemas);
    validator.AddSchema(u"urn:a", u"a.xsd");
    return validator.Validate(text) ? int(schemas.errors.size()) : -1;
}

} // namespace

TEST(XmlValidator, Judges)
{
    const std::pair<std::string, bool> cases[] = {
        {"<a:a xmlns:a='urn:a'>1</a:a>", true},
        {"<a:a xmlns:a='urn:a'>x</a:a>", false},
        {"<a:b xmlns:a='urn:a'>1</a:b>", false},
        {"<a:a xmlns:a='urn:a'>1", false},
        {"<b/>", false},
    };
    for (const auto& [text, is_valid] : cases) {
        CSchemas schemas;
        EXPECT_EQ(Validate(text, schemas) == 0, is_valid) << text;
        EXPECT_EQ(std::ranges::count(schemas.errors, 0u), 0) << text;
    }
    CSchemas schemas;
    schemas.throws = true;
    EXPECT_EQ(Tools::CodeOf([&] { Validate("<b/>", schemas); }), Error::BreakProcessing);
}

TEST(XmlValidator, OpensNothingElseAndEndsSoon)
{
    const Tools::CTempFolder folder;
    const std::string secret = "file://" + folder.Write("secret.txt", "1");
    CSchemas schemas;
    Validate("<!DOCTYPE a [<!ENTITY e SYSTEM '" + secret + "'>]><a:a xmlns:a='urn:a'>&e;</a:a>", schemas);
    EXPECT_FALSE(schemas.errors.empty());
    EXPECT_EQ(std::ranges::count(schemas.asked, u"a.xsd"), 1);

    std::string entities = "<!DOCTYPE a [<!ENTITY e0 '1'>";
    for (int level = 1; level < 30; ++level) {
        const std::string inner = "&e" + std::to_string(level - 1) + ";";
        entities += "<!ENTITY e" + std::to_string(level) + " '" + inner + inner + inner + inner + "'>";
    }
    CSchemas others;
    EXPECT_NE(Validate(entities + "]><a:a xmlns:a='urn:a'>&e29;</a:a>", others), 0);
}
