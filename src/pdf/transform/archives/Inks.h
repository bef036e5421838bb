// The spot colours of a document, as archives want them.
#pragma once

#include "pdf/core/objects/Containers.h"

#include <map>
#include <string>
#include <vector>

namespace QV::PDF {

/// Archives want the names of inks in UTF-8. False when they are.
bool MendInkNames(IArray& space);

/// Gets all colour spaces of a document first.
class CInks {
public:
    /// Others than "Separation" and "DeviceN" are passed over.
    void Add(IArray& space);
    /// Whether each ink looks the same wherever it is named. Every placed page brings its own copy, and equal ones are
    /// one.
    bool AreConsistent() const;
    /// Where several inks are mixed, each has to be described for itself: by the document's own description, or by what
    /// the mixture shows of it alone. False when all of them were already.
    bool DescribeMixed();

private:
    bool DescribeMixed(IArray& space);
    IArray* MakeSeparation(IArray& space, std::uint32_t ink) const;

    std::map<std::string, std::vector<IArray*>, std::less<>> single_;
    std::vector<IArray*> mixed_;
};

} // namespace QV::PDF
