/*
 * Exercises navigators in their two homes, a zip package and the portfolio of a PDF, through the
 * one INavigator interface. Packages are written with zip and taken apart with unzip and xmllint,
 * so that the library's reader and writer are each checked against other programs. The tests copy
 * a navigator back and forth, change and save a package, and then put both homes through the same
 * list of rules. Errors are compared by code, which CodeOf gets from the call it is handed.
 */
#include "codecs/packages/Navigator.h"

#include "base/Unicode.h"
#include "pdf/PDFFiles.h"
#include "pdf/core/Doc.h"
#include "pdf/navigation/files/Portfolio.h"
#include "platform/App.h"
#include "platform/xml/XmlDocument.h"

#include <map>

using namespace QV;
using Tools::CodeOf;

namespace {

ISmartPtr<NAV::INavPackage> Make()
{
    return CApp::Instance().GetFactory().CreateNavPackage();
}

// Callers often take the navigator and let the package go in the same expression, so the navigator
// must not depend on the caller holding the package.
ISmartPtr<NAV::INavPackage> Load(const std::string& path)
{
    const ISmartPtr<NAV::INavPackage> package = Make();
    package->LoadFromFile(FromUtf8(path));
    return package;
}

/// A package of another hand: languages in a file of their own, names among their strings, fields in disorder.
void WritePackage(const Tools::CTempFolder& folder)
{
    folder.Write("mimetype", "application/vnd.adobe.pdf-navigator");
    // The name and the label of Price are given by sID and looked up in the strings of a language,
    // while the description stands in place with two spaces that must survive. Booleans are in
    // capitals, and Size comes before Price.
    folder.Write("navigator.xml",
                 "<navigator id=\"urn:1\" version=\"2\" src=\"main.swf\"><name sID=\"title\"/>"
                 "<description>A  list</description><icon src=\"icon.png\"/><locales src=\"languages.xml\"/>"
                 "<initialFields><field name=\"Size\" type=\"size\" visible=\"FALSE\"/>"
                 "<field name=\"Price\" type=\"number\" editable=\"TRUE\"><displayName sID=\"price\"/></field>"
                 "</initialFields></navigator>");
    folder.Write("languages.xml", "<locales><locale id=\"en_US\" strings=\"en.asfx\"/>"
                                  "<locale id=\"de_DE\" strings=\"de.asfx\"/></locales>");
    folder.Write("en.asfx", "<asf version=\"1.0\" locale=\"en_US\"><str name=\"title\"><val>Cards</val></str>"
                            "<str name=\"price\"><val>Price</val></str></asf>");
    // German has a title but no string for price.
    folder.Write("de.asfx", "<asf version=\"1.0\" locale=\"de_DE\"><str name=\"title\"><val>Karten</val></str></asf>");
    folder.Write("main.swf", "program");
    folder.Write("icon.png", std::string(5000, 'i'));
    // The first zip call stores mimetype uncompressed as the first entry, and the second adds the
    // rest behind it. The sources are then deleted, so that later steps can draw on the package
    // alone.
    EXPECT_TRUE(folder.Run("zip -0 -X theirs.nav mimetype && zip -X theirs.nav navigator.xml languages.xml en.asfx "
                           "de.asfx main.swf icon.png && rm *.xml *.asfx main.swf icon.png mimetype"))
        << folder.output;
}

/// The parts of a package by their names, XML in its canonical form.
std::map<std::string, std::string> ReadParts(const Tools::CTempFolder& folder, const std::string& package)
{
    std::map<std::string, std::string> parts;
    // A nonzero exit of unzip, which it also gives for mere warnings, does not fail the test here;
    // missing parts show up when the maps are compared.
    EXPECT_TRUE(folder.Run("rm -rf out && mkdir out && cd out && unzip -q ../" + package + " || true"))
        << folder.output;
    EXPECT_TRUE(folder.Run("cd out && find . -type f | sort")) << folder.output;
    // A copy is needed, since each Run in the loop overwrites folder.output.
    const std::string list = folder.output;
    for (std::size_t start = 0; start < list.size();) {
        const std::size_t end = list.find('\n', start);
        const std::string name = list.substr(start, end - start);
        const bool is_xml = name.ends_with(".xml") || name.ends_with(".asfx");
        // Canonical XML evens out attribute order and quoting, so two packages differ only where
        // their content does. Names start with "./", as find prints them.
        EXPECT_TRUE(folder.Run((is_xml ? "xmllint --c14n 'out/" : "cat 'out/") + name + "'")) << folder.output;
        parts[name] = folder.output;
        start = end + 1;
    }
    return parts;
}

} // namespace

