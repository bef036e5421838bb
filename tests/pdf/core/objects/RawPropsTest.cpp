#include "pdf/core/objects/RawProps.h"

#include "TestTools.h"
#include "base/Unicode.h"
#include "pdf/core/Dom.h"

using namespace QV;
using namespace QV::PDF;

TEST(RawProps, DictionariesAndArrays)
{
    CDom dom;
    IDictionary* dictionary = dom.GetObjectStorage().MakeDictionary();
    const auto props = CreateRawProps(*dictionary);
    props->SetText(u"Größe", u"Span", true);
    props->SetNumber(u"N", 1.5);
    dictionary->Set("Gr\xF6\xDF"
                    "er",
                    dom.GetObjectStorage().MakeString("old key"));
    EXPECT_EQ(props->GetText(u"Größe"), u"Span");
    EXPECT_EQ(props->GetText(u"Größer"), u"old key");
    props->SetText(u"Größer", u"new", false);
    EXPECT_EQ(dictionary->GetCount(), 3u);
    EXPECT_EQ(Tools::CodeOf([&] { props->GetText(u"N"); }), Error::InvalidUse);
    EXPECT_EQ(Tools::CodeOf([&] { props->GetNumber(u"missing"); }), Error::InvalidParam);

    props->AddChild(u"Kids", PropertyType::Array);
    const auto array = props->GetChild(u"Kids");
    array->SetBoolean(u"0", true);
    array->SetStreamData(u"1", Tools::MakeStream("some data that is long enough"));
    EXPECT_EQ(Tools::CodeOf([&] { array->SetNumber(u"5", 1); }), Error::OutOfRange);
    // Nothing but what is no number at all means the first element.
    for (const auto& [key, code] : {std::pair(u"", Error::InvalidParam),
                                    {u"-1", Error::OutOfRange},
                                    {u"4294967296", Error::OutOfRange},
                                    {u"99999999999999999999", Error::OutOfRange},
                                    {u"abc", 0u}})
        EXPECT_EQ(Tools::CodeOf([&, key = key] { array->SetBoolean(key, false); }), code) << ToUtf8(key);
    EXPECT_FALSE(array->GetBoolean(u"0"));
    EXPECT_EQ(array->GetKey(1), u"1");
    EXPECT_EQ(array->GetType(u"1"), PropertyType::Stream);
    EXPECT_EQ(Tools::ReadAll(*array->GetStreamData(u"1")), "some data that is long enough");
    array->GetChild(u"1")->SetOwnStreamData(Tools::MakeStream("other data"));
    EXPECT_EQ(Tools::ReadAll(*array->GetStreamData(u"1")), "other data");
    EXPECT_EQ(Tools::CodeOf([&] { props->SetStreamData(u"N", Tools::MakeStream("x")); }), Error::InvalidUse);
    EXPECT_EQ(Tools::CodeOf([&] { props->GetOwnStreamData(); }), Error::InvalidParam);
}
