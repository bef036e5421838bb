// Operands of content operators. They live in the heap of their content stream.
#pragma once

#include "platform/ClusterHeap.h"

#include <cstdint>
#include <string_view>

namespace QV::PDF {
class CObjectStorage;
class IObject;
} // namespace QV::PDF

namespace QV::PDF::Content {

enum class OperandKind : std::uint8_t { Null, False, True, Number, String, Name, Array, Dictionary };

struct COperandArray;
struct COperandDict;

/// 16 bytes: pages have millions of them.
class COperand {
public:
    constexpr COperand() = default;
    explicit constexpr COperand(float number) : kind_(OperandKind::Number), number_(number) {}
    explicit constexpr COperand(bool value) : kind_(value ? OperandKind::True : OperandKind::False) {}
    /// The bytes must live in the heap.
    constexpr COperand(OperandKind kind, std::string_view text)
        : kind_(kind),
          length_(std::uint32_t(text.size())),
          text_(text.data())
    {}
    explicit constexpr COperand(COperandArray* array) : kind_(OperandKind::Array), array_(array) {}
    explicit constexpr COperand(COperandDict* dictionary) : kind_(OperandKind::Dictionary), dictionary_(dictionary) {}

    OperandKind GetKind() const { return kind_; }
    bool IsNumber() const { return kind_ == OperandKind::Number; }
    /// These answer 0, an empty text or null for another kind.
    float GetNumber() const { return IsNumber() ? number_ : 0; }
    std::string_view GetString() const { return GetText(OperandKind::String); }
    std::string_view GetName() const { return GetText(OperandKind::Name); }
    COperandArray* GetArray() const { return kind_ == OperandKind::Array ? array_ : nullptr; }
    COperandDict* GetDictionary() const { return kind_ == OperandKind::Dictionary ? dictionary_ : nullptr; }

private:
    std::string_view GetText(OperandKind kind) const
    {
        return kind_ == kind ? std::string_view(text_, length_) : std::string_view();
    }

    OperandKind kind_ = OperandKind::Null;
    std::uint32_t length_ = 0;
    union {
        float number_;
        const char* text_ = nullptr;
        COperandArray* array_;
        COperandDict* dictionary_;
    };
};

struct COperandArray : OS::CHeapVector<COperand> {};

struct COperandDict {
    struct Entry {
        std::string_view key;
        COperand value;
    };
    OS::CHeapVector<Entry> entries;

    /// The value under the first of these keys that is there: inline images have short and long ones. Null without any.
    const COperand* Find(std::string_view key, std::string_view other = {}) const;
    void Set(OS::CClusterHeap& heap, std::string_view key, const COperand& value);
};

/// A copy of the bytes in the heap. It always has data, since a text without stands for a missing operand.
std::string_view KeepBytes(OS::CClusterHeap& heap, std::string_view bytes);

/// The same value as an operand; references are followed. Null for what can't stand in content, such as a stream. Code
/// 0x4005 for what contains itself.
COperand MakeOperand(OS::CClusterHeap& heap, IObject* object);
IObject* MakeObject(CObjectStorage& storage, const COperand& operand);

} // namespace QV::PDF::Content
