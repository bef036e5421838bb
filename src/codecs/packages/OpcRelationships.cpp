#include "codecs/packages/OpcRelationships.h"

#include "base/Unicode.h"
#include "platform/web/UrlText.h"

namespace QV::OPC {

namespace {

constexpr std::u16string_view Namespace = u"http://schemas.openxmlformats.org/package/2006/relationships";

std::u16string Fold(std::u16string_view text)
{
    std::u16string folded(text);
    for (char16_t& unit : folded)
        if (unit >= 'A' && unit <= 'Z') unit += 'a' - 'A';
    return folded;
}

std::u16string Widen(std::uint32_t number)
{
    const std::string digits = std::to_string(number);
    return std::u16string(digits.begin(), digits.end());
}

/// "_rels/a.rels" in a folder holds what starts from "a" there, so targets count from that folder.
std::string GetSourceFolder(std::string_view rels_name)
{
    const std::size_t rels = rels_name.rfind("_rels/");
    return std::string(rels_name.substr(0, rels == rels_name.npos ? 0 : rels));
}

} // namespace

RelsPart::RelsPart(Package& package, ISmartPtr<XmlPart> part) : package_(package), part_(std::move(part)), next_id_(1)
{
    const XML::DocumentPtr document = part_->GetXmlDocument();
    if (XML::Node* root = document->GetRoot())
        next_id_ += root->GetChildCount();
    else
        document->GetRoot(u"Relationships")->SetAttribute(u"xmlns", Namespace);
}

void RelsPart::UpdateIndex() const
{
    const XML::Node& root = GetRoot();
    if (indexed_root_ == &root && indexed_last_ == root.GetLastChild() && indexed_count_ == root.GetChildCount())
        return;
    by_id_.clear();
    by_target_.clear();
    for (XML::Node* child = root.GetFirstChild(); child; child = child->GetNextSibling()) {
        if (child->FindAttribute(u"Id")) by_id_.try_emplace(Fold(child->GetAttributeValue(u"Id")), child);
        by_target_.emplace(Fold(child->GetAttributeValue(u"Target")), child);
    }
    indexed_root_ = &root;
    indexed_last_ = root.GetLastChild();
    indexed_count_ = root.GetChildCount();
}

XML::Node* RelsPart::FindByType(std::u16string_view type) const
{
    XML::Node* child = GetRoot().GetFirstChild();
    while (child && (!child->FindAttribute(u"Type") || child->GetAttributeValue(u"Type") != type))
        child = child->GetNextSibling();
    return child;
}

XML::Node* RelsPart::FindById(std::u16string_view id) const
{
    UpdateIndex();
    const auto found = by_id_.find(Fold(id));
    return found == by_id_.end() ? nullptr : found->second;
}

std::u16string RelsPart::GetTargetByType(std::u16string_view type) const
{
    const XML::Node* found = FindByType(type);
    return found ? std::u16string(found->GetAttributeValue(u"Target")) : std::u16string();
}

std::u16string RelsPart::GetTargetById(std::u16string_view id) const
{
    const XML::Node* found = FindById(id);
    return found ? std::u16string(found->GetAttributeValue(u"Target")) : std::u16string();
}

std::string RelsPart::GetPartByType(std::u16string_view type) const
{
    return ResolveTarget(FindByType(type));
}

std::string RelsPart::GetPartById(std::u16string_view id) const
{
    return ResolveTarget(FindById(id));
}

std::string RelsPart::ResolveTarget(const XML::Node* relationship) const
{
    if (!relationship || relationship->GetAttributeValue(u"TargetMode") == u"External") return {};
    const std::string target = ToUtf8(relationship->GetAttributeValue(u"Target"));
    std::string_view rest = target;
    rest = rest.substr(0, rest.find('#'));
    std::string name = rest.starts_with('/') ? std::string() : GetSourceFolder(GetName());
    while (!rest.empty()) {
        const std::string_view piece = rest.substr(0, rest.find('/'));
        const bool is_folder = piece.size() < rest.size();
        rest.remove_prefix(std::min(rest.size(), piece.size() + 1));
        if (piece == "..") {
            // The name ends with "/" here; without one it is the root, which has nothing above.
            const std::size_t parent = name.size() < 2 ? name.npos : name.rfind('/', name.size() - 2);
            name.resize(parent == name.npos ? 0 : parent + 1);
        } else if (!piece.empty() && piece != ".") {
            name.append(piece).append(is_folder ? "/" : "");
        }
    }
    // Some write names of parts as addresses, with "%20" for a blank.
    if (!package_.PartExists(name))
        if (const std::string plain = ToUtf8(OS::UrlUnescape(FromUtf8(name))); package_.PartExists(plain)) return plain;
    return name;
}

XML::Node& RelsPart::AddElement(std::u16string_view type)
{
    std::u16string id;
    do id = u"RL" + Widen(next_id_++);
    while (FindById(id));
    XML::Node& child = *GetRoot().AddChild(u"Relationship");
    child.SetAttribute(u"Id", id);
    child.SetAttribute(u"Type", type);
    by_id_.emplace(Fold(id), &child);
    ++indexed_count_;
    indexed_last_ = &child;
    return child;
}

std::u16string RelsPart::AddRelationship(std::u16string_view target, std::u16string_view type)
{
    UpdateIndex();
    const std::u16string folded = Fold(target);
    const auto [first, end] = by_target_.equal_range(folded);
    for (auto found = first; found != end; ++found)
        if (found->second->GetAttributeValue(u"Type") == type)
            return std::u16string(found->second->GetAttributeValue(u"Id"));
    XML::Node& child = AddElement(type);
    child.SetAttribute(u"Target", target);
    by_target_.emplace(folded, &child);
    return std::u16string(child.GetAttributeValue(u"Id"));
}

void RelsPart::SetRelationship(std::u16string_view type, std::u16string_view target)
{
    XML::Node* found = FindByType(type);
    if (!found) found = &AddElement(type);
    found->SetAttribute(u"Target", target);
    indexed_root_ = nullptr;
}

void RelsPart::RemoveByTarget(std::u16string_view target)
{
    const std::u16string folded = Fold(target);
    for (XML::Node* child = GetRoot().GetFirstChild(); child; child = child->GetNextSibling())
        if (Fold(child->GetAttributeValue(u"Target")) == folded) return GetRoot().RemoveChild(*child);
}

void RelsPart::RemoveByType(std::u16string_view type)
{
    if (XML::Node* found = FindByType(type)) GetRoot().RemoveChild(*found);
}

void RelsPart::RemoveByPart(std::string_view part)
{
    if (part.starts_with('/')) part.remove_prefix(1);
    const ZIP::NameOrder before;
    for (XML::Node *child = GetRoot().GetFirstChild(), *next; child; child = next) {
        next = child->GetNextSibling();
        const std::string name = ResolveTarget(child);
        if (!name.empty() && !before(name, part) && !before(part, name)) GetRoot().RemoveChild(*child);
    }
}

void RelsPart::ReplaceType(std::u16string_view old_type, std::u16string_view new_type)
{
    for (XML::Node* child = GetRoot().GetFirstChild(); child; child = child->GetNextSibling())
        if (child->GetAttributeValue(u"Type") == old_type) child->SetAttribute(u"Type", new_type);
}

XML::DocumentPtr RelsPart::ResetDocument()
{
    indexed_root_ = nullptr;
    return part_->ResetDocument();
}

void RelsPart::Commit(bool compact)
{
    part_->SetCompact(compact);
    package_.FlushPart(*part_, true);
}

} // namespace QV::OPC
