// Collects the coefficients of all scans of a frame, and turns them into samples.
//
// A scan of several components covers whole MCUs. A scan of one covers that component's blocks row
// by row, without those that lie outside the image, and each block counts as an MCU.
#include <algorithm>

#include "jpeg/decode_blocks.h"
#include "jpeg/decode_state.h"
#include "jpeg/inverse_dct.h"
#include "jpeg/tables.h"

namespace nuv {
namespace {

constexpr size_t kBlockBytes = kBlockSize * sizeof(int16_t);

/// The store keeps coefficients as they were coded; a sequential scan's are multiplied by 1 here.
constexpr auto kNoQuantisation = [] {
    std::array<uint32_t, kBlockSize> ones{};
    ones.fill(1);
    return ones;
}();

// With 6 blocks to an MCU, 100 x 50 MCUs make 30000 blocks of 128 bytes, 3840000 bytes in all. The
// operands are widened before they are multiplied.
size_t store_size(const JpegReader& reader) {
    return static_cast<size_t>(reader.mcus_per_row) * static_cast<size_t>(reader.mcu_rows) *
           static_cast<size_t>(reader.blocks_per_mcu) * kBlockBytes;
}

/// Blocks that a component has in one direction: its share of the image's samples, in eights.
int32_t blocks_inside(int32_t image_size, int factor, int max_factor) {
    // Both divisions round up. A width of 17 with factor 1 of 2 gives 9 samples and so 2 blocks; a
    // width of 16 gives 8 samples and 1 block.
    const int32_t samples = (image_size * factor + max_factor - 1) / max_factor;
    return (samples + 7) / 8;
}

// Keeps a store that exists already, so that progressive scans decoded over several calls add to
// the same coefficients.
JpegStatus make_store(JpegReader& reader) {
    if (reader.store.coefficients) return kJpegOk;
    // The size is checked before the allocation, so dimensions from a header can't ask for more
    // than kMaxImageBytes.
    if (!store_fits(reader)) return kJpegNoMemory;
    // Cleared: a file need not bring every block.
    reader.store.coefficients.reset(static_cast<int16_t*>(std::calloc(store_size(reader) + 1, 1)));
    if (!reader.store.coefficients) return kJpegNoMemory;
    // Counts blocks, not bytes: the planes lie one behind the other. For 10 x 5 MCUs with factors
    // 2x2, 1x1 and 1x1, they start at blocks 0, 200 and 250.
    size_t next = 0;
    for (size_t c = 0; c < static_cast<size_t>(reader.component_count); ++c) {
        const JpegComponent& component = reader.components[c];
        CoefficientStore::Plane& plane = reader.store.planes[c];
        // A plane's row covers whole MCUs, including blocks outside the image, which interleaved
        // scans carry as well.
        plane = {next, reader.mcus_per_row * component.h()};
        next += static_cast<size_t>(plane.blocks_per_row) *
                static_cast<size_t>(reader.mcu_rows * component.v());
    }
    return kJpegOk;
}

JpegStatus decode_block(JpegReader& reader, int c, int16_t* block) {
    JpegComponent& component = reader.components[static_cast<size_t>(c)];
    const JpegScan& scan = reader.scan;
    const ProgressiveBand band{scan.first_coefficient, scan.last_coefficient, scan.low_bit};
    EntropyReader& bits = reader.bits;
    // A sequential scan brings a block complete, so the block is cleared first and a repeated
    // component replaces the earlier values.
    if (!reader.progressive()) {
        std::fill_n(block, kBlockSize, int16_t{0});
        int last = 0;
        return jpgReadGetCoefficient(bits, component, kNoQuantisation.data(), block, &last);
    }
    if (band.last == 0 && band.first == 0) {
        // A refinement adds a bit to the value already stored, so the block must not be cleared
        // here.
        if (scan.refines != 0) {
            jpgReadGetProgressiveDCDiffCoefficient(bits, band, block);
            return kJpegOk;
        }
        // Clears the AC coefficients too, so a component's first DC scan has to come before its AC
        // scans.
        std::fill_n(block, kBlockSize, int16_t{0});
        return jpgReadGetProgressiveDCBaseCoefficient(bits, component, band, block);
    }
    // AC scans share end_of_band_run from block to block; reset_prediction sets it back to 0 at a
    // restart.
    const auto decode = scan.refines != 0 ? jpgReadGetProgressiveACDiffCoefficient
                                          : jpgReadGetProgressiveACBaseCoefficient;
    return decode(bits, *component.ac_table, band, &reader.end_of_band_run, block);
}

/// What follows a decoded MCU that isn't the scan's last.
JpegStatus after_mcu(JpegReader& reader) {
    // count_mcu can meet the end marker and set `finished` while still returning kJpegOk. As MCUs
    // are still due here, that means the data ended early.
    const JpegStatus status = count_mcu(reader);
    if (status) return status;
    return reader.finished ? kJpegEndOfData : kJpegOk;
}

JpegStatus decode_interleaved_scan(JpegReader& reader) {
    // A copy, because the end of a restart interval may parse a scan header into reader.scan. A
    // header that differs ends decoding, so the copy stays valid.
    const JpegScan scan = reader.scan;
    const int64_t mcus = int64_t{reader.mcus_per_row} * reader.mcu_rows;
    for (int64_t mcu = 0; mcu < mcus; ++mcu) {
        const int32_t row = static_cast<int32_t>(mcu / reader.mcus_per_row);
        const int32_t column = static_cast<int32_t>(mcu % reader.mcus_per_row);
        for (int k = 0; k < scan.component_count; ++k) {
            const int c = scan.components[static_cast<size_t>(k)];
            const JpegComponent& component = reader.components[static_cast<size_t>(c)];
            const int h = component.h(), v = component.v();
            // Goes through the MCU's blocks row by row. With h = v = 2, block b = 3 of MCU column
            // 5 lands in column 5 * 2 + 1 = 11, in the second block row of the MCU.
            for (int b = 0; b < h * v; ++b) {
                int16_t* block = reader.store.block(c, column * h + b % h, row * v + b / h);
                const JpegStatus status = decode_block(reader, c, block);
                if (status) return status;
            }
        }
        if (reader.bits.past_end()) return kJpegEndOfData;
        // After the last MCU no restart is handled, which leaves the marker there for the caller
        // to look at.
        const JpegStatus status = mcu + 1 < mcus ? after_mcu(reader) : kJpegOk;
        if (status) return status;
    }
    return kJpegOk;
}

/// Blocks that an end-of-band run lets a first AC scan pass over together: all but the last of
/// those up to the end of the row and of the restart interval.
int32_t blocks_to_pass(const JpegReader& reader, int32_t left_in_row) {
    // Only first AC scans can skip blocks. In a refinement, blocks inside a run may still have
    // correction bits to read.
    if (!reader.progressive() || reader.scan.refines != 0) return 0;
    int64_t blocks = std::min<int64_t>(reader.end_of_band_run, left_in_row);
    // Without a restart interval this is 0 or negative and sets no limit.
    const int32_t to_restart = reader.restart_interval - reader.mcus_since_restart;
    if (to_restart > 0) blocks = std::min<int64_t>(blocks, to_restart);
    // One block is left for decode_block and after_mcu, so that row ends and restarts are handled
    // in one place. A run of 10 with 6 blocks left in the row passes 5.
    return static_cast<int32_t>(std::max<int64_t>(blocks - 1, 0));
}

JpegStatus decode_component_scan(JpegReader& reader) {
    const int c = reader.scan.components[0];
    const JpegComponent& component = reader.components[static_cast<size_t>(c)];
    // Covers only blocks that hold image samples: a width of 17 at full sampling gives 3 columns,
    // though the store's row has 4 when MCUs are 16 wide.
    const int32_t columns = blocks_inside(reader.width, component.h(), reader.max_h);
    const int32_t rows = blocks_inside(reader.height, component.v(), reader.max_v);
    for (int32_t row = 0; row < rows; ++row) {
        for (int32_t column = 0; column < columns; ++column) {
            const int32_t passed = blocks_to_pass(reader, columns - column);
            // The column, the run and the restart count move together. Since fewer blocks are
            // passed than remain to the restart, count_mcu still meets the exact equality it tests
            // for.
            column += passed;
            reader.end_of_band_run -= static_cast<uint32_t>(passed);
            reader.mcus_since_restart += passed;

            JpegStatus status = decode_block(reader, c, reader.store.block(c, column, row));
            if (status) return status;
            if (reader.bits.past_end()) return kJpegEndOfData;
            const bool last = row + 1 == rows && column + 1 == columns;
            if (!last && (status = after_mcu(reader))) return status;
        }
    }
    return kJpegOk;
}

JpegStatus decode_scan(JpegReader& reader) {
    if (reader.scan.component_count == 0) return kJpegBadData;
    return reader.scan.component_count == 1 ? decode_component_scan(reader)
                                            : decode_interleaved_scan(reader);
}

JpegStatus next_scan(JpegReader& reader) {
    // The order matters: segments are read from where the entropy reader stopped, and the new
    // entropy reader starts where the scan header ended.
    leave_scan_data(reader);
    const JpegStatus status = jpgReadParseScanLevel(reader);
    if (!status) enter_scan_data(reader);
    return status;
}

/// Quantisation factors of a component in natural order, cut to the 16 bits that a product keeps.
std::array<uint16_t, kBlockSize> natural_factors(const JpegComponent& component) {
    // The table is in zigzag order but the store is in natural order; zigzag position 2, for
    // example, is natural index 8.
    std::array<uint16_t, kBlockSize> factors;
    for (size_t k = 0; k < kBlockSize; ++k)
        factors[kNaturalOrder[k]] = static_cast<uint16_t>(component.quantisation[k]);
    return factors;
}

}  // namespace

bool store_fits(const JpegReader& reader) {
    return store_size(reader) <= kMaxImageBytes;
}

JpegStatus decode_progressive_scans(JpegReader& reader, bool one_scan) {
    JpegStatus status = make_store(reader);
    if (status) return status;
    do {
        // Once the end marker has been met there is no further scan to decode, so another call is
        // refused.
        if (reader.finished) return kJpegRefused;
        if ((status = decode_scan(reader))) return status;
        // Without a marker after the scan, leftover data gives kJpegRefused, while data that is
        // used up gives kJpegEndOfData.
        const uint32_t marker = jpgReadShowMarkerCode(reader).marker;
        if (marker == 0)
            return reader.bits.position() < reader.stream.length ? kJpegRefused : kJpegEndOfData;
        if (marker == kMarkerEoi) {
            reader.finished = true;
            return kJpegOk;
        }
        // The next scan's header is read before returning, so a later call can begin with
        // decode_scan at once.
        if ((status = next_scan(reader))) return status;
    } while (!one_scan);
    return kJpegOk;
}

JpegStatus decode_sequential_scans(JpegReader& reader) {
    // A store that is present here is complete, because the failure path below drops it; repeated
    // calls cost nothing.
    if (reader.store.coefficients) return kJpegOk;
    JpegStatus status = make_store(reader);
    // One bit for each component: three give 0b111, and a scan of component 0 leaves 0b110.
    uint32_t missing = (1u << reader.component_count) - 1;
    while (!status) {
        if ((status = decode_scan(reader))) break;
        for (int k = 0; k < reader.scan.component_count; ++k)
            missing &= ~(1u << reader.scan.components[static_cast<size_t>(k)]);
        if (missing == 0) return kJpegOk;
        status = next_scan(reader);
    }
    // A half-filled store would pass for a complete one on the next call. The emptied scan makes
    // that call fail in decode_scan with kJpegBadData.
    reader.store.coefficients.reset();
    reader.scan = {};
    return status;
}

void samples_from_store(JpegReader& reader, int32_t mcu_row, int level) {
    const int side = block_side(level);
    for (int c = 0; c < reader.component_count; ++c) {
        const JpegComponent& component = reader.components[static_cast<size_t>(c)];
        const auto factors = natural_factors(component);
        const SampleStrips::Strip& strip = reader.strips.components[static_cast<size_t>(c)];
        for (int32_t row = 0; row < component.v(); ++row) {
            uint8_t* samples = strip.samples.get() + static_cast<size_t>(row * side) * strip.stride;
            const int32_t columns = reader.mcus_per_row * component.h();
            const int16_t* stored = reader.store.block(c, 0, mcu_row * component.v() + row);
            for (int32_t column = 0; column < columns; ++column) {
                alignas(16) int16_t block[kBlockSize];
                // Multiplies as unsigned, so that overflow wraps instead of being undefined, and
                // keeps the low 16 bits: 255 times -3 still gives -765.
                for (size_t i = 0; i < kBlockSize; ++i)
                    block[i] = static_cast<int16_t>(uint32_t{factors[i]} *
                                                    static_cast<uint32_t>(int32_t{stored[i]}));
                // The store doesn't record where a block's coefficients end, so the bound is
                // worked out from the block itself.
                if (side == 8)
                    jpgReadInverseDCT(block, last_coefficient_bound(block), samples, strip.stride);
                else
                    reduced_inverse_dct(block, side, samples, strip.stride);
                stored += kBlockSize;
                samples += side;
            }
        }
    }
}

}  // namespace nuv
