// The codes of deflate.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace QV::Imaging {

/// Codes for symbols, as deflate has them: the more often one occurs, the shorter. Count the frequencies, then build.
template<std::size_t Count>
struct PrefixCode {
    std::uint32_t frequencies[Count]{};
    std::uint8_t lengths[Count]{};
    /// With the first bit lowest, as they are written.
    std::uint16_t codes[Count]{};

    /// No code gets longer than `max_bits`; symbols that don't occur have none.
    void Build(int max_bits)
    {
        std::uint32_t weights[Count];
        std::copy_n(frequencies, Count, weights);
        while (!FindLengths(weights, max_bits))
            for (std::uint32_t& weight : weights) weight = (weight + 1) / 2;
        AssignCodes();
    }

private:
    /// False if a code gets too long.
    bool FindLengths(const std::uint32_t (&weights)[Count], int max_bits)
    {
        // Leaves by weight, then the nodes above them, which come in the order of their weights by themselves.
        std::uint64_t leaves[Count];
        std::size_t leaf_count = 0;
        for (std::size_t symbol = 0; symbol < Count; ++symbol) {
            lengths[symbol] = 0;
            if (weights[symbol]) leaves[leaf_count++] = std::uint64_t(weights[symbol]) << 16 | symbol;
        }
        if (leaf_count < 2) {
            for (std::size_t index = 0; index < leaf_count; ++index) lengths[leaves[index] & 0xFFFF] = 1;
            return true;
        }
        std::sort(leaves, leaves + leaf_count);
        std::uint64_t nodes[Count];
        std::uint16_t leaf_parents[Count], node_parents[Count];
        std::size_t next_leaf = 0, next_node = 0;
        for (std::size_t node = 0; node + 1 < leaf_count; ++node) {
            std::uint64_t sum = 0;
            for (int child = 0; child < 2; ++child) {
                if (next_leaf < leaf_count && (next_node == node || leaves[next_leaf] >> 16 <= nodes[next_node])) {
                    sum += leaves[next_leaf] >> 16;
                    leaf_parents[next_leaf++] = std::uint16_t(node);
                } else {
                    sum += nodes[next_node];
                    node_parents[next_node++] = std::uint16_t(node);
                }
            }
            nodes[node] = sum;
        }
        std::uint8_t depths[Count];
        depths[leaf_count - 2] = 0;
        for (std::size_t node = leaf_count - 2; node-- > 0;)
            depths[node] = std::uint8_t(depths[node_parents[node]] + 1);
        for (std::size_t leaf = 0; leaf < leaf_count; ++leaf) {
            const int length = depths[leaf_parents[leaf]] + 1;
            if (length > max_bits) return false;
            lengths[leaves[leaf] & 0xFFFF] = std::uint8_t(length);
        }
        return true;
    }

    void AssignCodes()
    {
        std::uint32_t next[17]{}, counts[17]{};
        for (const std::uint8_t length : lengths) ++counts[length];
        counts[0] = 0;
        for (int length = 1; length <= 15; ++length) next[length + 1] = (next[length] + counts[length]) << 1;
        for (std::size_t symbol = 0; symbol < Count; ++symbol) {
            std::uint32_t code = lengths[symbol] ? next[lengths[symbol]]++ : 0, reversed = 0;
            for (int bit = 0; bit < lengths[symbol]; ++bit, code >>= 1) reversed = reversed << 1 | (code & 1);
            codes[symbol] = std::uint16_t(reversed);
        }
    }
};

} // namespace QV::Imaging
