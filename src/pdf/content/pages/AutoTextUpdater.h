// Texts in content that name a page number or the document's title, such as those of headers and stamps.
#pragma once

#include "base/Guards.h"
#include "pdf/content/operators/ContentStream.h"
#include "pdf/core/objects/Containers.h"
#include "platform/text/AutoText.h"

namespace QV::PDF::Content {

/// They stand in marked content "qvautotext", whose property list has the pattern of the text.
class CAutoTextUpdater {
public:
    /// One for a trial changes nothing, and only answers what it would do.
    CAutoTextUpdater(QV::Content::IAutoText& source, std::uint32_t page, bool is_trial = false)
        : source_(source),
          page_(page),
          is_trial_(is_trial)
    {}

    /// Gives them their present values, those in forms too. `owner` has the resources, or borrows those given. True
    /// when the content was changed; it is not marked. What can't be read to its end stays as it is.
    bool Update(const ISmartPtr<CContentStream>& content, IDictionary& owner, IDictionary* resources);
    const std::unordered_set<IStreamObject*>& GetChangedForms() const { return changed_forms_; }

private:
    friend class CAutoTextWalk;
    void UpdateForm(IStreamObject& form, IDictionary* resources);

    QV::Content::IAutoText& source_;
    std::uint32_t page_;
    bool is_trial_;
    std::unordered_set<IStreamObject*> changed_forms_;
    /// Each content once, however often it is drawn.
    CVisitedSet<const IDictionary*> visited_;
    std::uint32_t depth_ = 0;
};

} // namespace QV::PDF::Content
