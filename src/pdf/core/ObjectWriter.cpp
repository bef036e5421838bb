/*
 * Puts the objects gathered for a save into the output and notes in each entry where its object
 * went, so that the cross-reference section can later be built from the same entries. One way
 * gives every object its own "obj" frame; the other packs what it may into object streams and
 * writes the rest directly. Finished object streams join the same list of saved objects and pass
 * through WriteObject like the others.
 */
#include "pdf/core/ObjectWriter.h"

#include "codecs/FlateFilter.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/PendingSignature.h"
#include "platform/Log.h"

namespace QV::PDF {

void CObjectWriter::WriteObject(SaveObjectEntry& saved)
{
    output_.WriteChar('\n');
    saved.entry.kind = XRefKind::InUse;
    // Taken behind the line feed, so it is the place of the object number itself: with the file's
    // header at 10 and the output now at 510, it is 500.
    saved.entry.place = output_.GetPosition() - base_offset_;
    saved.entry.generation = std::uint16_t(output_.GetGeneration(saved.entry.object));
    output_.Glue();
    output_.BeginObject(saved.number, saved.entry.generation);
    output_.WriteChar('\n');
    output_.Glue();
    saved.entry.object->Serialize(output_);
    output_.WriteBytes("\nendobj");
}

void CObjectWriter::WriteAll()
{
    for (SaveObjectEntry& saved : objects_.GetObjects()) WriteObject(saved);
    Log::WriteLine(3, objects_.GetObjects().size(), " indirect objects successfully saved.");
}

/// One stream of up to 255 objects, so that an index fits into a byte.
class CObjectWriter::CObjectStream {
public:
    static constexpr std::uint32_t Capacity = 255;

    CObjectStream(IObject& sample, IStreamWriter& output, std::uint32_t number)
        : storage_(static_cast<CContainer&>(sample).GetFactory()),
          number_(number),
          text_(CreateMemoryStream()),
          writer_(text_, output.GetXrefHelper())
    {}

    std::uint32_t GetNumber() const { return number_; }
    bool IsFull() const { return count_ == Capacity; }

    void Add(SaveObjectEntry& saved)
    {
        saved.entry.kind = XRefKind::Compressed;
        saved.entry.place = number_;
        saved.entry.index = count_++;
        // The header holds pairs of number and offset, the offset taken before the object is
        // written and counted from the first object: "12 0 15 40 " says that object 15 begins 40
        // bytes in.
        header_ += std::to_string(saved.number) + ' ' + std::to_string(writer_.GetPosition()) + ' ';
        writer_.Glue();
        saved.entry.object->Serialize(writer_);
        writer_.WriteChar('\n');
    }

    /// Filling it is no edit of the document.
    IStreamObject* Finish()
    {
        // Turns the last blank into a line feed, which leaves the size as it is. It needs at least
        // one Add before; WriteAllCompressed makes a stream only when it has an object for it.
        header_.back() = '\n';
        const StreamPtr whole = CreateMemoryStream();
        whole->Write(header_.data(), std::uint32_t(header_.size()));
        CopyAll(*writer_.Flush(), *whole);
        whole->Rewind();
        const StreamPtr packed = CreateMemoryStream();
        Filters::CFlateFilter().Encode(whole, *packed);

        IStreamObject* stream = storage_.MakeStream(packed);
        stream->AddFlags(ObjectFlag::Indirect);
        IDictEntries& entries = stream->GetEntries();
        entries.Set(storage_, "Type", storage_.MakeName("ObjStm"));
        entries.Set(storage_, "Filter", storage_.MakeName("FlateDecode"));
        entries.Set(storage_, "N", storage_.MakeNumber(count_));
        entries.Set(storage_, "First", storage_.MakeNumber(double(header_.size())));
        return stream;
    }

private:
    static void CopyAll(IStream& source, IStream& target)
    {
        source.Rewind();
        source.CopyTo(target, source.GetSize());
    }

    CObjectStorage& storage_;
    std::uint32_t number_;
    std::uint32_t count_ = 0;
    std::string header_;
    StreamPtr text_;
    IStreamWriter writer_;
};

// The entry of a compressed object has an index where others have their generation, so a
// generation other than 0 would be lost in an object stream.
bool CObjectWriter::MustStandAlone(IObject& object, IObject& catalog) const
{
    const IPendingSignature* signature = output_.GetSignature();
    return object.GetType() == ObjectType::Stream || &object == &catalog ||
           (signature && &output_.GetSignature()->GetSignatureDictionary() == &object) ||
           output_.GetGeneration(&object) != 0;
}

void CObjectWriter::WriteAllCompressed(IObject& catalog)
{
    std::unique_ptr<CObjectStream> stream;
    std::uint32_t stream_count = 0;
    const auto finish = [&] {
        // Lets the last call be made in any case: nothing is open when the last object filled a
        // stream or had to stand alone.
        if (!stream) return;
        IStreamObject* object = stream->Finish();
        stream.reset();
        WriteObject(objects_.Add(object));
        // The packed bytes are written and can go; the object stays in the list, since its entry
        // is still needed.
        object->GetDataSlot() = nullptr;
        ++stream_count;
    };
    // Taken before the loop, because finish() appends the object streams to this same list and
    // they must not be packed again.
    const std::size_t count = objects_.GetObjects().size();
    for (std::size_t index = 0; index < count; ++index) {
        SaveObjectEntry& saved = objects_.GetObjects()[index];
        IObject& object = *saved.entry.object;
        if (MustStandAlone(object, catalog)) {
            WriteObject(saved);
            continue;
        }
        // The number is taken in advance, as the entries of the packed objects name it, but the
        // stream joins the list only in finish(). Nothing else may be added to the list between
        // the two.
        if (!stream) stream = std::make_unique<CObjectStream>(catalog, output_, objects_.GetNextNumber());
        stream->Add(saved);
        if (stream->IsFull()) finish();
    }
    finish();
    Log::WriteLine(3, count, " indirect objects successfully saved in ", stream_count, " compressed streams.");
}

} // namespace QV::PDF
