// Reads drawings of CAD programs.
#pragma once

#include "import/vector/dxf/Entities.h"

#include <functional>
#include <set>

namespace QV::DXF {

/// Hands out entity after entity, in the order of the file. Blocks, classes and objects are passed over.
class CDXFReader {
public:
    using OnEntity = std::function<void(const SEntity& entity)>;

    /// See `CGroupReader`.
    CDXFReader(const StreamPtr& source, OnEntity on_entity) : groups_(source), on_entity_(std::move(on_entity)) {}

    /// Code 0x4005 for files that are malformed or cut off. What came before was handed out.
    void Read();

    /// As far as they have been read.
    const SHeader& GetHeader() const { return header_; }
    const STables& GetTables() const { return tables_; }
    /// Whether anything was drawn in the CAD program, known here or not.
    bool HasEntities() const { return has_entities_; }
    /// Kinds of entities that are not handed out.
    const std::set<std::string, std::less<>>& GetUnknownNames() const { return unknown_names_; }

private:
    void ReadSection();
    void ReadEntities();
    void SkipSection();

    CGroupReader groups_;
    OnEntity on_entity_;
    SHeader header_;
    STables tables_;
    bool has_entities_ = false;
    std::set<std::string, std::less<>> unknown_names_;
};

} // namespace QV::DXF
