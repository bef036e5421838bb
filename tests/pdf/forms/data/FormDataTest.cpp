// Values and comments travel between forms, other programs and servers.
#include "pdf/forms/data/FormData.h"

#include "base/Unicode.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Dom.h"
#include "pdf/forms/Forms.h"

#include "pdf/PDFFiles.h"

using namespace QV;
using namespace QV::PDF;
using Tools::CodeOf;

namespace {

/// Two groups, a box, a list, a button, a secret and a field that stays at home.
std::string MakeFormFile()
{
    // The flags in Ff decide the part each field plays: 2097152 lets the list have several values,
    // 65536 makes "send" a push button, 8192 makes "secret" a password, 4096 gives "name" several
    // lines, and 4 keeps "home" from being exported. "home" is the one field that has a value from
    // the start, so its x shows at once if it leaks out.
    return Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R 6 0 R 7 0 R 8 0 R 9 0 R]>>>>",
         "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[5 0 R 6 0 R 7 0 R 8 0 R 9 0 R 10 0 R 11 0 R]>>",
         "<</T(person)/Kids[10 0 R 11 0 R]>>",
         "<</FT/Btn/T(agree)/Subtype/Widget/Rect[0 0 9 9]/AP<</N<</Yes 12 0 R/Off 12 0 R>>>>/AS/Off>>",
         "<</FT/Ch/T(list)/Ff 2097152/Subtype/Widget/Rect[0 20 99 60]/Opt[(one)(two)(three)]>>",
         "<</FT/Btn/Ff 65536/T(send)/Subtype/Widget/Rect[0 70 9 79]>>",
         "<</FT/Tx/Ff 8192/T(secret)/Subtype/Widget/Rect[0 80 99 90]>>",
         "<</FT/Tx/Ff 4/T(home)/V(x)/Subtype/Widget/Rect[0 90 99 99]>>",
         "<</FT/Tx/Ff 4096/T(name)/Parent 4 0 R/Subtype/Widget/Rect[0 100 99 120]>>",
         "<</FT/Tx/T(city)/Parent 4 0 R/Subtype/Widget/Rect[0 130 99 150]>>",
         "<</Type/XObject/Subtype/Form/BBox[0 0 9 9]/Length 0>>stream\n\nendstream"});
}

// A loaded form with the steps that the tests repeat: filling it, checking that it is filled,
// exporting and saving. Fill and ExpectFilled belong together and have to be changed together.
struct SForm {
    explicit SForm(const std::string& file) : document(Tools::LoadPDF(file)) {}

    template<class I>
    ISmartPtr<I> Get(std::u16string_view name)
    {
        // Names are full ones, with a dot between group and field, as in person.name.
        return QueryInterface<I>(document->GetFormFields()->FindNode(name));
    }
    void Fill()
    {
        // Holds what the formats have to escape: a letter beyond ASCII, an equals sign, a line end
        // and an ampersand.
        Get<IFieldText>(u"person.name")->SetValue(u"Müller = Co\rAT&T");
        // The %25 and the plus are meant literally. If something decodes once too often, this
        // comes back as "100% 49".
        Get<IFieldText>(u"person.city")->SetValue(u"100%25 +49");
        Get<IFieldText>(u"secret")->SetValue(u"pass");
        Get<IFieldButton>(u"agree")->SetChecked(0, true);
        // The first and third entries are chosen and the second is left out, so a range or a
        // single value in place of the list would be noticed.
        Get<IFieldChoice>(u"list")->SetSelected(0, true);
        Get<IFieldChoice>(u"list")->SetSelected(2, true);
    }
    void ExpectFilled(bool with_list = true)
    {
        EXPECT_EQ(Get<IFieldText>(u"person.name")->GetValue(), u"Müller = Co\rAT&T");
        EXPECT_EQ(Get<IFieldText>(u"person.city")->GetValue(), u"100%25 +49");
        EXPECT_TRUE(Get<IFieldButton>(u"agree")->IsChecked(0));
        // Some programs forget lists with several values.
        if (!with_list) return;
        EXPECT_TRUE(Get<IFieldChoice>(u"list")->IsSelected(0));
        EXPECT_FALSE(Get<IFieldChoice>(u"list")->IsSelected(1));
        EXPECT_TRUE(Get<IFieldChoice>(u"list")->IsSelected(2));
    }
    CDocProps& GetProperties() { return document->GetDOMService().GetDocProps(); }
    ISmartPtr<IFormData> GetData() { return GetProperties().GetFormData(); }
    std::string Export(const SFormDataOptions& options)
    {
        // The stream is full beforehand, so an export that overwrites the start without cutting
        // the rest would leave a tail of x behind.
        const StreamPtr file = Tools::MakeStream(std::string(10000, 'x'));
        GetData()->Export(file, options);
        return Tools::ReadAll(*file);
    }
    std::string Save()
    {
        const StreamPtr file = CreateMemoryStream();
        document->SaveToStream(file);
        return Tools::ReadAll(*file);
    }

