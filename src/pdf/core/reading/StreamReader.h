// Reads PDF syntax and builds objects from it.
#pragma once

#include "base/Guards.h"
#include "pdf/core/Limits.h"
#include "pdf/core/objects/ObjectStorage.h"
#include "pdf/core/reading/Lexer.h"

namespace QV::PDF {

class ICryptoFilter;

/// Whether an error speaks of the file: what stands beside the damage may be whole. What the machine failed to do, and
/// a password that is missing, must reach the host. An object that counted as lost then would be missing from the next
/// save.
inline bool IsDamage(const CException& error)
{
    return error.GetCode() >= Error::Library && error.GetCode() != Error::System &&
           error.GetCode() != Error::DocSecurity;
}

/// Tolerates what real files get wrong (stream lengths, missing "endobj", keywords glued to what follows) and raises
/// 0x4005 for everything else; the position is undefined then.
class CStreamReader : public CLexer {
public:
    CStreamReader(const StreamPtr& stream, CObjectStorage& storage, std::uint64_t position = 0)
        : CLexer(stream, position),
          storage_(storage)
    {}

    /// Where the "%" of the header stands: the file counts its offsets from there.
    void SetBaseOffset(std::uint64_t offset) { base_offset_ = offset; }
    std::uint64_t GetBaseOffset() const { return base_offset_; }
    /// Deciphers all strings from now on, and marks streams as enciphered. Null: the file is a plain one.
    void SetDecryptor(ICryptoFilter* decryptor)
    {
        decryptor_ = decryptor;
        marks_streams_ = decryptor != nullptr;
    }

    /// Null at the "]" of an enclosing array, which stays unread.
    IObject* ParseObject();
    /// Number, generation, "obj" and the object. "endobj" is left alone.
    IObject* ReadIndirectObject(std::uint32_t& number, std::uint32_t& generation);
    /// The object at an offset of the file. Null, and a line in the log, for what can't be read or has other numbers
    /// than those expected (if any).
    IObject* ReadObjectAt(std::uint64_t offset, std::uint32_t number, std::uint32_t generation,
                          std::uint32_t* found_number = nullptr);
    /// Objects have been read over and over because they don't end where others begin. Whoever knows the next object's
    /// place should set it as the end then.
    bool ReadsInVain() const { return bytes_read_ / Limits::RepeatedScanFactor > GetStreamSize(); }

    CObjectStorage& GetStorage() const { return storage_; }

protected:
    /// For an object that the file has under a number of its own.
    void GiveNumber(IObject& object, std::uint32_t number);
    /// Each object that is made takes one from now on.
    void SetObjectBudget(CStepBudget& objects) { object_budget_ = &objects; }

private:
    friend class CForgivingReader;

    bool HasSpoiltStart();
    IObject* ReadObjectBody(std::uint32_t number, std::uint32_t generation);
    IObject* ParseNumberOrReference();
    IObject* ParseLiteralString();
    IObject* ParseString(std::string_view bytes);
    IObject* ParseArray();
    IObject* ParseDictionaryOrStream();
    IObject* ParseEntry();
    bool SkipBrokenEntry(std::uint64_t start);
    bool MayForgive(std::uint64_t start);
    /// One of these follows. The position stays.
    bool IsAt(std::initializer_list<std::string_view> keywords);
    /// Null when only a dictionary ends here. Else the entries get the right length, and are still to be set.
    IStreamObject* ParseStream(IDictEntries& entries);
    std::uint64_t FindStreamEnd(std::uint64_t start);
    std::uint64_t FindCutOffEnd(std::uint64_t start);
    bool IsEndOfStreamData(std::uint64_t keyword_position);
    void NoteEmbeddedFiles(IObject* value);

    CObjectStorage& storage_;
    /// Of the dictionaries that are being read, the innermost one last.
    std::vector<IDictEntries::Entry> entries_;
    std::uint64_t base_offset_ = 0;
    ICryptoFilter* decryptor_ = nullptr;
    bool marks_streams_ = false;
    CStepBudget* forgiving_ = nullptr;
    CStepBudget* object_budget_ = nullptr;
    /// Of all objects that were asked for.
    std::uint64_t bytes_read_ = 0;
    std::uint32_t number_ = 0;
    std::uint32_t generation_ = 0;
    std::uint32_t depth_ = 0;
    /// No "endstream" stands behind this position; later searches need not look again.
    std::uint64_t no_stream_end_from_ = ~std::uint64_t(0);
};

/// While one lives, the reader's file ends at that position.
class CNearerEnd {
public:
    CNearerEnd(CStreamReader& reader, std::uint64_t end) : reader_(reader), outer_(reader.GetEnd())
    {
        reader_.SetEnd(end);
    }
    ~CNearerEnd() { reader_.SetEnd(outer_); }
    CNearerEnd(const CNearerEnd&) = delete;
    CNearerEnd& operator=(const CNearerEnd&) = delete;

private:
    CStreamReader& reader_;
    std::uint64_t outer_;
};

/// While one lives, the reader drops what it can't read from a dictionary, not the whole object: for damaged files. It
/// may read so many bytes in vain.
class CForgivingReader {
public:
    CForgivingReader(CStreamReader& reader, std::uint64_t bytes)
        : reader_(reader),
          outer_(reader.forgiving_),
          budget_(bytes)
    {
        reader_.forgiving_ = &budget_;
        // It takes other things for an end.
        reader_.no_stream_end_from_ = ~std::uint64_t(0);
    }
    ~CForgivingReader() { reader_.forgiving_ = outer_; }
    std::uint64_t GetLeft() const { return budget_.GetLeft(); }
    CForgivingReader(const CForgivingReader&) = delete;
    CForgivingReader& operator=(const CForgivingReader&) = delete;

private:
    CStreamReader& reader_;
    CStepBudget* outer_;
    CStepBudget budget_;
};

} // namespace QV::PDF
