/*
 * Tests the invoice's XML: building it through the element interfaces, saving, loading, changing
 * and validating it. Build makes one full extended invoice, and many tests save that, replace a
 * piece of the text, load the result and look at the messages or error codes that follow. CStatus
 * gathers messages as short strings, so that tests can compare them directly. Where the corpus is
 * there, real invoices and altered copies of them are also judged by xmllint and a script with the
 * official rules, and the verdicts must agree. Pointers to elements belong to what the invoice
 * holds at the time, so they are fetched anew after a Load.
 */
#include "TestTools.h"
#include "base/Unicode.h"
#include "metadata/invoices/CodeLists.h"
#include "metadata/invoices/InvoiceStream.h"
#include "platform/App.h"
#include "platform/xml/XmlFunctions.h"

#include <cstring>
#include <ctime>

using namespace QV;
using namespace QV::ZUGFeRD;

namespace {

class CStatus final : public IValidationStatus {
public:
    // Writes a message as its number, a question mark if it is a mere warning, and its text: "5
    // HeaderExchangedDocument\TypeCode" is an error, "9? ..." a warning. Returning true lets the
    // validation go on to the next finding.
    bool OnMessage(const IValidationMessage& message) override
    {
        const std::string line = std::to_string(message.GetNumber()) + (message.IsError() ? " " : "? ");
        messages.push_back(line + ToUtf8(message.GetText()));
        return true;
    }
    bool Has(const std::string& message) const { return std::ranges::find(messages, message) != messages.end(); }
    std::vector<std::string> messages;
};

std::string Save(CInvoiceStream& invoice)
{
    const StreamPtr text = CreateMemoryStream();
    invoice.Save(*text);
    return Tools::ReadAll(*text);
}

/// What the real files carry, by name.
std::map<std::string, std::string> ExtractInvoices()
{
    std::map<std::string, std::string> invoices;
    const Tools::CTempFolder folder;
    for (const auto& entry : std::filesystem::directory_iterator(SHARED_CORPUS "/zugferd/invoices")) {
        // Each PDF's attachment lands in the same folder under the same name, so it has to be read
        // before the next round writes over it.
        EXPECT_TRUE(folder.Run("pdfdetach -saveall -o . '" + entry.path().string() + "'")) << folder.output;
        invoices[entry.path().stem().string()] = folder.Read("ZUGFeRD-invoice.xml");
    }
    return invoices;
}

// Lets codes be written as they look in the XML, such as u"CHF"_code, where the interfaces want
// them packed.
Code operator""_code(const char16_t* text, std::size_t length)
{
    return PackCode({text, length});
}

void SetTotals(IMonetarySummation& totals)
{
    // From the last to the first, so that each has to find its place.
    totals.GetDuePayableAmount(true)->SetValue(1.19);
    totals.GetGrandTotalAmount(true)->SetValue(1.19);
    totals.GetTaxTotalAmount(true)->SetValue(0.19);
    // As a double 1.005 lies slightly below its decimal value, so plain rounding to cents would
    // give 1.00. BuiltInReverseOrder expects 1.01 in the saved text.
    totals.GetTaxBasisTotalAmount(true)->SetValue(1.005);
    totals.GetAllowanceTotalAmount(true)->SetValue(0);
    totals.GetChargeTotalAmount(true)->SetValue(0);
    totals.GetLineTotalAmount(true)->SetValue(1);
}

// Fills one line item, again from the later parts to the earlier. The caller chooses the line's
// number, and nothing here asks for it to be unique. The price of 0.0045 and the quantity of
// 222.2222 need four decimals, which must survive saving.
void FillLine(ITradeLineItem& line, const std::u16string& number)
{
    line.GetTradeProduct(true)->GetName(true)->SetValue(u"Screw");
    line.GetTradeProduct(true)->GetGlobalID(true)->SetValue(u"4012345001235");
    line.GetTradeSettlement(true)->GetMonetarySummation(true)->GetLineTotalAmount(true)->SetValue(1);
    line.GetTradeDelivery(true)->GetBilledQuantity(true)->SetValue(222.2222);
    line.GetTradeAgreement(true)->GetNetPriceProductTradePrice(0, true)->GetChargeAmount(true)->SetValue(0.0045);
    line.GetLineDocument(true)->GetLineID(true)->SetValue(number);
}

/// An extended invoice, every part of it made after those that follow it.
void Build(CInvoiceStream& invoice)
{
    invoice.New();
    // The level comes before the content, because some parts are not meant for lower ones:
    // Messages shows that a LanguageID draws a warning once the profile is turned to comfort.
    invoice.GetProfile(false)->SetLevel(Extended);
    ITradeTransaction& transaction = *invoice.GetTradeTransaction(false);
    // New amounts are in the invoice's currency.
    transaction.GetTradeSettlement(false)->SetInvoiceCurrencyCode(u"CHF"_code);
    // New has already made the first line item, the settlement, the agreement and the header, so
    // these are fetched with false, which doesn't create them.
    FillLine(*transaction.GetLineItem(0, false), u"1");
    IProductClassification* classification =
        transaction.GetLineItem(0, false)->GetTradeProduct(true)->GetDesignatedProductClassification(0, true);
    classification->GetClassName(0, true)->SetValue(u"Screws");
    classification->GetClassCode(true)->SetListID(u"UNSPSC");
    classification->GetClassCode(true)->SetValue(u"31161500");

    ITradeSettlement& settlement = *transaction.GetTradeSettlement(false);
    SetTotals(*settlement.GetMonetarySummation(true));
    ITradeTax& tax = *settlement.GetApplicableTradeTax(0, true);
    tax.GetApplicablePercent(true)->SetValue(19);
    tax.SetCategoryCode(u"S"_code);
    tax.GetBasisAmount(0, true)->SetValue(1);
    tax.SetTypeCode(u"VAT"_code);
    tax.GetCalculatedAmount(0, true)->SetValue(0.19);
    IPaymentMeans& means = *settlement.GetPaymentMeans(0, true);
    means.GetPayerPartyDebtorFinancialAccount(true)->GetIBANID(true)->SetValue(u"DE08700901001234567890");
    means.GetID(true)->SetValue(u"MANDATE-1");
    // The agency belongs to the ID for this payment; Messages takes it out and gets an error for
    // the missing attribute.
    means.GetID(true)->SetSchemeAgencyID(u"DE98ZZZ09999999999");
    means.SetTypeCode(u"49"_code);

    ITradeAgreement& agreement = *transaction.GetTradeAgreement(false);
    IReferencedDocument& order = *agreement.GetBuyerOrderReferencedDocument(0, true);
    order.GetID(true)->SetValue(u"B123");
    // This date is saved as 2013-03-05T00:00:00, unlike the header's issue date, which is saved as
    // 20181231 with a format attribute.
    order.SetIssueDateTime({2013, 3, 5});
    // The buyer is made first, as the seller stands before it in the file.
    for (const bool is_seller : {false, true}) {
        ITradeParty& party = is_seller ? *agreement.GetSellerTradeParty(true) : *agreement.GetBuyerTradeParty(true);
        party.GetSpecifiedTaxRegistration(0, true)->GetID(true)->SetValue(u"201/113/40209");
        ITradeAddress& address = *party.GetPostalTradeAddress(true);
        address.SetCountryID(u"BE"_code);
        address.GetCityName(true)->SetValue(u"Brussel");
        address.GetLineOne(true)->SetValue(u"Markt 1");
        address.SetPostcode(u"1000");
        party.GetName(true)->SetValue(is_seller ? u"Seller" : u"Buyer");
    }

    IHeader& header = *invoice.GetHeader(false);
    INote& note = *header.GetIncludedNote(0, true);
    note.GetSubjectCode(true)->SetCode(u"AAK"_code);
    note.GetContent(true)->SetValue(u"Paid early");
    note.GetContentCode(true)->SetCode(u"ST1"_code);
    header.GetLanguageID(0, true)->SetCode(u"nl"_code);
    header.GetIssueDateTime(true)->SetDateTime({2018, 12, 31});
    header.SetTypeCode(u"380"_code);
    header.GetName(true)->SetValue(u"INVOICE");
    header.GetID(true)->SetValue(u"471102");
    // The test indicator is in the context, which comes before the header, so it is the last to be
    // made.
    invoice.SetTest(true);
}

} // namespace

