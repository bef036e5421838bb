// The archive that an EPUB book is.
#pragma once

#include "codecs/packages/ZipArchive.h"
#include "platform/web/Uri.h"
#include "platform/xml/XmlDocument.h"

#include <set>

namespace QV::OCF {

/// Files of the book are addresses below this one, so that they refer to each other as pages of the web do.
constexpr std::u16string_view Root = u"\\\\qv\\epub";

/// The address of a path that stands for itself: "%", "#" and "?" are parts of names there.
CUri MakeAddress(std::u16string_view path);
/// One text for each file, however references write it.
std::u16string GetKey(const CUri& address);

class CContainer {
public:
    /// Code 0x4005 for what is no archive.
    explicit CContainer(const StreamPtr& stream);

    /// Null for what isn't there, is damaged or protected, or lies outside of the book.
    StreamPtr OpenFile(const CUri& address);
    /// The same for what is going to be parsed: also null for texts that were packed to next to nothing.
    StreamPtr OpenText(const CUri& address);
    StreamPtr OpenStyleSheet(const CUri& address);
    /// Null for what is no XML, too.
    XML::DocumentPtr OpenXml(const CUri& address);
    bool IsProtected(const CUri& address) const;
    std::uint64_t GetPackedSize() const { return archive_.GetPackedSize(); }
    /// Whether `OpenText` or one like it has refused something for its size.
    bool HasRefusedTexts() const { return archive_.HasRefusedTexts(); }
    std::uint64_t CountRefusedTexts() const { return archive_.CountRefusedTexts(); }

    struct SPackage {
        XML::DocumentPtr document;
        CUri address;
        /// The archive didn't say where it is.
        bool is_found = false;
    };
    /// What says which files make the book. Code 0x4005 when there is nothing of the kind.
    SPackage OpenPackage();

private:
    ZIP::Archive::Entry* FindEntry(const CUri& address);
    StreamPtr Open(const CUri& address, std::uint32_t text_weight);
    void ReadProtection();
    XML::DocumentPtr OpenStatedPackage(CUri& address);

    ZIP::Archive archive_;
    /// By their keys: encrypted files, and fonts that are masked.
    std::set<std::u16string> protected_;
};

} // namespace QV::OCF
