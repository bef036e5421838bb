// Copies of pages in another document, with all that they need there.
#pragma once

#include "platform/documents/Combiner.h"
#include "xps/markup/References.h"
#include "xps/pages/Page.h"

#include <map>

namespace QV::XPS {

/// Copies what a page refers to once for all pages, and only into another package. Links of copied pages lead to copied
/// pages, whatever document they are from, once all of them are there.
class CPageCloner {
public:
    /// Of the options, `CombineFlag::Links` keeps links, and that and `Outline` keep the names of places.
    CPageCloner(CDocument& target, std::uint32_t options) : target_(target), options_(options) {}

    std::uint32_t GetOptions() const { return options_; }
    /// A copy that isn't complete leaves nothing behind.
    ISmartPtr<CPage> AddPage(CPage& source, std::uint32_t index);
    /// For all pages since the last call.
    void FixLinks();
    /// What an address in the source means here, for a part of that folder; empty for a place that wasn't copied.
    std::u16string MapUri(std::u16string_view uri, CDocument& source, std::string_view source_folder,
                          std::string_view folder) const;

private:
    using ByName = std::map<std::string, std::string, ZIP::NameOrder>;
    struct SCopy {
        ISmartPtr<CPage> page;
        ISmartPtr<CPage> source;
    };
    /// Whose names are being read, and for whom they are written.
    struct SPlace {
        CResources& source;
        std::string_view source_folder;
        std::string_view folder;
    };

    void AddNames(CPage& source, CPage& copy);
    void RewriteTree(OPC::XmlPart& copy, const SPlace& place);
    void RewriteName(XML::Node& element, const SReference& reference, const SPlace& place);
    void CopyRelationships(const OPC::XmlPart& source, OPC::XmlPart& copy, CResources& resources);
    /// Empty for a part that isn't there.
    std::string CopyPart(CResources& source, const std::string& name);
    std::string ChooseName(const std::string& name, std::string_view type);

    CDocument& target_;
    std::uint32_t options_;
    std::map<const CResources*, ByName> parts_;
    std::vector<SCopy> copies_;
    std::size_t fixed_copies_ = 0;
    /// By the document that had them.
    std::map<std::pair<const IDocumentEx*, std::u16string>, std::u16string> names_;
};

} // namespace QV::XPS