TEST(Invoice, BuiltInReverseOrder)
{
    CInvoiceStream invoice;
    Build(invoice);
    CStatus status;
    // A status is passed to see the messages themselves. The list must stay empty, so not even a
    // warning is allowed.
    EXPECT_TRUE(invoice.Validate(0xF, &status));
    EXPECT_TRUE(status.messages.empty()) << testing::PrintToString(status.messages);

    const std::string text = Save(invoice);
    invoice.Load(Tools::MakeStream(text));
    // Loading and saving once more must give the same text to the byte, so nothing is lost, moved
    // or written differently on the way.
    EXPECT_EQ(Save(invoice), text);
    // Without a status a fault would be thrown as NonConform, so this also covers the invoice as
    // it was loaded.
    EXPECT_TRUE(invoice.Validate(0xF, nullptr));
    // Several of these were never set by Build: the unit C62, the scheme 0088 for the product's
    // number and the scheme FC for the tax registration are filled in by the library.
    for (const char* part : {"currencyID=\"CHF\">0.0045<", "currencyID=\"CHF\">1.01<", "unitCode=\"C62\">222.2222<",
                             ">2013-03-05T00:00:00<", "format=\"102\">20181231<", "schemeID=\"0088\">40123", ">BE<",
                             "schemeID=\"FC\">201/"})
        EXPECT_NE(text.find(part), text.npos) << part << text;
    EXPECT_EQ(invoice.GetTradeTransaction(false)
                  ->GetTradeAgreement(false)
                  ->GetBuyerOrderReferencedDocument(0, false)
                  ->GetIssueDateTime(),
              qv_datetime(2013, 3, 5));

    // What comes before runs everywhere; what follows needs the official schema and rules from the
    // corpus.
    if (!std::filesystem::exists(SHARED_CORPUS "/zugferd")) GTEST_SKIP();
    const Tools::CTempFolder folder;
    folder.Write("invoice.xml", text);
    EXPECT_TRUE(folder.Run("xmllint --noout --schema '" SHARED_CORPUS "/zugferd/schema/ZUGFeRD1p0.xsd' invoice.xml"))
        << folder.output;
    EXPECT_TRUE(folder.Run("/usr/bin/python3 " TEST_FOLDER "/metadata/invoices/OfficialRules.py '" SHARED_CORPUS
                           "/zugferd/ZUGFeRD_1p0.sch' invoice.xml"));
    // The script prints the number of broken rules and the file's name. The text is compared
    // whole, so any further output fails the test as well.
    EXPECT_EQ(folder.output, "0 invoice.xml\n");
}

