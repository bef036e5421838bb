// Walking and copying objects.
#include "pdf/core/DOMService.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/objects/OwnParts.h"

#include <vector>

namespace QV::PDF {

namespace {

/// Long chains of references are deep without being nested, so the walk keeps its own stack.
class CWalk {
public:
    CWalk(IObjectWalker& walker, std::uint32_t flags) : walker_(walker), flags_(flags) {}

    // The result tells only whether the root was accepted. A refusal further down skips what that
    // container holds, and the walk goes on. No visited objects are recorded here, so where
    // references form a cycle, the walker must refuse containers it has already seen.
    bool Run(IObject* root)
    {
        const bool accepted = Visit(root);
        while (!pending_.empty()) {
            const Step step = pending_.back();
            pending_.pop_back();
            if (step.is_report)
                walker_.OnObject(step.object);
            else
                Visit(step.object);
        }
        return accepted;
    }

private:
    // With `is_report` the object is only handed to the walker; otherwise it is visited, with its
    // children.
    struct Step {
        IObject* object;
        bool is_report;
    };

    bool IsOneLevel() const { return flags_ & WalkFlag::OneLevel; }

    bool Visit(IObject* object)
    {
        if (object->GetType() == ObjectType::Indirect) return VisitReference(static_cast<IIndirect*>(object));
        if (object->GetType() == ObjectType::Relay) return true;
        if (!object->IsContainer()) return walker_.OnObject(object);
        // Comes before the report and before the children are pushed, so that both see what the
        // wrapper writes.
        if (flags_ & WalkFlag::FlushWrappers) FlushWrapper(AsDictionary(object));
        // With `OneLevel`, a direct container is not reported itself, but its children are still
        // looked through.
        if ((!IsOneLevel() || object->IsIndirect()) && !walker_.OnObject(object)) return false;
        PushChildren(object);
        return true;
    }

    /// What a reference leads to is reported before the reference itself.
    bool VisitReference(IIndirect* reference)
    {
        // The stack gives back the last step first, so the target, pushed second, is done with
        // everything below it before the reference is reported. Only a target that is loaded
        // already is followed.
        if (!IsOneLevel()) pending_.push_back({reference, true});
        if (IObject* target = reference->GetLoadedTarget()) pending_.push_back({target, false});
        return true;
    }

    static void FlushWrapper(IDictionary* dictionary)
    {
        if (!dictionary || !dictionary->GetDocObject()) return;
        if (IDocObject* wrapper = QueryInterface<IDocObject>(dictionary->GetDocObject())) wrapper->Flush();
    }

    void PushChildren(IObject* container)
    {
        const std::size_t first = pending_.size();
        if (container->GetType() == ObjectType::Array) {
            for (IObject* value : static_cast<IArray*>(container)->GetElements()) PushChild(value);
        } else {
            for (const auto& entry : static_cast<IDictionary*>(container)->GetEntries()) PushChild(entry.value);
        }
        // Children a, b, c are turned into c, b, a, so that they are popped in the order of the
        // container. Steps below `first` belong to earlier containers and keep their place.
        std::reverse(pending_.begin() + std::ptrdiff_t(first), pending_.end());
    }

    // With `OneLevel`, the target of a reference is reported without going into it, direct
    // containers are searched for more references, and other direct values are left out.
    void PushChild(IObject* value)
    {
        if (!IsOneLevel()) {
            pending_.push_back({value, false});
        } else if (value->GetType() == ObjectType::Indirect) {
            auto* reference = static_cast<IIndirect*>(value);
            // `Resolve` may load the object from the file; `LoadedOnly` avoids that.
            IObject* target = flags_ & WalkFlag::LoadedOnly ? reference->GetLoadedTarget() : reference->Resolve();
            if (target) pending_.push_back({target, true});
        } else if (value->IsContainer()) {
            pending_.push_back({value, false});
        }
    }

