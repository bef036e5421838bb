// What has been copied, as each content of a document sees it.
#pragma once

#include "content/Objects.h"

namespace QV::Content {

class CRichCollection;
class CRichContent;

/// The entries stand in a content of their own, which belongs to the document or to what holds converted pages.
class CRichClipboard final : public IRichClipboard {
public:
    explicit CRichClipboard(CRichContent& content) : content_(content) {}

    std::uint32_t GetCount() override;
    IRichObject& GetItem(std::uint32_t index) override;
    IRichObject& Add(std::uint32_t index, IRichObject& object) override;
    void Remove(std::uint32_t index) override;
    void Clear() override;

private:
    /// Code 0x4008 when the content has no document any more.
    CRichCollection& GetEntries() const;

    CRichContent& content_;
};

} // namespace QV::Content