TEST(Invoice, Messages)
{
    CInvoiceStream invoice;
    Build(invoice);
    const std::string text = Save(invoice);
    const std::string line = "SpecifiedSupplyChainTradeTransaction\\IncludedSupplyChainTradeLineItem\\",
                      settlement = "SpecifiedSupplyChainTradeTransaction\\ApplicableSupplyChainTradeSettlement\\";
    // Each case changes one piece of a faultless invoice and names a message that must follow. The
    // number tells the kind of fault: 5 for the missing TypeCode, 6 for the doubled ID, 8 for the
    // empty one, 4 for a missing attribute, 2 for one that doesn't belong there. Code 381 in place
    // of 380 yields just a warning, "9?".
    const struct {
        std::string from, to, message;
    } cases[] = {
        {">380</ram:TypeCode>", ">381</ram:TypeCode>", "9? HeaderExchangedDocument\\TypeCode"},
        {"<ram:TypeCode>380</ram:TypeCode>", "", "5 HeaderExchangedDocument\\TypeCode"},
        {"<ram:ID>471102</ram:ID>", "<ram:ID>1</ram:ID><ram:ID>2</ram:ID>", "6 HeaderExchangedDocument\\ID"},
        {"<ram:ID>471102</ram:ID>", "<ram:ID/>", "8 HeaderExchangedDocument\\ID"},
        {"<ram:ID>471102</ram:ID>", "<ram:ID schemeID='a'>1</ram:ID>", "2 HeaderExchangedDocument\\ID@schemeID"},
        {":extended<", ":comfort<", "10? HeaderExchangedDocument\\LanguageID"},
        {">true<", ">yes<", "9 SpecifiedExchangedDocumentContext\\TestIndicator\\Indicator"},
        {" format=\"102\"", "", "4 HeaderExchangedDocument\\IssueDateTime\\DateTimeString@format"},
        {">20181231<", ">2018123<", "8 HeaderExchangedDocument\\IssueDateTime\\DateTimeString"},
        {">ST1<", ">EEV<", "9? HeaderExchangedDocument\\IncludedNote\\ContentCode"},
        {">AAK<", ">PRD<", "9? HeaderExchangedDocument\\IncludedNote\\SubjectCode"},
        {" schemeAgencyID=\"DE98ZZZ09999999999\"", "",
         "4 " + settlement + "SpecifiedTradeSettlementPaymentMeans\\ID@schemeAgencyID"},
        {"\"CHF\">0.19<", "\"QQQ\">0,19<", "9 " + settlement + "ApplicableTradeTax\\CalculatedAmount"},
        {"\"CHF\">0.19<", "\"QQQ\">0.19<", "9? " + settlement + "ApplicableTradeTax\\CalculatedAmount@currencyID"},
        {"<ram:NetPriceProductTradePrice>", "<ram:SellerTradeParty/><ram:NetPriceProductTradePrice>",
         "3 " + line + "SpecifiedSupplyChainTradeAgreement\\SellerTradeParty"},
        {" listID=\"UNSPSC\"", "",
         "4 " + line + "SpecifiedTradeProduct\\DesignatedProductClassification\\ClassCode@listID"},
    };
    for (const auto& test : cases) {
        std::string changed = text;
        const std::size_t place = changed.find(test.from);
        // If Build or the writer changes and the text to replace is gone, the test stops here and
        // doesn't go on with an unchanged invoice.
        ASSERT_NE(place, changed.npos) << test.from;
        invoice.Load(Tools::MakeStream(changed.replace(place, test.from.size(), test.to)));
        CStatus status;
        // With a status that lets it go on, a structure check returns true even when it reports
        // errors. The messages have to be looked at to know the outcome.
        EXPECT_TRUE(invoice.Validate(ValidationOption::Structure, &status));
        EXPECT_TRUE(status.Has(test.message)) << test.message << testing::PrintToString(status.messages);
        // Warnings alone end nothing, unless they are to count.
        const bool is_warning = test.message.find('?') != test.message.npos;
        const auto validate = [&](std::uint32_t options) {
            // The inner function runs after this one has returned, so it needs its own copy of
            // options; the invoice outlives both and is held by reference.
            return [&, options] { invoice.Validate(options, nullptr); };
        };
        // CodeOf gives 0 when nothing is thrown. A warning passes here, but with the options of
        // the next line it ends in NonConform just like an error.
        EXPECT_EQ(Tools::CodeOf(validate(ValidationOption::Structure)), is_warning ? 0 : Error::NonConform);
        EXPECT_EQ(Tools::CodeOf(validate(0xE)), Error::NonConform);
    }
    // Refuses to go on at the first message. Validate then throws BreakProcessing, which callers
    // can tell from NonConform, the code for a faulty invoice.
    class CStop final : public IValidationStatus {
        bool OnMessage(const IValidationMessage&) override { return false; }
    } stop;
    EXPECT_EQ(Tools::CodeOf([&] { invoice.Validate(ValidationOption::Structure, &stop); }), Error::BreakProcessing);

    // The schema's findings go the same way, right through its parser.
    std::string wrong = text;
    // Puts an element with an unknown name before the first ram:Name; 10 is the length of the text
    // replaced.
    invoice.Load(Tools::MakeStream(wrong.replace(wrong.find("<ram:Name>"), 10, "<ram:Nome/><ram:Name>")));
    EXPECT_EQ(Tools::CodeOf([&] { invoice.Validate(ValidationOption::Schema, &stop); }), Error::BreakProcessing);
    EXPECT_EQ(Tools::CodeOf([&] { invoice.Validate(ValidationOption::Schema, nullptr); }), Error::NonConform);
}

