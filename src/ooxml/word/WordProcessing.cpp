/*
 * Finds the parts that belong to the main part of a Word package and builds settings, styles,
 * fonts and numbering from them. The first three are made on first use and kept in members, so
 * later calls return the same object. Numbering is made anew for each call and belongs to the
 * caller.
 */
#include "ooxml/package/PackageParts.h"
#include "ooxml/word/FontTable.h"
#include "ooxml/word/PropertyReader.h"
#include "ooxml/word/Section.h"
#include "ooxml/word/Styles.h"

namespace QV::OOXML {

CWordProcessing::CWordProcessing(std::unique_ptr<OPC::Package> package) : CPackageInfo(std::move(package)) {}
// Here the includes above have made the types complete, which unique_ptr needs to delete its
// objects.
CWordProcessing::~CWordProcessing() = default;

const Word::SDocSettings& CWordProcessing::GetSettings()
{
    if (settings_) return *settings_;
    const ISmartPtr<OPC::XmlPart> part = GetPartByRelType(RelationType::Settings, GetMainPartName());
    // A missing setting is false, and one that is there may still say no.
    const auto is_set = [root = FindRoot(part)](std::u16string_view name) {
        const XML::Node* setting = FindChild(root, name, Word::MainNamespace);
        return setting && IsTrueElement(*setting);
    };
    // The order of the values has to match the fields of SDocSettings.
    settings_ =
        std::make_unique<Word::SDocSettings>(Word::SDocSettings{is_set(u"gutterAtTop"), is_set(u"evenAndOddHeaders")});
    return *settings_;
}

const Word::IStyles& CWordProcessing::GetStyles()
{
    if (!styles_) {
        const ISmartPtr<OPC::XmlPart> part = GetPartByRelType(RelationType::Styles, GetMainPartName());
        const ISmartPtr<OPC::XmlPart> theme = GetPartByRelType(RelationType::Theme, GetMainPartName());
        styles_ = std::make_unique<Word::CStyles>(FindRoot(part), FindRoot(theme));
    }
    return *styles_;
}

const Word::IFontTable& CWordProcessing::GetFontTable()
{
    if (!fonts_) {
        const ISmartPtr<OPC::XmlPart> part = GetPartByRelType(RelationType::FontTable, GetMainPartName());
        // Without the part, the table is still made, with an empty name.
        fonts_ = std::make_unique<Word::CFontTable>(GetPackage(), part ? part->GetName() : "", FindRoot(part));
    }
    return *fonts_;
}

std::unique_ptr<Word::CNumbering> CWordProcessing::CreateNumbering() const
{
    const ISmartPtr<OPC::XmlPart> part = GetPartByRelType(RelationType::Numbering, GetMainPartName());
    return std::make_unique<Word::CNumbering>(FindRoot(part));
}

} // namespace QV::OOXML
