#include "platform/web/Uri.h"
#include "base/Unicode.h"

#include "TestTools.h"

using namespace QV;

namespace {

/// Every part in its place.
std::u16string Describe(const CUri& uri)
{
    std::u16string text = uri.GetScheme() + u" " + uri.GetRoot() + u" ";
    for (const std::u16string& segment : uri.GetSegments()) text += u"[" + segment + u"]";
    return text + u" " + uri.GetQuery() + u" " + uri.GetFragment();
}

} // namespace

TEST(Uri, Parts)
{
    const struct {
        std::u16string text, parts;
    } cases[] = {
        {u"http://host/dir/a.html?x=1#top", u"http:// host [dir][a.html] x=1 top"},
        {u"HTTP://host:8080/a/", u"http:// host:8080 [a][]  "},
        {u"http://user:p@ss@host", u"http:// host   "},
        {u"http://host//a///b//", u"http:// host [][a][][][b][][]  "},
        {u"mailto:a@b.org", u"mailto: a@b.org   "},
        {u"c:\\dir\\..\\file.txt", u" c: [file.txt]  "},
        {u"C:/dir/file", u" C: [dir][file]  "},
        {u"\\\\server\\share\\dir\\f.txt", u" \\\\server\\share [dir][f.txt]  "},
        {u"\\\\qv\\mobi", u" \\\\qv\\mobi   "},
        {u"\\\\qv\\epub\\Part 1: Start.xhtml", u" \\\\qv\\epub [Part 1: Start.xhtml]  "},
        {u"//name.ext/dir/a.xml", u"http:// name.ext [dir][a.xml]  "},
        {u"file:///C:/x/y", u"file:/// C: [x][y]  "},
        {u"file:///home/a", u"file:///  [home][a]  "},
        {u"/home/a:b/x.html#t", u"  [home][a:b][x.html]  t"},
        {u"a/b.html?q", u"   q "},
        {u"verylongscheme:x", u"    "},
        {u"c:file.txt", u"    "},
        {u"", u"    "},
    };
    for (const auto& [text, parts] : cases) EXPECT_EQ(Describe(CUri(text)), parts) << ToUtf8(text);
    EXPECT_EQ(CUri(u"http://user:secret@host/a").ToString(), u"http://host/a");
    EXPECT_EQ(CUri(u"/home/a/x.html").ToString(), u"\\home\\a\\x.html");
}

TEST(Uri, References)
{
    const struct {
        std::u16string base, reference, result;
    } cases[] = {
        {u"http://host/book/text/", u"../img/b.png", u"http://host/book/img/b.png"},
        {u"http://host/book/text/", u"/style.css", u"http://host/style.css"},
        {u"http://host/book/text/", u"b.png#p2", u"http://host/book/text/b.png#p2"},
        {u"http://host/book/text/", u"img/a:b.png", u"http://host/book/text/img/a:b.png"},
        {u"http://host/a/", u"../../../x", u"http://host/x"},
        {u"http://host/a/", u"/fetch/http://origin/b.png", u"http://host/fetch/http://origin/b.png"},
        {u"http://host/a/", u"b//c/../d/", u"http://host/a/b//d/"},
        {u"https://host/a/", u"//cdn.org/x.js", u"https://cdn.org/x.js"},
        {u"/home/a", u"x_files/b.png", u"\\home\\a\\x_files\\b.png"},
        {u"file:///home/a/", u"/x.png", u"file:///x.png"},
        {u"file:///home/a/", u"x.png", u"file:///home/a/x.png"},
        {u"file:///home/a/", u"file:///b.png", u"file:///b.png"},
        {u"\\\\qv\\mobi", u"kindle:pos:fid:0006:off:000000000A", u"\\\\qv\\mobi\\p?6#10"},
        {u"\\\\qv\\mobi", u"kindle:embed:0005?mime=image/jpg", u"\\\\qv\\mobi\\e?5"},
        {u"\\\\qv\\mobi", u"kindle:pos:fid:0006:of", u"\\\\qv\\mobi\\p?6#0"},
    };
    for (const auto& [base, reference, result] : cases) {
        const CUri parent(base);
        EXPECT_EQ(CUri(reference, &parent).ToString(), result) << ToUtf8(reference);
    }
    const CUri folder = CUri(u"http://host/a//page.html").GetParent();
    EXPECT_EQ(CUri(u"b.png", &folder).ToString(), u"http://host/a//b.png");
}

TEST(Uri, Comparing)
{
    const auto same = [](std::u16string_view left, std::u16string_view right) {
        return CUri(left).IsSameResource(CUri(right));
    };
    EXPECT_TRUE(same(u"http://HOST/a/", u"https://host/a"));
    EXPECT_FALSE(same(u"http://host/a", u"file:///host/a"));
    const auto depth = [](std::u16string_view left, std::u16string_view right) {
        return CUri(left).GetFolderDepthBelow(CUri(right));
    };
    EXPECT_EQ(depth(u"/a/b/c.html", u"/a/x.html"), 1);
    EXPECT_EQ(depth(u"/a/c.html", u"/a/x.html"), 0);
    EXPECT_EQ(depth(u"/d/c.html", u"/a/x.html"), -1);
    CUri uri(u"http://host/a b/ü?x=1&&y=ä");
    uri.Escape();
    EXPECT_EQ(uri.ToString(), u"http://host/a%20b/%C3%BC?x=1&y=%C3%A4");
    uri.Unescape();
    EXPECT_EQ(uri.ToString(), u"http://host/a b/ü?x=1&y=ä");
}