// Nor does a comment count as a second date.
TEST(Invoice, AMissingValueHidesNoOtherFault)
{
    CInvoiceStream invoice;
    Build(invoice);
    std::string text = Save(invoice);
    // One change empties the tax amount and gives it an unknown currency, the other puts a comment
    // before the issue date's element.
    for (const auto& [from, to] :
         {std::pair("\"CHF\">0.19<", "\"QQQ\"><"), std::pair("<udt:Date", "<!-- --><udt:Date")})
        text.replace(text.find(from), std::strlen(from), to);
    invoice.Load(Tools::MakeStream(text));
    CStatus status;
    EXPECT_TRUE(invoice.Validate(ValidationOption::Structure, &status));
    const std::string amount = "SpecifiedSupplyChainTradeTransaction\\ApplicableSupplyChainTradeSettlement\\"
                               "ApplicableTradeTax\\CalculatedAmount";
    // The whole list is compared, order included: first the missing value, then the currency, and
    // nothing about the comment.
    EXPECT_EQ(status.messages, (std::vector{"8 " + amount, "9? " + amount + "@currencyID"}));
}

TEST(Invoice, RefusesWhatDoesNotBelongThere)
{
    CInvoiceStream invoice;
    // Before New or Load there is no invoice to add to, so even a call that may create is refused.
    EXPECT_EQ(Tools::CodeOf([&] { invoice.GetHeader(true); }), Error::InvalidUse);
    Build(invoice);
    ITradeTransaction* transaction = invoice.GetTradeTransaction(false);
    ITradeSettlement* settlement = transaction->GetTradeSettlement(false);
    ITradeLineItem* line = transaction->GetLineItem(0, false);
    IHeader* header = invoice.GetHeader(false);
    // Calls that must be refused, each with its error code. There is one note, so asking for index
    // 2 would leave a gap at 1. A line item shares its types with the whole invoice but not all
    // parts: it has no seller or payment means, and the transaction's delivery has no billed
    // quantity. The codes 381, PRD and EEV, which give only warnings in a loaded file, can't be
    // set at all.
    const std::pair<std::function<void()>, std::uint32_t> cases[] = {
        {[&] { header->Remove(); }, Error::InvalidUse},
        {[&] { header->SetTypeCode(u"381"_code); }, Error::InvalidParam},
        {[&] { header->GetIncludedNote(2, true); }, Error::InvalidUse},
        {[&] { header->GetIncludedNote(0, false)->GetSubjectCode(true)->SetCode(u"PRD"_code); }, Error::InvalidParam},
        {[&] { header->GetIncludedNote(0, false)->GetContentCode(true)->SetCode(u"EEV"_code); }, Error::InvalidUse},
        {[&] { header->GetID(false)->SetSchemeID(u"a"); }, Error::InvalidParam},
        {[&] { line->GetTradeAgreement(false)->GetSellerTradeParty(false); }, Error::InvalidUse},
        {[&] { line->GetTradeSettlement(false)->GetPaymentMeans(0, true); }, Error::InvalidUse},
        {[&] { transaction->GetTradeDelivery(false)->GetBilledQuantity(true); }, Error::InvalidUse},
        {[&] { settlement->SetInvoiceCurrencyCode(u"QQQ"_code); }, Error::InvalidParam},
        {[&] { settlement->GetMonetarySummation(true)->GetGrandTotalAmount(true)->SetValue(1e17); },
         Error::InvalidParam},
    };
    const std::string before = Save(invoice);
    for (std::size_t index = 0; index < std::size(cases); ++index)
        EXPECT_EQ(Tools::CodeOf(cases[index].first), cases[index].second) << index;
    // A refused call must change nothing. Some of these get through one or more calls before the
    // one that fails, so the text is compared as a whole.
    EXPECT_EQ(Save(invoice), before);

    ITextElement* name = header->GetName(false);
    // The pointer can still be used after Remove, but just to learn that the element is gone:
    // writing to it is refused, and it can't be fetched again without creating it.
    name->Remove();
    EXPECT_FALSE(name->Exists());
    EXPECT_EQ(Tools::CodeOf([&] { name->SetValue(u"a"); }), Error::InvalidUse);
    EXPECT_EQ(header->GetName(false), nullptr);
    // A failed Load doesn't keep the earlier invoice; afterwards there is none.
    EXPECT_EQ(Tools::CodeOf([&] { invoice.Load(Tools::MakeStream("<a")); }), Error::InvalidUse);
    EXPECT_EQ(invoice.GetInvoice(), nullptr);
}

