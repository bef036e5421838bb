// The element of one note, and how it is spelled.
#pragma once

#include "base/DateTime.h"
#include "base/Geometry.h"
#include "codecs/packages/OpcPackage.h"

#include <string>
#include <vector>

namespace QV::XPS {

namespace NoteUri {
constexpr std::u16string_view Core = u"http://schemas.microsoft.com/windows/annotations/2003/11/core";
constexpr std::u16string_view Base = u"http://schemas.microsoft.com/windows/annotations/2003/11/base";
} // namespace NoteUri

class CNoteMarkup {
public:
    CNoteMarkup(const ISmartPtr<OPC::XmlPart>& part, XML::Node& element) : part_(part), element_(element) {}

    XML::Node& GetElement() const { return element_; }
    /// One of `NoteKind`, or 0.
    std::uint32_t GetKind() const;
    std::u16string GetText(std::u16string_view attribute) const;
    void SetText(std::u16string_view attribute, std::u16string_view text);

    /// Nothing for a note that belongs to no page.
    std::optional<std::uint32_t> GetPageNumber() const;
    void SetPageNumber(std::uint32_t page);
    /// Where each marked run of text begins and ends.
    struct SSegment {
        qv_point start;
        qv_point end;
    };
    std::vector<SSegment> GetSegments() const;
    void SetSegments(const std::vector<SSegment>& segments);

    // What a note holds lies in elements with a name; only highlights have one without. Null for what isn't there.

    XML::Node* FindCargo(std::u16string_view name, std::u16string_view content) const;
    XML::Node& MakeCargo(std::u16string_view name, std::u16string_view content);
    void RemoveCargo(std::u16string_view name);

private:
    XML::Node* FindResource(std::u16string_view name) const;
    XML::Node* FindLocator(std::u16string_view name) const;
    XML::Node& MakeLocator(std::u16string_view name);

    /// Keeps the element.
    ISmartPtr<OPC::XmlPart> part_;
    XML::Node& element_;
};

// Attributes of the base vocabulary.
std::u16string_view GetBaseAttribute(const XML::Node& element, std::u16string_view name);
void SetBaseAttribute(XML::Node& element, std::u16string_view name, std::u16string_view value);

} // namespace QV::XPS
