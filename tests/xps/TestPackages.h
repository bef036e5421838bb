// Packages of hand-written pages.
#pragma once

#include "base/Unicode.h"
#include "codecs/packages/OpcRelationships.h"
#include "platform/streams/MemoryStream.h"
#include "xps/Document.h"
#include "xps/Navigation.h"
#include "xps/Package.h"

#include <gtest/gtest.h>

namespace QV::XPS {

/// What stands between the tags of each page becomes a page of 100 by 100 units in one document. `folder` holds the
/// sequence and all below it.
class CPackageWriter {
public:
    explicit CPackageWriter(std::string folder = {}, Format format = Format::XPS)
        : folder_(std::move(folder)),
          format_(format)
    {}

    void AddPart(const std::string& name, const std::string& type, const std::string& data)
    {
        const StreamPtr stream = CreateMemoryStream(data.data(), data.size());
        parts_.CreatePart(name, stream, true);
        parts_.SetPartType(name, type);
    }
    /// Answers the package as a file.
    StreamPtr Write(const std::vector<std::string>& pages, const std::string& outline = {},
                    const std::vector<std::string>& targets = {})
    {
        const std::string markup = "xmlns='" + ToUtf8(GetNamespace(format_, Word::Markup)) + "' xmlns:x='" +
                                   ToUtf8(GetNamespace(format_, Word::ResourceKey)) + "'";
        parts_.GetRelsPart({}, true)->AddRelationship(FromUtf8(folder_ + "Seq.fdseq"),
                                                      GetNamespace(format_, Word::FixedRepresentation));
        AddPart(folder_ + "Seq.fdseq", std::string(ContentType::Sequence),
                "<FixedDocumentSequence " + markup +
                    "><DocumentReference Source='D/Doc.fdoc'/></FixedDocumentSequence>");
        std::string list;
        for (std::size_t index = 0; index < pages.size(); ++index) {
            const std::string name = "Pages/" + std::to_string(index + 1) + ".fpage";
            list += "<PageContent Source='" + name + "'>";
            if (index < targets.size() && !targets[index].empty())
                list +=
                    "<PageContent.LinkTargets><LinkTarget Name='" + targets[index] + "'/></PageContent.LinkTargets>";
            list += "</PageContent>";
            AddPart(folder_ + "D/" + name, std::string(ContentType::Page),
                    "<FixedPage Width='100' Height='100' xml:lang='en' " + markup + ">" + pages[index] +
                        "</FixedPage>");
        }
        AddPart(folder_ + "D/Doc.fdoc", std::string(ContentType::Document),
                "<FixedDocument " + markup + ">" + list + "</FixedDocument>");
        if (!outline.empty()) {
            const std::u16string_view type = GetNamespace(format_, Word::DocumentStructure);
            AddPart(folder_ + "D/S/Structure.struct", std::string(ContentType::Structure),
                    "<DocumentStructure xmlns='" + ToUtf8(type) +
                        "'><DocumentStructure.Outline><DocumentOutline xml:lang='en'>" + outline +
                        "</DocumentOutline></DocumentStructure.Outline></DocumentStructure>");
            parts_.GetRelsPart(folder_ + "D/Doc.fdoc", true)->AddRelationship(u"S/Structure.struct", type);
        }
        StreamPtr file = CreateMemoryStream();
        parts_.Save(file);
        file->Rewind();
        return file;
    }

private:
    std::string folder_;
    Format format_;
    OPC::Package parts_;
};

inline ISmartPtr<CPackage> Load(const StreamPtr& file)
{
    const ISmartPtr<CPackage> package = MakeRef<CPackage>();
    package->Load(file);
    return package;
}

inline ISmartPtr<CPackage> MakePackage(const std::vector<std::string>& pages, const std::string& outline = {},
                                       const std::vector<std::string>& targets = {})
{
    return Load(CPackageWriter().Write(pages, outline, targets));
}

inline ISmartPtr<CPage> GetPage(CPackage& package, std::uint32_t index)
{
    const ISmartPtr<IDocumentEx> document = package.GetDocumentOfPage(index);
    return ISmartPtr<CPage>(dynamic_cast<CPage*>(document->GetPage(index).Get()));
}

/// Two documents of two pages each. A link on the first page of all, and the only bookmark, lead to the last one.
inline ISmartPtr<CPackage> MakeLinkedDocuments()
{
    const ISmartPtr<CPackage> package =
        MakePackage({"<Path Data='M0,0 H9 V9 H0 Z' Fill='#FF0000'/>", ""}, "<OutlineEntry Description='Far'/>");
    const ISmartPtr<CDocument> first = package->GetDocuments().GetOwnDocument(0);
    package->GetDocuments().AddDocument();
    const ISmartPtr<CDocument> second = package->GetDocuments().GetOwnDocument(1);
    for (std::uint32_t page = 0; page < 2; ++page) second->AppendPage()->SetSize({100, 100});
    second->GetNames().AddTarget(u"spot", 1, {10, 20});
    first->GetOwnPage(0)->GetLinks().AddLinkToTarget(u"spot", {10, 10, 50, 50}, *second);
    first->GetStructure(false)->GetOutline({})->GetFirstChild()->SetTargetName(u"spot", *second);
    return package;
}

} // namespace QV::XPS
