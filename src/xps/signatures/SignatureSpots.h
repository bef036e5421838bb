// The places in a document where somebody is asked to sign.
#pragma once

#include "codecs/packages/OpcPackage.h"
#include "xps/SignaturesEx.h"
#include "xps/package/Vocabulary.h"

#include <vector>

namespace QV::XPS {

class CDocument;

// A view of one definition element. It is counted by references and may outlive its document,
// which it knows by a plain pointer until Detach.
class CSignatureSpot final : public CRefCounter<ISignatureSpot> {
public:
    // The element must belong to the XML document of this very part, as holding the part is what
    // keeps the reference good.
    CSignatureSpot(CDocument& document, const ISmartPtr<OPC::XmlPart>& part, XML::Node& element)
        : document_(&document),
          part_(part),
          element_(element)
    {}

    std::u16string GetSpotId() const override;
    // Intent, place and date are each a child element with text; the id is an attribute of the
    // element itself.
    std::u16string GetIntent() const override { return GetText(u"Intent"); }
    void SetIntent(std::u16string_view text) override { SetText(u"Intent", text); }
    std::u16string GetSigningLocation() const override { return GetText(u"SigningLocation"); }
    void SetSigningLocation(std::u16string_view text) override { SetText(u"SigningLocation", text); }
    bool GetSignBy(qv_datetime& time) const override;
    void SetSignBy(const qv_datetime& time) override;
    std::int32_t GetSpotLocation(qv_point& point) const override;
    void SetSpotLocation(std::uint32_t page, const qv_point& point) override;
    void RemoveSpotLocation() override;

    // Doesn't check for a detached spot, so it is for the list, which asks only spots it still
    // holds.
    XML::Node& GetElement() const { return element_; }
    /// Removed, or its document is gone: code 0x4008 from now on.
    void Detach() { document_ = nullptr; }

private:
    CDocument& GetDocument() const;
    XML::Node* Find(std::u16string_view name) const;
    XML::Node& FindOrAdd(std::u16string_view name);
    std::u16string GetText(std::u16string_view name) const;
    void SetText(std::u16string_view name, std::u16string_view text);

    // Null once detached. Use GetDocument, which throws then, instead of the pointer.
    CDocument* document_;
    /// Keeps the element.
    ISmartPtr<OPC::XmlPart> part_;
    XML::Node& element_;
};

// Owned by nobody's reference count here, unlike the spots it gives out.
class CSignatureSpots final : public ISignatureSpots {
public:
    explicit CSignatureSpots(CDocument& document);
    ~CSignatureSpots();
    // A copy would detach the spots of the original when it is destroyed, so there is none.
    CSignatureSpots(const CSignatureSpots&) = delete;
    CSignatureSpots& operator=(const CSignatureSpots&) = delete;

    ISmartPtr<ISignatureSpot> GetFirstSpot() override;
    ISmartPtr<ISignatureSpot> GetNextSpot(const ISignatureSpot& spot) override;
    ISmartPtr<ISignatureSpot> FindSpot(std::u16string_view id) override;
    ISmartPtr<ISignatureSpot> AddSpot(std::u16string_view id) override;
    void RemoveSpot(std::u16string_view id) override;
    void ConvertFormat(Format format);

private:
    using List = std::vector<ISmartPtr<CSignatureSpot>>;
    // Gives the end of the list for an empty or unknown id; the iterator is good only until the
    // list changes.
    List::iterator Find(std::u16string_view id);
    void CreatePart();

    // Must outlive this object, which has no way to be detached from it.
    CDocument& document_;
    /// Null until there is a spot.
    ISmartPtr<OPC::XmlPart> part_;
    // In the order of the elements in the part; new ones go to the end of both.
    List spots_;
};

} // namespace QV::XPS