// Copies a foreign navigator into a portfolio, from there into a package, and goes through the
// same again with the result. What the first round writes must come out unchanged from the second,
// which shows that nothing more is lost on the way.
TEST(Navigator, TravelsBetweenPackagesAndPortfolios)
{
    const Tools::CTempFolder folder;
    WritePackage(folder);
    const ISmartPtr<NAV::INavigator> theirs = Load(folder / "theirs.nav")->GetNavigator();
    // Before a language is chosen the name comes from en_US, the first one listed.
    EXPECT_EQ(theirs->GetName(), u"Cards");
    EXPECT_EQ(theirs->GetDescription(), u"A  list");
    theirs->GetLocales()->SetCurrentLocale(u"de_DE");
    EXPECT_EQ(theirs->GetName(), u"Karten");
    // Price moves to the front and pushes Size to index 1, an order that is checked again after
    // each copy.
    theirs->GetFields()->GetField(u"Price")->SetIndex(0);
    EXPECT_EQ(theirs->GetFields()->GetFieldName(0), u"Price");
    EXPECT_TRUE(theirs->GetFields()->GetField(u"Price")->IsEditable());
    EXPECT_FALSE(theirs->GetFields()->GetField(u"Size")->IsVisible());
    // Just main.swf and icon.png count as resources; the five other entries describe the package
    // itself.
    EXPECT_EQ(theirs->GetResources()->GetCount(), 2u);

    std::string packages[2];
    ISmartPtr<NAV::INavigator> source = theirs;
    for (std::string& name : packages) {
        const ISmartPtr<PDF::CDoc> document = Tools::LoadPDF(Tools::MakePageFile());
        // Asking with false must not create a navigator, even in a portfolio that was just made.
        EXPECT_EQ(document->GetPortfolio(true)->GetNavigator(false), nullptr);
        source->CopyTo(*document->GetPortfolio(true)->GetNavigator(true));
        // The copy is checked in a document that was saved and read again, so it has to be in the
        // file and not just in memory.
        const ISmartPtr<PDF::CDoc> again = Tools::Reopen(*document);
        const ISmartPtr<NAV::INavigator> kept = again->GetPortfolio(false)->GetNavigator(false);
        ASSERT_TRUE(kept);
        EXPECT_EQ(kept->GetName(), u"Karten");
        EXPECT_EQ(kept->GetFields()->GetField(u"Size")->GetIndex(), 1u);
        EXPECT_EQ(Tools::ReadAll(*kept->GetResources()->GetResource(u"icon.png")), std::string(5000, 'i'));
        EXPECT_FALSE(again->GetProperties().IsModified());

        const ISmartPtr<NAV::INavPackage> package = Make();
        kept->CopyTo(*package->GetNavigator());
        // The difference of the addresses is the index, which gives ours0.nav and then ours1.nav.
        name = "ours" + std::to_string(&name - packages) + ".nav";
        package->SaveToFile(FromUtf8(folder / name));
        source = Load(folder / name)->GetNavigator();
    }
    // A navigator cannot be copied onto itself, nor onto one that already has contents, such as
    // theirs.
    EXPECT_EQ(CodeOf([&] { source->CopyTo(*source); }), Error::InvalidParam);
    EXPECT_EQ(CodeOf([&] { source->CopyTo(*theirs); }), Error::InvalidUse);
    const auto first = ReadParts(folder, packages[0]);
    EXPECT_EQ(first, ReadParts(folder, packages[1]));
    // The foreign package had seven entries; after passing through a portfolio five are written.
    EXPECT_EQ(first.size(), 5u);
    ASSERT_TRUE(folder.Run("unzip -v " + packages[0] + " | sed -n 4p")) << folder.output;
    EXPECT_EQ(folder.output.find("      35  Stored       35"), 0u) << folder.output;
    EXPECT_NE(folder.output.find("mimetype"), std::string::npos);
}

