// What documents say of themselves, wherever their format keeps it.
#pragma once

#include <string>

namespace QV {

enum class DocumentText { Title, Subject, Author };

/// For those who show a document of any format, such as sheets with a header.
class IHasDocumentTexts {
public:
    /// Empty for what the document doesn't say.
    virtual std::u16string GetDocumentText(DocumentText text) = 0;

protected:
    ~IHasDocumentTexts() = default;
};

} // namespace QV
