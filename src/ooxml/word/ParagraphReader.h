// Makes the flat list of what a paragraph shows from the tree of elements that says it.
#pragma once

#include "ooxml/word/ContentReader.h"

namespace QV::OOXML::Word {

/// For one paragraph.
class CParagraphReader {
public:
    CParagraphReader(const CSourcePart& source, CNotes& notes, const std::u16string& own_number)
        : source_(source),
          notes_(notes),
          own_number_(own_number)
    {}

    /// `bookmarks`: names of those that stand in front of it.
    std::shared_ptr<const CParagraph> Read(const XML::Node& element, bool is_from_box,
                                           std::vector<std::u16string> bookmarks);
    /// The contents of text boxes that the paragraph holds.
    const std::vector<const XML::Node*>& GetTextBoxes() const { return text_boxes_; }

private:
    /// Between its beginning and its end, which stand in different runs.
    struct SField {
        std::u16string instruction;
        bool has_result = false;
        /// Of fields that the layout fills in.
        std::optional<CPageNumber> number;
        std::shared_ptr<const CRunProperties> run;
        /// What a box to tick or a list to choose from shows, which no run says.
        std::u16string choice;
        bool has_text = false;
    };

    void ReadContent(const XML::Node& container);
    void ReadHyperlink(const XML::Node& element);
    void ReadSimpleField(const XML::Node& element);
    void ReadFormula(const XML::Node& element);
    void ReadRun(const XML::Node& element);
    void ReadRunChild(const XML::Node& element);
    void ReadSymbol(const XML::Node& element);
    void ReadNoteReference(const XML::Node& element, bool is_endnote);
    void ReadAlternatives(const XML::Node& element);
    void ReadFieldMark(const XML::Node& element);

    /// `data`: of fields in forms; null for others.
    void BeginField(const XML::Node* data = nullptr);
    void BeginResult();
    void EndField();
    void EndLostField();
    bool IsHidden() const;

    void AddText(std::u16string_view text);
    template<class Content>
    void Add(Content content);
    bool FindTextBoxes(const XML::Node& element);

    const CSourcePart& source_;
    CNotes& notes_;
    const std::u16string& own_number_;
    std::shared_ptr<CParagraph> paragraph_ = std::make_shared<CParagraph>();
    std::shared_ptr<const CRunProperties> run_;
    std::shared_ptr<const CHyperlink> link_;
    /// Text goes on in the last item when that is of the same run.
    std::size_t run_start_ = 0;
    std::vector<SField> fields_;
    std::vector<const XML::Node*> text_boxes_;
};

} // namespace QV::OOXML::Word
