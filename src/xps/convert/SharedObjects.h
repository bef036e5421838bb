// What the pages of one conversion into PDF share.
#pragma once

#include "pdf/core/DOMService.h"
#include "pdf/core/text/Font.h"
#include "xps/markup/Colors.h"

#include <array>
#include <map>

namespace QV::XPS {

/// Fonts, pictures and colour spaces of a package as objects of a document, each made once.
class CSharedObjects {
public:
    explicit CSharedObjects(PDF::IDOMService& document) : document_(document) {}

    PDF::IDOMService& GetDocument() const { return document_; }

    /// For glyphs by their numbers. Null for a program that no document can hold.
    ISmartPtr<PDF::IFontEx> GetFont(CXPSFont& font);
    /// Gives the fonts what is needed to show the text written so far.
    void FinishFonts();
    /// Null for a picture that can't be read.
    PDF::IStreamObject* GetImage(CResources& resources, const std::string& name, const std::string& profile);
    /// Null for colours of the screen, and for profiles that documents don't have.
    PDF::IObject* GetColorSpace(const SColor& color);

    // Visuals. Those of a page go with its markup.

    struct SVisual {
        const XML::Node* node;
        /// The part of it that shows.
        std::array<double, 4> box;
        auto operator<=>(const SVisual&) const = default;
    };
    std::map<SVisual, PDF::IStreamObject*> visuals;
    /// Those that are being written: none shows itself.
    std::vector<const XML::Node*> open_visuals;

private:
    PDF::IDOMService& document_;
    std::map<CXPSFont*, std::pair<ISmartPtr<CXPSFont>, ISmartPtr<PDF::IFontEx>>> fonts_;
    /// By their programs: packages often have one font in several parts.
    std::map<std::string, ISmartPtr<PDF::IFontEx>> programs_;
    std::map<std::pair<std::string, std::string>, PDF::IStreamObject*> images_;
    std::map<CColorTransformer*, std::pair<ISmartPtr<CColorTransformer>, PDF::IObject*>> spaces_;
};

} // namespace QV::XPS