TEST(Invoice, NumbersKeepUnitsThatWeDontKnow)
{
    // One invoice supplies the text, the other loads it, so the odd unit and currency come from
    // the file and not from a setter, which might refuse them.
    CInvoiceStream written, read;
    Build(written);
    const std::string unit = "unitCode=\"MON\">", currency = "currencyID=\"XCG\">";
    std::string text = Save(written);
    const std::pair<std::string, std::string> changes[] = {{"unitCode=\"C62\">222.2222", unit + "1"},
                                                           {"currencyID=\"CHF\">0.0045", currency + "1"}};
    for (const auto& [old, other] : changes) text.replace(text.find(old), old.size(), other);
    read.Load(Tools::MakeStream(text));
    ITradeLineItem* line = read.GetTradeTransaction(false)->GetLineItem(0, false);
    // Setting a new number must leave the attribute beside it alone.
    line->GetTradeDelivery(false)->GetBilledQuantity(false)->SetValue(12);
    line->GetTradeAgreement(false)->GetNetPriceProductTradePrice(0, false)->GetChargeAmount(false)->SetValue(5);
    text = Save(read);
    // Quantities are written with four decimals, so 12 becomes 12.0000. Amounts get at least two,
    // so 5 becomes 5.00, while 0.0045 elsewhere keeps its four.
    EXPECT_NE(text.find(unit + "12.0000"), std::string::npos) << text;
    EXPECT_NE(text.find(currency + "5.00"), std::string::npos) << text;
}

