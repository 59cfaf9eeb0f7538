#!/usr/bin/env python3
"""Draws the animated logo, four little planets, and writes it as app/share/logo_data.cpp.

    tools/logo-sheet.py app/share/logo_data.cpp [SHEET.png]
"""
import math
import struct
import sys
import textwrap
import zlib

CELL, FRAMES = 64, 24
INK = (28, 27, 25)
LIGHT = (-0.52, 0.66, 0.54)  # right, up, toward the viewer
TILT = math.radians(24)      # how far the viewer looks down
BAYER = ((0, 8, 2, 10), (12, 4, 14, 6), (3, 11, 1, 9), (15, 7, 13, 5))

# --- Small vectors ---


def dot(a, b):
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]


def unit(v):
    size = math.sqrt(dot(v, v)) or 1
    return (v[0] / size, v[1] / size, v[2] / size)


def cross(a, b):
    return (a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0])


def place(latitude, longitude):
    """A point of the unit sphere, from degrees."""
    lat, lon = math.radians(latitude), math.radians(longitude)
    return (math.cos(lat) * math.sin(lon), math.sin(lat), math.cos(lat) * math.cos(lon))


def to_view(v, spin):
    x, z = v[0] * math.cos(spin) + v[2] * math.sin(spin), v[2] * math.cos(spin) - v[0] * math.sin(spin)
    return (x, v[1] * math.cos(TILT) - z * math.sin(TILT), z * math.cos(TILT) + v[1] * math.sin(TILT))


def from_view(v, spin):
    y, z = v[1] * math.cos(TILT) + v[2] * math.sin(TILT), v[2] * math.cos(TILT) - v[1] * math.sin(TILT)
    return (v[0] * math.cos(spin) - z * math.sin(spin), y, z * math.cos(spin) + v[0] * math.sin(spin))


# --- Things that stand on a planet: what is at (east, up, north) of their foot, and which way its surface looks ---


def tree(x, y, z):
    if (x * x + (y - 4.2) ** 2 + z * z) < 6.2:
        return "leaves", (x, y - 4.2, z)
    return ("trunk", (x, 0, z)) if x * x + z * z < 0.5 and 0 < y < 3 else None


def pine(x, y, z):
    radius = 2.5 * (1 - (y - 1) / 6)
    if 1 < y < 7 and x * x + z * z < radius * radius:
        return "leaves", (x, 0.9, z)
    return ("trunk", (x, 0, z)) if x * x + z * z < 0.5 and 0 < y < 2 else None


def house(x, y, z):
    if 0 < y < 3 and abs(x) < 2.4 and abs(z) < 2:
        if 0.6 < y < 2.2 and abs(x) < 0.9 and abs(z) > 1.6:
            return "lamp", None
        return "wall", (x, 0, 0) if abs(x) / 2.4 > abs(z) / 2 else (0, 0, z)
    if 3 <= y < 5.4 and abs(x) < 2.8 and abs(z) < 2.6 * (1 - (y - 3) / 2.4):
        return "roof", (0, 1, math.copysign(1, z)) if abs(x) < 2.4 else (x, 0, 0)
    return None


def tower(x, y, z):
    around = x * x + z * z
    if 0 < y < 6 and around < 2.1 - 0.12 * y:
        return ("roof" if int(y / 1.5) % 2 else "wall"), (x, 0, z)
    if 6 <= y < 7.3 and around < 0.9:
        return "lamp", None
    return ("roof", (x, 1, z)) if 7.3 <= y < 8.6 and around < 2 * (8.6 - y) else None


# --- The planets ---

