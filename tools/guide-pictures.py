#!/usr/bin/env python3
"""Makes the pictures of the authors' guide anew, by playing the carts that it shows.

    tools/guide-pictures.py docs/carts.md [build/release/keplow]

A comment in front of a picture says how: <!-- w:5 r:20 --> plays the guide's own cart as far as it has grown by then,
<!-- carts/ninth-life.json w:5 --> another one. The blocks marked json are the growing cart's keys.
"""
import json
import re
import struct
import subprocess
import sys
import tempfile
import zlib
from collections import Counter
from pathlib import Path

BLOCK = re.compile(r"```json\n(.*?)```", re.S)
PICTURE = re.compile(r"<!-- (?:(\S+\.json) )?([^>]*) -->\s*\n\s*!\[[^]]*\]\(([^)]+)\)")


def read_rows(png):
    """The rows of the program's own pictures: 8 bits a channel, RGB, without filters or interlacing."""
    at, data = 8, b""
    while at < len(png):
        size, kind = struct.unpack(">I4s", png[at : at + 8])
        body = png[at + 8 : at + 8 + size]
        if kind == b"IHDR":
            width, height = struct.unpack(">II", body[:8])
        if kind == b"IDAT":
            data += body
        at += size + 12
    pixels = zlib.decompress(data)
    stride = 3 * width + 1
    return width, height, [pixels[y * stride + 1 : (y + 1) * stride] for y in range(height)]


def chunk(kind, body):
    return struct.pack(">I", len(body)) + kind + body + struct.pack(">I", zlib.crc32(kind + body))


def shrink(png):
    """The same picture in at most 256 colours, which makes it a tenth as large."""
    width, height, rows = read_rows(png)
    colours = [[row[x : x + 3] for x in range(0, len(row), 3)] for row in rows]
    counts = Counter(colour for row in colours for colour in row)
    palette = [colour for colour, _ in counts.most_common(256)]
    place = {colour: i for i, colour in enumerate(palette)}
    for colour in counts:
        if colour not in place:
            distance = lambda i: sum((a - b) ** 2 for a, b in zip(palette[i], colour))
            place[colour] = min(range(len(palette)), key=distance)
    data = b"".join(b"\0" + bytes(place[colour] for colour in row) for row in colours)
    header = struct.pack(">IIBBBBB", width, height, 8, 3, 0, 0, 0)
    parts = [(b"IHDR", header), (b"PLTE", b"".join(palette)), (b"IDAT", zlib.compress(data, 9)), (b"IEND", b"")]
    return b"\x89PNG\r\n\x1a\n" + b"".join(chunk(*part) for part in parts)


def play(keplow, cart, moves):
    with tempfile.TemporaryDirectory() as folder:
        done = subprocess.run([keplow, "--play-moves", cart, folder, moves + " shot"], capture_output=True, text=True)
        if done.returncode != 0 or done.stderr:
            sys.exit(f"{cart}: {done.stderr}")
        return Path(folder, "s0.png").read_bytes()


def main():
    guide = Path(sys.argv[1])
    keplow = sys.argv[2] if len(sys.argv) > 2 else "build/release/keplow"
    text = guide.read_text()
    cart = {}
    steps = [*BLOCK.finditer(text), *PICTURE.finditer(text)]
    for step in sorted(steps, key=lambda found: found.start()):
        if step.re is BLOCK:
            keys = step[1].strip()
            cart |= json.loads(keys if keys.startswith("{") else "{" + keys.rstrip(",") + "}")
            continue
        file, moves, picture = step.groups()
        with tempfile.NamedTemporaryFile("w", suffix=".json") as own:
            own.write(json.dumps(cart))
            own.flush()
            png = shrink(play(keplow, str(guide.parent / file) if file else own.name, moves))
        (guide.parent / picture).write_bytes(png)
        print(picture, len(png))


main()
