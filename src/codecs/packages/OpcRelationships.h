// What a part, or a whole package, leads to.
#pragma once

#include "codecs/packages/OpcPackage.h"

namespace QV::OPC {

/// The relationships that start from one part. Types compare exactly, Ids and targets without regard to the case of A
/// to Z. The first one that fits counts; an empty answer means that there is none. Code 0x4008 once the package is
/// gone.
class RelsPart final : public CRefCounter<IRefObject> {
public:
    explicit RelsPart(ISmartPtr<XmlPart> part);

    const std::string& GetName() const { return part_->GetName(); }
    XML::DocumentPtr GetXmlDocument() const { return part_->GetXmlDocument(); }
    std::uint32_t GetCount() const { return GetRoot().GetChildCount(); }

    /// As they are written.
    std::u16string GetTargetByType(std::u16string_view type) const;
    std::u16string GetTargetById(std::u16string_view id) const;
    /// The name of the part that is meant; empty for a target outside of the package.
    std::string GetPartByType(std::u16string_view type) const;
    std::string GetPartById(std::u16string_view id) const;

    /// All parts that they lead to, in their order; those of one type alone when it is given.
    std::vector<std::string> ListParts(std::u16string_view type = {}) const;

    /// Answers the Id. What is there already stays as it is.
    std::u16string AddRelationship(std::u16string_view target, std::u16string_view type);
    /// Gives the relationship of that type another target, or makes it.
    void SetRelationship(std::u16string_view type, std::u16string_view target);
    void RemoveByTarget(std::u16string_view target);
    void RemoveByType(std::u16string_view type);
    /// All that lead to the part, however their targets are written.
    void RemoveByPart(std::string_view part);
    void ReplaceType(std::u16string_view old_type, std::u16string_view new_type);
    /// Drops them all.
    XML::DocumentPtr ResetDocument();

    /// Writes them into the archive at once.
    void Commit(bool compact);

private:
    XML::Node& GetRoot() const { return *part_->GetXmlDocument()->GetRoot(); }
    /// Fits the document as it is now. Hold it while you change that: the first change takes it away from the part.
    std::shared_ptr<RelationshipIndex> GetIndex() const;
    std::string ResolveTarget(const XML::Node* relationship) const;
    std::u16string AddElement(std::u16string_view type, std::u16string_view target);

    ISmartPtr<XmlPart> part_;
    std::uint32_t next_id_ = 1;
};

/// The part that a reference means, seen from a folder that ends with "/". ".." ends at the root, "%20" may stand for a
/// blank, and what follows "#" doesn't count. Without "/" in front; whether there is such a part is another question.
std::string ResolvePartName(Package& package, std::string_view folder, std::string_view reference);

} // namespace QV::OPC
