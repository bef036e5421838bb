/*
 * Looks up and edits the relationships that one XML part holds. RelsPart is a view: the elements
 * live in the part's document, and searches by id, type or target use a RelationshipIndex that is
 * kept with the part. The index remembers the document's change number, and GetIndex builds a new
 * one when that has moved on. Code that changes the document and the index together calls Confirm
 * to keep the index; other edits leave it to be rebuilt at the next search. ResolveTarget and
 * ResolvePartName turn targets into names of parts.
 */
#include "codecs/packages/OpcRelationships.h"

#include "base/Ascii.h"
#include "base/Unicode.h"
#include "platform/text/TextHelpers.h"
#include "platform/web/UrlText.h"

#include <algorithm>
#include <unordered_map>

namespace QV::OPC {

namespace {

constexpr std::u16string_view Namespace = u"http://schemas.openxmlformats.org/package/2006/relationships";

// Ids and targets are compared in this form, types exactly as they are written.
std::u16string Fold(std::u16string_view text)
{
    return Ascii::ToLower(std::u16string(text));
}

/// "_rels/a.rels" in a folder holds what starts from "a" there, so targets count from that folder.
std::string GetSourceFolder(std::string_view rels_name)
{
    // "word/_rels/document.xml.rels" gives "word/" and "_rels/.rels" gives an empty folder, the
    // root. The result is empty or ends with "/", as ResolvePartName needs it.
    const std::size_t rels = rels_name.rfind("_rels/");
    return std::string(rels_name.substr(0, rels == rels_name.npos ? 0 : rels));
}

} // namespace

/// Where the relationships of one part are: many thousands are made and looked up one after the other.
class RelationshipIndex {
public:
    explicit RelationshipIndex(const XML::Node& root)
    {
        for (XML::Node* child = root.GetFirstChild(); child; child = child->GetNextSibling()) Add(*child);
        Confirm(root);
    }

    // Any change of the document since the last Confirm makes this false, and the pointers in the
    // maps must not be used then.
    bool Fits(const XML::Node& root) const { return state_ == root.GetDocument().GetChangeNumber(); }
    /// All changes so far are in the index, too.
    void Confirm(const XML::Node& root) { state_ = root.GetDocument().GetChangeNumber(); }

    // Null when there is none.
    XML::Node* FindById(std::u16string_view id) const { return Find(by_id_, Fold(id)); }
    XML::Node* FindByType(std::u16string_view type) const { return Find(by_type_, std::u16string(type)); }
    XML::Node* FindByTarget(std::u16string_view target, std::u16string_view type) const
    {
        return Find(by_target_, MakeTargetKey(target, type));
    }

    void Add(XML::Node& relationship)
    {
        // Elements that lack an attribute are left out of its map and not filed under an empty
        // key. Of several with the same id or type the first one stays, as a walk through the
        // document would find it.
        if (relationship.FindAttribute(u"Id"))
            by_id_.try_emplace(Fold(relationship.GetAttributeValue(u"Id")), &relationship);
        if (relationship.FindAttribute(u"Type"))
            by_type_.try_emplace(std::u16string(relationship.GetAttributeValue(u"Type")), &relationship);
        AddTarget(relationship);
    }
    void SetTarget(XML::Node& relationship, std::u16string_view target)
    {
        // The old key has to be made before the attribute changes. Among entries with equal keys
        // the pointer tells which one is meant.
        const auto [first, end] = by_target_.equal_range(MakeTargetKey(relationship));
        const auto old = std::find_if(first, end, [&](const auto& entry) { return entry.second == &relationship; });
        if (old != end) by_target_.erase(old);
        relationship.SetAttribute(u"Target", target);
        AddTarget(relationship);
    }

private:
    template<class Map>
    static XML::Node* Find(const Map& map, const std::u16string& key)
    {
        const auto found = map.find(key);
        return found == map.end() ? nullptr : found->second;
    }
    static std::u16string MakeTargetKey(std::u16string_view target, std::u16string_view type)
    {
        // The null character can't occur in XML, so it keeps the two halves apart: "ab" with "c"
        // and "a" with "bc" give different keys.
        return (Fold(target) + u'\0').append(type);
    }
    static std::u16string MakeTargetKey(const XML::Node& relationship)
    {
        return MakeTargetKey(relationship.GetAttributeValue(u"Target"), relationship.GetAttributeValue(u"Type"));
    }
    void AddTarget(XML::Node& relationship)
    {
        if (relationship.FindAttribute(u"Target")) by_target_.emplace(MakeTargetKey(relationship), &relationship);
    }

