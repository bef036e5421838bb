/*
 * Converts values both ways between document objects and the compact operands of a content stream.
 * MakeOperand walks an object recursively, follows references and copies names, strings and keys
 * into the heap, so the result keeps no pointer into the source objects. MakeObject rebuilds
 * document objects in a storage from such an operand. Both directions copy nested arrays and
 * dictionaries in full.
 */
#include "pdf/content/operators/Operand.h"

#include "base/Guards.h"
#include "pdf/content/Limits.h"
#include "pdf/core/Limits.h"
#include "pdf/core/objects/ObjectStorage.h"

namespace QV::PDF::Content {

// The outer loop runs over the keys, so `key` wins even if the entry of `other` comes first. Empty
// keys are skipped: the default `other` would otherwise match an entry whose key is empty.
const COperand* COperandDict::Find(std::string_view key, std::string_view other) const
{
    for (const std::string_view wanted : {key, other})
        for (const Entry& entry : entries)
            if (entry.key == wanted && !wanted.empty()) return &entry.value;
    return nullptr;
}

void COperandDict::Set(OS::CClusterHeap& heap, std::string_view key, const COperand& value)
{
    // Keeps the entries sorted and each key single. With A and C present, B stops at index 1 and
    // is inserted there, while C only gets its value replaced. The key is stored as a view, so its
    // bytes must already live in the heap.
    Entry* place = entries.begin();
    while (place != entries.end() && place->key < key) ++place;
    if (place != entries.end() && place->key == key)
        place->value = value;
    else
        entries.Insert(heap, std::uint32_t(place - entries.begin()), {key, value});
}

std::string_view KeepBytes(OS::CClusterHeap& heap, std::string_view bytes)
{
    // One byte is asked for even when the text is empty, so that its pointer isn't null.
    char* copy = static_cast<char*>(heap.Alloc(std::max<std::size_t>(bytes.size(), 1)));
    std::copy(bytes.begin(), bytes.end(), copy);
    return {copy, bytes.size()};
}

namespace {

/// References may lead in circles, which then end at one of the bounds.
class COperandMaker {
public:
    explicit COperandMaker(OS::CClusterHeap& heap) : heap_(heap), steps_(Limits::OperandsOfOperator) {}

    COperand Make(IObject* object)
    {
        object = ResolveObject(object);
        if (!object) return {};
        // One budget covers the whole conversion, since each call of MakeOperand makes its own
        // maker. It bounds the total number of values, the guard below bounds how deep they nest.
        steps_.Take();
        const CDepthGuard guard(depth_, PDF::Limits::ParseDepth);
        switch (object->GetType()) {
        case ObjectType::Boolean: return COperand(static_cast<IBoolean*>(object)->GetValue());
        // Float holds whole numbers exactly only up to 16777216: 16777217 becomes 16777216.
        case ObjectType::Numeric: return COperand(float(static_cast<INumeric*>(object)->GetValue()));
        case ObjectType::Name: return {OperandKind::Name, KeepBytes(heap_, static_cast<IName*>(object)->GetName())};
        case ObjectType::String:
            return {OperandKind::String, KeepBytes(heap_, static_cast<IString*>(object)->GetBytes())};
        case ObjectType::Array: return COperand(MakeArray(*static_cast<IArray*>(object)));
        case ObjectType::Dictionary: return COperand(MakeDictionary(*static_cast<IDictionary*>(object)));
        default: return {};
        }
    }

private:
    COperandArray* MakeArray(IArray& source)
    {
        COperandArray* array = heap_.New<COperandArray>();
        for (IObject* element : source.GetElements()) array->Add(heap_, Make(element));
        return array;
    }
    COperandDict* MakeDictionary(IDictionary& source)
    {
        COperandDict* dictionary = heap_.New<COperandDict>();
        // A value that can't be converted stays under its key as a Null operand.
        for (const auto& entry : source.GetEntries())
            dictionary->Set(heap_, KeepBytes(heap_, entry.key), Make(entry.value));
        return dictionary;
    }

    OS::CClusterHeap& heap_;
    CStepBudget steps_;
    std::uint32_t depth_ = 0;
};

} // namespace

COperand MakeOperand(OS::CClusterHeap& heap, IObject* object)
{
    return COperandMaker(heap).Make(object);
}

IObject* MakeObject(CObjectStorage& storage, const COperand& operand)
{
    switch (operand.GetKind()) {
    case OperandKind::Null: return storage.MakeNull();
    case OperandKind::False:
    case OperandKind::True: return storage.MakeBoolean(operand.GetKind() == OperandKind::True);
    case OperandKind::Number: return storage.MakeNumber(operand.GetNumber());
    case OperandKind::String: return storage.MakeString(operand.GetString());
    case OperandKind::Name: return storage.MakeName(operand.GetName());
    case OperandKind::Array: {
        IArray* array = storage.MakeArray();
        for (const COperand& item : *operand.GetArray()) array->Add(MakeObject(storage, item));
        return array;
    }
    case OperandKind::Dictionary: {
        IDictionary* dictionary = storage.MakeDictionary();
        for (const auto& entry : operand.GetDictionary()->entries)
            dictionary->Set(entry.key, MakeObject(storage, entry.value));
        return dictionary;
    }
    }
    return storage.MakeNull();
}

} // namespace QV::PDF::Content
