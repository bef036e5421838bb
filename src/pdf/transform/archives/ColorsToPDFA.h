// Colours of archives: each must say by a profile what it means.
#pragma once

#include "base/Guards.h"
#include "pdf/core/document/PDFAContext.h"

#include <map>
#include <string_view>

namespace QV::PDF {

class IArray;
class IDictionary;

/// For one conversion, since profiles are shared. Colours are bits of `DeviceColor`.
class CColorsToPDFA {
public:
    CColorsToPDFA(IDictionary& catalog, IPDFAContext& context) : catalog_(catalog), context_(context) {}

    /// Once the catalog has its output intent, which says what device colours of its kind mean.
    void ReadIntent();
    bool IsCovered(std::uint32_t colors) const { return !(colors & ~covered_); }
    /// Gives resources the default spaces for these colours.
    void Cover(IDictionary& resources, std::uint32_t colors);
    /// The same for what pictures, gradients and colour spaces among the resources name.
    void CoverOwn(IDictionary& resources);
    /// Default spaces don't reach what a group blends in, nor the colours that inks are made of.
    void ConvertSpace(IDictionary& holder, std::string_view key);
    /// Of an "ICCBased" colour space.
    void ConvertProfile(IArray& space);

private:
    void AddDefaultSpace(IDictionary& resources, std::uint32_t color);
    IArray& GetProfileSpace(std::uint32_t color);
    void Warn(std::uint32_t subject) { context_.ReportError(PDFAMessage::Warning | subject); }
    void Refuse(std::uint32_t subject) { context_.ReportError(PDFAMessage::Error | subject); }

    IDictionary& catalog_;
    IPDFAContext& context_;
    std::uint32_t covered_ = 0;
    /// By device colour, made when the first content needs it.
    std::map<std::uint32_t, IArray*> default_spaces_;
    /// Profiles that have been checked.
    CVisitedSet<const IObject*> profiles_;
};

} // namespace QV::PDF