TEST(Navigator, PackagesKeepWhatIsChanged)
{
    const Tools::CTempFolder folder;
    WritePackage(folder);
    const std::string path = folder / "theirs.nav";
    const ISmartPtr<NAV::INavPackage> package = Load(path);
    const ISmartPtr<NAV::INavigator> navigator = package->GetNavigator();
    // Reading the fields must not mark the package as modified.
    navigator->GetFields()->GetCount();
    EXPECT_FALSE(package->IsModified());
    // Who holds the strings of a language, and who changes the name, change the same ones.
    const ISmartPtr<NAV::ILocale> english = navigator->GetLocales()->GetLocale(u"en_US");
    navigator->SetName(u"Deck of cards");
    english->SetString(u"more", u" a  b ");
    EXPECT_TRUE(package->IsModified());
    package->SaveToFile(FromUtf8(path));
    EXPECT_FALSE(package->IsModified());
    // The locale was fetched before the save. A change through it afterwards must still reach the
    // package and set the flag that saving cleared.
    english->SetString(u"more", u"c");
    EXPECT_TRUE(package->IsModified());
    package->SaveToFile(FromUtf8(path));
    const ISmartPtr<NAV::INavigator> read = Load(path)->GetNavigator();
    EXPECT_EQ(read->GetName(), u"Deck of cards");
    EXPECT_EQ(read->GetLocales()->GetLocaleAt(0)->GetString(u"more"), u"c");
    // Both saves went onto the file the package was loaded from. A resource nobody had touched
    // must still come out whole, so its data may not be lost when that file is overwritten.
    EXPECT_EQ(Tools::ReadAll(*read->GetResources()->GetResource(u"main.swf")), "program");

    const ISmartPtr<NAV::IResources> resources = package->GetResources();
    // Names of the package's own parts are refused, both the main file and a language file the
    // navigator refers to.
    EXPECT_EQ(CodeOf([&] { resources->AddResource(u"navigator.xml", Tools::MakeStream("x")); }), Error::InvalidParam);
    EXPECT_EQ(CodeOf([&] { resources->AddResource(u"en.asfx", Tools::MakeStream("x")); }), Error::InvalidParam);
    // Adding under an existing name replaces the resource. With icon.png removed, the count goes
    // from 2 to 1.
    resources->AddResource(u"main.swf", Tools::MakeStream("other"));
    resources->RemoveResource(u"icon.png");
    EXPECT_EQ(resources->GetCount(), 1u);
    EXPECT_EQ(CodeOf([&] { resources->GetName(1); }), Error::OutOfRange);
    // A package that is already loaded takes no second file.
    EXPECT_EQ(CodeOf([&] { package->LoadFromFile(FromUtf8(path)); }), Error::InvalidUse);
    EXPECT_EQ(CodeOf([&] { Load(folder.Write("no.nav", "no archive")); }), Error::InvalidFormat);

    // One that was opened and changed goes like any other, and may come back.
    resources->AddResource(u"notes.xml", Tools::MakeStream("<notes/>"));
    package->GetXmlFile(u"notes.xml", false)->GetRoot()->SetAttribute(u"read", u"yes");
    // The changed XML document must go together with its resource. Otherwise it could return with
    // the next save or stand in the way when the name is added again.
    resources->RemoveResource(u"notes.xml");
    package->SaveToFile(FromUtf8(path));
    resources->AddResource(u"notes.xml", Tools::MakeStream("<notes/>"));
    // A failed load leaves room for the next one.
    ASSERT_TRUE(folder.Run("zip other.zip theirs.nav")) << folder.output;
    const ISmartPtr<NAV::INavPackage> second = Make();
    // This is a sound zip whose one entry is theirs.nav, so it lacks the parts of a navigator.
    // That gives InvalidParam, whereas a file that is no archive gives InvalidFormat above.
    EXPECT_EQ(CodeOf([&] { second->LoadFromFile(FromUtf8(folder / "other.zip")); }), Error::InvalidParam);
    second->LoadFromFile(FromUtf8(path));
    EXPECT_EQ(second->GetNavigator()->GetName(), u"Deck of cards");
}

