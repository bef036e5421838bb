#include "html/source/BookXml.h"

#include "base/Unicode.h"
#include "html/source/HtmlDocument.h"
#include "html/source/XmlMender.h"
#include "platform/Log.h"

namespace QV::XHTML {

XML::DocumentPtr LoadBookXml(IStream& stream, std::uint8_t options)
{
    auto document = MakeRef<XML::Document>();
    document->SetLoadOptions(options);
    try {
        document->Load(stream);
        return document;
    } catch (const CException& error) {
        if (error.GetCode() != Error::InvalidFormat) throw;
    }
    Log::WriteLine(4, "Mending the XML of a book");
    stream.Rewind();
    // Wrong bytes become signs that say so.
    const std::string text = ToUtf8(FromUtf8(ReadPageText(stream, 0)));
    const CXmlMender mender(text);
    const std::string& mended = mender.GetText();
    document = MakeRef<XML::Document>();
    document->SetLoadOptions(options);
    document->LoadFromMemory(mended.data(), mended.size());
    return document;
}

} // namespace QV::XHTML
