/*
 * Turns the objects of a save into bytes and notes in each entry where its object went, for the
 * cross-references made later. An object written for itself gets its position in the file as its
 * place; one in an object stream gets the number of that stream, and its index there. Members are
 * collected by Add() and packed once by Finish(), behind a header of numbers and offsets.
 * WriteAllCompressed() chooses between the two ways and writes each object stream as soon as it is
 * full.
 */
#include "pdf/core/writing/ObjectWriter.h"

#include "pdf/core/DOMService.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/signatures/PendingSignature.h"
#include "platform/Log.h"

namespace QV::PDF {

void CObjectWriter::WriteObject(SaveObjectEntry& saved)
{
    // Written before the place is taken, which so points at the object's number and not at the
    // line feed.
    output_.WriteChar('\n');
    saved.entry.kind = XRefKind::InUse;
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

void CObjectStreamWriter::Add(SaveObjectEntry& saved)
{
    saved.entry.kind = XRefKind::Compressed;
    saved.entry.place = number_;
    saved.entry.index = count_++;
    // Offsets count from the first member. Objects 12 and 15, the first taking 40 bytes and a line
    // feed, give "12 0 15 41 ", so that "First" becomes 11.
    header_ += std::to_string(saved.number) + ' ' + std::to_string(writer_.GetPosition()) + ' ';
    writer_.Glue();
    saved.entry.object->Serialize(writer_);
    writer_.WriteChar('\n');
}

void CObjectStreamWriter::Finish(IStreamObject& stream)
{
    // Replaces the blank behind the last pair, so at least one member must have been added.
    header_.back() = '\n';
    const StreamPtr whole = CreateMemoryStream();
    whole->Write(header_.data(), std::uint32_t(header_.size()));
    IStream& text = *writer_.Flush();
    text.Rewind();
    text.CopyTo(*whole, text.GetSize());

    CObjectStorage& storage = stream.GetFactory();
    IDictEntries& entries = stream.GetEntries();
    entries.Set(storage, "Type", storage.MakeName("ObjStm"));
    entries.Set(storage, "Filter", storage.MakeName("FlateDecode"));
    entries.Set(storage, "N", storage.MakeNumber(count_));
    entries.Set(storage, "First", storage.MakeNumber(double(header_.size())));
    stream.GetDataSlot() = PackData(whole);
}

bool CObjectWriter::MustStandAlone(IObject& object, IObject& catalog) const
{
    // Members of an object stream have generation 0 by definition, so an object with another one
    // can't go there.
    const IPendingSignature* signature = output_.GetSignature();
    return object.GetType() == ObjectType::Stream || &object == &catalog ||
           (signature && &output_.GetSignature()->GetSignatureDictionary() == &object) ||
           output_.GetGeneration(&object) != 0;
}

void CObjectWriter::WriteAllCompressed(IObject& catalog)
{
    CObjectStorage& storage = static_cast<IDictionary&>(catalog).GetFactory();
    std::unique_ptr<CObjectStreamWriter> members;
    std::uint32_t stream_count = 0;
    const auto finish = [&] {
        if (!members) return;
        IStreamObject& stream = *storage.MakeStream(nullptr);
        stream.AddFlags(ObjectFlag::Indirect);
        members->Finish(stream);
        members.reset();
        WriteObject(objects_.Add(&stream));
        stream.GetDataSlot() = nullptr;
        ++stream_count;
    };
    // Taken before the loop, which must not reach the object streams that finish() appends to the
    // same list.
    const std::size_t count = objects_.GetObjects().size();
    for (std::size_t index = 0; index < count; ++index) {
        SaveObjectEntry& saved = objects_.GetObjects()[index];
        IObject& object = *saved.entry.object;
        // What stood alone in an older revision stands alone again: programs that scan a damaged file for objects don't
        // look into object streams, and would take the old one.
        if (saved.entry.kind == XRefKind::InUse || MustStandAlone(object, catalog)) {
            WriteObject(saved);
            continue;
        }
        // Members note the stream's number before the stream itself is in the list. Nothing else
        // may be added until finish() adds it, or the number would go to another object.
        if (!members)
            members = std::make_unique<CObjectStreamWriter>(objects_.GetNextNumber(), output_.GetXrefHelper());
        members->Add(saved);
        if (members->IsFull()) finish();
    }
    finish();
    Log::WriteLine(3, count, " indirect objects successfully saved in ", stream_count, " compressed streams.");
}

} // namespace QV::PDF
