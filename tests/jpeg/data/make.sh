#!/bin/sh
# Makes the JPEG files that the decoder's tests read. Needs python3, libjpeg's tools and exiftool.
# The picture is the one that decode_test.cpp expects.
set -e
cd "$(dirname "$0")"
rm -f ./*.jpg
picture=$(mktemp) scans=$(mktemp)
trap 'rm -f "$picture" "$scans"' EXIT
python3 - "$picture" <<'PYTHON'
import sys
with open(sys.argv[1], "wb") as out:
    out.write(b"P6 43 37 255\n")
    for y in range(37):
        for x in range(43):
            out.write(bytes((60 + 4 * x, 220 - 5 * y, 30 + 2 * x + 2 * y)))
PYTHON
make() {
    name=$1
    shift
    cjpeg -quality 95 -optimize "$@" -outfile "$name.jpg" "$picture"
}
make 444 -sample 1x1
make 422 -sample 2x1
make 440 -sample 1x2
make 411 -sample 4x1
make 420
make 420_restart -restart 1B
make gray -grayscale
make rgb -rgb

printf '0;\n1 2;\n' > "$scans"
make 420_two_scans -scans "$scans"
printf '2;\n0;\n1;\n' > "$scans"
make 420_three_scans -restart 2B -scans "$scans"

jpegtran -progressive -outfile 420_progressive.jpg 420.jpg
jpegtran -progressive -restart 2B -outfile 420_progressive_restart.jpg 420.jpg
jpegtran -progressive -outfile gray_progressive.jpg gray.jpg

# The same resolution in both byte orders, without a JFIF segment.
for order in II MM; do
    cjpeg -quality 50 -optimize -grayscale -outfile exif_$order.jpg "$picture"
    exiftool -q -overwrite_original -JFIF:all= -ExifByteOrder=$order \
        -XResolution=300 -YResolution=200 -ResolutionUnit=inches exif_$order.jpg
done
cp exif_MM.jpg exif_thumbnail.jpg
exiftool -q -overwrite_original "-ThumbnailImage<=gray.jpg" exif_thumbnail.jpg