/// The same rules hold for both kinds.
TEST(Navigator, PackagesAndPortfoliosBehaveAlike)
{
    // The setting belongs to the whole application and has to be in place when the navigator is
    // made. It is emptied before the root is checked, so the namespace must have been written at
    // creation, and later tests do not inherit it.
    CApp::Instance().GetSettings().SetNavigatorNamespace(u"urn:navigator");
    const ISmartPtr<NAV::INavPackage> package = Make();
    const ISmartPtr<NAV::INavigator> in_package = package->GetNavigator();
    CApp::Instance().GetSettings().SetNavigatorNamespace(u"");
    EXPECT_EQ(package->GetXmlFile(u"navigator.xml", false)->GetRoot()->GetAttributeValue(u"xmlns"), u"urn:navigator");
    const ISmartPtr<PDF::CDoc> document = Tools::LoadPDF(Tools::MakePageFile());
    for (const auto& navigator : {in_package, document->GetPortfolio(true)->GetNavigator(true)}) {
        // A name that was not set is nullopt, not an empty string.
        EXPECT_EQ(navigator->GetName(), std::nullopt);
        EXPECT_EQ(navigator->GetLoadType(), NAV::LoadType::Default);
        // Other is refused as a value to set, here as with the field types below.
        EXPECT_EQ(CodeOf([&] { navigator->SetLoadType(NAV::LoadType::Other); }), Error::InvalidParam);
        navigator->SetLoadType(NAV::LoadType::Module);
        EXPECT_EQ(navigator->GetLoadType(), NAV::LoadType::Module);

        const ISmartPtr<NAV::ILocales> locales = navigator->GetLocales();
        EXPECT_EQ(locales->GetCurrentLocale(), nullptr);
        const ISmartPtr<NAV::ILocale> locale = locales->AddLocale(u"en");
        EXPECT_EQ(locale->GetLocaleName(), u"en");
        locale->SetString(u"b", u"1");
        // Setting a string again replaces its value, so the count stays at 1.
        locale->SetString(u"b", u"2");
        EXPECT_EQ(locale->GetStringCount(), 1u);
        EXPECT_EQ(locale->GetString(u"b"), u"2");
        EXPECT_EQ(CodeOf([&] { locale->GetStringName(1); }), Error::OutOfRange);
        // Removing a string that is not there is an error, whereas removing an unknown language or
        // field below passes without one.
        EXPECT_EQ(CodeOf([&] { locale->RemoveString(u"a"); }), Error::InvalidParam);
        EXPECT_EQ(CodeOf([&] { locales->SetCurrentLocale(u"de"); }), Error::InvalidParam);
        locales->RemoveLocale(u"de");
        EXPECT_EQ(locales->GetCount(), 1u);
        locales->RemoveLocale(u"en");
        EXPECT_EQ(locales->GetCount(), 0u);

        const ISmartPtr<NAV::IFields> fields = navigator->GetFields();
        for (const char16_t* name : {u"Zoo", u"A"}) fields->AddField(name, NAV::FieldType::CreationDate);
        EXPECT_EQ(fields->GetField(u"A")->GetType(), NAV::FieldType::CreationDate);
        // A taken name is refused even if the type differs.
        EXPECT_EQ(CodeOf([&] { fields->AddField(u"A", NAV::FieldType::Date); }), Error::InvalidParam);
        EXPECT_EQ(CodeOf([&] { fields->AddField(u"B", NAV::FieldType::Other); }), Error::InvalidParam);
        // Two fields exist, so index 2 is the first one out of range.
        EXPECT_EQ(CodeOf([&] { fields->GetFieldName(2); }), Error::OutOfRange);
        EXPECT_TRUE(fields->GetField(u"A")->IsVisible());
        fields->GetField(u"A")->SetVisible(false);
        EXPECT_FALSE(fields->GetField(u"A")->IsVisible());
        fields->RemoveField(u"B");
        fields->RemoveField(u"A");
        EXPECT_EQ(fields->GetCount(), 1u);
        // Removing A moves Zoo to index 0, or leaves it there, whatever order the two had.
        EXPECT_EQ(fields->GetFieldName(0), u"Zoo");
    }
}
