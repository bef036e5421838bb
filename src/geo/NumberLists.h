// Numbers in arrays of files, some of which write them as strings.
#pragma once

#include "geo/Maps.h"
#include "pdf/core/objects/ObjectStorage.h"

namespace QV::PDF {

/// 0 for what is neither a number nor a text that begins with one.
double ReadNumber(IObject* object);
/// Code 0x4007 for what isn't finite.
IObject* MakeNumber(CObjectStorage& storage, double value, bool as_text);
/// 0 behind the end.
double GetNumberAt(const IArray* array, std::uint32_t index);
/// What is missing before it becomes 0.
void SetNumberAt(IArray& array, std::uint32_t index, double value, bool as_text);

/// The array under a key, whichever is there when it is asked: undo and other code replace it.
class CNumberList {
public:
    CNumberList(IDictionary* owner, std::string_view key, bool as_text = false)
        : owner_(owner),
          key_(key),
          as_text_(as_text)
    {}

    std::uint32_t GetCount() const { return GetArray() ? GetArray()->GetCount() : 0; }
    qv_point GetPair(std::uint32_t index) const;
    void SetPair(std::uint32_t index, const qv_point& pair);
    void InsertPair(std::uint32_t index, const qv_point& pair);
    /// Nothing happens when it isn't there.
    void RemovePair(std::uint32_t index);
    void Clear() { owner_->Remove(key_); }

private:
    IArray* GetArray() const { return owner_->GetArray(key_); }

    CObjectHandle<IDictionary> owner_;
    std::string_view key_;
    bool as_text_;
};

class CPointsView final : public CRefCounter<IPointsView> {
public:
    explicit CPointsView(CNumberList numbers) : numbers_(std::move(numbers)) {}

    std::uint32_t GetCount() const override { return numbers_.GetCount() / 2; }
    qv_point GetPoint(std::uint32_t index) const override { return numbers_.GetPair(Check(index, GetCount())); }
    void SetPoint(std::uint32_t index, const qv_point& point) override
    {
        numbers_.SetPair(Check(index, GetCount()), point);
    }
    void InsertPoint(std::uint32_t index, const qv_point& point) override
    {
        numbers_.InsertPair(Check(index, GetCount() + 1), point);
    }
    void RemovePoint(std::uint32_t index) override { numbers_.RemovePair(Check(index, GetCount())); }

private:
    CNumberList numbers_;
};

} // namespace QV::PDF
