// Writes the objects of a save, each for itself or many together in one compressed stream.
#pragma once

#include "pdf/core/SaveWalker.h"
#include "pdf/core/StreamWriter.h"

namespace QV::PDF {

/// Fills in the place of each object as it goes. Places count from the file's header, whatever stands in front of it.
class CObjectWriter {
public:
    CObjectWriter(IStreamWriter& output, CSaveWalker& objects, std::uint64_t base_offset)
        : output_(output),
          objects_(objects),
          base_offset_(base_offset)
    {}

    void WriteAll();
    /// Streams, the catalog, the dictionary that is being signed, and what an older file has under a generation stand
    /// for themselves; the rest goes into object streams.
    void WriteAllCompressed(IObject& catalog);
    void WriteObject(SaveObjectEntry& saved);

private:
    class CObjectStream;

    bool MustStandAlone(IObject& object, IObject& catalog) const;

    IStreamWriter& output_;
    CSaveWalker& objects_;
    std::uint64_t base_offset_;
};

} // namespace QV::PDF
