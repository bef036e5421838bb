#include "pdf/content/redaction/RectangleRest.h"

#include <algorithm>

namespace QV::PDF::Content {

namespace {

/// In points; nobody sees less.
constexpr double Rounding = 0.001;
constexpr std::size_t MostPieces = 64;

bool Overlap(const qv_rect& a, const qv_rect& b)
{
    return std::min(a.GetMaxX(), b.GetMaxX()) - std::max(a.x, b.x) > Rounding &&
           std::min(a.GetMaxY(), b.GetMaxY()) - std::max(a.y, b.y) > Rounding;
}

/// Adds a piece that isn't a part of another one.
void AddPiece(std::vector<qv_rect>& pieces, const qv_rect& piece)
{
    if (piece.width <= Rounding || piece.height <= Rounding) return;
    if (std::ranges::any_of(pieces, [&](const qv_rect& other) { return other.ContainsRect(piece); })) return;
    std::erase_if(pieces, [&](const qv_rect& other) { return piece.ContainsRect(other); });
    pieces.push_back(piece);
}

} // namespace

std::optional<std::vector<qv_rect>> CutRectangle(const qv_rect& rect, std::span<const qv_rect> holes, bool may_overlap)
{
    if (holes.empty() || rect.width <= Rounding || rect.height <= Rounding) return std::nullopt;
    std::vector<qv_rect> pieces = {rect};
    for (const qv_rect& hole : holes) {
        if (std::ranges::none_of(pieces, [&](const qv_rect& piece) { return Overlap(piece, hole); })) continue;
        std::vector<qv_rect> left;
        for (const qv_rect& piece : pieces) {
            if (!Overlap(piece, hole)) {
                AddPiece(left, piece);
                continue;
            }
            const double top = piece.GetMaxY(), right = piece.GetMaxX();
            AddPiece(left, {piece.x, piece.y, hole.x - piece.x, piece.height});
            AddPiece(left, {hole.GetMaxX(), piece.y, right - hole.GetMaxX(), piece.height});
            AddPiece(left, {piece.x, piece.y, piece.width, hole.y - piece.y});
            AddPiece(left, {piece.x, hole.GetMaxY(), piece.width, top - hole.GetMaxY()});
        }
        pieces = std::move(left);
        if (pieces.size() > MostPieces) return std::nullopt;
    }
    if (!may_overlap)
        for (auto piece = pieces.begin(); piece != pieces.end(); ++piece)
            if (std::any_of(pieces.begin(), piece, [&](const qv_rect& other) { return Overlap(*piece, other); }))
                return std::nullopt;
    return pieces;
}

} // namespace QV::PDF::Content
