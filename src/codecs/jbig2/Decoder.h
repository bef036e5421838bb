// Reads a JBIG2 page from its segments.
#pragma once

#include "codecs/jbig2/SymbolDictionary.h"

#include <map>

namespace QV::Jbig2 {

class CDecoder {
public:
    /// `page_pixels`: how large the page should be, which bounds the work; 0 when that is not known.
    explicit CDecoder(std::uint64_t page_pixels = 0);

    /// The segments of a whole file, or bare ones as PDF files embed them. Damage ends the reading; what came before
    /// it stays.
    void Read(std::span<const std::uint8_t> data);
    /// The first page; null when there is none.
    const CBitmap* GetPage() const { return page_ ? &*page_ : nullptr; }

private:
    struct Segment {
        std::uint32_t number = 0;
        std::uint8_t kind = 0;
        std::vector<std::uint32_t> referred;
        std::uint32_t page = 0;
        std::uint32_t length = 0;
        std::span<const std::uint8_t> data;
    };
    /// What other segments can refer to.
    struct Result {
        SymbolDictionary symbols;
        std::vector<BitmapPtr> patterns;
        std::shared_ptr<const CHuffmanTable> table;
        BitmapPtr region;
    };
    struct Region {
        std::uint32_t width, height, x, y;
        Combine operation;
    };

    static bool ReadHeader(CBits& bits, Segment& segment);
    static std::uint32_t FindLength(const Segment& segment, std::span<const std::uint8_t> data);
    void ReadSegment(const Segment& segment);
    void ReadPage(CBits& bits);
    void ReadStripeEnd(CBits& bits);
    static Region ReadRegion(CBits& bits);

    CBitmap ReadGenericRegion(const Region& region, CBits& bits);
    CBitmap ReadRefinedRegion(const Region& region, CBits& bits, const Segment& segment);
    CBitmap ReadTextRegion(const Region& region, CBits& bits, const Segment& segment);
    void FinishRegion(const Segment& segment, const Region& region, CBitmap&& bitmap);

    SymbolInputs GetInputs(const Segment& segment) const;
    std::vector<BitmapPtr> GetPatterns(const Segment& segment) const;

    std::map<std::uint32_t, Result> results_;
    std::optional<CBitmap> page_;
    std::uint32_t page_number_ = 0;
    bool is_black_ = false;
    bool grows_ = false;
    bool is_done_ = false;
    CStepBudget pixels_;
};

} // namespace QV::Jbig2