// The week's year is not always the date's.
TEST(Invoice, DatesInTheirFormats)
{
    CInvoiceStream invoice;
    invoice.New();
    IDateTime* date = invoice.GetHeader(false)->GetIssueDateTime(true);
    // What is written, how it looks in the XML and what is read back. Format 610 has no day, so
    // the date comes back as the first of the month. Format 616 holds year and week: 31 December
    // 2018 is the Monday of week 1 of 2019, hence 201901, and it is read back as that week's
    // Thursday, 3 January, which always lies in the year the week is counted to. An empty date
    // keeps its format attribute.
    const struct {
        std::u16string_view format;
        qv_datetime written;
        std::string text;
        qv_datetime read;
    } cases[] = {
        {u"102", {2018, 12, 31}, ">20181231<", {2018, 12, 31}},
        {u"610", {2018, 12, 31}, ">201812<", {2018, 12, 1}},
        {u"616", {2018, 12, 31}, ">201901<", {2019, 1, 3}},
        {u"102", {}, "format=\"102\"", {}},
    };
    for (const auto& test : cases) {
        date->SetFormat(PackCode(test.format));
        date->SetDateTime(test.written);
        EXPECT_NE(Save(invoice).find(test.text), std::string::npos) << Save(invoice);
        const qv_datetime read = date->GetDateTime();
        // The formats don't carry a time of day, so the days alone are compared.
        EXPECT_EQ(read.GetDayNumber(), test.read.GetDayNumber()) << test.text;
    }
}

