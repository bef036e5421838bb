// Small PDF files made for a test.
#pragma once

#include "pdf/core/Doc.h"

#include "TestTools.h"

namespace Tools {

/// A file of the given objects, numbered from 1 on, with a classic cross-reference table.
inline std::string MakePDF(const std::vector<std::string>& objects, const std::string& trailer = "/Root 1 0 R")
{
    std::string file = "%PDF-1.4\n%\xE2\xE3\xCF\xD3\n";
    std::string rows = "0000000000 65535 f \n";
    for (std::size_t index = 0; index < objects.size(); ++index) {
        std::string offset = std::to_string(file.size());
        rows += std::string(10 - offset.size(), '0') + offset + " 00000 n \n";
        file += std::to_string(index + 1) + " 0 obj\n" + objects[index] + "\nendobj\n";
    }
    const std::string section = std::to_string(file.size()), size = std::to_string(objects.size() + 1);
    file += "xref\n0 " + size + "\n" + rows + "trailer\n<</Size " + size + trailer + ">>\nstartxref\n" + section +
            "\n%%EOF\n";
    return file;
}

/// A stream with these entries besides its length, as one of the objects of a file.
inline std::string MakeStreamObject(const std::string& entries, const std::string& data)
{
    return "<<" + entries + "/Length " + std::to_string(data.size()) + ">>stream\n" + data + "\nendstream";
}

/// A page with one line of text; object 4 is its content.
inline std::string MakePageFile()
{
    const std::string content = "BT /F1 24 Tf 20 100 Td (Hello) Tj ET\n" + std::string(200, ' ');
    return MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 4 0 R"
                    "/Resources<</Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>",
                    MakeStreamObject("", content)});
}

inline QV::ISmartPtr<QV::PDF::CDoc> LoadPDF(const QV::StreamPtr& file)
{
    const QV::ISmartPtr<QV::PDF::CDoc> document = QV::PDF::CDoc::Create();
    document->LoadFromStream(file);
    return document;
}
inline QV::ISmartPtr<QV::PDF::CDoc> LoadPDF(const std::string& file)
{
    return LoadPDF(MakeStream(file));
}

/// What others read once the document is saved.
inline QV::ISmartPtr<QV::PDF::CDoc> Reopen(QV::PDF::IDocumentEx& document)
{
    const QV::StreamPtr file = QV::CreateMemoryStream();
    document.SaveToStream(file);
    return LoadPDF(file);
}

} // namespace Tools
