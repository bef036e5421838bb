// What a word-processing document has on its pages, for tests.
#pragma once

#include "content/objects/RichGroup.h"
#include "content/objects/RichText.h"
#include "ooxml/BaseDocument.h"
#include "ooxml/OfficeFile.h"

namespace Tools {

/// Letters beside each other, with the start of their baseline.
struct SText {
    std::u16string text;
    QV::qv_point place;
    /// From there.
    QV::qv_rect bounds;
};

inline void CollectTexts(const QV::Content::CRichCollection& objects, std::vector<SText>& texts)
{
    for (QV::Content::CBaseObject* object : objects.GetList()) {
        if (object->GetObjectType() == QV::Content::ObjectType::Group)
            CollectTexts(static_cast<QV::Content::CRichGroup&>(*object).GetChildList(), texts);
        if (object->GetObjectType() != QV::Content::ObjectType::Text) continue;
        auto& text = static_cast<QV::Content::CRichText&>(*object);
        QV::qv_point place;
        object->GetOwnMatrix().TransformPoint(place);
        texts.push_back({text.GetText(), place, text.GetLayoutBounds()});
    }
}

class CPages {
public:
    explicit CPages(const COfficeFile& file) : document_(file.Open()->CreateDocument(nullptr)) {}

    std::uint32_t GetCount() const { return document_->GetPageCount(); }
    std::vector<SText> GetTexts(std::uint32_t page = 0) const
    {
        std::vector<SText> texts;
        CollectTexts(GetPages().GetPageContent(page)->GetCollection(), texts);
        return texts;
    }
    std::u16string Join(std::uint32_t page = 0) const
    {
        std::u16string joined;
        for (const SText& text : GetTexts(page)) joined += text.text + u'|';
        return joined;
    }
    QV::CRCDocProvider& GetPages() const
    {
        return dynamic_cast<QV::OOXML::CBaseDocument&>(*document_).GetProvider();
    }

private:
    QV::ISmartPtr<QV::ISimpleDocument> document_;
};

inline std::string MakeStyled(const std::string& properties, const std::string& text)
{
    return "<w:p><w:pPr>" + properties +
           "</w:pPr><w:r><w:rPr><w:rFonts w:hAnsi=\"Liberation Serif\"/><w:sz w:val=\"24\"/></w:rPr>" + text +
           "</w:r></w:p>";
}

inline std::string Write(const std::string& text)
{
    return "<w:t>" + text + "</w:t>";
}

/// Something beside which text stands, at this place of the page. In points.
inline std::string MakePicture(int x, int y, int width, int height)
{
    const auto to_units = [](int points) { return std::to_string(points * 12700); };
    const auto place = [&](const std::string& axis, int offset) {
        return "<wp:position" + axis + " relativeFrom=\"page\"><wp:posOffset>" + to_units(offset) +
               "</wp:posOffset></wp:position" + axis + ">";
    };
    return "<w:drawing><wp:anchor>" + place("H", x) + place("V", y) + "<wp:extent cx=\"" + to_units(width) +
           "\" cy=\"" + to_units(height) + "\"/><wp:wrapSquare wrapText=\"bothSides\"/></wp:anchor></w:drawing>";
}

} // namespace Tools
