/*
 * Hands out the files of an EPUB archive by address and finds the package document that describes
 * the book. MakeAddress puts paths below Root, FindEntry turns such addresses back into names of
 * the archive, and GetKey brings all spellings of one file to the same text. The files named in
 * the list of encrypted ones are remembered by these keys and refused from then on. What can't be
 * opened comes out as null; code 0x4005 is left for an archive or a package that makes no book.
 */
#include "ebooks/EPUBContainer.h"

#include "base/Ascii.h"
#include "base/Unicode.h"
#include "ebooks/Limits.h"
#include "html/source/BookXml.h"
#include "platform/Log.h"
#include "platform/streams/StreamReaders.h"
#include "platform/text/TextHelpers.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::OCF {

namespace {

constexpr std::u16string_view ContainerNamespace = u"urn:oasis:names:tc:opendocument:xmlns:container";
constexpr std::u16string_view PackageNamespace = u"http://www.idpf.org/2007/opf";

std::string GetEntryName(const CUri& address)
{
    std::u16string name;
    for (const std::u16string& segment : address.GetSegments()) {
        if (!name.empty()) name += u'/';
        name += segment;
    }
    return ToUtf8(name);
}

// Takes null, so that the result of OpenXml can go in unchecked. The namespace has to be declared
// at the root itself, whatever the prefix.
const XML::Node* CheckRoot(const XML::DocumentPtr& document, std::u16string_view name, std::u16string_view uri)
{
    const XML::Node* root = document ? document->GetRoot() : nullptr;
    return root && root->GetLocalName() == name && root->LookupPrefix(uri, true) ? root : nullptr;
}

// Looks at the very first child node and no further, unlike FindLocal. Null goes through, so calls
// can be chained.
const XML::Node* GetFirstChild(const XML::Node* parent, std::u16string_view name)
{
    const XML::Node* child = parent ? parent->GetFirstChild() : nullptr;
    const bool is_met = child && child->GetType() == XML::NodeType::Element && child->GetLocalName() == name;
    return is_met ? child : nullptr;
}

} // namespace

CUri MakeAddress(std::u16string_view path)
{
    std::u16string text(Root);
    text += u'\\';
    for (const char16_t unit : path) {
        // Unescape has to give the name back as it was: a file packed as "a%20b.html" becomes
        // "a%2520b.html" here and "a%20b.html" again in GetKey.
        if (unit == u'%')
            text += u"%25";
        else if (unit == u'#')
            text += u"%23";
        else if (unit == u'?')
            text += u"%3F";
        else
            text += unit;
    }
    return CUri(text);
}

std::u16string GetKey(const CUri& address)
{
    CUri plain = address;
    // A query doesn't make another file: "a%20b.html?x=1" and "a b.html" get the same key.
    plain.SetQuery({});
    plain.Unescape();
    return plain.ToString(true);
}

CContainer::CContainer(const StreamPtr& stream)
{
    archive_.Read(stream);
    // Needs the entries of the archive. As protected_ is still empty, the list itself can be
    // opened.
    ReadProtection();
}

ZIP::Archive::Entry* CContainer::FindEntry(const CUri& address)
{
    // Addresses of the web, and those that lead out of the book, end here.
    if (address.GetRoot() != Root || address.HasScheme()) return nullptr;
    CUri plain = address;
    plain.Unescape();
    ZIP::Archive::Entry* entry = archive_.FindEntry(GetEntryName(plain));
    // Some programs pack their files under escaped names.
    return entry ? entry : archive_.FindEntry(GetEntryName(address));
}

StreamPtr CContainer::Open(const CUri& address, std::uint32_t text_weight)
{
    ZIP::Archive::Entry* entry = FindEntry(address);
    if (!entry || IsProtected(address)) return nullptr;
    try {
        // Weight 0, from OpenFile, passes the limit for texts by. Whatever is thrown here or while
        // extracting ends as null.
        if (text_weight) entry->TakeText(text_weight);
        return entry->Extract();
    } catch (const CException&) {
        Log::WriteLine(2, "EPUB file is damaged: ", entry->GetName());
        return nullptr;
    }
}

