/*
 * Keeps a ZIP archive as a set of named, typed parts. Load reads the entries and then the list of
 * types into two maps, one by extension and one by part name; lookups use the maps, and WriteTypes
 * rebuilds the list from them. Part objects are made on request, and XML parts register in
 * living_parts_ so that a second request finds the same object. Edited XML parts gather in
 * changed_parts_ until FlushParts puts them into their archive entries, which Save does before it
 * writes. Load must come before any change.
 */
#include "codecs/packages/OpcPackage.h"

#include "base/Unicode.h"
#include "codecs/packages/OpcRelationships.h"
#include "platform/documents/DocEvents.h"

namespace QV::OPC {

namespace {

constexpr std::string_view TypesName = "[Content_Types].xml";
constexpr std::u16string_view TypesNamespace = u"http://schemas.openxmlformats.org/package/2006/content-types";

std::string_view DropSlash(std::string_view name)
{
    return name.starts_with('/') ? name.substr(1) : name;
}

std::string_view GetExtension(std::string_view name)
{
    const std::size_t dot = name.rfind('.');
    return dot == name.npos ? std::string_view() : name.substr(dot + 1);
}

std::string GetPieceName(const std::string& name, std::size_t index, bool is_last)
{
    return name + "/[" + std::to_string(index) + (is_last ? "].last.piece" : "].piece");
}

} // namespace

// "word/document.xml" gives "word/_rels/document.xml.rels". An empty source gives "_rels/.rels",
// which holds the relationships of the package itself.
std::string GetRelsPartName(std::string_view source)
{
    const std::size_t slash = source.rfind('/');
    const std::size_t folder = slash == source.npos ? 0 : slash + 1;
    return std::string(source.substr(0, folder)) + "_rels/" + std::string(source.substr(folder)) + ".rels";
}

Package::Package() = default;

Package::~Package()
{
    // Parts may outlive the package. They hold this mark and check it before they use their
    // reference to the package.
    mark_->EndLife();
}

void Package::MarkModified()
{
    // Fires on the step from unmodified to modified, and before the flag is set, so a listener
    // still sees IsModified() as false.
    if (!is_modified_ && events_) events_->FireDocEvent(DocEvent::Modified);
    is_modified_ = needs_flush_ = true;
    mark_->RaiseChangeNumber();
}

// Reading and writing

void Package::Load(const StreamPtr& stream)
{
    if (types_part_ || is_modified_) ThrowError(Error::InvalidUse);
    Read(stream);
    // Comes before the first lookup, since names of parts are compared and split at "/".
    ReplaceBackslashes();
    types_part_ = GetXmlPart(TypesName);
    const XML::Node* root = types_part_ ? types_part_->GetXmlDocument()->GetRoot() : nullptr;
    if (!root) ThrowError(Error::InvalidFormat);
    for (const XML::Node* child = root->GetFirstChild(); child; child = child->GetNextSibling()) {
        const bool is_default = child->GetLocalName() == u"Default";
        // A PartName "/word/document.xml" is stored as "word/document.xml", the form that
        // DropSlash gives to lookups; an extension is stored as it stands. Any element other than
        // Default is read as one for a single part.
        const std::string key = ToUtf8(child->GetAttributeValue(is_default ? u"Extension" : u"PartName"));
        const std::string type = ToUtf8(child->GetAttributeValue(u"ContentType"));
        // A part without a type is still there.
        if (key.empty() || type.empty()) continue;
        (is_default ? default_types_ : types_)[is_default ? key : key.substr(1)] = type;
    }
}

void Package::Save(StreamPtr& stream)
{
    // Archive::Save writes entries, and edits of XML documents reach those only through this call.
    FlushParts();
    if (!stream) {
        Archive::Save(stream);
    } else {
        stream->Rewind();
        Archive::Save(stream);
        // Cuts off what is left of longer contents: if the stream held 900 bytes and 700 were
        // written, it ends at 700.
        stream->SetSize(stream->GetPosition());
    }
    // From here the next change fires the event again.
    is_modified_ = false;
}

void Package::FlushParts()
{
    if (!needs_flush_) return;
    // Must run before the loop. Rebuilding the list changes its document, whose notice puts the
    // types part into changed_parts_, and the loop then writes it like the others.
    WriteTypes();
    for (const auto& [name, part] : changed_parts_) part->WriteBack();
    changed_parts_.clear();
    // Cleared last, because the rebuilt list sets it again by way of MarkModified.
    needs_flush_ = false;
}

void Package::FlushPart(Part& part, bool force)
{
    if (!part.IsXml() || (!part.IsModified() && !force)) return;
    static_cast<XmlPart&>(part).WriteBack();
    // needs_flush_ stays as it is, so the list of types still waits for FlushParts.
    changed_parts_.erase(part.GetName());
}

void Package::MarkPartModified(XmlPart& part)
{
    // The entry holds a reference: an edited part lives until it is written back, even if its user
    // lets go of it.
    changed_parts_.insert_or_assign(part.GetName(), ISmartPtr<XmlPart>(&part));
    MarkModified();
}

// Types

XmlPart& Package::GetTypesPart()
{
    if (types_part_) return *types_part_;
    types_part_ = CreateXmlPart(TypesName);
    types_part_->GetXmlDocument()->GetRoot(u"Types")->SetAttribute(u"xmlns", TypesNamespace);
    return *types_part_;
}

void Package::WriteTypes()
{
    // The list comes from Load or from the first SetContentType. A package that had neither can't
    // be flushed.
    if (!types_part_) ThrowError(Error::InvalidFormat);
    XML::Node& root = *types_part_->GetXmlDocument()->GetRoot();
    // The maps are the source here, so whatever else the element held is dropped.
    root.ClearChildren();
    const auto write = [&](const TypeMap& types, std::u16string_view element, std::u16string_view key,
                           std::u16string_view prefix) {
        for (const auto& [name, type] : types) {
            XML::Node& child = *root.AddChild(element);
            child.SetAttribute(key, std::u16string(prefix) + FromUtf8(name));
            child.SetAttribute(u"ContentType", FromUtf8(type));
        }
    };
    write(default_types_, u"Default", u"Extension", u"");
    write(types_, u"Override", u"PartName", u"/");
}

std::optional<std::string> Package::GetContentType(std::string_view name) const
{
    name = DropSlash(name);
    // A type of the part's own goes before the default for its extension.
    if (const auto found = types_.find(name); found != types_.end()) return found->second;
    const auto found = default_types_.find(GetExtension(name));
    return found == default_types_.end() ? std::nullopt : std::optional(found->second);
}

void Package::SetContentType(std::string_view key, std::string_view type, bool is_default)
{
    // Called for its effect: the list must exist by the time WriteTypes runs.
    GetTypesPart();
    (is_default ? default_types_ : types_)[std::string(is_default ? key : DropSlash(key))] = type;
    MarkModified();
}

void Package::SetPartType(std::string_view name, std::string_view type)
{
    name = DropSlash(name);
    if (GetContentType(name) == type) return;
    const std::string_view extension = GetExtension(name);
    // The first "media/a.png" makes its type the default for "png"; a later PNG part with a
    // different type gets an entry of its own. A part that has its own entry keeps to it, as that
    // would hide a new default.
    const bool is_free = !extension.empty() && !types_.contains(name) && !default_types_.contains(extension);
    SetContentType(is_free ? extension : name, type, is_free);
}

/// The list of types itself is read before any type is known.
bool Package::IsXmlName(std::string_view name) const
{
    // The ending covers both "application/xml" and types in "+xml". A part without a type doesn't
    // count as XML, which is why OpenXmlPart exists.
    const std::optional<std::string> type = GetContentType(name);
    return type ? type->ends_with("xml") : name == TypesName;
}

// Parts

std::vector<ZIP::Archive::Entry*> Package::FindPieces(const std::string& name)
{
    // A whole entry wins. Otherwise "a.xml/[0].piece", "a.xml/[1].piece" and
    // "a.xml/[2].last.piece" are found in this order; the first missing number ends the search,
    // and only that number is tried as the last piece.
    if (Entry* entry = FindEntry(name)) return {entry};
    std::vector<Entry*> pieces;
    while (Entry* piece = FindEntry(GetPieceName(name, pieces.size(), false))) pieces.push_back(piece);
    if (pieces.empty()) return pieces;
    if (Entry* last = FindEntry(GetPieceName(name, pieces.size(), true))) pieces.push_back(last);
    return pieces;
}

bool Package::PartExists(std::string_view name)
{
    return !FindPieces(std::string(DropSlash(name))).empty();
}

std::string Package::CheckNewName(std::string_view name)
{
    name = DropSlash(name);
    // Refuses "", "a.", "a/", "a//b" and "a./b", and "../b" as well because it contains "./". One
    // slash in front is already gone.
    const bool is_good = !name.empty() && name.front() != '/' && name.back() != '.' && name.back() != '/' &&
                         name.find("//") == name.npos && name.find("./") == name.npos;
    if (!is_good || PartExists(name)) ThrowError(Error::InvalidParam);
    return std::string(name);
}

ISmartPtr<Part> Package::CreatePart(std::string_view name, const StreamPtr& data, bool compress)
{
    if (!data) ThrowError(Error::InvalidParam);
    const std::string own = CheckNewName(name);
    Entry& entry = GetEntry(own, true);
    entry.SetData(data, compress);
    MarkModified();
    // Not entered in living_parts_: each GetPart for a part that isn't XML makes a new object. The
    // type is left to the caller, see SetPartType.
    return MakeRef<Part>(*this, own, std::vector{&entry});
}

ISmartPtr<XmlPart> Package::CreateXmlPart(std::string_view name)
{
    const std::string own = CheckNewName(name);
    // Goes straight into the map. SetContentType would call GetTypesPart, which may be waiting for
    // this very part. A type already given for "xml" stays.
    default_types_.try_emplace("xml", "application/xml");
    const ISmartPtr<XmlPart> part = MakeRef<XmlPart>(*this, own, std::vector{&GetEntry(own, true)});
    // A plain pointer that keeps nothing alive; the part's destructor takes it out again.
    living_parts_[own] = part.Get();
    MarkPartModified(*part);
    return part;
}

ISmartPtr<XmlPart> Package::GetXmlPart(std::string_view name)
{
    const ISmartPtr<Part> part = GetPart(name);
    return part && part->IsXml() ? ISmartPtr<XmlPart>(static_cast<XmlPart*>(part.Get())) : nullptr;
}

ISmartPtr<XmlPart> Package::OpenXmlPart(std::string_view name)
{
    if (const ISmartPtr<XmlPart> part = GetXmlPart(name)) return part;
    std::string own(DropSlash(name));
    std::vector<Entry*> pieces = FindPieces(own);
    if (pieces.empty()) return nullptr;
    const ISmartPtr<XmlPart> part = MakeRef<XmlPart>(*this, own, std::move(pieces));
    // While somebody holds the part, GetPart finds it here before it asks for a type, and so
    // treats it as XML too.
    living_parts_[own] = part.Get();
    return part;
}

ISmartPtr<Part> Package::GetPart(std::string_view name)
{
    name = DropSlash(name);
    if (const auto found = living_parts_.find(name); found != living_parts_.end())
        return ISmartPtr<Part>(found->second);
    std::string own(name);
    std::vector<Entry*> pieces = FindPieces(own);
    if (pieces.empty()) return nullptr;
    if (!IsXmlName(name)) return MakeRef<Part>(*this, std::move(own), std::move(pieces));
    const ISmartPtr<XmlPart> part = MakeRef<XmlPart>(*this, own, std::move(pieces));
    living_parts_[own] = part.Get();
    return part;
}

void Package::DeletePart(std::string_view name, bool with_relationships)
{
    const std::string own(DropSlash(name));
    const ISmartPtr<Part> part = GetPart(own);
    if (!part) ThrowError(Error::InvalidParam);
    // The inner call passes false, so this goes one level deep: relationships of relationships
    // aren't looked for.
    if (with_relationships && !own.ends_with(".rels"))
        if (const std::string relationships = GetRelsPartName(own); PartExists(relationships))
            DeletePart(relationships, false);
    for (const Entry* piece : part->pieces_) RemoveEntry(piece->GetName());
    // No pieces is the sign of a removed part. OnModified then ignores further edits, and
    // WriteBack throws.
    part->pieces_.clear();
    // Who still holds it has a part of nothing; the name is free for another.
    living_parts_.erase(own);
    // Otherwise the next FlushParts would call WriteBack on a part without pieces and fail.
    changed_parts_.erase(own);
    MarkModified();
}

void Package::EnumParts(const std::function<bool(const std::string&)>& use) const
{
    constexpr std::string_view first_piece = "/[0].piece";
    std::string in_pieces;
    EnumEntries([&](const std::string& name) {
        // Relies on the sorted order, in which pieces of one part stand together.
        // "a.xml/[0].piece" is reported as "a.xml", and the names after it that start with
        // "a.xml/[" are passed over.
        if (!in_pieces.empty() && name.starts_with(in_pieces + "/[")) return true;
        in_pieces.clear();
        if (name.size() <= first_piece.size() || !name.ends_with(first_piece)) return use(name);
        in_pieces = name.substr(0, name.size() - first_piece.size());
        return use(in_pieces);
    });
}

std::optional<std::string> Package::MakeUniquePartName(std::string_view pattern)
{
    const std::size_t place = pattern.find('#');
    if (place == pattern.npos) return std::nullopt;
    for (;;) {
        // "image#.png" is tried as "imageX000.png", then "imageX001.png"; after 999 the number
        // simply grows longer. The counter serves all patterns and moves on with each try, so two
        // calls in a row differ even if no part was created between them.
        std::string number = std::to_string(name_counter_++);
        if (number.size() < 3) number.insert(0, 3 - number.size(), '0');
        std::string name(pattern);
        name.replace(place, 1, "X" + number);
        if (!PartExists(name)) return name;
    }
}

// Relationships

ISmartPtr<RelsPart> Package::GetRelsPart(std::string_view source, bool create)
{
    return GetRelsPartByName(GetRelsPartName(DropSlash(source)), create);
}

ISmartPtr<RelsPart> Package::GetRelsPartByName(std::string_view name, bool create)
{
    if (const ISmartPtr<XmlPart> part = GetXmlPart(name)) return MakeRef<RelsPart>(part);
    if (!create) return nullptr;
    // Without this type a relationships part that nobody holds any more would not count as XML,
    // and GetXmlPart would answer null for it.
    if (!default_types_.contains("rels"))
        SetContentType("rels", "application/vnd.openxmlformats-package.relationships+xml", true);
    return MakeRef<RelsPart>(CreateXmlPart(name));
}

} // namespace QV::OPC
