/*
 * Tests the object layer on its own: parsing, writing, change tracking, references, text strings
 * and wrappers. CMemoryService takes the place of a document, so no file is needed; it owns the
 * storage that makes the objects and notes in modified whether an edit was reported. The fixture's
 * Parse and Write go through that service, and what Parse returns lives no longer than the test.
 */
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/writing/StreamWriter.h"

#include "TestTools.h"

using namespace QV;
using namespace QV::PDF;
using Tools::CodeOf;
using Tools::ReadAll;

namespace {

/// A document without a file.
class CMemoryService final : public IRelay, public IDOMService, public IXrefHelper {
public:
    std::uint32_t GetGeneration(IObject*) override { return 0; }
    IObject* ResolveReference(IIndirect& reference) override
    {
        // Tests fill the map by hand; a number that isn't in it resolves to null, like a reference
        // to an object that doesn't exist.
        const auto found = objects.find(reference.GetReferencedNumber());
        return found == objects.end() ? nullptr : found->second;
    }
    IObject* FindLoadedObject(const IIndirect&) override { return nullptr; }
    IRelay& GetRelay() override { return *this; }
    CObjectStorage& GetObjectStorage() override { return storage; }
    StreamPtr GetSourceStream() override { return nullptr; }
    std::uint32_t GetSaveNumber() override { return 0; }
    bool HasAudience() override { return false; }
    void Announce(const std::function<void(IBaseDocEvents&)>&) override {}
    void SetModified() override { modified = true; }
    IUndoPDFTransaction* GetUndoRecorder(bool mark) override
    {
        // An edit asks for a recorder with mark set, and that is how it shows up in modified. The
        // null result means that nothing is recorded for undo.
        modified |= mark;
        return nullptr;
    }
    CDocProps& GetDocProps() override { ThrowError(Error::NotImplemented); }
    CDocSecurity& GetSecurity() override { ThrowError(Error::NotImplemented); }
    // Returns the data as it is, without applying filters.
    StreamPtr DecodeStream(IStreamObject& stream, bool, COutputBudget*) override { return stream.GetDataSlot(); }
    StreamPtr GetStreamData(IStreamObject& stream) override { return stream.GetDataSlot(); }

    std::map<std::uint32_t, IObject*> objects;
    bool modified = false;
    // Declared last and so destroyed first, while the other members of the service still exist.
    CObjectStorage storage{*this};
};

class PDFObjects : public testing::Test {
protected:
    IObject* Parse(std::string_view text)
    {
        CStreamReader reader(CreateMemoryStream(text.data(), text.size()), service.storage);
        // The reader ends here, but the object stays, since it was made in the service's storage.
        return reader.ParseObject();
    }
    std::string Write(IObject* object)
    {
        const StreamPtr output = CreateMemoryStream();
        IStreamWriter writer(output, &service);
        object->Serialize(writer);
        // Must come before the output is read, or bytes still held by the writer would be missing.
        writer.Flush();
        return ReadAll(*output);
    }
    std::string Rewrite(std::string_view text) { return Write(Parse(text)); }

    CMemoryService service;
};

} // namespace

TEST_F(PDFObjects, WriteWhatWasRead)
{
    // A null pointer as the second text means that parsing must fail. Some rules the pairs show:
    // of two equal keys the last wins; keys are written in sorted order; a missing last hex digit
    // counts as 0, so 4 becomes 40, which is @; a wrong one also counts as 0, so G2 gives byte 2.
    // In names, #42 comes back as a plain B, while a # without two hex digits is taken literally
    // and written as #23.
    const std::pair<const char*, const char*> cases[] = {
        {"[0 0 612 792]", "[0 0 612 792]"},
        {"[ /A /B ]", "[/A/B]"},
        {"[(x)1 2 0 R]", "[(x) 1 2 0 R]"},
        {"[[1]2<<>>3]", "[[1] 2<<>> 3]"},
        {"<</Type /Page /Parent 3 0 R/Kids [ ] >>", "<</Kids[]/Parent 3 0 R/Type/Page>>"},
        {"<</K 1/K 2>>", "<</K 2>>"},
        {"[-.5 +3 12.0 0 R", nullptr},
        {"(a(b)\\)\\101\\\nc\r\nd)", "(a\\(b\\)\\)Ac\\n\\nd)"},
        {"<41 42 4>", "(AB@)"},
        {"<41G243>", "(A\x02"
                     "C)"},
        {"<41G2 (x)>", nullptr},
        {"/A#42#20#2f", "/AB#20#2F"},
        {"[/A#4 /B#/C#G1]", "[/A#234/B#23/C#23G1]"},
        {"[null true false]", "[null true false]"},
        {"[1 % comment ]\n 2]", "[1 2]"},
        {"[-1.5e-1 2E1]", "[-.15 20]"},
        {"(open", nullptr},
        {"[-.5 3.14159265 100000000000000]", "[-.5 3.141593 100000000000000]"},
        {"[10000000000000 -9200000000001 1766500123457]", "[10000000000000 -9200000000001 1766500123457]"},
        {"[-100000000000000000000.0]", "[-100000000000000000000.]"},
        {"[1766500123.457 -12345678901.5]", "[1766500123.457 -12345678901.5]"},
        {"[.000488281 -.0000000123 .00000000000000006]", "[.000488281 -.0000000123 0]"},
    };
    for (const auto& [text, expected] : cases) {
        if (expected)
            EXPECT_EQ(Rewrite(text), expected) << text;
        else
            EXPECT_EQ(CodeOf([&] { Parse(text); }), Error::InvalidFormat) << text;
    }
    // Nesting this deep must end in an error before recursion can use up the stack.
    EXPECT_EQ(CodeOf([&] { Parse(std::string(1'000'000, '[')); }), Error::InvalidFormat);
    // PDF has no way to write infinity, so 0 is written.
    EXPECT_EQ(Write(service.storage.MakeNumber(std::numeric_limits<double>::infinity())), "0");
}

