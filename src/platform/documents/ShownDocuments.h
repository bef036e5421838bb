// Documents that show pages of others: layouts, selections, sequences.
#pragma once

#include "platform/documents/Document.h"

#include <vector>

namespace QV {

class IShowsDocuments {
public:
    virtual std::vector<ISmartPtr<IBaseDocument>> ListShownDocuments() const = 0;

protected:
    ~IShowsDocuments() = default;
};

/// Whether `document` is `outer`, or is shown by it, by what that shows, and so on. Asked before a document takes
/// another one: what shows itself has no end.
bool IsShownIn(const IBaseDocument& document, IBaseDocument& outer);

} // namespace QV
