// A host as small as can be. It is built from the library's headers and linked with what the library exports, so it
// also shows that no host needs more than that.
#include "platform/Application.h"
#include "platform/XmlDocument.h"

#include <cstdio>
#include <set>
#include <string>
#include <thread>
#include <vector>

using namespace QV;

namespace {

std::size_t CountApplications()
{
    std::vector<IApplication*> found(8);
    std::vector<std::thread> threads;
    for (IApplication*& place : found) threads.emplace_back([&place] { place = EntryPoint(); });
    for (std::thread& thread : threads) thread.join();
    return std::set<IApplication*>(found.begin(), found.end()).size();
}

/// Sorts the books of a list by their titles, and marks those without a year.
std::string ChangeXml(IApplication& application)
{
    constexpr std::string_view text = "<books><book title='B'/><book title='A' year='1'/><note/></books>";
    const ISmartPtr<XML::Document> document = application.CreateXmlDocument();
    document->LoadFromMemory(text.data(), text.size());
    XML::Node& books = *document->GetRoot();
    books.RemoveChild(*books.FindChild(u"note"));
    books.SortChildren(u"title");
    for (XML::Node* book = books.GetFirstChild(); book; book = book->GetNextSibling())
        if (book->GetAttributeInt(u"year") == 0) book->AddChild(u"no-year")->AppendText(u"<ä>");
    const StreamPtr stream = application.GetFactory().CreateMemoryStream();
    document->Save(*stream);
    std::string saved(std::size_t(stream->GetSize()), '\0');
    stream->Rewind();
    stream->Read(saved.data(), std::uint32_t(saved.size()));
    return saved;
}

} // namespace

int main()
{
    std::printf("%zu\n", CountApplications());
    IApplication& application = *EntryPoint();
    std::puts(ChangeXml(application).c_str());
    try {
        application.GetFactory().OpenFileForReading(u"/no/such/file");
    } catch (const CException& error) {
        std::printf("%u %s\n", error.GetCode(), error.what());
    }
}
