// Every decoder here works on its own copy of the bit reader, so that the waiting bits stay in
// registers, and puts it back at the end.
//
// A symbol is a run of zeros (high nibble) and the size in bits of the magnitude that follows it.
// The short ones come out of the tables together with their magnitude.
#include "jpeg/decode_blocks.h"

#include "jpeg/tables.h"

namespace nuv {
namespace {

/// Names the reason why a code could not be read.
JpegStatus uncovered(const EntropyReader& in, JpegStatus no_code) {
    return in.looked_past_end() ? kJpegEndOfData : no_code;
}

/// The signed value of a magnitude of `size` bits: the lower half of the patterns is negative.
int32_t extended(uint32_t magnitude, uint32_t size) {
    const int32_t value = static_cast<int32_t>(magnitude);
    return magnitude >> (size - 1) ? value : value - ((1 << size) - 1);
}

struct Symbol {
    uint32_t run, size;
    int32_t value;  // 0 when size is 0
    bool covered;
};

Symbol folded_symbol(uint32_t entry) {
    return {entry >> 12 & 15, entry >> 8 & 15, static_cast<int32_t>(entry) >> 16,
            entry != kNoHuffCode};
}

/// A symbol whose magnitude follows in the stream.
inline Symbol plain_symbol(EntropyReader& in, uint32_t entry) {
    in.skip(entry & 255);
    const uint32_t size = entry >> 8 & 15;
    const int32_t value = size ? extended(in.take(size), size) : 0;
    return {entry >> 12 & 15, size, value, entry != kNoHuffCode};
}

inline Symbol dc_symbol(EntropyReader& in, const HuffTableRecord& dc) {
    in.fill();
    const uint32_t next16 = in.next16();
    const HuffLookupLevel& first = dc.level[0];
    const uint32_t index = next16 >> first.shift;
    if (index >= first.limit) return plain_symbol(in, dc.level[1].entry(next16));
    const uint32_t entry = first.table[index];
    in.skip(entry & 255);
    return folded_symbol(entry);
}

/// The symbols that the first level of an AC table does not hold.
inline Symbol long_ac_symbol(EntropyReader& in, const HuffTableRecord& ac, uint32_t next16) {
    if (next16 >= ac.level[1].limit) return plain_symbol(in, ac.level[2].entry(next16));
    const uint32_t entry = ac.level[1].entry(next16);
    in.skip(entry & 255);
    return folded_symbol(entry);
}

inline Symbol ac_symbol(EntropyReader& in, const HuffTableRecord& ac) {
    in.fill();
    const uint32_t next16 = in.next16();
    const HuffLookupLevel& first = ac.level[0];
    const uint32_t index = next16 >> first.shift;
    if (index >= first.limit) return long_ac_symbol(in, ac, next16);
    const uint32_t entry = first.table[index];
    in.skip(entry & 255);
    return folded_symbol(entry);
}

/// An AC symbol as refinement scans use it: the code alone, without a magnitude.
inline Symbol ac_code(EntropyReader& in, const HuffTableRecord& ac) {
    in.fill();
    const uint32_t next16 = in.next16();
    uint32_t entry, folded;
    if (next16 >> ac.level[0].shift < ac.level[0].limit) {
        entry = ac.level[0].entry(next16);
        folded = entry >> 8 & 15;
    } else if (next16 < ac.level[1].limit) {
        entry = ac.level[1].entry(next16);
        folded = entry >> 8 & 15;
    } else {
        entry = ac.level[2].entry(next16);
        folded = 0;
    }
    in.skip((entry & 255) - folded);
    return {entry >> 12 & 15, entry >> 8 & 15, 0, entry != kNoHuffCode};
}

int32_t wrapped_sum(int32_t a, int32_t b) {
    return static_cast<int32_t>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
}

int16_t scaled(int32_t value, uint32_t factor) {
    return static_cast<int16_t>(static_cast<uint32_t>(value) * factor);
}

/// The blocks of an end-of-band symbol: a power of two and as many bits below it.
uint32_t end_of_band_blocks(EntropyReader& in, uint32_t exponent) {
    return (1u << exponent) + (exponent ? in.read(exponent) : 0);
}

/// Reads whether a coefficient that is already known gets this scan's bit, and adds it.
inline void correct(EntropyReader& in, int16_t& coefficient, int unit) {
    if (in.read(1) && (coefficient & unit) == 0)
        coefficient = static_cast<int16_t>(coefficient + (coefficient > 0 ? unit : -unit));
}

}  // namespace

JpegStatus jpgReadGetSpatialDifference(EntropyReader& bits, const HuffTableRecord& dc,
                                       int32_t* difference) {
    const Symbol symbol = dc_symbol(bits, dc);
    if (!symbol.covered) return uncovered(bits, kJpegNoDcCode);
    *difference = symbol.value;
    return kJpegOk;
}

JpegStatus jpgReadGetCoefficient(EntropyReader& bits, JpegComponent& component,
                                 const uint32_t* quantisation, int16_t* block, int* last_zigzag) {
    EntropyReader in = bits;
    const Symbol dc = dc_symbol(in, *component.dc_table);
    if (!dc.covered) return uncovered(in, kJpegNoDcCode);
    component.dc_predictor = wrapped_sum(component.dc_predictor, dc.value);
    block[0] = scaled(component.dc_predictor, quantisation[0]);

    const HuffTableRecord& ac = *component.ac_table;
    uint32_t k = 0;
    int last = 0;
    for (;;) {
        const Symbol symbol = ac_symbol(in, ac);
        if (symbol.size == 0) {
            if (!symbol.covered) return uncovered(in, kJpegNoAcCode);
            if (symbol.run == 0) break;
            k += 16;
            if (k > 63) break;
            continue;
        }
        k += symbol.run + 1;
        if (k > 63) break;  // the run leads out of the block
        block[kNaturalOrder[k]] = scaled(symbol.value, quantisation[k]);
        last = static_cast<int>(k);
        if (k == 63) break;
    }
    *last_zigzag = last;
    bits = in;
    return kJpegOk;
}

JpegStatus jpgReadGetProgressiveDCBaseCoefficient(EntropyReader& bits, JpegComponent& component,
                                                  const ProgressiveBand& band, int16_t* block) {
    int32_t difference = 0;
    const JpegStatus status = jpgReadGetSpatialDifference(bits, *component.dc_table, &difference);
    if (status) return status;
    component.dc_predictor = wrapped_sum(component.dc_predictor, difference);
    block[0] = scaled(component.dc_predictor, 1u << band.low_bit);
    return kJpegOk;
}

void jpgReadGetProgressiveDCDiffCoefficient(EntropyReader& bits, const ProgressiveBand& band,
                                            int16_t* block) {
    if (bits.read(1)) block[0] = static_cast<int16_t>(block[0] | 1 << band.low_bit);
}

JpegStatus jpgReadGetProgressiveACBaseCoefficient(EntropyReader& bits, const HuffTableRecord& ac,
                                                  const ProgressiveBand& band, uint32_t* run,
                                                  int16_t* block) {
    if (*run > 0) {
        --*run;
        return kJpegOk;
    }
    EntropyReader in = bits;
    for (int k = band.first; k <= band.last; ++k) {
        const Symbol symbol = ac_symbol(in, ac);
        if (symbol.size != 0) {
            k += static_cast<int>(symbol.run);
            if (k > 63) break;
            block[kNaturalOrder[static_cast<size_t>(k)]] = scaled(symbol.value, 1u << band.low_bit);
        } else if (symbol.run == 15) {
            k += 15;
        } else {
            if (!symbol.covered) return uncovered(in, kJpegNoAcCode);
            *run = end_of_band_blocks(in, symbol.run) - 1;
            break;
        }
    }
    bits = in;
    return kJpegOk;
}

JpegStatus jpgReadGetProgressiveACDiffCoefficient(EntropyReader& bits, const HuffTableRecord& ac,
                                                  const ProgressiveBand& band, uint32_t* run,
                                                  int16_t* block) {
    EntropyReader in = bits;
    const int unit = 1 << band.low_bit;
    int k = band.first;
    while (*run == 0 && k <= band.last) {
        const Symbol symbol = ac_code(in, ac);
        if (!symbol.covered) return uncovered(in, kJpegNoAcCode);
        int fresh = 0;
        if (symbol.size != 0) {
            if (symbol.size != 1) return kJpegRefused;
            fresh = in.read(1) ? unit : -unit;
        } else if (symbol.run != 15) {
            *run = end_of_band_blocks(in, symbol.run);
            break;
        }
        // The run counts zeros only; what is already known is corrected on the way.
        int zeros = static_cast<int>(symbol.run);
        for (; k <= band.last; ++k) {
            int16_t& coefficient = block[kNaturalOrder[static_cast<size_t>(k)]];
            if (coefficient != 0) {
                correct(in, coefficient, unit);
            } else if (--zeros < 0) {
                if (fresh != 0) coefficient = static_cast<int16_t>(fresh);
                break;
            }
        }
        ++k;
    }
    if (*run > 0) {
        for (; k <= band.last; ++k) {
            int16_t& coefficient = block[kNaturalOrder[static_cast<size_t>(k)]];
            if (coefficient != 0) correct(in, coefficient, unit);
        }
        --*run;
    }
    bits = in;
    return kJpegOk;
}

}  // namespace nuv