TEST(Invoice, TheSchemaJudgesAsTheOfficialOne)
{
    if (!std::filesystem::exists(SHARED_CORPUS "/zugferd")) GTEST_SKIP();
    const Tools::CTempFolder folder;
    std::map<std::string, bool> verdicts;
    // Keeps a text and our verdict on it under a running number, 0.xml, 1.xml and so on. A text
    // that can't be loaded is left out and takes no number, so the files and the verdicts stay in
    // step.
    const auto judge = [&](const std::string& text) {
        CInvoiceStream invoice;
        try {
            invoice.Load(Tools::MakeStream(text));
        } catch (const CException&) {
            return;
        }
        // With a status a faulty invoice gives false; without one Validate would throw and end the
        // test.
        CStatus status;
        const std::string name = std::to_string(verdicts.size()) + ".xml";
        folder.Write(name, text);
        verdicts[name] = invoice.Validate(ValidationOption::Schema, &status);
    };
    // Runs on from one invoice to the next, so that both the first element and the kind of change
    // differ. In the first invoice element 0 is moved, 7 renamed, 14 doubled and 21 removed. If
    // that invoice takes 10 steps, the next begins at element 3, as 10 % 7 is 3, and doubles it,
    // as 10 % 4 is 2.
    std::uint32_t step = 0;
    for (const auto& [name, text] : ExtractInvoices()) {
        judge(text);
        // A point alone is no amount.
        const std::size_t amount = text.find('>', text.find(" currencyID=")) + 1;
        judge(std::string(text).replace(amount, text.find('<', amount) - amount, "."));
        XML::Document document;
        // Loads the text afresh and lists its elements in document order. This undoes the change
        // made before, so each altered copy has one change, and an index means the same element
        // every time.
        const auto load_elements = [&] {
            document.LoadFromMemory(text.data(), text.size());
            std::vector<XML::Node*> elements;
            for (XML::Node* node = document.GetRoot()->GetFirstChild(); node; node = XML::GetNextNode(*node))
                if (node->GetType() == XML::NodeType::Element) elements.push_back(node);
            return elements;
        };
        // Each element of some invoice is moved, renamed, doubled or missing.
        const std::size_t size = load_elements().size();
        for (std::size_t index = step % 7; index < size; index += 7, ++step) {
            XML::Node* node = load_elements()[index];
            XML::Node& parent = *node->GetParent();
            if (step % 4 == 0)
                parent.MoveAfter(parent.GetLastChild(), *node);
            else if (step % 4 == 1)
                node->SetName(std::u16string(node->GetName()) + u"x");
            else if (step % 4 == 2)
                parent.InsertChild(node, node->GetName())->CopyFrom(*node, true);
            else
                parent.RemoveChild(*node);
            const StreamPtr changed = CreateMemoryStream();
            document.Save(*changed);
            judge(Tools::ReadAll(*changed));
        }
    }
    // One run judges all the files. Its result isn't checked, because it fails as soon as one file
    // is invalid, and many are meant to be.
    folder.Run("xmllint --noout --schema '" SHARED_CORPUS "/zugferd/schema/ZUGFeRD1p0.xsd' *.xml");
    std::size_t count = 0;
    for (const auto& [name, is_valid] : verdicts) {
        // The newline in front ties the name to the start of a line. Without it, 1.xml would also
        // be found in "11.xml validates".
        const bool is_official = ("\n" + folder.output).find("\n" + name + " validates\n") != std::string::npos;
        EXPECT_EQ(is_valid, is_official) << folder.Read(name);
        count += is_valid;
    }
    // Agreement would mean little if nearly every file were valid, or nearly none, so there must
    // be more than 50 of each.
    EXPECT_GT(count, 50u);
    EXPECT_GT(verdicts.size() - count, 50u);
}

