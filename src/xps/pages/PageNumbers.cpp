#include "xps/pages/PageNumbers.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "base/Unicode.h"
#include "platform/xml/XmlFunctions.h"
#include "xps/Document.h"
#include "xps/Package.h"
#include "xps/pages/Links.h"

#include <set>

namespace QV::XPS {

std::vector<ISmartPtr<CPage>> CPageNumbers::ListPages() const
{
    std::vector<ISmartPtr<CPage>> pages;
    const CDocuments& documents = package_->GetDocuments();
    for (std::uint32_t index = 0; index < documents.GetDocumentCount(); ++index) {
        const CDocument& document = *documents.GetOwnDocument(index);
        for (std::uint32_t page = 0; page < document.GetPageCount(); ++page) pages.push_back(document.GetOwnPage(page));
    }
    return pages;
}

void CPageNumbers::Keep()
{
    if (kept_.empty()) kept_ = ListPages();
}

SLinkTarget CPageNumbers::Find(std::uint32_t number) const
{
    SLinkTarget target;
    if (kept_.empty()) {
        if (number >= package_->GetPageCount()) return {};
        target.document = package_->GetDocumentOfPage(number);
        target.page = std::int32_t(number);
        return target;
    }
    if (number >= kept_.size() || !kept_[number]->IsListed()) return {};
    IDocumentEx& document = kept_[number]->GetDocument();
    target.page = document.GetPageIndex(*kept_[number]);
    if (target.page < 0) return {};
    target.document = ISmartPtr<IDocumentEx>(&document);
    return target;
}

std::uint32_t CPageNumbers::GetNumber(std::uint32_t page)
{
    if (kept_.empty()) return page;
    std::uint32_t index = page;
    const ISmartPtr<IDocumentEx> document = package_->GetDocumentOfPage(index);
    const ISmartPtr<CPage> wanted = static_cast<CDocument&>(*document).GetOwnPage(index);
    const auto found = std::ranges::find(kept_, wanted);
    const std::uint32_t number = std::uint32_t(found - kept_.begin());
    if (found == kept_.end()) kept_.push_back(wanted);
    return number;
}

// Saving

namespace {

/// Where the number begins; nothing for an address that has none, and for one outside of the package.
std::optional<std::size_t> FindNumber(std::u16string_view uri)
{
    const std::size_t mark = uri.find(u'#');
    if (mark == uri.npos || mark + 1 == uri.size() || uri.find(u':') != uri.npos) return {};
    const std::u16string_view file = uri.substr(0, mark);
    const bool is_own = file.empty() || file.ends_with(u".fdseq") || file.ends_with(u".fdoc");
    const bool is_number = uri.find_first_not_of(u"0123456789", mark + 1) == uri.npos;
    return is_own && is_number ? std::optional(mark + 1) : std::nullopt;
}

constexpr std::u16string_view OutlineTarget = u"OutlineTarget";

/// Most pages have no links, and needn't be parsed for that.
bool MayHaveLinks(const OPC::Part& part)
{
    std::string text = ReadWholeStream(*part.ReadData());
    // In UTF-16, too.
    std::erase(text, '\0');
    return text.find("NavigateUri") != text.npos;
}

} // namespace

std::uint32_t ParsePageNumber(std::u16string_view number)
{
    return std::max(ParseNumber<std::uint32_t>(ToUtf8(number)).value_or(UINT32_MAX), 1u) - 1;
}

std::optional<std::u16string> CPageNumbers::Renumber(std::u16string_view uri) const
{
    const std::optional<std::size_t> start = FindNumber(uri);
    if (!start) return {};
    const std::uint32_t number = ParsePageNumber(uri.substr(*start));
    if (number >= kept_.size()) return {};
    const auto place = places_.find(kept_[number].Get());
    if (place == places_.end()) return u"";
    if (place->second == number) return {};
    return std::u16string(uri.substr(0, *start)) + FromUtf8(std::to_string(place->second + 1));
}

void CPageNumbers::RenumberLinks(XML::Node& root, std::u16string_view attribute) const
{
    for (XML::Node* element = &root; element; element = XML::GetNextNode(*element, &root)) {
        if (element->GetType() != XML::NodeType::Element) continue;
        const std::optional<std::u16string> uri = Renumber(element->GetAttributeValue(attribute));
        if (!uri) continue;
        // Entries of a table of contents must have one.
        if (uri->empty() && attribute != OutlineTarget)
            element->RemoveAttribute(attribute);
        else
            element->SetAttribute(attribute, *uri);
    }
}

void CPageNumbers::UpdatePage(CPage& page) const
{
    const ISmartPtr<OPC::Part> part = package_->GetOPCPackage().GetPart(page.GetPartName());
    if (!part || !MayHaveLinks(*part)) return;
    try {
        const ISmartPtr<OPC::XmlPart> markup = page.GetXmlPart();
        RenumberLinks(*markup->GetXmlDocument()->GetRoot(), u"FixedPage.NavigateUri");
    } catch (const CException& error) {
        // A damaged page stays as it is.
        if (error.GetCode() != Error::InvalidFormat) throw;
    }
}

void CPageNumbers::Update()
{
    const std::vector<ISmartPtr<CPage>> pages = ListPages();
    places_.clear();
    for (std::uint32_t place = 0; place < pages.size(); ++place) places_[pages[place].Get()] = place;
    const bool is_same = kept_.size() <= pages.size() && std::equal(kept_.begin(), kept_.end(), pages.begin());
    if (!is_same) {
        // Some documents show one page twice.
        std::set<std::string, ZIP::NameOrder> updated;
        for (const ISmartPtr<CPage>& page : pages) {
            if (updated.insert(page->GetPartName()).second) UpdatePage(*page);
            if (CLinks* links = page->FindOwnLinks())
                links->ChangeAddresses([&](const auto& uri) { return Renumber(uri); });
        }
        const CDocuments& documents = package_->GetDocuments();
        for (std::uint32_t index = 0; index < documents.GetDocumentCount(); ++index) {
            const CDocStructure* structure = documents.GetOwnDocument(index)->FindStructure();
            XML::Node* outline = structure ? structure->GetOutlineElement() : nullptr;
            if (outline) RenumberLinks(*outline, OutlineTarget);
        }
    }
    kept_.clear();
}

} // namespace QV::XPS
