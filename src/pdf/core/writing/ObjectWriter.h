// Writes the objects of a save, each for itself or many together in one compressed stream.
#pragma once

#include "pdf/core/writing/SaveWalker.h"
#include "pdf/core/writing/StreamWriter.h"

namespace QV::PDF {

/// Objects that stand together in one compressed stream.
class CObjectStreamWriter {
public:
    /// So that an index fits into a byte.
    static constexpr std::uint32_t Capacity = 255;

    /// `number` is that of the stream. `generations` as for `IStreamWriter`.
    CObjectStreamWriter(std::uint32_t number, IXrefHelper* generations)
        : number_(number),
          text_(CreateMemoryStream()),
          writer_(text_, generations)
    {}

    bool IsFull() const { return count_ == Capacity; }
    void Add(SaveObjectEntry& saved);
    /// Gives the stream its data and entries. That is no edit of the document.
    void Finish(IStreamObject& stream);

private:
    std::uint32_t number_;
    std::uint32_t count_ = 0;
    std::string header_;
    StreamPtr text_;
    IStreamWriter writer_;
};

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
    bool MustStandAlone(IObject& object, IObject& catalog) const;

    IStreamWriter& output_;
    CSaveWalker& objects_;
    std::uint64_t base_offset_;
};

} // namespace QV::PDF
