// What the lists of a document look like.
#pragma once

#include "ooxml/word/TextProperties.h"

namespace QV::XML {
class Node;
}

namespace QV::OOXML::Word {

/// Of lists and of page numbers. What isn't here counts as decimal.
enum class NumberFormat {
    None = 0,
    Bullet = 1,
    Decimal = 2,
    LowerLetter = 3,
    UpperLetter = 4,
    LowerRoman = 5,
    UpperRoman = 6,
    RussianLower = 7,
    RussianUpper = 8
};
NumberFormat ParseNumberFormat(std::u16string_view text);

struct CLevel {
    /// From 0.
    std::int32_t index = 0;
    std::optional<NumberFormat> format;
    /// "%1" stands for the number of the first level.
    std::optional<std::u16string> text;
    std::optional<std::int32_t> start;
    /// The list that overrides the level begins anew with it.
    bool begins_anew = false;
    /// The level behind which it begins anew.
    std::optional<std::int32_t> restart;
    /// All numbers in the label are decimal.
    bool is_legal = false;
    std::optional<std::u16string> paragraph_style;
    CParagraphProperties paragraph;
    /// Of the label.
    CRunProperties run;

    /// Overrides may say no more than where a level starts.
    bool IsWhole() const { return text || format; }
};

enum class MultiLevelType { SingleLevel = 0, Multilevel = 1, HybridMultilevel = 2 };

struct CAbstractNum {
    std::int32_t id = 0;
    MultiLevelType type = MultiLevelType::SingleLevel;
    /// Its own.
    std::vector<CLevel> levels;
    /// The one whose levels hold for this one, too; null for most.
    const CAbstractNum* linked = nullptr;

    const std::vector<CLevel>& GetLevels() const { return linked ? linked->levels : levels; }

    /// Null when there is none.
    const CLevel* FindLevel(std::int32_t index) const;
};

/// A list that paragraphs name.
struct CNumberingInstance {
    std::int32_t num_id = 0;
    /// Null when the file lacks it.
    const CAbstractNum* abstract = nullptr;
    /// What they set counts before the levels of `abstract`, for labels alone.
    std::vector<CLevel> overrides;

    /// Null when there is none.
    const CLevel* FindLevelOverride(std::int32_t index) const;
};

class CNumbering {
public:
    /// The root of the part; null for a document without lists.
    explicit CNumbering(const XML::Node* root);
    CNumbering(const CNumbering&) = delete;
    CNumbering& operator=(const CNumbering&) = delete;

    /// Null when there is none.
    const CNumberingInstance* FindNumberingInstance(std::int32_t num_id) const;
    const CAbstractNum* FindAbstractNum(std::int32_t id) const;

private:
    void ShareLinkedLevels(const XML::Node& root);

    // By their numbers.
    std::vector<CAbstractNum> abstracts_;
    std::vector<CNumberingInstance> instances_;
};

} // namespace QV::OOXML::Word