TEST(Invoice, FindsWhatTheOfficialRulesFind)
{
    if (!std::filesystem::exists(SHARED_CORPUS "/zugferd")) GTEST_SKIP();
    const Tools::CTempFolder folder;
    std::string found;
    for (const auto& [name, text] : ExtractInvoices()) {
        CInvoiceStream invoice;
        try {
            invoice.Load(Tools::MakeStream(text));
        } catch (const CException&) {
            // An invoice that can't be loaded is not written to the folder either, so the script
            // doesn't see it.
            continue;
        }
        folder.Write(name + ".xml", text);
        CStatus status;
        EXPECT_TRUE(invoice.Validate(ValidationOption::Structure, &status));
        // Counts the messages numbered 3 to 7 by their first character. Number 10 starts with 1
        // and so stays out, as do 8 and 9.
        const auto is_rule = [](const std::string& message) { return message[0] >= '3' && message[0] <= '7'; };
        // Has the form of the script's own output, a count and a file name, so that both can be
        // compared as text.
        found += std::to_string(std::ranges::count_if(status.messages, is_rule)) + " " + name + ".xml\n";
    }
    // The map is sorted by bytes, and LC_ALL=C makes ls do the same, so the lines come in the same
    // order. What the script writes to its error output goes to a file and stays out of the
    // comparison.
    folder.Run("LC_ALL=C /usr/bin/python3 " TEST_FOLDER "/metadata/invoices/OfficialRules.py '" SHARED_CORPUS
               "/zugferd/ZUGFeRD_1p0.sch' $(LC_ALL=C ls *.xml) 2>messages.txt");
    EXPECT_EQ(found, folder.output);
    // Guards against invoices that silently drop out, which both sides would agree on.
    EXPECT_EQ(std::ranges::count(found, '\n'), 18) << found;
}

TEST(Invoice, ManyLineItems)
{
    CInvoiceStream invoice;
    Build(invoice);
    // Gives the seconds since the last call and starts anew, so each limit below is for one step
    // alone. It counts processor time, which waiting for other programs doesn't add to.
    const auto measure = [start = std::clock()]() mutable {
        const double seconds = double(std::clock() - start) / CLOCKS_PER_SEC;
        start = std::clock();
        return seconds;
    };
    // measure is const and can't be called, as each call changes its start. This copy can, and it
    // carries on from the same start.
    auto seconds = measure;
    ITradeTransaction* transaction = invoice.GetTradeTransaction(false);
    constexpr std::uint32_t count = 10000;
    for (std::uint32_t index = 1; index < count; ++index) FillLine(*transaction->GetLineItem(index, true), u"1");
    EXPECT_LT(seconds(), 3);
    const std::string text = Save(invoice);
    EXPECT_LT(seconds(), 3);
    invoice.Load(Tools::MakeStream(text));
    // The old pointer belonged to the content that Load has replaced.
    transaction = invoice.GetTradeTransaction(false);
    // Fetching by index has to be quick. If each call walked from the first line, 10000 lines
    // would take about 50 million steps.
    for (std::uint32_t index = 0; index < count; ++index)
        EXPECT_EQ(transaction->GetLineItem(index, false)
                      ->GetTradeAgreement(false)
                      ->GetNetPriceProductTradePrice(0, false)
                      ->GetChargeAmount(false)
                      ->GetValue(),
                  0.0045);
    EXPECT_LT(seconds(), 3);
    // With these options a warning would be thrown too, as Messages shows, so the large invoice
    // must be free of both. The time limit shows that checking doesn't slow down out of
    // proportion.
    EXPECT_TRUE(invoice.Validate(0xE, nullptr));
    EXPECT_LT(seconds(), 3);
    EXPECT_TRUE(invoice.Validate(ValidationOption::Schema, nullptr));
    EXPECT_LT(seconds(), 3);
}
