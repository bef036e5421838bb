// An element as style sheets see it: what selectors ask of it, and where its declarations go. Web pages and drawings
// implement it.
#pragma once

#include "css/Selectors.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace QV::CSS {

/// All text is UTF-8, but for the names of attributes.
class INodeStyler {
public:
    /// What nearly every selector asks for; read once from the element.
    struct SNames {
        /// In small letters.
        std::string tag;
        std::string id;
        std::vector<std::string> classes;
    };

    virtual std::string GetTagName() = 0;
    /// Null at the top. A parent lives as long as its children are styled.
    virtual INodeStyler* GetParentStyler() = 0;
    /// Empty when there is none.
    virtual std::string GetAttribute(std::u16string_view name) = 0;
    virtual bool HasAttribute(std::u16string_view name) = 0;
    /// Receives one declaration, the weakest first. The name is in small letters, `CValueReader` reads the value.
    virtual void SetProperty(std::string_view name, std::string_view value) = 0;
    /// Its place among the elements of its parent, from 1 on; `count` gets how many these are.
    virtual std::uint32_t GetChildIndex(std::uint32_t* count)
    {
        if (count) *count = 1;
        return 1;
    }
    /// What stands for the content that style sheets put before or behind the element's own; null where there is none.
    virtual INodeStyler* GetPseudoElement(PseudoElement) { return nullptr; }

    const SNames& GetNames();
    /// Once its descendants are styled, too: pages have many thousands of elements.
    void ForgetNames() { names_ = nullptr; }

protected:
    INodeStyler() = default;
    // A copy is another element.
    INodeStyler(const INodeStyler&) {}
    INodeStyler& operator=(const INodeStyler&) { return *this; }
    ~INodeStyler() = default;

private:
    std::unique_ptr<SNames> names_;
};

} // namespace QV::CSS
