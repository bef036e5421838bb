/*
 * Takes one FictionBook through opening, metadata, import, search and thumbnails, then imports it
 * again and replaces it with other input. The steps share one package and one document and build
 * on each other: expected page numbers count the pages of earlier imports until the document is
 * reset. Moving a step therefore changes what the later ones see.
 */
#include "ebooks/FB2Package.h"

#include "ebooks/BookTools.h"
#include "platform/streams/Base64.h"

using namespace QV;
using namespace Tools;

namespace {

class FB2 : public BookTest {
protected:
    // The package is kept from call to call, so opening a second book has to replace what the
    // first one left.
    FB::OpenState Open(const std::string& text)
    {
        book->Open(MakeStream(text));
        return book->GetOpenState();
    }

    ISmartPtr<FB::IPackage> book = CApp::Instance().GetFactory().CreateFB2Package();
};

} // namespace

TEST_F(FB2, BooksComeWithCoverNotesAndContents)
{
    // In windows-1251.
    const std::string text =
        "<?xml version='1.0' encoding='windows-1251'?><FictionBook xmlns:l='http://www.w3.org/1999/xlink'>"
        "<description><title-info><author><first-name> A </first-name><middle-name/><last-name>B</last-name></author>"
        "<author><last-name>C</last-name></author><book-title>  \xD2 </book-title><coverpage><image l:href='#c'/>"
        "</coverpage></title-info></description><body><section><title><p>\xC4\xE0</p><p>x</p></title>"
        "<section><title><p>In</p></title><p>one<a l:href='#n1' type='note'>1</a></p><poem><stanza><v>verse</v>"
        "</stanza></poem></section></section></body><body name='notes'><section id='n1'><p>note</p></section></body>"
        "<binary id='c' content-type='image/bmp'>" +
        EncodeBase64(MakePicture()) + "</binary></FictionBook>";
    ASSERT_EQ(Open(text), FB::OpenState::Opened);
    EXPECT_EQ(book->GetTitle(), u"Т");
    // Spaces around the names are cut off, and the empty middle name leaves no gap.
    EXPECT_EQ(book->GetAuthor(), u"A B, C");
    const std::uint32_t count = book->Import(document.Get(), XHTML::ImportFlag::IdTargets);
    document->ResolveLinks();
    EXPECT_EQ(count, document->GetPageCount());
    // The first page holds only the cover and so has no text; the body and the notes follow.
    EXPECT_EQ(GetPages(), "|Да\nx\nIn\none1\nverse|note");
    EXPECT_EQ(GetLinks(), "1>2 ");
    // The two paragraphs of the title are joined with a full stop to make one label.
    EXPECT_EQ(GetOutline(), "Да. x1(In1)");
    EXPECT_EQ(GetProperty(u"Author"), "A B, C");

    EXPECT_TRUE(book->ContainsText(u"verse", 0));
    EXPECT_EQ(book->CreateThumbnail(false, 0)->GetWidth(), 1u);
    EXPECT_EQ(book->CreateThumbnail(true, 100)->GetHeight(), 100u);

    // Books that use the same names side by side keep their links to themselves.
    book->Import(document.Get(), XHTML::ImportFlag::IdTargets);
    document->ResolveLinks();
    // Both imports use the id n1. The second starts at page 3, so its link 1>2 becomes 4>5.
    EXPECT_EQ(GetLinks(), "1>2 4>5 ");

    document->Reset();
    book->Import(document.Get(), XHTML::ImportFlag::IdTargets | XHTML::ImportFlag::NoLinks);
    document->ResolveLinks();
    EXPECT_EQ(GetLinks(), "");
    // Leaving out the links does not cost the outline its targets.
    EXPECT_EQ(GetOutline(), "Да. x1(In1)");

    // Another book has nothing of the one before.
    ASSERT_EQ(Open("<FictionBook><body><p>x</p></body></FictionBook>"), FB::OpenState::Opened);
    EXPECT_TRUE((book->GetTitle() + book->GetAuthor()).empty());
    EXPECT_FALSE(book->CreateThumbnail(false, 0));
    // Well-formed XML with another root is no error, but the book stays closed and cannot be
    // imported.
    EXPECT_EQ(Open("<html/>"), FB::OpenState::Closed);
    EXPECT_THROW(book->Import(document.Get(), 0), CException);
}