# Lands are caps: latitude, longitude and radius in degrees.
PLANETS = [
    dict(radius=21, lands=[(35, 0, 40), (-15, 60, 34), (10, 130, 26), (40, 190, 36), (-25, 230, 38), (5, 300, 24)],
         things=[(tree, 42, -18), (house, 28, 8), (tree, 12, 28), (tree, 2, 62), (tower, 12, 130), (tree, 30, 170),
                 (house, 36, 200), (tree, 8, 232), (tree, -6, 250), (tree, 12, 300), (tree, 62, 60)],
         colours=dict(sea=(74, 142, 178), land=(134, 172, 84), shore=(222, 200, 142), leaves=(70, 122, 66),
                      trunk=(112, 80, 54), wall=(240, 226, 196), roof=(198, 78, 58), lamp=(255, 222, 120),
                      cloud=(246, 244, 236)),
         clouds=[(52, 100), (-4, 170), (48, 262), (-8, 345)]),
    dict(radius=18, lands=[(30, 20, 46), (-20, 100, 40), (30, 170, 38), (-10, 240, 44), (40, 300, 34)],
         things=[(tower, 34, 20), (house, 14, 60), (house, 20, 170), (tower, 6, 240), (house, 32, 295),
                 (tree, 46, 110)],
         colours=dict(sea=(64, 150, 146), land=(226, 168, 96), shore=(186, 110, 72), leaves=(92, 138, 84),
                      trunk=(112, 80, 54), wall=(246, 220, 178), roof=(122, 84, 132), lamp=(255, 236, 150),
                      ring=(236, 206, 150)),
         ring=(23, 29)),
    dict(radius=19, lands=[(50, 0, 50), (0, 50, 30), (10, 120, 36), (0, 200, 42), (15, 280, 34), (-40, 330, 30)],
         things=[(pine, 44, 0), (pine, 24, 30), (house, 16, 58), (pine, 14, 108), (pine, 22, 128), (pine, 40, 160),
                 (house, 18, 200), (pine, 4, 216), (pine, 18, 272), (pine, 26, 296), (pine, 62, 250)],
         colours=dict(sea=(54, 74, 122), land=(232, 238, 246), shore=(150, 172, 206), leaves=(48, 94, 92),
                      trunk=(86, 66, 60), wall=(176, 126, 90), roof=(214, 226, 240), lamp=(255, 206, 96),
                      moon=(244, 226, 160)),
         moon=(26.5, 3.4)),
    dict(radius=20, lands=[(30, 30, 42), (-10, 100, 36), (35, 150, 36), (0, 210, 40), (20, 290, 40)],
         things=[(tree, 40, 14), (tree, 20, 44), (tower, 34, 60), (tree, 6, 100), (tree, 30, 140), (house, 22, 164),
                 (tree, 4, 204), (tree, 20, 226), (house, 18, 286), (tree, 34, 308), (tree, 62, 200)],
         colours=dict(sea=(112, 124, 188), land=(156, 190, 132), shore=(238, 214, 196), leaves=(236, 142, 168),
                      trunk=(98, 66, 72), wall=(250, 240, 226), roof=(84, 96, 140), lamp=(255, 228, 140),
                      cloud=(255, 236, 240)),
         clouds=[(-6, 70), (50, 110), (50, 250), (-10, 325)]),
]


class Picture:
    """Materials, brightnesses and depths of one cell; larger depths are nearer."""

    def __init__(self):
        self.pixels = {}

    def put(self, x, y, depth, material, brightness):
        if (x, y) not in self.pixels or self.pixels[x, y][0] < depth:
            self.pixels[x, y] = (depth, material, brightness)


def brightness(normal):
    return 3 if normal is None else 1.15 + 1.75 * dot(unit(normal), LIGHT)


def pixels_around(x, y, reach):
    """The pixels of the cell near a point, with their places to the right of and above the centre."""
    for row in range(max(int(32 - y - reach), 0), min(int(32 - y + reach) + 1, CELL)):
        for column in range(max(int(32 + x - reach), 0), min(int(32 + x + reach) + 1, CELL)):
            yield column, row, column - 31.5, 31.5 - row


def is_land(planet, v):
    wobble = 0.05 * math.sin(7 * v[0] + 5 * v[1]) + 0.04 * math.sin(9 * v[2] - 6 * v[0])
    return any(dot(v, place(lat, lon)) + wobble > math.cos(math.radians(size)) for lat, lon, size in planet["lands"])


def draw_globe(picture, planet, spin):
    radius = planet["radius"]
    for column, row, x, y in pixels_around(0, 0, radius + 2):
        for size, materials in ((radius + 1.3, ("land",)), (radius, ("shore", "sea"))):
            if x * x + y * y >= size * size:
                continue
            view = (x, y, math.sqrt(size * size - x * x - y * y))
            land = is_land(planet, unit(from_view(view, spin)))
            if land or len(materials) == 2:
                picture.put(column, row, view[2], materials[0 if land else 1], brightness(view))
                break


def draw_ball(picture, centre, radius, material):
    for column, row, x, y in pixels_around(centre[0], centre[1], radius + 1):
        rest = radius * radius - (x - centre[0]) ** 2 - (y - centre[1]) ** 2
        if rest > 0:
            normal = (x - centre[0], y - centre[1], math.sqrt(rest))
            picture.put(column, row, centre[2] + normal[2], material, brightness(normal))


def draw_thing(picture, planet, spin, shape, latitude, longitude):
    up = place(latitude, longitude)
    east = unit(cross((0, 1, 0), up))
    axes = [to_view(axis, spin) for axis in (east, up, cross(east, up))]
    foot = [component * (planet["radius"] + 0.8) for component in axes[1]]
    if foot[2] < -8:
        return
    for column, row, x, y in pixels_around(foot[0] + 4 * axes[1][0], foot[1] + 4 * axes[1][1], 7):
        for step in range(60):
            depth = foot[2] + 9 - 0.3 * step
            offset = (x - foot[0], y - foot[1], depth - foot[2])
            hit = shape(*(dot(offset, axis) for axis in axes))
            if hit:
                material, normal = hit
                if normal:
                    normal = [sum(normal[i] * axes[i][j] for i in range(3)) for j in range(3)]
                picture.put(column, row, depth, material, brightness(normal))
                break


