// The "XFA" entry of a form, whose streams make one XML text together.
#pragma once

#include "pdf/forms/xfa/XFADocument.h"

namespace QV::PDFXFA {

/// Keeps what was read for as long as the entry is the same: others may replace it, take it away, or undo that.
class CPackets {
public:
    explicit CPackets(PDF::IDictionary& form) : form_(&form) {}

    /// Null when the form has none, or one that can't be read.
    CDocument* GetDocument();
    /// Rises with each document that was read.
    std::uint64_t GetNumber() const { return number_; }
    /// Changes go into the file's entry; a document that was read from another one is forgotten.
    void WriteBack();
    void Release();

    // Packets by number. Codes: 0x4003 for one that isn't there, 0x4008 without an entry that can have it.

    /// True when another one follows.
    bool Read(std::uint32_t index, IStream& target);
    /// Replaces a packet, or adds the next one. The first one replaces all; null in its place takes the form away.
    void Write(std::uint32_t index, const StreamPtr& data);

private:
    /// The streams, and the array around them. Two states of the entry with the same ones are the same.
    std::vector<const PDF::IObject*> GetParts() const;
    std::vector<PDF::IStreamObject*> GetStreams() const;
    std::u16string GetName(std::size_t packet) const;
    void Load();
    void WritePackets(XML::Document& xml);

    /// In the array of a form, the name of each packet stands in front of it.
    struct SPacket {
        std::u16string name;
        /// Null for text that belongs to the root.
        const XML::Node* element = nullptr;
    };

    PDF::CObjectHandle<PDF::IDictionary> form_;
    std::vector<const PDF::IObject*> parts_;
    std::vector<SPacket> packets_;
    ISmartPtr<CDocument> document_;
    std::uint64_t number_ = 0;
};

} // namespace QV::PDFXFA