    ISmartPtr<CDoc> document;
};

} // namespace

TEST(FormData, FillsTheSameFormElsewhere)
{
    for (const FormDataFormat format : {FormDataFormat::FDF, FormDataFormat::XFDF}) {
        SForm source(MakeFormFile());
        source.Fill();
        // Filling may already have marked the document, so the export is measured against the
        // state just before it.
        const bool was_modified = source.GetProperties().IsModified();
        const std::string data = source.Export({format});
        EXPECT_EQ(source.GetProperties().IsModified(), was_modified);
        // The value of "home" must not get out, and neither may its name or that of the push
        // button.
        EXPECT_EQ(data.find("(x)"), data.npos);
        EXPECT_EQ(data.find("home"), data.npos);
        EXPECT_EQ(data.find("send"), data.npos);
        SForm target(MakeFormFile());
        target.GetData()->Import(Tools::MakeStream(data), 0);
        target.ExpectFilled();

        const Tools::CTempFolder folder;
        folder.Write("form.pdf", MakeFormFile());
        folder.Write("data", data);
        // Another program fills an empty form with our data and then lists the fields, so an error
        // shared by our own export and import can't hide.
        ASSERT_TRUE(folder.Run("pdftk form.pdf fill_form data output out.pdf && pdftk out.pdf dump_data_fields_utf8"))
            << folder.output;
        // Of the name, just the part before the line end is searched for, so the way the tool
        // prints a line end doesn't matter.
        for (const char* line :
             {"FieldValue: Yes\n", "FieldValue: one\n", "FieldValue: three\n", "Müller = Co", "100%25 +49"})
            EXPECT_NE(folder.output.find(line), std::string::npos) << line << folder.output;
    }
}

TEST(FormData, NamesButtonsByTheirStateOrTheirOption)
{
    // The two buttons have the states 0 and 1, while Opt gives them the names male and female. The
    // second button can therefore be called 1 or female.
    const std::string file = Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Annots[5 0 R 6 0 R]>>",
         "<</FT/Btn/Ff 32768/T(sex)/Opt[(male)(female)]/Kids[5 0 R 6 0 R]>>",
         "<</Parent 4 0 R/Subtype/Widget/Rect[0 0 9 9]/AP<</N<</0 7 0 R>>>>>>",
         "<</Parent 4 0 R/Subtype/Widget/Rect[20 0 29 9]/AP<</N<</1 7 0 R>>>>>>",
         "<</Type/XObject/Subtype/Form/BBox[0 0 9 9]/Length 0>>stream\n\nendstream"});
    // The state, the option as a name and the option as a string all have to switch on the second
    // button.
    for (const std::string value : {"/1", "/female", "(female)"}) {
        SForm target(file);
        target.GetData()->Import(Tools::MakeStream("%FDF-1.2\n1 0 obj<</FDF<</Fields[<</T(sex)/V" + value +
                                                   ">>]>>>>endobj trailer<</Root 1 0 R>>"),
                                 0);
        EXPECT_TRUE(target.Get<IFieldButton>(u"sex")->IsChecked(1)) << value;
        // Servers and other programs know the option.
        const std::pair<FormDataFormat, const char*> formats[] = {{FormDataFormat::FDF, "/V/female"},
                                                                  {FormDataFormat::XFDF, "<value>female</value>"}};
        for (const auto& [format, text] : formats) {
            const std::string data = target.Export({format});
            EXPECT_NE(data.find(text), data.npos) << data;
        }
    }
}