    // The nodes belong to the document; the maps only point at them.
    std::unordered_map<std::u16string, XML::Node*> by_id_;
    std::unordered_map<std::u16string, XML::Node*> by_type_;
    // Holds equal keys more than once: when SetTarget moves one of two equal relationships away,
    // the other must still be found.
    std::unordered_multimap<std::u16string, XML::Node*> by_target_;
    std::uint64_t state_ = 0;
};

RelsPart::RelsPart(ISmartPtr<XmlPart> part) : part_(std::move(part))
{
    const XML::DocumentPtr document = part_->GetXmlDocument();
    // Numbering starts beyond the count of elements already there, so new ids seldom meet old
    // ones; AddElement checks all the same.
    if (XML::Node* root = document->GetRoot())
        next_id_ += root->GetChildCount();
    else
        document->GetRoot(u"Relationships")->SetAttribute(u"xmlns", Namespace);
}

std::shared_ptr<RelationshipIndex> RelsPart::GetIndex() const
{
    const XML::Node& root = GetRoot();
    // A reference to the part's own pointer, so a new index serves everyone who holds the part.
    std::shared_ptr<RelationshipIndex>& index = part_->relationships_;
    if (!index || !index->Fits(root)) index = std::make_shared<RelationshipIndex>(root);
    // The caller gets a share of its own. An edit may make OnModified drop the part's pointer
    // while the caller is still using the index.
    return index;
}

std::u16string RelsPart::GetTargetByType(std::u16string_view type) const
{
    const XML::Node* found = GetIndex()->FindByType(type);
    return found ? std::u16string(found->GetAttributeValue(u"Target")) : std::u16string();
}

std::u16string RelsPart::GetTargetById(std::u16string_view id) const
{
    const XML::Node* found = GetIndex()->FindById(id);
    return found ? std::u16string(found->GetAttributeValue(u"Target")) : std::u16string();
}

std::string RelsPart::GetPartByType(std::u16string_view type) const
{
    return ResolveTarget(GetIndex()->FindByType(type));
}

std::string RelsPart::GetPartById(std::u16string_view id) const
{
    return ResolveTarget(GetIndex()->FindById(id));
}

std::vector<std::string> RelsPart::ListParts(std::u16string_view type) const
{
    std::vector<std::string> parts;
    // Walks the elements in document order, as the index knows one element per type. An empty type
    // lists all parts; external targets are left out, because ResolveTarget gives no name for
    // them.
    for (const XML::Node* child = GetRoot().GetFirstChild(); child; child = child->GetNextSibling()) {
        if (!type.empty() && child->GetAttributeValue(u"Type") != type) continue;
        if (std::string name = ResolveTarget(child); !name.empty()) parts.push_back(std::move(name));
    }
    return parts;
}

std::string RelsPart::ResolveTarget(const XML::Node* relationship) const
{
    if (!relationship || relationship->GetAttributeValue(u"TargetMode") == u"External") return {};
    return ResolvePartName(part_->GetPackage(), GetSourceFolder(GetName()),
                           ToUtf8(relationship->GetAttributeValue(u"Target")));
}

std::string ResolvePartName(Package& package, std::string_view folder, std::string_view reference)
{
    // "a.xml#top" means the part "a.xml".
    std::string_view rest = reference.substr(0, reference.find('#'));
    if (folder.starts_with('/')) folder.remove_prefix(1);
    // A reference that starts with "/" counts from the root, others from the folder.
    std::string name(rest.starts_with('/') ? std::string_view() : folder);
    // With folder "word/", "../media/a.png" goes from "word/" to "" at "..", then to "media/" and
    // "media/a.png". Empty pieces and "." add nothing.
    while (!rest.empty()) {
        const std::string_view piece = rest.substr(0, rest.find('/'));
        const bool is_folder = piece.size() < rest.size();
        // The last piece has no "/" after it, so the step is cut to what is left.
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
    if (!package.PartExists(name))
        if (const std::string plain = ToUtf8(OS::UrlUnescape(FromUtf8(name))); package.PartExists(plain)) return plain;
    // Also the answer when there is no such part under either spelling, so a result doesn't prove
    // that the part exists.
    return name;
}

std::u16string RelsPart::AddElement(std::u16string_view type, std::u16string_view target)
{
    // Held here for the whole edit, since adding the element can make the part let go of its
    // index.
    const std::shared_ptr<RelationshipIndex> index = GetIndex();
    std::u16string id;
    do id = u"RL" + WidenString(std::to_string(next_id_++));
    while (index->FindById(id));
    XML::Node& root = GetRoot();
    XML::Node& child = *root.AddChild(u"Relationship");
    child.SetAttribute(u"Id", id);
    child.SetAttribute(u"Type", type);
    child.SetAttribute(u"Target", target);
    // Comes after the attributes are set, as the keys are made from them.
    index->Add(child);
    // Without this the next search would read all elements again, which adds up when thousands are
    // added in a row.
    index->Confirm(root);
    return id;
}

std::u16string RelsPart::AddRelationship(std::u16string_view target, std::u16string_view type)
{
    // The target matches in any case of A to Z, the type exactly. A match gives back its id and
    // nothing is added.
    const XML::Node* found = GetIndex()->FindByTarget(target, type);
    return found ? std::u16string(found->GetAttributeValue(u"Id")) : AddElement(type, target);
}

void RelsPart::SetRelationship(std::u16string_view type, std::u16string_view target)
{
    const std::shared_ptr<RelationshipIndex> index = GetIndex();
    // Where several have this type, the first one gets the new target and the rest stay.
    XML::Node* found = index->FindByType(type);
    if (!found) {
        AddElement(type, target);
        return;
    }
    index->SetTarget(*found, target);
    index->Confirm(GetRoot());
}

void RelsPart::RemoveByTarget(std::u16string_view target)
{
    const std::u16string folded = Fold(target);
    // Removes the first match and leaves at once, so the loop never steps on from a removed node.
    // The index notices by the change number.
    for (XML::Node* child = GetRoot().GetFirstChild(); child; child = child->GetNextSibling())
        if (Fold(child->GetAttributeValue(u"Target")) == folded) return GetRoot().RemoveChild(*child);
}

void RelsPart::RemoveByType(std::u16string_view type)
{
    for (XML::Node* child = GetRoot().GetFirstChild(); child; child = child->GetNextSibling())
        if (child->GetAttributeValue(u"Type") == type) return GetRoot().RemoveChild(*child);
}

void RelsPart::RemoveByPart(std::string_view part)
{
    if (part.starts_with('/')) part.remove_prefix(1);
    // The order that the package's maps use: two names are the same when neither comes before the
    // other.
    const ZIP::NameOrder before;
    for (XML::Node *child = GetRoot().GetFirstChild(), *next; child; child = next) {
        // Taken before the removal, after which `child` can't lead on. Unlike RemoveByTarget this
        // goes on to remove every match.
        next = child->GetNextSibling();
        // A target "my%20a.xml" resolves to "my a.xml" only while that part exists, so call this
        // before the part is deleted.
        const std::string name = ResolveTarget(child);
        if (!name.empty() && !before(name, part) && !before(part, name)) GetRoot().RemoveChild(*child);
    }
}

void RelsPart::ReplaceType(std::u16string_view old_type, std::u16string_view new_type)
{
    // Changes the elements past the index, which is built anew at the next search because the
    // change number has moved.
    for (XML::Node* child = GetRoot().GetFirstChild(); child; child = child->GetNextSibling())
        if (child->GetAttributeValue(u"Type") == old_type) child->SetAttribute(u"Type", new_type);
}

XML::DocumentPtr RelsPart::ResetDocument()
{
    // The index goes with the old document. next_id_ counts on, so this object doesn't hand out
    // its earlier numbers again.
    return part_->ResetDocument();
}

void RelsPart::Commit(bool compact)
{
    part_->SetCompact(compact);
    // Puts this one part into its archive entry now; the list of types still waits for FlushParts.
    part_->GetPackage().FlushPart(*part_, true);
}

} // namespace QV::OPC
