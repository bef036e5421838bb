// The settings of rules for sheets as attributes in a file.
#pragma once

#include "composed/sheets/Providers.h"
#include "platform/graphics/ColorValue.h"
#include "platform/xml/XmlDocument.h"

#include <map>
#include <span>

namespace QV::Layout {

/// The decorations that a file names, and the names.
class CDecoNames {
public:
    /// The same text for the same decoration.
    const std::u16string& GetName(const DecoPtr& decoration);
    /// Null for a name that isn't there.
    DecoPtr Find(std::u16string_view name) const;
    void Add(std::u16string_view name, const DecoPtr& decoration) { decorations_.emplace(name, decoration); }
    const std::map<std::u16string, DecoPtr, std::less<>>& GetAll() const { return decorations_; }

private:
    std::map<std::u16string, DecoPtr, std::less<>> decorations_;
    std::map<const IDecoElementEx*, std::u16string> names_;
};

/// Either reads settings or writes them, so that each provider names them once. What a file lacks is 0; texts, lists
/// and decorations stay as they are then. Code 0x4005 for what is no number.
class CSettings {
public:
    CSettings(XML::Node& node, CDecoNames& decorations, bool is_loading)
        : node_(node),
          decorations_(decorations),
          is_loading_(is_loading)
    {}

    bool IsLoading() const { return is_loading_; }
    void Visit(std::u16string_view name, double& value);
    void Visit(std::u16string_view name, std::uint32_t& value);
    void Visit(std::u16string_view name, bool& value);
    void Visit(std::u16string_view name, std::u16string& value);
    void Visit(std::u16string_view name, qv_size& value);
    void Visit(std::u16string_view name, qv_rect& value);
    void Visit(std::u16string_view name, qv_matrix& value);
    void Visit(std::u16string_view name, SMargins& value);
    void Visit(std::u16string_view name, CColorValue& value);
    void Visit(std::u16string_view name, DecoPtr& value);
    template<class Enum>
    requires std::is_enum_v<Enum>
    void Visit(std::u16string_view name, Enum& value)
    {
        auto number = std::uint32_t(value);
        Visit(name, number);
        value = Enum(number);
    }
    /// Files have the size under one of two names; `size_name` is the one to write.
    void VisitSheet(std::u16string_view size_name, qv_size& size, SMargins& margins);
    /// Code 0x4005 for a file with another number of them.
    template<class Use>
    void VisitChildren(std::u16string_view name, std::size_t count, Use use)
    {
        if (is_loading_ && node_.GetChildCount() != count) ThrowError(Error::InvalidFormat);
        XML::Node* child = node_.GetFirstChild();
        for (std::size_t index = 0; index < count; ++index) {
            if (!is_loading_) child = node_.AddChild(name);
            CSettings settings(*child, decorations_, is_loading_);
            use(settings, index);
            child = child->GetNextSibling();
        }
    }

private:
    void VisitList(std::u16string_view name, std::span<double> values);

    XML::Node& node_;
    CDecoNames& decorations_;
    bool is_loading_;
};

/// What all providers of the library are, too.
class IProviderEx {
public:
    /// Settings that a setter would refuse are code 0x4007.
    virtual void VisitSettings(CSettings& settings) = 0;

protected:
    ~IProviderEx() = default;
};

} // namespace QV::Layout