TEST_F(PDFObjects, WholeNumbersKnowWhetherTheyHadAPoint)
{
    // The values are equal with and without the point, so the flag alone keeps the difference. A
    // point at the very end is enough.
    for (const char* text : {"0.0", "90.0", "-90.0", "-90."})
        EXPECT_TRUE(Parse(text)->HasFlag(ObjectFlag::Pointed)) << text;
    // -9.5 has a point but isn't whole, so it doesn't get the flag.
    for (const char* text : {"0", "-0", "90", "-90", "-9.5"})
        EXPECT_FALSE(Parse(text)->HasFlag(ObjectFlag::Pointed)) << text;
}

TEST_F(PDFObjects, StreamsWithWrongLengths)
{
    // The stated length is right, too short, missing and too long, in this order. The line break
    // before endstream doesn't count as data, whether it is one byte or two.
    const char* texts[] = {"<</Length 4>>stream\nabcd\nendstream endobj",
                           "<</Length 2>>stream\r\nabcd\r\nendstream\nendobj", "<<>>stream\nabcd\nendstream 7 0 obj",
                           "<</Length 9999>>stream\nabcd\nendstream"};
    for (const char* text : texts) {
        IStreamObject* stream = As<IStreamObject>(Parse(text));
        ASSERT_TRUE(stream) << text;
        EXPECT_EQ(ReadAll(*stream->GetDataSlot()), "abcd") << text;
        // The dictionary must give the true length too, not the one that was read.
        EXPECT_EQ(stream->GetNumber("Length", 0), 4) << text;
    }
    // Here endstream follows the first line break directly, which means no data rather than an
    // error.
    EXPECT_EQ(ReadAll(*As<IStreamObject>(Parse("<<>>stream\nendstream endobj"))->GetDataSlot()), "");
}

TEST_F(PDFObjects, EditsMarkTheIndirectObjectThatHoldsThem)
{
    IDictionary* page = As<IDictionary>(Parse("<</A[<</B 1>>]>>"));
    // Parse returns a direct object, so the test makes it an indirect one by hand. Edits further
    // down look for such a holder.
    page->AddFlags(ObjectFlag::Indirect);
    page->SetParent(nullptr);
    IDictionary* inner = page->GetArray("A")->GetDictionary(0);
    const std::uint64_t stamp = page->GetChangeStamp();
    inner->Set("C", service.storage.MakeNumber(5));
    EXPECT_TRUE(service.modified);
    EXPECT_TRUE(inner->HasFlag(ObjectFlag::Modified));
    EXPECT_TRUE(page->HasFlag(ObjectFlag::Modified));
    // The array in between isn't marked: the mark goes to the edited container and to the indirect
    // object that is written as a whole.
    EXPECT_FALSE(page->GetArray("A")->HasFlag(ObjectFlag::Modified));
    EXPECT_GT(page->GetChangeStamp(), stamp);
    // A value stored later knows where it stands, too.
    IDictionary* added = service.storage.MakeDictionary();
    page->Set("New", added);
    // Storing the new dictionary has marked the page already. Without this reset, the last check
    // would pass even if the edit below went unnoticed.
    page->RemoveFlags(ObjectFlag::Modified);
    added->Set("X", service.storage.MakeNull());
    EXPECT_TRUE(page->HasFlag(ObjectFlag::Modified));
}

TEST_F(PDFObjects, FillingANewContainerIsNoEdit)
{
    // These containers belong to no indirect object yet, so filling them changes nothing that
    // would have to be saved.
    IDictionary* dictionary = service.storage.MakeDictionary();
    dictionary->Set("A", service.storage.MakeNumber(1));
    service.storage.MakeArray()->Add(dictionary);
    EXPECT_FALSE(service.modified);
}