StreamPtr CContainer::OpenFile(const CUri& address)
{
    return Open(address, 0);
}

StreamPtr CContainer::OpenText(const CUri& address)
{
    return Open(address, Limits::ChapterWeight);
}

StreamPtr CContainer::OpenStyleSheet(const CUri& address)
{
    return Open(address, Limits::StyleSheetWeight);
}

XML::DocumentPtr CContainer::OpenXml(const CUri& address)
{
    const StreamPtr stream = OpenText(address);
    if (!stream) return nullptr;
    try {
        return XHTML::LoadBookXml(*stream, XML::LoadOption::NamedCharacters);
    } catch (const CException&) {
        Log::WriteLine(2, "EPUB file is no XML: ", GetKey(address));
        return nullptr;
    }
}

bool CContainer::IsProtected(const CUri& address) const
{
    // Keys are in lower case on both sides, here and in ReadProtection.
    return protected_.contains(Ascii::ToLower(GetKey(address)));
}

void CContainer::ReadProtection()
{
    const XML::DocumentPtr list = OpenXml(MakeAddress(u"META-INF/encryption.xml"));
    if (!list) return;
    // References in the list count from the top of the book, not from META-INF where it lies:
    // "OEBPS/a.ttf" is the file of that folder.
    const CUri root{Root};
    for (const XML::Node* node = list->GetRoot(); node; node = XML::GetNextNode(*node))
        if (node->GetType() == XML::NodeType::Element && node->GetLocalName() == u"CipherReference")
            protected_.insert(Ascii::ToLower(GetKey(CUri(node->GetAttributeValue(u"URI"), &root))));
}

XML::DocumentPtr CContainer::OpenStatedPackage(CUri& address)
{
    const StreamPtr type = OpenFile(MakeAddress(u"mimetype"));
    // The type has 20 characters; the rest leaves room for blanks around it, and a long file isn't
    // read as a whole.
    constexpr std::uint32_t enough = 100;
    const std::u16string text = type ? WidenString(ReadStreamPart(*type, 0, enough)) : u"";
    constexpr std::u16string_view blanks = u" \r\n";
    // A missing file gives an empty text, which fails here as well. Null makes OpenPackage search
    // the archive.
    if (TrimLeft(TrimRight(text, blanks), blanks) != u"application/epub+zip") return nullptr;

    const XML::DocumentPtr container = OpenXml(MakeAddress(u"META-INF/container.xml"));
    const XML::Node* files = GetFirstChild(CheckRoot(container, u"container", ContainerNamespace), u"rootfiles");
    const XML::Node* file = GetFirstChild(files, u"rootfile");
    if (!file || file->GetAttributeValue(u"media-type") != u"application/oebps-package+xml") return nullptr;
    const std::u16string_view path = file->GetAttributeValue(u"full-path");
    if (path.empty()) return nullptr;
    // Set before the package is known to be good; OpenPackage replaces it if null comes back.
    address = MakeAddress(path);
    const XML::DocumentPtr package = OpenXml(address);
    return CheckRoot(package, u"package", PackageNamespace) ? package : nullptr;
}

CContainer::SPackage CContainer::OpenPackage()
{
    SPackage package;
    package.document = OpenStatedPackage(package.address);
    if (package.document) return package;

    std::string name;
    archive_.EnumEntries([&](const std::string& entry) {
        // Lower case is for the comparison only: "Content.OPF" is found, and opened under its own
        // name.
        if (Ascii::ToLower(entry).ends_with(".opf")) name = entry;
        return name.empty();
    });
    package.is_found = true;
    package.address = MakeAddress(FromUtf8(name));
    package.document = name.empty() ? nullptr : OpenXml(package.address);
    const XML::Node* root = package.document ? package.document->GetRoot() : nullptr;
    // The namespace isn't asked for here, other than in a package that the container names. No
    // name, no XML and a wrong root all end in code 0x4005.
    if (!root || root->GetLocalName() != u"package") ThrowError(Error::InvalidFormat);
    return package;
}

} // namespace QV::OCF
