/*
 * Creates the objects of a document in one heap and copies names and bytes into it, so that they
 * live as long as the objects that point to them. It also lists the references it made, so that
 * they can be unloaded together. At a save the listeners write first and the wrappers after them,
 * in repeated rounds. At the end the listeners are told first, then the wrappers are detached, and
 * the life mark falls last.
 */
#include "pdf/core/objects/ObjectStorage.h"

#include "pdf/core/DOMService.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/text/TextString.h"

namespace QV::PDF {

static std::uint16_t FlagsOf(bool from_file)
{
    return from_file ? 0 : ObjectFlag::New;
}

CObjectStorage::CObjectStorage(IDOMService& owner) : owner_(owner), heap_(8), life_mark_(MakeRef<CLifeMark>()) {}

CObjectStorage::~CObjectStorage()
{
    EndLife();
}

void CObjectStorage::EndLife()
{
    // Each listener leaves the list before it is called, so one that removes itself meanwhile does
    // no harm to the loop. The last one added is told first.
    while (!listeners_.empty()) {
        IStorageListener* listener = listeners_.back();
        listeners_.pop_back();
        listener->OnStorageEnds(*this);
    }
    // Wrappers may still look at their objects while they go, but whoever else holds one must not afterwards.
    DetachWrappers();
    life_mark_->EndLife();
}

void CObjectStorage::DetachWrappers()
{
    for (std::size_t index = 0; index < wrapped_.size(); ++index) wrapped_[index]->SetDocObject(nullptr);
}

void CObjectStorage::FlushWrappers()
{
    for (std::size_t index = 0; index < listeners_.size(); ++index) listeners_[index]->OnSave(*this);
    // One may change what another has written already, a page its resources for instance.
    constexpr int rounds = 4;
    // No real change number is expected to have this value, so the first round runs. If that round
    // raises the number from 10 to 12 and the second leaves it at 12, there is no third.
    std::uint64_t before = ~std::uint64_t(0);
    for (int round = 0; round < rounds && before != life_mark_->GetChangeNumber(); ++round) {
        before = life_mark_->GetChangeNumber();
        for (std::size_t index = 0; index < wrapped_.size(); ++index) {
            // Holds the wrapper during `Flush`, even if its dictionary lets go of it meanwhile.
            const ISmartPtr<IRefObject> wrapper(wrapped_[index]->GetDocObject());
            if (auto* object = QueryInterface<IDocObject>(wrapper.Get())) object->Flush();
        }
    }
}

std::string_view CObjectStorage::Keep(std::string_view bytes)
{
    if (bytes.empty()) return {};
    char* copy = static_cast<char*>(heap_.Alloc(bytes.size()));
    std::copy(bytes.begin(), bytes.end(), copy);
    return {copy, bytes.size()};
}

std::string_view CObjectStorage::KeepName(std::string_view name)
{
    if (name.empty()) return {};
    // "Type" gives 4 * 37 + 84 * 5 + 101 = 669, which is slot 157 of 256. Another name in the same
    // slot replaces the view only: the older bytes stay in the heap, so names handed out before
    // remain valid.
    const std::size_t place = name.size() * 37 + std::uint8_t(name.front()) * 5 + std::uint8_t(name.back());
    std::string_view& recent = recent_names_[place % recent_names_.size()];
    if (recent != name) recent = Keep(name);
    return recent;
}

INull* CObjectStorage::MakeNull(bool from_file)
{
    return Make<INull>(FlagsOf(from_file));
}

IBoolean* CObjectStorage::MakeBoolean(bool value, bool from_file)
{
    return Make<IBoolean>(value, FlagsOf(from_file));
}

INumeric* CObjectStorage::MakeNumber(double value, bool from_file)
{
    return Make<INumeric>(value, FlagsOf(from_file));
}

IName* CObjectStorage::MakeName(std::string_view name, bool from_file)
{
    return Make<IName>(KeepName(name), FlagsOf(from_file));
}

IString* CObjectStorage::MakeString(std::string_view bytes, bool from_file)
{
    return Make<IString>(Keep(bytes), FlagsOf(from_file));
}

IString* CObjectStorage::MakeTextString(std::u16string_view text, bool force_unicode)
{
    return MakeString(EncodeTextString(text, force_unicode));
}

IArray* CObjectStorage::MakeArray(bool from_file)
{
    return Make<IArray>(owner_, FlagsOf(from_file));
}

IDictionary* CObjectStorage::MakeDictionary(bool from_file)
{
    return Make<IDictionary>(owner_, FlagsOf(from_file));
}

IStreamObject* CObjectStorage::MakeStream(const StreamPtr& data, bool from_file)
{
    return Make<IStreamObject>(owner_, data, FlagsOf(from_file));
}

IIndirect* CObjectStorage::MakeReference(IObject* target)
{
    // Resolved first, so that no reference leads to another one. The owner is checked before
    // `MakeIndirect`, so a refused target stays unchanged.
    target = ResolveObject(target);
    if (target && target->IsContainer() && &static_cast<CContainer*>(target)->GetOwner() != &owner_)
        ThrowError(Error::InvalidUse);
    if (target) MakeIndirect(target);
    // The number 0 tells it from references to numbers in the file, and `ResetReferences` leaves
    // it alone for that.
    IIndirect* reference = Make<IIndirect>(target, 0, 0);
    references_.push_back(reference);
    return reference;
}

IIndirect* CObjectStorage::MakeReference(std::uint32_t number, std::uint32_t generation)
{
    // The relay stands in as the target until the object is loaded, and `ResetReferences` puts it
    // back.
    IIndirect* reference = Make<IIndirect>(&owner_.GetRelay(), number, generation);
    references_.push_back(reference);
    return reference;
}

void CObjectStorage::ResetReferences()
{
    for (IIndirect* reference : references_)
        if (reference->GetReferencedNumber()) reference->Unload(owner_.GetRelay());
}

} // namespace QV::PDF