// The look that another program gave a field goes only when it would be wrong.
TEST(FormData, LeavesFieldsAloneThatItDoesntChange)
{
    // Both fields share object 6 as their look, and its number is what tells an old look from a
    // new one.
    SForm form(Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]>>>>",
                               "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                               "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Annots[4 0 R 5 0 R]>>",
                               "<</FT/Tx/T(a)/V(one)/Subtype/Widget/Rect[0 0 99 9]/AP<</N 6 0 R>>>>",
                               "<</FT/Ch/T(b)/V(x)/Opt[(x)(y)]/Subtype/Widget/Rect[0 0 99 9]/AP<</N 6 0 R>>>>",
                               "<</Type/XObject/Subtype/Form/BBox[0 0 9 9]/Length 0>>stream\n\nendstream"}));
    const auto count_old_looks = [&](const std::string& a, const std::string& b) {
        // Imports one value for each field and counts how many of the two still show object 6.
        form.GetData()->Import(Tools::MakeStream("%FDF-1.2\n1 0 obj<</FDF<</Fields[<</T(a)/V(" + a + ")>><</T(b)/V(" +
                                                 b + ")>>]>>>>endobj trailer<</Root 1 0 R>>"),
                               0);
        const IArray* annotations = form.GetProperties().GetPageList()[0]->GetArray("Annots");
        int count = 0;
        for (std::uint32_t index = 0; index < 2; ++index)
            count += annotations->GetDictionary(index)->GetDictionary("AP")->GetStream("N")->GetObjectNumber() == 6;
        return count;
    };
    // The three calls build on one another. The same values leave both looks alone, then y
    // replaces that of the list, and at last "two" replaces that of the text. Their order can't be
    // changed.
    EXPECT_EQ(count_old_looks("one", "x"), 2);
    EXPECT_EQ(count_old_looks("one", "y"), 1);
    EXPECT_EQ(count_old_looks("two", "y"), 0);
}

TEST(FormData, TakesWhatOthersWrite)
{
    SForm source(MakeFormFile());
    source.Fill();
    const Tools::CTempFolder folder;
    folder.Write("form.pdf", source.Save());
    // The other direction: another program reads our saved form and writes the data that we
    // import.
    ASSERT_TRUE(folder.Run("pdftk form.pdf generate_fdf output data.fdf")) << folder.output;
    SForm target(MakeFormFile());
    target.GetData()->Import(Tools::MakeStream(folder.Read("data.fdf")), 0);
    // The values of the list aren't checked here, as they may not have survived the other program.
    target.ExpectFilled(false);

    // As scripts write it: full names at once, nothing behind the objects, an empty name for a box that is off.
    target.GetData()->Import(Tools::MakeStream("%FDF-1.2\n1 0 obj<</FDF<</Fields[<</T(person.city)/V(Ulm)>>"
                                               "<</T(agree)/V/ >><</T(none)/V(y)>>]>>>>endobj\ntrailer<</Root 1 0 R>>"),
                             0);
    // The dotted name finds the field without a nested group, and the unknown field "none" is
    // passed over without an error.
    EXPECT_EQ(target.Get<IFieldText>(u"person.city")->GetValue(), u"Ulm");
    EXPECT_FALSE(target.Get<IFieldButton>(u"agree")->IsChecked(0));
    // A box that is off is exported by its name with no value in it.
    EXPECT_NE(target.Export({FormDataFormat::XFDF}).find("<field name=\"agree\"/>"), std::string::npos);
    // Fields that the data doesn't mention keep what they had.
    EXPECT_EQ(target.Get<IFieldText>(u"person.name")->GetValue(), u"Müller = Co\rAT&T");
    target.GetData()->Import(
        Tools::MakeStream("<xfdf><fields><field name='person'><field name='name'><value-richtext>"
                          "<body><p>A <b>b</b></p><p>c</p></body></value-richtext></field></field>"
                          "<field name='person.city'><value> Bonn </value></field></fields></xfdf>"),
        0);
    // Rich text is reduced to plain text: the bold marks go, and the two paragraphs are joined by
    // a carriage return.
    EXPECT_EQ(target.Get<IFieldText>(u"person.name")->GetValue(), u"A b\rc");
    // Blanks around a value belong to it and must not be trimmed.
    EXPECT_EQ(target.Get<IFieldText>(u"person.city")->GetValue(), u" Bonn ");
    // Each of these has to give an error, whether the data is empty, cut off or of no known
    // format.
    for (const char* broken : {"", "%FDF-1.2", "<xfdf><fields>", "text"})
        EXPECT_NE(CodeOf([&] { target.GetData()->Import(Tools::MakeStream(broken), 0); }), 0u) << broken;
    // The failed imports have changed nothing.
    EXPECT_EQ(target.Get<IFieldText>(u"person.city")->GetValue(), u" Bonn ");
}

