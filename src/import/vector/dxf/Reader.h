// Reads drawings of CAD programs.
#pragma once

#include "import/vector/dxf/Entities.h"

#include <functional>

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

private:
    void ReadSection();
    void ReadEntities();
    void SkipSection();

    CGroupReader groups_;
    OnEntity on_entity_;
    SHeader header_;
    STables tables_;
};

} // namespace QV::DXF
