#include "pdf/core/objects/StreamData.h"
#include "codecs/filters/FlateFilter.h"
#include "pdf/core/Dom.h"
#include "pdf/core/objects/TextObject.h"

#include "TestTools.h"

using namespace QV;
using namespace QV::PDF;
using Tools::CodeOf;
using Tools::MakeStream;
using Tools::ReadAll;

namespace {

IStreamObject& Parse(CDom& dom, const std::string& dictionary)
{
    CStreamReader reader(MakeStream(dictionary + "stream\n\nendstream endobj"), dom.GetObjectStorage());
    return *As<IStreamObject>(reader.ParseObject());
}

} // namespace

TEST(StreamData, NewDataGoThroughTheFiltersThatAStreamHas)
{
    const char* const dictionaries[] = {
        "<<>>",
        "<</Filter/FlateDecode/DecodeParms<</Predictor 12/Columns 5>>>>",
        "<</Filter[/RunLengthDecode/FlateDecode]/DecodeParms[null<</Predictor 2/Columns 3>>]>>",
        "<</Filter[/Crypt]>>",
    };
    const std::string text = "what stands in the stream from now on, and on, and on";
    CDom dom;
    for (const char* dictionary : dictionaries) {
        IStreamObject& stream = Parse(dom, dictionary);
        IObject* filter = stream.Get("Filter");
        IArray* names = As<IArray>(filter);
        const std::uint32_t count = names ? names->GetCount() : filter ? 1 : 0;
        dom.EncodeStream(stream, MakeStream(text));
        EXPECT_EQ(ReadAll(*stream.GetDecodedData()), text) << dictionary;
        EXPECT_EQ(GetFilterSteps(stream).size(), count) << dictionary;
        EXPECT_EQ(stream.GetNumber("Length", -1), double(stream.GetRawData()->GetSize())) << dictionary;
    }
    // Parameters may belong to several streams.
    IStreamObject& first = Parse(dom, dictionaries[1]);
    IDictionary* shared = first.GetDictionary("DecodeParms");
    dom.EncodeStream(first, MakeStream(text));
    EXPECT_TRUE(shared->GetRaw("Predictor"));

    IStreamObject& long_chain = Parse(dom, "<</Filter[/ASCIIHexDecode/ASCIIHexDecode/ASCIIHexDecode/ASCIIHexDecode]>>");
    long_chain.SetRawData(MakeStream("3333333433333331"));
    EXPECT_EQ(ReadAll(*long_chain.GetDecodedData()), "A");
    EXPECT_EQ(CodeOf([&] { dom.EncodeStream(long_chain, MakeStream(text)); }), Error::NotImplemented);
}

TEST(StreamData, NewDataArePackedWhenSomebodyAsksForThemSo)
{
    CDom dom;
    const std::string text(20000, 'a');
    const StreamPtr source = MakeStream(text);
    IStreamObject& stream = *WriteStreamData(dom, source);
    // The data are those of that moment.
    source->Write("b", 1);
    const StreamPtr first = stream.GetDecodedData(), second = stream.GetDecodedData();
    first->Seek(10);
    EXPECT_EQ(second->GetPosition(), 0u);
    EXPECT_EQ(ReadAll(*second), text);
    const StreamPtr packed = stream.GetRawData();
    EXPECT_LT(packed->GetSize(), 100u);
    EXPECT_EQ(ReadAll(*first), text);
    EXPECT_EQ(ReadAll(*stream.GetDecodedData()), text);
}

TEST(TextObjects, StringsAndStreams)
{
    CDom dom;
    const std::u16string longer(40000, u'\u00E9');
    for (const std::u16string& text : {std::u16string(), std::u16string(u"caf\u00E9"), longer}) {
        IObject* object = MakeTextObject(dom, text);
        EXPECT_EQ(As<IString>(object) == nullptr, text.size() > 32767);
        EXPECT_EQ(ReadTextObject(object), text);
    }
    const std::pair<std::string, std::u16string> streams[] = {{"caf\xC3\xA9", u"caf\u00E9"},
                                                              {"caf\xE9", u"caf\u00E9"},
                                                              {"\xEF\xBB\xBF\x41", u"A"},
                                                              {{"\xFE\xFF\0A", 4}, u"A"}};
    for (const auto& [bytes, text] : streams) EXPECT_EQ(ReadTextObject(WriteStreamData(dom, MakeStream(bytes))), text);
    EXPECT_EQ(ReadTextObject(dom.GetObjectStorage().MakeNumber(1)), std::nullopt);
    EXPECT_EQ(ReadTextObject(nullptr), std::nullopt);
}