namespace {

// Starts a small server for each test and learns its port from its output. The server leaves what
// it received as files in the temporary folder, where the tests read them.
class FormSubmission : public testing::Test {
protected:
    void SetUp() override
    {
        ASSERT_TRUE(folder.Run("mkfifo control")) << folder.output;
        // With exec the server takes the place of the shell, so closing the pipe waits for the
        // server itself. Its input is the named pipe.
        const std::string command = "cd '" + (folder / "") +
                                    "' && exec python3 '" TEST_FOLDER
                                    "/pdf/forms/data/FormServer.py' < control 2>/dev/null";
        // Has to come before the opening of the named pipe below, which blocks until the shell has
        // opened the other end for reading.
        server_ = ::popen(command.c_str(), "r");
        control_ = std::fopen((folder / "control").c_str(), "w");
        int port = 0;
        // Waits until the server has printed its port, so no test can send anything before the
        // address is known.
        ASSERT_EQ(std::fscanf(server_, "%d", &port), 1);
        address = u"http://127.0.0.1:" + FromUtf8(std::to_string(port));
    }
    void TearDown() override { StopServer(); }
    void StopServer()
    {
        // Closing this end first gives the server the end of its input. pclose waits for the
        // process to finish, so the other way round it could wait forever.
        if (control_) std::fclose(control_);
        if (server_) ::pclose(server_);
        // A test may stop the server itself, and TearDown then calls this again. The null pointers
        // make the second call do nothing.
        control_ = server_ = nullptr;
    }

    Tools::CTempFolder folder;
    std::u16string address;

private:
    std::FILE* server_ = nullptr;
    std::FILE* control_ = nullptr;
};

} // namespace

TEST_F(FormSubmission, ArrivesAsItWasTyped)
{
    SForm form(MakeFormFile());
    form.Fill();
    // The order counts too, as the whole request is compared. The button "send" is there with an
    // empty value just because the options name it.
    const std::string pairs = "secret: pass\nlist: three\nlist: one\nagree: Yes\nperson.city: 100%25 +49\n"
                              "person.name: Müller = Co\rAT&T\nsend: \n";
    SFormDataOptions options{FormDataFormat::HTML};
    options.named_field = u"send";
    // The part behind # stays out of the request, and the x=1 of the address arrives ahead of the
    // fields.
    form.GetData()->Submit(address + u"/form?x=1#FDF", options);
    EXPECT_EQ(folder.Read("request"), "POST /form application/x-www-form-urlencoded\nx: 1\n" + pairs);
    options.flags = FormDataFlag::GetMethod;
    form.GetData()->Submit(address + u"/form?x=1", options);
    // With GET the same pairs arrive, but there is no content type.
    EXPECT_EQ(folder.Read("request"), "GET /form None\nx: 1\n" + pairs);

    form.GetData()->Submit(address + u"/form", {FormDataFormat::XFDF});
    // What is sent has to be the same, byte for byte, as what an export writes.
    EXPECT_EQ(folder.Read("body"), form.Export({FormDataFormat::XFDF}));
    // An answer that reports a failure gives the same error as a server that can't be reached, as
    // the last check shows.
    EXPECT_EQ(CodeOf([&] { form.GetData()->Submit(address + u"/broken", options); }), Error::InternetConnect);
    EXPECT_EQ(CodeOf([&] { form.GetData()->Submit(u"", options); }), Error::InvalidParam);
    StopServer();
    EXPECT_EQ(CodeOf([&] { form.GetData()->Submit(address + u"/form", options); }), Error::InternetConnect);
}

TEST_F(FormSubmission, OfTheDocumentLeavesItAsItIs)
{
    SForm form(MakeFormFile());
    // Nothing has changed yet: the file itself goes.
    form.GetData()->Submit(address + u"/form", {FormDataFormat::PDF});
    EXPECT_EQ(folder.Read("body"), MakeFormFile());
    form.Fill();
    form.GetData()->Submit(address + u"/form", {FormDataFormat::PDF});
    // After the change the old bytes still come first and the changes follow behind them.
    EXPECT_TRUE(folder.Read("body").starts_with(MakeFormFile()));
    SForm copy(folder.Read("body"));
    copy.ExpectFilled();
    // Sending isn't saving: the document must still count as changed.
    EXPECT_TRUE(form.GetProperties().IsModified());
    const StreamPtr update = CreateMemoryStream();
    // An update written afterwards has to hold all the changes. It would lack them if the sending
    // had used them up.
    form.document->GetDOMService().SaveIncremental(update);
    SForm(Tools::ReadAll(*update)).ExpectFilled();
}