    IObjectWalker& walker_;
    std::uint32_t flags_;
    std::vector<Step> pending_;
};

/// What documents made of many others have got from these may be more than memory holds: beyond a bound it lies in one
/// temporary file.
class CTakenData final : public CBaseMemObject {
public:
    /// Null while there is room in memory.
    StreamPtr MoveToFile(IStream& data)
    {
        constexpr std::uint64_t most_in_memory = 16 << 20;
        const std::uint64_t size = data.GetSize();
        // After 10 MB and 5 MB in memory, another 2 MB would pass the bound of 16 MB and creates
        // the file. From then on all data go there, however small, because `file_` stays set.
        if (in_memory_ + size > most_in_memory && !file_) file_ = CreateTempFileStream();
        if (!file_) {
            in_memory_ += size;
            return nullptr;
        }
        // Each piece is appended at the end, and the section returned covers just its own range of
        // the shared file.
        const std::uint64_t start = file_->GetSize();
        file_->Seek(start);
        data.Rewind();
        CopyStreamRange(data, *file_, size);
        return CreateStreamSection(file_, start, size);
    }

private:
    std::uint64_t in_memory_ = 0;
    StreamPtr file_;
};

StreamPtr CopyData(IStreamObject& stream, IDOMService& target)
{
    const StreamPtr data = stream.HasFlag(ObjectFlag::Enciphered) ? stream.GetRawData() : stream.GetDataSlot();
    const bool comes_from_outside = &stream.GetOwner() != &target;
    // Copies within one document do not count towards the bound. A null result, for lack of data
    // or because there is room, leads on to the copy in memory.
    if (StreamPtr copy = data && comes_from_outside ? target.GetCache<CTakenData>().MoveToFile(*data) : nullptr)
        return copy;
    constexpr std::uint32_t largest_in_memory = 64 << 20;
    const ISmartPtr<ISmartStream> copy = CreateMemoryStream();
    copy->SetMemoryLimit(largest_in_memory);
    // A stream without data gets an empty copy, not a null one.
    if (data) CopyStreamData(*data, *copy);
    copy->Rewind();
    return copy;
}

/// Set one by one, they would leave room behind each time they outgrow it.
void CopyEntries(IDictionary& source, IDictionary& copy, IIndirectCloner* cloner)
{
    CObjectStorage& storage = copy.GetFactory();
    std::vector<IDictEntries::Entry> entries;
    entries.reserve(source.GetCount());
    for (const auto& entry : source.GetEntries()) {
        // A cloner may return null to leave an entry out. The key is kept in the target's storage,
        // since the source's storage may go earlier.
        IObject* value = cloner ? cloner->CloneEntry(source, entry.key, entry.value) : entry.value->Clone(storage);
        if (value) entries.push_back({storage.KeepName(entry.key), value});
    }
    copy.GetEntries().Assign(storage.GetHeap(), entries);
}

} // namespace

bool IObject::Walk(IObjectWalker& walker, std::uint32_t flags)
{
    return CWalk(walker, flags).Run(this);
}

IObject* IObject::Clone(CObjectStorage& storage, IIndirectCloner* cloner)
{
    switch (type_) {
    case ObjectType::Null: return storage.MakeNull();
    case ObjectType::Boolean: return storage.MakeBoolean(static_cast<IBoolean*>(this)->GetValue());
    case ObjectType::Numeric: return storage.MakeNumber(static_cast<INumeric*>(this)->GetValue());
    case ObjectType::Name: return storage.MakeName(static_cast<IName*>(this)->GetName());
    case ObjectType::String: return storage.MakeString(static_cast<IString*>(this)->GetBytes());
    case ObjectType::Indirect: {
        // The copy refers to the same target as the original, unless that is an own part: this one
        // is cloned, so that a change in one owner does not show in the other. For a container of
        // another document `MakeReference` throws, so copies across documents need a cloner that
        // deals with references itself.
        IObject* target = static_cast<IIndirect*>(this)->Resolve();
        return storage.MakeReference(target && IsOwnPart(*target) ? target->Clone(storage) : target);
    }
    case ObjectType::Array: {
        IArray* copy = storage.MakeArray();
        copy->GetElements().Reserve(storage.GetHeap(), static_cast<IArray*>(this)->GetCount());
        // The cloner gets array elements without their place, whereas `CopyEntries` also hands it
        // the dictionary and the key.
        for (IObject* value : static_cast<IArray*>(this)->GetElements())
            copy->Add(cloner ? cloner->CloneObject(value) : value->Clone(storage));
        return copy;
    }
    case ObjectType::Dictionary: {
        IDictionary* copy = storage.MakeDictionary();
        CopyEntries(*static_cast<IDictionary*>(this), *copy, cloner);
        return copy;
    }
    case ObjectType::Stream: {
        auto* stream = static_cast<IStreamObject*>(this);
        IStreamObject* copy = storage.MakeStream(CopyData(*stream, storage.GetOwner()));
        // Attached files have a cipher of their own.
        copy->AddFlags(stream->GetFlags() & ObjectFlag::EmbeddedFile);
        CopyEntries(*stream, *copy, cloner);
        return copy;
    }
    default: return nullptr;
    }
}

} // namespace QV::PDF
