// Reading the XML of office documents. Names compare exactly, whatever their prefix; attributes are found by their
// local name. Text between elements never counts, though some parts are loaded with it.
#pragma once

#include "platform/xml/XmlFunctions.h"

#include <bitset>
#include <cstddef>

namespace QV::OOXML {

inline constexpr std::u16string_view RelationshipsNamespace =
    u"http://schemas.openxmlformats.org/officeDocument/2006/relationships";

/// For loops over the child elements of a node; none for null.
class CElements {
public:
    explicit CElements(const XML::Node* parent) : first_(parent ? parent->GetFirstChild() : nullptr) {}

    class CIterator {
    public:
        explicit CIterator(const XML::Node* node) : node_(node) { SkipText(); }
        const XML::Node& operator*() const { return *node_; }
        CIterator& operator++()
        {
            node_ = node_->GetNextSibling();
            SkipText();
            return *this;
        }
        bool operator==(const CIterator&) const = default;

    private:
        void SkipText()
        {
            while (node_ && node_->GetType() != XML::NodeType::Element) node_ = node_->GetNextSibling();
        }
        const XML::Node* node_;
    };
    CIterator begin() const { return CIterator(first_); }
    CIterator end() const { return CIterator(nullptr); }

private:
    const XML::Node* first_;
};

/// The first child element of that name; null when there is none, and for null. With an address it must be of that
/// namespace.
const XML::Node* FindChild(const XML::Node* parent, std::u16string_view name, std::u16string_view uri = {});

/// Nothing when there is no such attribute, and for null.
std::optional<std::u16string_view> GetAttribute(const XML::Node* element, std::u16string_view name);
/// The number at the start of the text, or 0.
std::optional<std::int32_t> GetIntAttribute(const XML::Node* element, std::u16string_view name);
std::optional<double> GetDoubleAttribute(const XML::Node* element, std::u16string_view name);

/// "true", "on", and what begins with "1".
bool IsTrueValue(std::u16string_view text);
/// An element is true by being there, unless its "val" says otherwise.
bool IsTrueElement(const XML::Node& element);

/// What a child element of a set of properties says.
template<class T>
struct SPropertyReader {
    std::u16string_view name;
    void (*read)(T& properties, const XML::Node& element);
};

/// Goes through the children once. The first one of each name counts.
template<class T, std::size_t Count>
void ReadProperties(T& properties, const XML::Node* element, std::u16string_view uri,
                    const SPropertyReader<T> (&readers)[Count])
{
    std::bitset<Count> met;
    for (const XML::Node& child : CElements(element)) {
        const std::u16string_view name = child.GetLocalName();
        for (std::size_t index = 0; index < Count; ++index) {
            if (readers[index].name != name) continue;
            if (met[index] || !XML::NodeMatches(&child, name, uri)) break;
            met.set(index);
            readers[index].read(properties, child);
            break;
        }
    }
}

} // namespace QV::OOXML
