// The document that a host gets of any office format.
#pragma once

#include "content/documents/LaidOutDocument.h"
#include "platform/Kinds.h"

namespace QV::OOXML {

class CBaseDocument final : public CLaidOutDocument<ISimpleDocument> {
public:
    std::uint32_t GetKind() const override { return KindOOXMLDocument; }
};

} // namespace QV::OOXML