def draw_ring(picture, inner, outer):
    for column, row, x, y in pixels_around(0, 0, outer + 1):
        depth = -y / math.tan(TILT)  # in the plane of the equator
        distance = math.sqrt(x * x + (y / math.sin(TILT)) ** 2)
        if inner < distance < outer and not 25.3 < distance < 26.3:
            picture.put(column, row, depth, "ring", 2.2 if distance < 26 else 1.5)


def draw_planet(planet, spin):
    picture = Picture()
    draw_globe(picture, planet, spin)
    for shape, latitude, longitude in planet["things"]:
        draw_thing(picture, planet, spin, shape, latitude, longitude)
    for latitude, longitude in planet.get("clouds", []):
        for turn, lift, size in ((-11, -3, 2.0), (0, 0, 3.1), (9, -4, 2.5)):
            view = to_view(place(latitude + lift, longitude + turn), spin)
            draw_ball(picture, [(planet["radius"] + 6.5) * c for c in view], size, "cloud")
    if "ring" in planet:
        draw_ring(picture, *planet["ring"])
    if "moon" in planet:
        distance, size = planet["moon"]
        draw_ball(picture, [distance * c for c in to_view((0, 0, 1), -spin)], size, "moon")
    return picture.pixels


# --- From materials to colours ---


def shaded(colour, level):
    factor = (0.52, 0.74, 0.92, 1.06)[level]
    cool = (0.94, 0.97, 1.12) if level < 2 else (1, 1, 1)  # shadows are bluish
    return tuple(min(int(channel * factor * tint), 255) for channel, tint in zip(colour, cool))


def pixel_colour(planet, pixels, column, row):
    around = [pixels.get((column + dx, row + dy)) for dx, dy in ((1, 0), (-1, 0), (0, 1), (0, -1))]
    if (column, row) not in pixels:
        return INK if any(around) else None
    depth, material, light = pixels[column, row]
    if any(other and other[0] > depth + 3.2 and other[1] != material for other in around):
        return INK
    dither = (BAYER[row % 4][column % 4] + 0.5) / 16 - 0.5
    return shaded(planet["colours"][material], max(0, min(int(light + 0.45 * dither + 0.5), 3)))


def draw_sheet():
    sheet = [[None] * (CELL * FRAMES) for _ in range(CELL * len(PLANETS))]
    for variant, planet in enumerate(PLANETS):
        for frame in range(FRAMES):
            pixels = draw_planet(planet, 2 * math.pi * frame / FRAMES)
            for row in range(CELL):
                for column in range(CELL):
                    sheet[CELL * variant + row][CELL * frame + column] = pixel_colour(planet, pixels, column, row)
    return sheet


# --- Files ---


def packed(data):
    packer = zlib.compressobj(9, zlib.DEFLATED, -15, 9)
    return packer.compress(data) + packer.flush()


def rows_of(items):
    return textwrap.wrap(" ".join(items), 120, initial_indent="    ", subsequent_indent="    ")


def source_text(sheet):
    colours = sorted({pixel for row in sheet for pixel in row if pixel})
    assert len(colours) < 256
    index = {colour: i + 1 for i, colour in enumerate(colours)}
    data = packed(bytes(index.get(pixel, 0) for row in sheet for pixel in row))
    table = ["0x%02X%02X%02X," % colour for colour in [(0, 0, 0)] + colours]
    lines = ["// Drawn by tools/logo-sheet.py.", '#include "app/share/logo.h"', "", "#include <array>", "",
             "namespace logo {", "", "namespace {", "",
             "constexpr std::array<uint32_t, 256> COLOURS = {", *rows_of(table), "};", "",
             "constexpr uint8_t PACKED[] = {", *rows_of("%d," % byte for byte in data), "};", "",
             "} // namespace", "", "const std::span<const uint8_t> PACKED_SHEET = PACKED;",
             "const std::span<const uint32_t> SHEET_COLOURS = COLOURS;", "", "} // namespace logo", ""]
    return "\n".join(lines)


def png(sheet):
    def chunk(kind, data):
        return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))

    rows = b"".join(b"\0" + b"".join(bytes((*pixel, 255) if pixel else (0, 0, 0, 0)) for pixel in row) for row in sheet)
    header = struct.pack(">IIBBBBB", len(sheet[0]), len(sheet), 8, 6, 0, 0, 0)
    return b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", header) + chunk(b"IDAT", zlib.compress(rows)) + chunk(b"IEND", b"")


def main():
    if len(sys.argv) < 2:
        sys.exit(__doc__)
    sheet = draw_sheet()
    with open(sys.argv[1], "w", encoding="ascii") as file:
        file.write(source_text(sheet))
    if len(sys.argv) > 2:
        with open(sys.argv[2], "wb") as file:
            file.write(png(sheet))


if __name__ == "__main__":
    main()
