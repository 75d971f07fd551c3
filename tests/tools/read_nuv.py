#!/usr/bin/env python3
"""Reads a page container by its format alone: read_nuv.py FILE [PREFIX]

Prints a line for each page image. With PREFIX, page 1 goes to PREFIX1.pbm, .pgm or .ppm, and so on;
MMR and JPEG data are saved as they are."""
import struct
import sys
import zlib


def netpbm(colour_kind, width, height, bits, palette, rows):
    size = b"%d %d\n" % (width, height)
    if colour_kind == 1:
        return ".pbm", b"P4\n" + size + rows
    if colour_kind == 2:  # entries are blue, green, red and a filler; an odd 4-bit row ends in one too
        line = len(rows) // height
        if bits == 4:
            rows = bytes(v for b in rows for v in (b >> 4, b & 15))
            line *= 2
        pixels = (rows[y * line + x] for y in range(height) for x in range(width))
        rows = b"".join(palette[4 * p:4 * p + 3][::-1] for p in pixels)
    elif bits == 8:
        return ".pgm", b"P5\n" + size + b"255\n" + rows
    return ".ppm", b"P6\n" + size + b"255\n" + rows


data = open(sys.argv[1], "rb").read()
magic, version, total, _, pages = struct.unpack_from("<5I", data)
assert magic == 0x4E555600 and version == 1 and total == len(data), "not a page container"
record = 32
for page in range(1, pages + 1):
    count, following, page_type = struct.unpack_from("<IIH", data, record)
    for entry in range(record + 16, record + 16 + 16 * count, 16):
        kind, object_type, _, at = struct.unpack_from("<4I", data, entry)
        if object_type != 258:
            continue
        size, header, width, height, bits, resolution, compression, colour_kind, colours = \
            struct.unpack_from("<I8H", data, at)
        x_res, y_res = struct.unpack_from("<2H", data, at + 20) if header == 24 else (resolution,) * 2
        print(f"page {page} type {page_type}: {width} x {height}, {bits} bits, {x_res} x {y_res} dpi, "
              f"{('raw', 'MMR', 'Flate', 'JPEG')[compression]}")
        pixels_at = at + header + (4 * (colours or 1 << bits) if colour_kind == 2 else 0)
        pixels = data[pixels_at:at + size]
        if compression in (1, 3):
            suffix = ".mmr" if compression == 1 else ".jpg"
        else:
            rows = zlib.decompress(pixels) if compression == 2 else pixels
            suffix, pixels = netpbm(colour_kind, width, height, bits, data[at + header:pixels_at], rows)
        if len(sys.argv) > 2:
            open(f"{sys.argv[2]}{page}{suffix}", "wb").write(pixels)
    record = following
