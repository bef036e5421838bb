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
std::string MakeFile()
{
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

struct SForm {
    explicit SForm(const std::string& file) { document->LoadFromStream(Tools::MakeStream(file)); }

    template<class I>
    ISmartPtr<I> Get(std::u16string_view name)
    {
        return QueryInterface<I>(document->GetFormFields()->FindNode(name));
    }
    void Fill()
    {
        Get<IFieldText>(u"person.name")->SetValue(u"Müller = Co\rAT&T");
        Get<IFieldText>(u"person.city")->SetValue(u"100%25 +49");
        Get<IFieldText>(u"secret")->SetValue(u"pass");
        Get<IFieldButton>(u"agree")->SetChecked(0, true);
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
        const StreamPtr file = CreateMemoryStream();
        GetData()->Export(file, options);
        return Tools::ReadAll(*file);
    }
    std::string Save()
    {
        const StreamPtr file = CreateMemoryStream();
        document->SaveToStream(file);
        return Tools::ReadAll(*file);
    }

    ISmartPtr<CDoc> document = CDoc::Create();
};

} // namespace

TEST(FormData, FillsTheSameFormElsewhere)
{
    for (const FormDataFormat format : {FormDataFormat::FDF, FormDataFormat::XFDF}) {
        SForm source(MakeFile());
        source.Fill();
        const bool was_modified = source.GetProperties().IsModified();
        const std::string data = source.Export({format});
        EXPECT_EQ(source.GetProperties().IsModified(), was_modified);
        EXPECT_EQ(data.find("(x)"), data.npos);
        EXPECT_EQ(data.find("home"), data.npos);
        EXPECT_EQ(data.find("send"), data.npos);
        SForm target(MakeFile());
        target.GetData()->Import(Tools::MakeStream(data), 0);
        target.ExpectFilled();

        const Tools::CTempFolder folder;
        folder.Write("form.pdf", MakeFile());
        folder.Write("data", data);
        ASSERT_TRUE(folder.Run("pdftk form.pdf fill_form data output out.pdf && pdftk out.pdf dump_data_fields_utf8"))
            << folder.output;
        for (const char* line :
             {"FieldValue: Yes\n", "FieldValue: one\n", "FieldValue: three\n", "Müller = Co", "100%25 +49"})
            EXPECT_NE(folder.output.find(line), std::string::npos) << line << folder.output;
    }
}

TEST(FormData, TakesWhatOthersWrite)
{
    SForm source(MakeFile());
    source.Fill();
    const Tools::CTempFolder folder;
    folder.Write("form.pdf", source.Save());
    ASSERT_TRUE(folder.Run("pdftk form.pdf generate_fdf output data.fdf")) << folder.output;
    SForm target(MakeFile());
    target.GetData()->Import(Tools::MakeStream(folder.Read("data.fdf")), 0);
    target.ExpectFilled(false);

    // As scripts write it: full names at once, nothing behind the objects, an empty name for a box that is off.
    target.GetData()->Import(Tools::MakeStream("%FDF-1.2\n1 0 obj<</FDF<</Fields[<</T(person.city)/V(Ulm)>>"
                                               "<</T(agree)/V/ >><</T(none)/V(y)>>]>>>>endobj\ntrailer<</Root 1 0 R>>"),
                             0);
    EXPECT_EQ(target.Get<IFieldText>(u"person.city")->GetValue(), u"Ulm");
    EXPECT_FALSE(target.Get<IFieldButton>(u"agree")->IsChecked(0));
    EXPECT_EQ(target.Get<IFieldText>(u"person.name")->GetValue(), u"Müller = Co\rAT&T");
    target.GetData()->Import(
        Tools::MakeStream("<xfdf><fields><field name='person'><field name='name'><value-richtext>"
                          "<body><p>A <b>b</b></p><p>c</p></body></value-richtext></field></field>"
                          "<field name='person.city'><value> Bonn </value></field></fields></xfdf>"),
        0);
    EXPECT_EQ(target.Get<IFieldText>(u"person.name")->GetValue(), u"A b\rc");
    EXPECT_EQ(target.Get<IFieldText>(u"person.city")->GetValue(), u" Bonn ");
    for (const char* broken : {"", "%FDF-1.2", "<xfdf><fields>", "text"})
        EXPECT_NE(CodeOf([&] { target.GetData()->Import(Tools::MakeStream(broken), 0); }), 0u) << broken;
    EXPECT_EQ(target.Get<IFieldText>(u"person.city")->GetValue(), u" Bonn ");
}
