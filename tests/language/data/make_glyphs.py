#!/usr/bin/env python3
"""Draws the characters of the test texts (glyphs.txt) from free fonts: DejaVu Serif and Noto Sans
CJK, 10 points at 300 dpi. Needs Pillow and the fonts. Usage: make_glyphs.py > glyphs.txt

The file holds first the texts, each after its name, and then a line for each character:
the character, its advance, the left and top of its ink, width, height, rows in hexadecimal.
"""
from PIL import Image, ImageDraw, ImageFont

SIZE = 42  # pixels
LATIN = ("/usr/share/fonts/truetype/dejavu/DejaVuSerif.ttf", 0)
CJK = "/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc"
TEXTS = {
    "English": (LATIN, "The boats are painted before the first trip of spring. Early guests can "
                       "watch this from an old stone bridge. "),
    "Japanese": ((CJK, 0), "船は春の最初の航海の前に塗り直されます。"),
    "Katakana": ((CJK, 0), "ハイトノリヘニコレフ"),
    "Korean": ((CJK, 1), "배는 봄의 첫 항해 전에 다시 칠합니다. "),
    "Chinese": ((CJK, 2), "春天第一次出航之前给船只重新刷漆。"),
}


def draw(character, font):
    advance = round(font.getlength(character))
    page = Image.new("L", (2 * SIZE, 2 * SIZE), 255)
    ImageDraw.Draw(page).text((SIZE // 2, SIZE // 2), character, font=font, fill=0)
    ink = page.point(lambda level: 255 if level < 128 else 0, "1")
    box = ink.getbbox()
    if not box:
        return f"{advance} 0 0 0 0 -"
    left, top, right, bottom = box
    rows = ink.crop(box).tobytes().hex()
    return f"{advance} {left - SIZE // 2} {top - SIZE // 2} {right - left} {bottom - top} {rows}"


glyphs = {}
for name, ((path, index), text) in TEXTS.items():
    font = ImageFont.truetype(path, SIZE, index=index)
    print(name, text.replace(" ", "_"))
    for character in text:
        glyphs.setdefault(character.replace(" ", "_"), draw(character, font))
print()
for character, glyph in glyphs.items():
    print(character, glyph)
