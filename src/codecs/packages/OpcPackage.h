// Packages of office documents and of XPS: a ZIP archive of parts, each with a type, and relationships between them.
//
// Names of parts are UTF-8 and compare without regard to the case of A to Z; a "/" in front is dropped. XML parts are
// edited as documents and written back with the package.
#pragma once

#include "base/LifeMark.h"
#include "codecs/packages/ZipArchive.h"
#include "platform/documents/Document.h"
#include "platform/xml/XmlDocument.h"

#include <optional>

namespace QV::OPC {

class Package;
class RelsPart;
class RelationshipIndex;

/// One part. Code 0x4008 for one whose package is gone.
class Part : public CRefCounter<IRefObject> {
public:
    Part(Package& package, std::string name, std::vector<ZIP::Archive::Entry*> pieces);

    const std::string& GetName() const { return name_; }
    /// Up to its last "/"; "/" for a part at the root.
    std::string GetFolder() const;
    virtual bool IsXml() const { return false; }
    virtual bool IsModified() const { return false; }
    std::optional<std::string> GetContentType() const;
    /// What the part says now, at the start of a stream of its own. Code 0x4005 for pieces of more than 2 GiB together.
    virtual StreamPtr ReadData() const;
    /// The bytes of that, as its archive states them.
    std::uint64_t GetSize() const;
    /// The same, unpacked only as far as it is read.
    virtual StreamPtr OpenStream() const;
    /// Takes the part out of the package; `with_relationships` those that start from it, too. Nothing happens to one
    /// that is out already.
    void Remove(bool with_relationships);
    /// Null when there is none and `create` isn't set, and for a part that holds relationships itself.
    ISmartPtr<RelsPart> GetRelsPart(bool create);

protected:
    friend class Package;

    Package& GetPackage() const
    {
        mark_->Check();
        return package_;
    }

    ISmartPtr<CLifeMark> mark_;
    Package& package_;
    std::string name_;
    /// Some packages store a part in several entries.
    std::vector<ZIP::Archive::Entry*> pieces_;
};

class XmlPart final : public Part, private XML::INotifyMod {
public:
    using Part::Part;
    ~XmlPart() override;

    bool IsXml() const override { return true; }
    bool IsModified() const override { return document_ && document_->IsModified(); }
    StreamPtr ReadData() const override;
    StreamPtr OpenStream() const override;

    /// The same each time; hold the part while you change it. The options (see `XML::LoadOption`) count for the first
    /// call. A new part gets a document with a declaration alone.
    ///
    /// With `root_only` a part that nobody has opened yet is read no further than its root's attributes. That document
    /// is for a look: the part keeps neither it nor changes of it.
    XML::DocumentPtr GetXmlDocument(bool root_only = false, std::uint8_t options = 0);
    /// Before it is opened, for one that takes more to keep than others of its package. See `Entry::TakeText`.
    void TakeText(std::uint32_t weight) const;
    /// A new document with the old one's declaration and root, but nothing in it.
    XML::DocumentPtr ResetDocument();
    /// Takes a finished document in exchange, and answers the old one. Code 0x4007 for none.
    XML::DocumentPtr ExchangeDocument(const XML::DocumentPtr& document);
    /// Without line ends and tabs when it is written.
    void SetCompact(bool compact);
    /// Code 0x4008 for a part without a document, or one that was removed.
    void WriteBack();

private:
    friend class RelsPart;

    void OnModified(bool modified) override;
    void MarkDocumentModified();
    /// Neither the part nor its document has anything to keep.
    bool IsBlank() const;

    XML::DocumentPtr document_;
    /// Shared by all who hold the relationships that are written here.
    std::shared_ptr<RelationshipIndex> relationships_;
    bool is_compact_ = false;
};

class Package : public ZIP::Archive {
public:
    Package();
    ~Package() override;

    /// Once. Code 0x4005 for what is no such package.
    virtual void Load(const StreamPtr& stream);
    /// Replaces all that the stream holds. It may be the one that the package was loaded from.
    void Save(StreamPtr& stream) override;
    bool IsModified() const { return is_modified_; }
    /// Hears of the first change since the package was loaded or saved.
    void SetEventSink(IBaseDocEvents* sink) { events_ = sink; }
    /// Its number rises with each change after `FlushParts`.
    CLifeMark& GetLifeMark() const { return *mark_; }

    // Code 0x4007 for a name that is taken, or none that parts may have.
    ISmartPtr<Part> CreatePart(std::string_view name, const StreamPtr& data, bool compress);
    ISmartPtr<XmlPart> CreateXmlPart(std::string_view name);
    /// Null when there is none. XML parts are the same object as long as somebody holds it.
    ISmartPtr<Part> GetPart(std::string_view name);
    ISmartPtr<XmlPart> GetXmlPart(std::string_view name);
    /// The same for a part that must be XML, whatever type it has: some packages forget to say.
    ISmartPtr<XmlPart> OpenXmlPart(std::string_view name);
    bool PartExists(std::string_view name);
    void DeletePart(std::string_view name, bool with_relationships = true);
    /// Sorted by name, until the answer is false.
    void EnumParts(const std::function<bool(const std::string& name)>& use) const;
    /// Puts a number in the place of the "#" in a pattern, so that the name is free; nothing without a "#".
    std::optional<std::string> MakeUniquePartName(std::string_view pattern);

    std::optional<std::string> GetContentType(std::string_view name) const;
    /// For one part, or as the default for an extension.
    void SetContentType(std::string_view key, std::string_view type, bool is_default);
    /// For one part, in the shortest way that leaves the types of others alone.
    void SetPartType(std::string_view name, std::string_view type);

    /// Relationships that start from a part; from the package without a name. Null when there are none and `create`
    /// isn't set.
    ISmartPtr<RelsPart> GetRelsPart(std::string_view source, bool create);
    ISmartPtr<RelsPart> GetRelsPartByName(std::string_view name, bool create);

    /// Brings all changes into the archive: the very bytes that the next save writes.
    void FlushParts();
    /// The same for one part; with `force` though it is unchanged.
    void FlushPart(Part& part, bool force);
    void MarkPartModified(XmlPart& part);
    /// See `Entry::TakeText`.
    void SetTextWeight(std::uint32_t weight) { text_weight_ = weight; }

private:
    friend class Part;
    friend class XmlPart;
    using TypeMap = std::map<std::string, std::string, ZIP::NameOrder>;

    bool IsXmlName(std::string_view name) const;
    std::string CheckNewName(std::string_view name);
    std::vector<Entry*> FindPieces(const std::string& name);
    XmlPart& GetTypesPart();
    void WriteTypes();
    void MarkModified();

    ISmartPtr<CLifeMark> mark_ = MakeRef<CLifeMark>();
    ISmartPtr<XmlPart> types_part_;
    TypeMap default_types_;
    TypeMap types_;
    /// Changed since they were written back.
    std::map<std::string, ISmartPtr<XmlPart>, ZIP::NameOrder> changed_parts_;
    /// Those that somebody holds.
    std::map<std::string, XmlPart*, ZIP::NameOrder> living_parts_;
    IBaseDocEvents* events_ = nullptr;
    std::uint32_t name_counter_ = 0;
    std::uint32_t text_weight_ = 1;
    bool is_modified_ = false;
    bool needs_flush_ = false;
};

/// "_rels/document.xml.rels" in the folder of "document.xml".
std::string GetRelsPartName(std::string_view source);

} // namespace QV::OPC
