// A packet of metadata as hosts see it: what a file says of itself, in the XML that all programs read.
#pragma once

#include "metadata/Schemes.h"
#include "platform/streams/Stream.h"

namespace QV::XMP {

enum class LoadStatus : std::uint32_t {
    NotXML = 1,
    NotMetadata = 2,
    /// What stands below the root is no list of descriptions.
    WrongFrame = 3,
    NotValid = 4,
    Loaded = 5
};

/// Which rules a packet must follow to be loaded. Those of PDF/A-3 fit all parts but the fourth.
enum class Validation : std::uint32_t { None = 1, PDF = 10, PDFA1 = 11, PDFA3 = 13 };

/// Without a packet until one is loaded or made. Schemes belong to the packet that they were asked for: one that is
/// kept when another packet is loaded still shows the old one.
class IDocument : public IRefObject {
public:
    /// Leaves no packet behind unless it answers `Loaded`.
    virtual LoadStatus Load(const StreamPtr& stream, Validation validation) = 0;
    virtual LoadStatus LoadText(std::u16string_view text, Validation validation) = 0;
    /// In UTF-8. Answers the number of bytes, 0 without a packet.
    virtual std::uint32_t Save(ISequentialStream& stream) = 0;
    virtual OptionalText GetText() = 0;
    /// The interface that belongs to the type; null without a packet, and for what is no scheme with a name.
    virtual ISmartPtr<IScheme> GetScheme(SchemeType type) = 0;
    /// Code 0x4008 without a packet, 0x4007 for no namespace and for those that have schemes of their own.
    virtual ISmartPtr<ICustomScheme> GetCustomScheme(std::u16string_view uri) = 0;
    /// One after the other, from null to null: those that the packet declares, and those that were asked for. Code
    /// 0x4007 for one of another packet.
    virtual ISmartPtr<ICustomScheme> GetNextCustomScheme(ICustomScheme* previous) = 0;
    virtual void CreateEmpty() = 0;
};

} // namespace QV::XMP