TEST(FormData, ListsSayWhatGoesAlong)
{
    SForm form(MakeFormFile());
    form.Get<IFieldText>(u"person.city")->SetValue(u"Ulm");
    const ISmartPtr<IFieldsList> list = form.GetData()->GetFieldsList(true);
    // True makes the list when there is none. False then has to return that same list and not a
    // copy.
    EXPECT_EQ(form.GetData()->GetFieldsList(false), list);
    // A group stands for the fields below it.
    list->AddField(*form.Get<IFormNode>(u"person"));
    // Naming the field in the list doesn't lift its ban on export, so "home" is missing from each
    // result below.
    list->AddField(*form.Get<IFormNode>(u"home"));
    const auto names = [&](std::uint32_t flags) {
        const std::string data = form.Export({FormDataFormat::XFDF, flags});
        std::string found;
        // Picks the text between the quotes behind each name=", which is six characters long. From
        // name="city" it takes "city" and a blank. The results thus depend on the order of the
        // export as well.
        for (std::size_t place = 0; (place = data.find("name=\"", place)) != data.npos; ++place)
            found += data.substr(place + 6, data.find('"', place + 6) - place - 6) + " ";
        return found;
    };
    EXPECT_EQ(names(0), "person city ");
    // The empty field "name" goes along just with this flag. Without it the list gave "person
    // city".
    EXPECT_EQ(names(FormDataFlag::IncludeNoValueFields), "person city name ");
    // Now the list says what stays at home, so the group and its fields go missing and the others
    // appear.
    EXPECT_EQ(names(FormDataFlag::Exclude), "secret send list agree ");
    form.Get<IFormField>(u"person.name")->SetRequired(true);
    // A required field without a value stops the export.
    EXPECT_EQ(CodeOf([&] { names(0); }), Error::InvalidUse);
    form.GetData()->SetFieldsList(nullptr);
    // Without a list the fields go out again, "name" included, although it is still required and
    // empty.
    EXPECT_EQ(names(0), "secret list agree person city name ");
    // A whole document can be submitted, but it isn't a format for exporting data.
    EXPECT_EQ(CodeOf([&] { form.Export({FormDataFormat::PDF}); }), Error::InvalidParam);
}

TEST(FormData, HostileOnesEnd)
{
    // Two fields that are each other's parents, and one that is its own.
    const std::string circle = Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R 6 0 R]>>>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Annots[4 0 R 5 0 R 6 0 R]>>",
         "<</FT/Tx/T(a)/V(x)/Parent 5 0 R/Kids[5 0 R]/Subtype/Widget/Rect[0 0 9 9]>>",
         "<</FT/Tx/T(b)/V(x)/Parent 4 0 R/Kids[4 0 R]/Subtype/Widget/Rect[0 0 9 9]>>",
         "<</FT/Tx/T(c)/V(x)/Parent 6 0 R/Subtype/Widget/Rect[0 0 9 9]>>"});
    SForm form(MakeFormFile());
    for (const FormDataFormat format : {FormDataFormat::FDF, FormDataFormat::XFDF}) {
        const std::string data = SForm(circle).Export({format});
        // A circle that was followed again and again would swell the data, so the size shows that
        // each one was broken off.
        EXPECT_LT(data.size(), 100000u);
        form.GetData()->Import(Tools::MakeStream(data), 0);
    }
    std::string deep, names;
    // The elements are nested and never closed, so a reader that calls itself for each level could
    // run out of stack.
    for (int level = 0; level < 100000; ++level) deep += "<field name='a'>";
    // The huge index must not make anyone create or count through that many fields.
    for (int level = 0; level < 100000; ++level) names += "<</T(person[2000000000])/V(x)>>";
    // The result is ignored on purpose. An error is as good as success here, as long as the call
    // returns.
    CodeOf([&] { form.GetData()->Import(Tools::MakeStream("<xfdf><fields>" + deep), 0); });
    // Object 2 is its own child twice over, so following it blindly would double the work at each
    // level. Unlike the call above, this one has to get by without an error.
    form.GetData()->Import(Tools::MakeStream("%FDF-1.2\n1 0 obj<</FDF<</Fields[2 0 R " + names +
                                             "]>>>>endobj\n"
                                             "2 0 obj<</T(a)/Kids[2 0 R 2 0 R]>>endobj\ntrailer<</Root 1 0 R>>"),
                           0);
    // The values meant for person[2000000000] must not have turned the group into a field.
    EXPECT_FALSE(form.Get<IFormNode>(u"person")->IsField());
}
