// Makes a PDF/A file of a document, from its catalog down to the data of every stream.
#pragma once

#include "base/Guards.h"
#include "base/Matrix.h"
#include "pdf/content/operators/ResourceWalker.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/PDFAContext.h"
#include "pdf/transform/archives/ColorsToPDFA.h"
#include "pdf/transform/archives/FilesToPDFA.h"
#include "pdf/transform/archives/Inks.h"

#include <map>
#include <set>
#include <vector>

namespace QV::PDF {

class IPageEx;

namespace Content {
class CContentStream;
}

/// For one conversion. What was mended before it fails stays mended, but the document claims nothing then.
class CPDFAConverter final : public IPDFAContext, private IResourceCallback, private IObjectWalker {
public:
    CPDFAConverter(CDocProps& properties, std::uint32_t level, IPDFAMessages* messages);

    /// Codes: 0x4009 for what can't be made PDF/A, once it is reported; 0x400A when the host ends it.
    void Run();

    std::uint32_t GetLevel() const override { return level_; }
    void ReportError(std::uint32_t message) override;
    void WalkResources(IDictionary& resources) override { resources_.WalkResources(&resources); }
    void WalkPage(IDictionary& page) override;

private:
    bool OnResources(IDictionary& resources) override;
    bool OnExtGState(IDictionary& settings) override;
    bool OnXObject(IStreamObject& object) override;
    bool OnObject(IObject* object) override;

    void ConvertDocument();
    void CheckPageSize(const IPageEx& page);
    void RemoveInheritedResources();
    void ConvertFonts();
    void ConvertForm(IStreamObject& form);
    /// Answers what device colours it paints with.
    std::uint32_t ConvertContent(const ISmartPtr<Content::CContentStream>& content, IDictionary& owner);

    /// What can't be made fit for archives matters only where it is drawn.
    void RemoveUnfitForms();

    void ConvertGroup(IDictionary& owner);
    void ConvertBlendMode(IDictionary& settings);
    void EmptyLostPage(IDictionary& dictionary);
    void ConvertStream(IStreamObject& stream);

    IDOMService& GetService() const { return properties_.GetCatalog().GetOwner(); }
    bool IsFirstPart() const { return level_ >> 4 == 1; }
    void Warn(std::uint32_t message) { ReportError(PDFAMessage::Warning | message); }
    void Refuse(std::uint32_t message) { ReportError(PDFAMessage::Error | message); }
    void Remove(IDictionary& dictionary, std::string_view key, std::uint32_t message)
    {
        if (dictionary.Remove(key)) Warn(message);
    }

    CDocProps& properties_;
    const std::uint32_t level_;
    IPDFAMessages* messages_;
    /// Containers whose own data have been checked.
    CVisitedSet<const IObject*> checked_;
    CResourceWalker resources_{*this, ResourceKind::All};
    CColorsToPDFA colors_{properties_.GetCatalog(), *this};
    CInks inks_;
    std::set<const IObject*> pages_;
    /// Drawings that have all that they use.
    CVisitedSet<const IObject*> completed_;
    /// Lists of forms and pictures, and what some content draws of them.
    std::vector<IDictionary*> drawings_;
    std::set<const IObject*> drawn_;
    std::set<const IObject*> unfit_;
    CFilesToPDFA files_{properties_.GetCatalog(), *this};
    /// Pages that were larger by a unit of their own, which places on them count in.
    std::map<const IObject*, qv_matrix> enlarged_pages_;
};

} // namespace QV::PDF