TEST_F(PDFObjects, QuietEditsCountWithTheNextRealOne)
{
    IDictionary* page = As<IDictionary>(Parse("<<>>"));
    page->AddFlags(ObjectFlag::Indirect);
    {
        // Edits aren't reported as long as this object lives; the block ends that before the
        // checks.
        const CQuietEdits quiet(service);
        page->Set("A", service.storage.MakeNumber(1));
    }
    EXPECT_FALSE(service.modified);
    EXPECT_FALSE(page->HasFlag(ObjectFlag::Modified));
    // An ordinary edit now marks the page, and with it A will be saved as well. After that, no
    // quiet edits are pending.
    page->Set("B", service.storage.MakeNumber(1));
    EXPECT_TRUE(page->HasFlag(ObjectFlag::Modified));
    EXPECT_FALSE(service.HasQuietEdits());
}

TEST_F(PDFObjects, ReferencesLoadWhenAsked)
{
    IArray* array = As<IArray>(Parse("[7 0 R 8 0 R]"));
    // Added after parsing, so the value can only be found if the reference is resolved when asked
    // for.
    service.objects[7] = service.storage.MakeNumber(42);
    // GetRaw returns the reference itself and loads nothing, whereas the typed getters follow it.
    EXPECT_EQ(static_cast<IIndirect*>(array->GetRaw(0))->GetLoadedTarget(), nullptr);
    EXPECT_EQ(array->GetNumeric(0)->GetValue(), 42);
    // Object 8 doesn't exist, which gives null. An index behind the end is a mistake of the caller
    // and throws.
    EXPECT_EQ(array->Get(1), nullptr);
    EXPECT_EQ(CodeOf([&] { array->Get(2); }), Error::OutOfRange);
    CMemoryService other;
    // The array comes from another storage, and a reference across documents is refused.
    EXPECT_EQ(CodeOf([&] { other.storage.MakeReference(array); }), Error::InvalidUse);
}

TEST_F(PDFObjects, TextStrings)
{
    // Strings with zero bytes need their length, as the constructor would stop at the first zero:
    // two bytes for the mark and two for each unit, so AB takes 6. Language codes between two
    // escape characters are dropped from UTF-16, but in the UTF-8 case the escape character stays.
    const std::pair<std::string, std::u16string> cases[] = {{std::string("\xFE\xFF\0A\0B", 6), u"AB"},
                                                            {std::string("\xFF\xFE"
                                                                         "A\0",
                                                                         4),
                                                             u"A"},
                                                            // "Hi" in American English, and again in German.
                                                            {std::string("\xFE\xFF\0\x1B\0e\0n\0U\0S\0\x1B\0H\0i"
                                                                         "\0\x1B\0d\0e\0\x1B\0H\0i",
                                                                         30),
                                                             u"HiHi"},
                                                            {"\xEF\xBB\xBF"
                                                             "a\x1B"
                                                             "b",
                                                             u"a\u001Bb"},
                                                            {"\x18\x80\xA0", u"\u02D8\u2022\u20AC"},
                                                            {"\xEF\xBB\xBF\xC3\xA4", u"\u00E4"}};
    for (const auto& [bytes, text] : cases) EXPECT_EQ(service.storage.MakeString(bytes)->GetText(), text);
    // Whatever encoding is picked for writing, reading must give the same text. Stored byte by
    // byte, the third one would begin with FE FF and be taken for UTF-16.
    for (const std::u16string text : {u"Caf\u00e9", u"\u4E2D", u"\u00FE\u00FFx", u""})
        EXPECT_EQ(service.storage.MakeTextString(text)->GetText(), text);
}

namespace {
struct INoted : IRefObject {
    virtual int GetNumber() const = 0;
};
class CNoted final : public CDocObjectT<INoted> {
public:
    explicit CNoted(IDictionary* object) : CDocObjectT(object) {}
    // Reads from the dictionary at each call instead of keeping a copy, so a call needs the
    // document to be alive.
    int GetNumber() const override { return int(GetObject().GetNumber("N", 0)); }
};
} // namespace

TEST(DocObject, OneWrapperThatOutlivesItsDocument)
{
    // Declared outside the block so that it is still there when the service and its storage are
    // gone.
    ISmartPtr<INoted> kept;
    {
        CMemoryService service;
        IDictionary* dictionary = service.storage.MakeDictionary();
        dictionary->Set("N", service.storage.MakeNumber(3));
        kept = GetWrapper<INoted, CNoted>(dictionary);
        // A second request gives the same wrapper, not another one for the same dictionary.
        EXPECT_EQ(kept, (GetWrapper<INoted, CNoted>(dictionary)));
        EXPECT_EQ(kept->GetNumber(), 3);
        struct IOther : IRefObject {};
        class COther final : public CDocObjectT<IOther> {
        public:
            explicit COther(IDictionary* object) : CDocObjectT(object) {}
        };
        // The dictionary already has a wrapper of a different kind, so the answer is null instead
        // of a wrongly typed pointer.
        EXPECT_FALSE((GetWrapper<IOther, COther>(dictionary)));
    }
    // The wrapper is still a valid object, but its dictionary is gone, so the call throws instead
    // of reading freed memory.
    EXPECT_EQ(CodeOf([&] { kept->GetNumber(); }), Error::InvalidUse);
}
