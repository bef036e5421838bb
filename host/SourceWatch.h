// What commands leave out of the documents that they read.
#pragma once

#include "pdf/core/DocumentEx.h"

#include <string>

namespace Host {

/// Pages are cut off for their cost while they are used, whatever for, and objects are repaired when they are read. So
/// that no command has to think of it, one of these lives while a command runs, and holds the document that was opened
/// last: commands read one after the other.
class CSourceWatch {
public:
    CSourceWatch();
    ~CSourceWatch();
    CSourceWatch(const CSourceWatch&) = delete;
    CSourceWatch& operator=(const CSourceWatch&) = delete;

    // Both do nothing where no command runs.

    /// The document before it is asked a last time.
    static void Begin(const QV::ISmartPtr<QV::IBaseDocument>& document, const std::string& file);
    /// What was left out or repaired so far is told.
    static void Ask();

private:
    QV::ISmartPtr<QV::IBaseDocument> document_;
    std::string file_;
    /// Null unless it is a PDF document of which no damage was told yet.
    QV::PDF::IDocumentEx* undamaged_ = nullptr;
};

} // namespace Host
