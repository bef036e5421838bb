// The objects behind the interfaces of an invoice's elements. What tells them apart stands in `ElementTables.h`.
#pragma once

#include "metadata/invoices/ElementNodes.h"

#include <memory>

namespace QV::ZUGFeRD {

class CInvoiceStream;

/// Lives in the stream's list, one for each node.
class CElementBase {
public:
    CElementBase(CInvoiceStream& stream, XML::Node& node, ElementType type)
        : stream_(stream),
          node_(node),
          type_(type),
          place_(GetPlace(node, type))
    {}
    virtual ~CElementBase() = default;
    CElementBase(const CElementBase&) = delete;
    CElementBase& operator=(const CElementBase&) = delete;

    virtual IElement* GetElement() = 0;

protected:
    bool IsThere() const { return node_.GetParent() != nullptr; }
    /// Code 0x4008 once the element was removed.
    XML::Node& GetNode() const;
    void RemoveNode();
    IElement* FindElement(std::u16string_view name, std::uint32_t index, bool create);
    Code ReadChildCode(std::u16string_view name);
    void WriteChildCode(std::u16string_view name, Code code);
    OptionalText ReadAttribute(std::u16string_view name) const;
    void WriteAttribute(std::u16string_view name, OptionalView value);

    CInvoiceStream& stream_;
    XML::Node& node_;
    ElementType type_;
    std::uint16_t place_;

private:
    const SChild& GetRule(std::u16string_view name) const;
    void WriteIndicator(const SChild& rule, bool value);
};

/// All that an element with children needs; values add their own.
template<class Interface>
class CElement : public Interface, public CElementBase {
public:
    using CElementBase::CElementBase;

    IElement* GetElement() override { return this; }
    bool Exists() override { return IsThere(); }
    void Remove() override { RemoveNode(); }
    IElement* FindChild(std::u16string_view name, std::uint32_t index, bool create) override
    {
        return FindElement(name, index, create);
    }
    Code GetChildCode(std::u16string_view name) override { return ReadChildCode(name); }
    void SetChildCode(std::u16string_view name, Code code) override { WriteChildCode(name, code); }
};

/// Null for types without an element of their own.
std::unique_ptr<CElementBase> MakeElement(CInvoiceStream& stream, XML::Node& node, ElementType type);

/// The same for values.
std::unique_ptr<CElementBase> MakeValueElement(CInvoiceStream& stream, XML::Node& node, ElementType type);

/// Where a note of this subject may stand: `InHeader` or `InLine`.
std::uint16_t GetSubjectPlace(Code subject);
/// Whether the code of a note's content goes with its subject.
bool FitsSubject(const XML::Node& content, Code code);
/// A word of yes or no; nothing for others.
std::optional<bool> ReadIndicator(const XML::Node* indicator);
/// 1 basic, 2 comfort, 3 extended; 0 for all else.
std::uint32_t ReadProfile(const XML::Node& node);
/// A date in one of the formats; not valid when it is none. Without a format it has only a year.
qv_datetime ReadDate(std::u16string_view text, Code format);

} // namespace QV::ZUGFeRD
