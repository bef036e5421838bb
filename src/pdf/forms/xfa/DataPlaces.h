// Where the data of an XML form have the value of each field. Names alone don't tell: the design has groups that the
// data lack, and fields of one name on several pages.
#pragma once

#include "platform/xml/XmlDocument.h"

#include <unordered_map>
#include <vector>

namespace QV::PDFXFA {

/// One step of a path such as "form1[0].#subform[1].name".
struct SPathStep {
    std::u16string_view name;
    /// Counts those that fit before it.
    std::uint32_t index = 0;
    /// Means elements of this name, whatever the form calls them.
    bool is_element = false;
};
/// Empty for a path with a step that can't be.
std::vector<SPathStep> SplitPath(std::u16string_view path);

/// An element of the design. Forms repeat some, such as rows of tables: then the numbers tell which copies are meant of
/// those that lead to it.
struct SDesignPlace {
    XML::Node* element = nullptr;
    std::unordered_map<const XML::Node*, std::uint32_t> copies = {};
};

/// Made of a design, which keeps its names.
class CDataPlaces {
public:
    explicit CDataPlaces(const XML::Node& design);

    /// With all fields of its name.
    static bool IsShared(const XML::Node& field);
    /// From the top of the data down to the value; empty for a field whose value they don't have.
    std::vector<SPathStep> Find(const SDesignPlace& field) const;

private:
    struct SPlace {
        /// What the steps begin at; null for the top.
        const XML::Node* group = nullptr;
        std::vector<SPathStep> steps;
    };
    using Counts = std::unordered_map<const XML::Node*, std::unordered_map<std::u16string_view, std::uint32_t>>;

    /// False for an element that the data know nothing of.
    bool Place(const XML::Node& element, const XML::Node* group, Counts& counts);

    std::unordered_map<const XML::Node*, SPlace> places_;
    const XML::Node* record_ = nullptr;
    /// By their names: fields that have one value together, wherever they stand.
    std::unordered_map<std::u16string_view, const XML::Node*> shared_;
};

} // namespace QV::PDFXFA
