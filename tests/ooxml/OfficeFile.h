// Small office documents for tests, made of the XML of their parts.
#pragma once

#include "codecs/packages/OpcPackage.h"
#include "ooxml/package/Package.h"
#include "platform/Application.h"
#include "platform/documents/DocumentProvider.h"

#include "TestTools.h"

#include <map>

namespace Tools {

/// Parts may use the prefixes w, r, m, wp, a, pic, wpg, wps and mc, but declare the namespace of other formats themselves.
class COfficeFile {
public:
    /// `type`: of the main part, as "wordprocessingml.document".
    COfficeFile(std::string main_part, const std::string& type, std::string_view text)
        : main_part_(std::move(main_part))
    {
        types_ = "<Override PartName=\"/" + main_part_ +
                 "\" ContentType=\"application/vnd.openxmlformats-officedocument." + type + ".main+xml\"/>";
        AddPart(main_part_, text);
        Relate("", "main", "officeDocument", main_part_);
    }

    void AddPart(const std::string& name, std::string_view text) { parts_[name] = text; }
    /// What leads there stays.
    void RemovePart(const std::string& name) { parts_.erase(name); }
    /// `type`: the last word of it, or an address.
    void Relate(const std::string& source, const std::string& id, const std::string& type, const std::string& target)
    {
        const std::string office = "http://schemas.openxmlformats.org/officeDocument/2006/relationships/";
        const bool is_outer = target.find("://") != target.npos;
        relationships_[source] += "<Relationship Id=\"" + id + "\" Type=\"" +
                                  (type.find(':') == type.npos ? office + type : type) + "\" Target=\"" + target +
                                  (is_outer ? "\" TargetMode=\"External\"/>" : "\"/>");
    }
    /// A part to which the main one leads, from the same folder.
    void AddRelated(const std::string& id, const std::string& type, const std::string& name, std::string_view text)
    {
        AddPart(main_part_.substr(0, main_part_.rfind('/') + 1) + name, text);
        Relate(main_part_, id, type, name);
    }

    QV::StreamPtr Save() const
    {
        QV::ZIP::Archive archive;
        const auto add = [&](const std::string& name, const std::string& text) {
            archive.GetEntry(name, true).SetData(MakeStream(text), true);
        };
        add("[Content_Types].xml",
            "<Types xmlns=\"http://schemas.openxmlformats.org/package/2006/content-types\">"
            "<Default Extension=\"rels\" ContentType=\"application/vnd.openxmlformats-package.relationships+xml\"/>"
            "<Default Extension=\"xml\" ContentType=\"application/xml\"/>" +
                types_ + "</Types>");
        for (const auto& [name, text] : parts_) add(name, text);
        for (const auto& [source, text] : relationships_)
            add(QV::OPC::GetRelsPartName(source),
                "<Relationships xmlns=\"http://schemas.openxmlformats.org/package/2006/relationships\">" + text +
                    "</Relationships>");
        QV::StreamPtr stream = QV::CreateMemoryStream();
        archive.Save(stream);
        stream->Rewind();
        return stream;
    }
    QV::ISmartPtr<QV::OOXML::IPackage> Open() const
    {
        const auto package = EntryPoint()->GetFactory().CreateOOXMLPackage();
        package->Open(Save());
        return package;
    }

private:
    std::string main_part_;
    std::string types_;
    std::map<std::string, std::string> parts_;
    std::map<std::string, std::string> relationships_;
};

/// An element with the usual prefixes.
inline std::string MakeRoot(const std::string& name, std::string_view content)
{
    return "<" + name +
           " xmlns:w=\"http://schemas.openxmlformats.org/wordprocessingml/2006/main\""
           " xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\""
           " xmlns:m=\"http://schemas.openxmlformats.org/officeDocument/2006/math\""
           " xmlns:wp=\"http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing\""
           " xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\""
           " xmlns:pic=\"http://schemas.openxmlformats.org/drawingml/2006/picture\""
           " xmlns:wpg=\"http://schemas.microsoft.com/office/word/2010/wordprocessingGroup\""
           " xmlns:wps=\"http://schemas.microsoft.com/office/word/2010/wordprocessingShape\""
           " xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\">" +
           std::string(content) + "</" + name + ">";
}

/// A text from the content of its "body".
inline COfficeFile MakeWordFile(const std::string& body)
{
    return {"word/document.xml", "wordprocessingml.document", MakeRoot("w:document", "<w:body>" + body + "</w:body>")};
}

/// A paragraph of one run.
inline std::string MakeParagraph(const std::string& text)
{
    return "<w:p><w:r><w:t>" + text + "</w:t></w:r></w:p>";
}

} // namespace Tools
