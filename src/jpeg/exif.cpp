// Every offset in the data comes from outside: each is checked with the length it is read for.
#include "jpeg/exif.h"

#include <array>
#include <cstring>

namespace nuv {
namespace {

constexpr uint32_t kExifHeaderBytes = 6;  // "Exif", a zero and a filler
constexpr uint32_t kTiffHeaderBytes = 8;
constexpr uint32_t kEntryBytes = 12;
constexpr uint32_t kValueInEntry = 8;  // offset of the value field in an entry

// Entries with these tags hold the offset of another IFD; open_linked follows it.
constexpr uint16_t kTagExifIfd = 0x8769, kTagGpsIfd = 0x8825, kTagInteroperabilityIfd = 0xA005;

/// Bytes a value of types 0 to 12 takes.
constexpr std::array<uint8_t, 13> kTypeBytes = {1, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};

/// Moves to the Exif segment and past its header.
JpegStatus find_exif_segment(JpegReader* reader, uint32_t* tiff_size) {
    // The first search begins at the start, wherever the reader stands; later ones go on from the
    // segment just seen. Reaching SOS means that there is no Exif data.
    MarkerSearch search = MarkerSearch::from_start;
    for (;;) {
        uint32_t marker = 0, length = 0;
        JpegStatus status = jpgReadSeekMarkerSegment(reader, search, &marker, &length);
        if (status) return status;
        if (marker == kMarkerSos) return kJpegNotPresent;
        search = MarkerSearch::next;
        if (marker != kMarkerApp1 || length < kExifHeaderBytes) continue;
        uint8_t header[kExifHeaderBytes] = {};
        status = jpgReadReadMarkerData(reader, header, kExifHeaderBytes, nullptr);
        if (status) return status;
        // Other kinds of data use APP1 too, so the signature decides, and the search goes on after
        // a mismatch. The sixth byte isn't compared.
        if (std::memcmp(header, "Exif", 5) != 0) continue;  // with its zero
        *tiff_size = length - kExifHeaderBytes;
        return kJpegOk;
    }
}

/// The offset that the current entry holds, of another IFD.
uint32_t linked_ifd(const IfdReader& ifd) {
    return ifd.attribute->u32(ifd.value_offset);
}

JpegStatus open_at(const ExifAttribute& attribute, uint32_t offset, IfdReader& ifd) {
    if (!attribute.holds(offset, 2)) return kJpegBadData;
    const uint32_t entries = attribute.u16(offset);
    // The 6 are the entry count before the entries and the 4-byte link after them: 3 entries need
    // 36 + 6 = 42 bytes. This one check covers every entry and the link.
    if (!attribute.holds(offset, uint64_t{entries} * kEntryBytes + 6)) return kJpegBadData;
    ifd = {};
    // The reader keeps a pointer, so the attribute must outlive it and stay in place.
    ifd.attribute = &attribute;
    ifd.ifd = offset;
    ifd.entry_count = entries;
    return kJpegOk;
}

JpegStatus open_linked(const ExifAttribute& attribute, ExifIfd parent, uint16_t tag,
                       IfdReader& ifd) {
    // The parent is opened in a reader of its own. For interoperability this nests: main leads to
    // exif, and exif to the wanted IFD.
    IfdReader from;
    JpegStatus status = jpgExifReadOpenIFD(attribute, parent, from);
    if (!status) status = jpgExifReadFindIFDEntry(from, tag);
    return status ? status : open_at(attribute, linked_ifd(from), ifd);
}

uint32_t entry_offset(const IfdReader& ifd, uint32_t index) {
    // An index equal to entry_count is valid too and gives the link to the next IFD: with the IFD
    // at 8 and 3 entries, 8 + 2 + 36 = 46.
    return ifd.ifd + 2 + index * kEntryBytes;
}

JpegStatus read_entry(IfdReader& ifd, uint32_t index) {
    const ExifAttribute& data = *ifd.attribute;
    const uint32_t at = entry_offset(ifd, index);
    ifd.tag = static_cast<uint16_t>(data.u16(at));
    ifd.type = static_cast<uint16_t>(data.u16(at + 2));
    ifd.count = data.u32(at + 4);
    ifd.byte_size = 0;
    if (ifd.type >= kTypeBytes.size()) return kJpegBadData;
    // In 64 bits, because 32 could wrap: a count of 0x20000001 with 8 bytes each would seem to
    // take just 8.
    const uint64_t byte_size = uint64_t{kTypeBytes[ifd.type]} * ifd.count;
    if (byte_size >= data.size) return kJpegBadData;
    ifd.byte_size = static_cast<uint32_t>(byte_size);
    const uint32_t field = at + kValueInEntry;
    // Up to 4 bytes stand in the entry itself, more of them elsewhere: two shorts are in the
    // field, three are where the field points. jpgExifReadGetIFDEntryValue checks that range
    // before it reads.
    ifd.value_offset = byte_size <= 4 ? field : data.u32(field);
    return kJpegOk;
}

}  // namespace

uint32_t ExifAttribute::u16(uint32_t offset) const {
    // No range check here: both bytes must be known to exist. The bytes 12 34 give 0x1234 in
    // big-endian data, otherwise 0x3412.
    const uint32_t a = tiff[offset], b = tiff[offset + 1];
    return big_endian ? a << 8 | b : b << 8 | a;
}

uint32_t ExifAttribute::u32(uint32_t offset) const {
    const uint32_t a = u16(offset), b = u16(offset + 2);
    return big_endian ? a << 16 | b : b << 16 | a;
}

JpegStatus jpgReadExifReadAttributeProlog(JpegReader* reader, ExifAttribute& attribute) {
    attribute = {};
    // Filled apart and moved over only at the end, so that on failure the caller has an empty
    // attribute.
    ExifAttribute found;
    JpegStatus status = find_exif_segment(reader, &found.size);
    if (status) return status;
    if (found.size < kTiffHeaderBytes) return kJpegBadData;
    found.tiff = new_bytes(found.size);
    if (!found.tiff) return kJpegNoMemory;
    status = jpgReadReadMarkerData(reader, found.tiff.get(), found.size, &found.size);
    if (status) return status;
    // The read may have delivered less than the segment announced. The size is now what arrived,
    // and the later range checks go by it.
    if (found.size < kTiffHeaderBytes) return kJpegBadData;

    // The byte order mark is "MM" or "II"; anything but an M first counts as little-endian. It
    // must be known before the first u32.
    found.big_endian = found.tiff[0] == 'M';
    found.ifd0 = found.u32(4);
    IfdReader ifd;
    if ((status = open_at(found, found.ifd0, ifd))) return status;
    // open_at has made sure that these four bytes exist. Zero means that no second IFD follows.
    found.ifd1 = found.u32(entry_offset(ifd, ifd.entry_count));
    attribute = std::move(found);
    return kJpegOk;
}

JpegStatus jpgExifReadOpenIFD(const ExifAttribute& attribute, ExifIfd which, IfdReader& ifd) {
    if (!jpgExifCheckParam(&attribute)) return kJpegInvalidHandle;
    switch (which) {
        case ExifIfd::main:
            return open_at(attribute, attribute.ifd0, ifd);
        case ExifIfd::thumbnail:
            return attribute.ifd1 ? open_at(attribute, attribute.ifd1, ifd) : kJpegNotPresent;
        case ExifIfd::exif:
            return open_linked(attribute, ExifIfd::main, kTagExifIfd, ifd);
        case ExifIfd::gps:
            return open_linked(attribute, ExifIfd::main, kTagGpsIfd, ifd);
        case ExifIfd::interoperability:
            return open_linked(attribute, ExifIfd::exif, kTagInteroperabilityIfd, ifd);
    }
    return kJpegOutOfRange;
}

JpegStatus jpgExifReadReadIFDEntry(IfdReader& ifd) {
    if (!jpgExifIFDCheckParam(&ifd)) return kJpegInvalidHandle;
    if (ifd.next_entry >= ifd.entry_count) return kJpegEndOfData;
    // The index advances even if the entry is bad, so the next call goes on behind it.
    return read_entry(ifd, ifd.next_entry++);
}

JpegStatus jpgExifReadFindIFDEntry(IfdReader& ifd, uint16_t tag) {
    if (!jpgExifIFDCheckParam(&ifd)) return kJpegInvalidHandle;
    // Entries are in ascending order of their tags.
    for (uint32_t i = 0; i < ifd.entry_count; ++i) {
        const uint32_t here = ifd.attribute->u16(entry_offset(ifd, i));
        if (here == tag) return read_entry(ifd, i);
        // A larger tag ends the search, as the wanted one can't come after it. The position of
        // jpgExifReadReadIFDEntry isn't touched.
        if (here > tag) break;
    }
    return kJpegNotPresent;
}

JpegStatus jpgExifReadGetIFDEntryValue(const IfdReader& ifd, ExifValue& value) {
    if (!jpgExifIFDCheckParam(&ifd)) return kJpegInvalidHandle;
    const ExifAttribute& data = *ifd.attribute;
    value = {};
    if (!data.holds(ifd.value_offset, ifd.byte_size)) return kJpegBadData;
    switch (ifd.type) {
        case kExifShort:
            if (ifd.count == 1) {
                value.number = data.u16(ifd.value_offset);
                return kJpegOk;
            }
            // One short is a number, and three or more are handed out as raw bytes, still in the
            // file's byte order. None or two are refused.
            if (ifd.count < 3) return kJpegUnsupported;
            [[fallthrough]];
        case kExifAscii:
        case kExifUndefined:
            value.bytes = {data.tiff.get() + ifd.value_offset, ifd.byte_size};
            return kJpegOk;
        case kExifLong:
        case kExifSignedLong:
            if (ifd.count != 1) return kJpegUnsupported;
            value.number = data.u32(ifd.value_offset);
            return kJpegOk;
        case kExifRational:
        case kExifSignedRational:
            // A count of 0 passes the range check above with no bytes at all, so the two reads
            // below would be uncovered.
            if (ifd.count == 0) return kJpegBadData;
            value.number = data.u32(ifd.value_offset);
            // Only the first fraction is read, even when the entry has several. The denominator
            // may be 0, so test it before dividing.
            value.denominator = data.u32(ifd.value_offset + 4);
            return kJpegOk;
        default:
            return kJpegUnsupported;
    }
}

}  // namespace nuv
