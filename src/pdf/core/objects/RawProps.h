// Dictionaries and arrays that no wrapper covers, as hosts read and change them.
#pragma once

#include "platform/streams/Stream.h"

#include <string>
#include <string_view>

namespace QV::PDF {

class IArray;
class IDictionary;

enum class PropertyType : std::uint32_t {
    None = 0,
    Name = 1,
    Text = 2,
    Number = 3,
    Boolean = 4,
    Dictionary = 5,
    Array = 6,
    Stream = 7,
};

/// The entries of one dictionary, or the elements of one array: there the key is the index, written in decimal, and the
/// index behind the last element appends. Changes are edits of the document.
///
/// Codes: 0x4007 for a key that is missing, 0x4008 for a value of another type, 0x4003 for an index out of range.
class IRawProps : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    virtual std::u16string GetKey(std::uint32_t index) const = 0;
    virtual PropertyType GetType(std::u16string_view key) const = 0;

    /// Of a name or a text.
    virtual std::u16string GetText(std::u16string_view key) const = 0;
    virtual void SetText(std::u16string_view key, std::u16string_view text, bool as_name) = 0;
    virtual double GetNumber(std::u16string_view key) const = 0;
    virtual void SetNumber(std::u16string_view key, double value) = 0;
    virtual bool GetBoolean(std::u16string_view key) const = 0;
    virtual void SetBoolean(std::u16string_view key, bool value) = 0;
    /// A dictionary, an array, or the dictionary of a stream.
    virtual ISmartPtr<IRawProps> GetChild(std::u16string_view key) const = 0;
    /// Puts an empty dictionary or array there.
    virtual void AddChild(std::u16string_view key, PropertyType type) = 0;
    virtual bool Remove(std::u16string_view key) = 0;

    /// All filters undone.
    virtual StreamPtr GetStreamData(std::u16string_view key) const = 0;
    /// Makes a stream, or replaces one; code 0x4008 when something else is there.
    virtual void SetStreamData(std::u16string_view key, const StreamPtr& data) = 0;
    // The same for the data of the stream whose dictionary this is; code 0x4007 when it is none.
    virtual StreamPtr GetOwnStreamData() const = 0;
    virtual void SetOwnStreamData(const StreamPtr& data) = 0;
};

ISmartPtr<IRawProps> CreateRawProps(IDictionary& dictionary);
ISmartPtr<IRawProps> CreateRawProps(IArray& array);
/// What an application keeps for itself in a document, a page or a form. Null when there is nothing and `create` is not
/// set. Code 0x4007 without a name.
ISmartPtr<IRawProps> GetPieceInfo(IDictionary& owner, std::u16string_view application, bool create);

} // namespace QV::PDF
