// What annotations and others attach or name, beside the document's own list of files.
#pragma once

#include "base/Guards.h"
#include "pdf/core/document/PDFAContext.h"

#include <vector>

namespace QV::PDF {

class IDictionary;

/// The standard has rules for each file by itself, and wants all of them listed: they are gathered first.
class CFilesToPDFA {
public:
    CFilesToPDFA(IDictionary& catalog, IPDFAContext& context) : catalog_(catalog), context_(context) {}

    /// Any dictionary of the document: notes files, and lists of them.
    void Add(IDictionary& dictionary);
    void Convert();

private:
    void Convert(IDictionary& file);
    bool CompleteData(IDictionary& file) const;
    bool Associate(IDictionary& file);

    IDictionary& catalog_;
    IPDFAContext& context_;
    std::vector<IDictionary*> files_;
    /// Those that some "AF" lists.
    CVisitedSet<const IObject*> associated_;
};

} // namespace QV::PDF
