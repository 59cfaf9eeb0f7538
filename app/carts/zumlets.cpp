// Four looping scenes: a quay at dusk, a tea house in the rain, a mill in summer and the last tram of a winter's night.
#include "app/carts/carts.h"

namespace {

constexpr std::string_view LANTERN_QUAY = R"JSON({
"type": "zumlet",
"id": "lantern-quay",
"title": "Lantern Quay",
"author": "Keplow",
"loop_secs": 6,
"scene": {
  "camera": {"origin": [180, 168], "scale": 13.4},
  "paper": [104, 80, 116],
  "palette": {"lamp": [255, 214, 120], "cord": [52, 40, 52], "sail": [236, 190, 150], "wood": [122, 78, 62]},
  "materials": {
    "sea": {"color": [62, 84, 130], "alt": [88, 112, 158], "pattern": "water"},
    "quay": {"color": [150, 124, 128], "pattern": "stone"},
    "deck": {"color": [148, 96, 74], "pattern": "planks"},
    "plaster": {"color": [226, 176, 140], "pattern": "plaster"},
    "rose": {"color": [204, 122, 118], "pattern": "plaster"},
    "blue": {"color": [116, 130, 170], "pattern": "plaster"},
    "tile": {"color": [146, 72, 76], "pattern": "tile"},
    "slate": {"color": [84, 78, 110], "pattern": "tile"},
    "lit": {"color": [255, 206, 112], "pattern": "glow"},
    "door": {"color": [96, 62, 60], "pattern": "planks"}
  },
  "texts": {"inn": "PEARL"},
  "script": "
-- Three houses on the quay, lanterns over it, and boats that wait for the morning.
function house(x, w, floors, wall, roofing)
  local h = 1.2 + floors * 2.1
  box(x, -8.4, 1.2, x + w, -5, h, wall)
  roof(x - 0.2, -8.6, x + w + 0.2, -4.8, h, 1.7, roofing, {along = 'x'})
  for f = 1, floors do
    local z = 1.2 + (f - 1) * 2.1
    for i = 0, 1 do
      local a = x + 0.5 + i * (w - 1.9)
      if f > 1 or i == 0 then panel('y', -5, a, a + 0.9, z + 0.8, z + 1.7, 'lit') end
    end
  end
  panel('y', -5, x + w - 1.4, x + w - 0.5, 1.2, 2.8, 'door')
  panel('x', x + w, -7.4, -6.4, h - 1.4, h - 0.5, 'lit')
end

function bake()
  ground(-9, -9, 9, 9, 0, 'sea')
  box(-9, -9, 0, 9, -2, 1.2, 'quay')
  house(-8, 4, 2, 'plaster', 'tile')
  house(-3.2, 3.6, 3, 'rose', 'slate')
  house(1.6, 4.4, 2, 'blue', 'tile')
  sign('inn', 'y', -4.9, -3, 0.2, 5.1, 5.9)
  -- the pier
  for y = -1, 5, 3 do
    for x = -5.6, -3.4, 2.2 do cyl(x, y, 0, 1.6, 0.16, 'wood') end
  end
  box(-5.8, -2, 0.9, -3.2, 5.8, 1.15, 'deck')
  part('barrel', 7.6, -6.4, 1.2)
  part('crates', 7.4, -4.2, 1.2)
  part('bench', -0.8, -3, 1.2)
  for i = 0, 3 do cyl(-8 + i * 5.3, -2.4, 1.2, 4.2, 0.1, 'wood') end
  for i = 0, 2 do light(-5.4 + i * 5.3, -3.2, 1.3, 0.05, 'lamp', {pool = 2}) end
end

-- A boat around the origin, with its bow toward +x.
function boat(sail)
  prism({{-1.5, -0.6}, {0.9, -0.6}, {1.9, 0}, {0.9, 0.6}, {-1.5, 0.6}}, 0, 0.55, 'door')
  prism({{-1.3, -0.4}, {0.8, -0.4}, {1.4, 0}, {0.8, 0.4}, {-1.3, 0.4}}, 0.5, 0.6, 'deck')
  cyl(0.2, 0, 0.5, 3.4, 0.07, 'wood')
  if sail then mesh({{0, 0, 3.7}, {-1.7, 0, 1.2}, {0, 0, 1.2}, {0, 0, 3.7}, {0, 0, 1.2}, {-1.7, 0, 1.2}}, 'sail') end
  cyl(1.2, 0, 0.5, 0.7, 0.05, 'wood')
  light(1.2, 0, 1.3, 0.2, 'lamp')
end

function draw()
  for i = 0, 2 do
    local x = -8 + i * 5.3
    line({x, -2.4, 5.4}, {x + 5.3, -2.4, 5.4}, 'cord', {sag = 0.9})
    for k = 1, 4 do
      local u = k / 5
      local swing = 0.12 * wave(2, u + i * 0.3)
      light(x + 5.3 * u, -2.4 + swing, 5.0 - 3.2 * u * (1 - u), 0.24, 'lamp')
    end
  end
  at(4.2, 2.6, 0.1 * wave(2), -0.7 + 0.05 * wave(1), 1.35) boat(true) pop()
  at(-0.6, 5.2, 0.08 * wave(2, 0.4), 0.5 + 0.06 * wave(1, 0.3), 1.2) boat(false) pop()
  local angler = figure(-4.4, 4.9, 1.15, 1.2, {shirt = {86, 118, 122}, arm_r = 0.9, look = 0.2 * wave(1)})
  wear(angler.head, 'straw', {214, 178, 116})
  line(angler.hand_r, {-3.4, 7.6, 2.9}, 'cord', {sag = 0})
  line({-3.4, 7.6, 2.9}, {-3.4, 7.9, 0.1 * wave(3)}, 'cord', {sag = 0})
  creature('cat', -5, 1.6, 1.15, 0.6, {color = {70, 60, 76}, n = 1})
  fx('smoke', 0, -7, 8.8, {tint = {196, 170, 190}, count = 5})
  for i = 0, 4 do fx('glint', 1 + i * 1.7, 7.4 - (i * 2.3) % 7, 0, {size = 5, n = 2, phase = i * 0.27}) end
end
"}
})JSON";

constexpr std::string_view RAIN_TERRACE = R"JSON({
"type": "zumlet",
"id": "rain-terrace",
"title": "Rain Terrace",
"author": "Keplow",
"loop_secs": 4,
"scene": {
  "camera": {"origin": [180, 166], "scale": 15},
  "paper": [146, 162, 164],
  "palette": {"lamp": [255, 220, 140], "rain": [206, 222, 226], "ripple": [186, 206, 210], "wood": [104, 78, 62],
              "tea": [82, 122, 104], "fern": [72, 112, 78]},
  "materials": {
    "pavers": {"color": [128, 138, 140], "pattern": "pavers"},
    "pool": {"color": [92, 122, 132], "alt": [114, 144, 152], "pattern": "water"},
    "deck": {"color": [142, 104, 78], "pattern": "planks"},
    "paper wall": {"color": [232, 218, 186], "pattern": "plaster"},
    "timber": {"color": [92, 66, 54], "pattern": "planks"},
    "tiles": {"color": [74, 96, 108], "pattern": "barrel_tile"},
    "lit": {"color": [255, 214, 136], "pattern": "glow"},
    "moss": {"color": [104, 130, 88], "pattern": "moss"}
  },
  "script": "
-- Tea under the eaves, while the rain fills the garden.
function bake()
  box(-7.5, -7.5, -0.5, 7.5, 7.5, 0, 'pavers')
  ground(1.2, 0.4, 6.6, 5.6, 0.05, 'pool')
  for i = 0, 9 do ball(1 + 0.62 * i, 0.2 + 0.2 * rand(i, 1), 0.1, 0.28 + 0.14 * rand(i, 2), 'pavers') end
  for i = 0, 8 do ball(1 + 0.2 * rand(i, 3), 0.6 + 0.62 * i, 0.1, 0.28 + 0.14 * rand(i, 4), 'moss') end
  -- the tea house and its veranda
  box(-7, -7, 0, 2.4, -0.6, 0.7, 'deck')
  box(-6.6, -6.8, 0.7, 2, -4, 4, 'paper wall')
  for i = 0, 4 do box(-6.7 + i * 2.15, -4.05, 0.7, -6.5 + i * 2.15, -3.9, 4, 'timber') end
  for i = 0, 3 do panel('y', -4, -6.2 + i * 2.15, -4.9 + i * 2.15, 1.3, 3.2, 'lit') end
  panel('x', 2, -6.2, -4.8, 1.3, 3.2, 'lit')
  for i = 0, 2 do cyl(-6.6 + i * 4.4, -2.6, 0.7, 3.2, 0.12, 'wood') end
  roof(-7.5, -7.4, 2.9, -2.2, 3.9, 1.9, 'tiles', {shape = 'hip', along = 'x'})
  -- the garden
  tree('willow', 5.4, -4.6, 0, 1.05, {leaves = {112, 146, 96}, seed = 5})
  tree('pine', -6.2, 4.6, 0, 0.62, {leaves = {66, 104, 84}, seed = 9})
  for i = 0, 5 do foliage(-6.8 + 1.1 * rand(i, 6), 1 + i * 0.9, 0, 0.9, 0.7, 'fern', {seed = i}) end
  cyl(-0.8, 4.8, 0, 0.9, 0.24, 'pavers')
  cyl(-0.8, 4.8, 1.5, 0.5, 0.7, 'pavers', {r2 = 0.1})
  light(-0.8, 4.8, 1.2, 0.3, 'lamp', {pool = 2.2})
  light(-4.4, -2.3, 3.1, 0.26, 'lamp', {pool = 1.6})
  light(0, -2.3, 3.1, 0.26, 'lamp', {pool = 1.6})
  -- the tea
  cyl(-2.2, -1.4, 0.7, 0.5, 0.5, 'timber')
  ball(-2.3, -1.5, 1.4, 0.22, 'tea')
  cyl(-1.95, -1.2, 1.2, 0.14, 0.09, 'paper wall')
end

function ripple(x, y, age)
  local r = 0.08 + 0.42 * age
  local ring = {}
  for i = 0, 10 do
    local a = i * 0.6283
    ring[i + 1] = {x + r * math.cos(a), y + r * math.sin(a), 0.07}
  end
  ribbon(ring, 0.03, 'ripple')
end

function draw(t)
  local guest = figure(0.2, 2.4, 0, 0.5, {shirt = {186, 90, 78}, legs = {78, 62, 76}, arm_r = 1.2,
    look = 0.4 * wave(1)})
  local hand = guest.hand_r
  part('umbrella', hand.x, hand.y, hand.z - 0.3, {color = {214, 104, 84}, color2 = {240, 214, 180}})
  creature('cat', -0.8, -1.3, 0.7, 2.6, {color = {226, 196, 150}, n = 1})
  fx('steam', -2.3, -1.5, 1.7, {count = 5, height = 1.5, size = 3})
  for i = 1, 9 do
    local age = (t * 2 + rand(i, 11)) % 1
    ripple(1.9 + 4 * rand(i, 12), 1.1 + 3.8 * rand(i, 13), age)
  end
  for i = 1, 190 do
    local x = -7 + 14 * rand(i, 21)
    local y = -7 + 14 * rand(i, 22)
    local z = 9 - 9 * ((t * 4 + rand(i, 23)) % 1)
    local dry = y < -0.6 and x < 2.9
    if not dry or z > 5 then line({x, y, z}, {x - 0.05, y + 0.05, z + 0.5}, 'rain', {sag = 0}) end
  end
end
"}
})JSON";

constexpr std::string_view MEADOW_MILL = R"JSON({
"type": "zumlet",
"id": "meadow-mill",
"title": "Meadow Mill",
"author": "Keplow",
"loop_secs": 8,
"scene": {
  "camera": {"origin": [180, 176], "scale": 13.4},
  "paper": [178, 218, 226],
  "palette": {"wood": [124, 88, 62], "sail": [246, 234, 208], "cloud": [250, 250, 246], "wheat": [232, 190, 92],
              "rope": [96, 74, 60], "wool": [240, 234, 222], "poppy": [214, 84, 66]},
  "materials": {
    "meadow": {"color": [134, 178, 92], "pattern": "moss"},
    "earth": {"color": [150, 112, 80], "pattern": "cobble"},
    "path": {"color": [214, 184, 134], "pattern": "plain"},
    "field": {"color": [226, 186, 96], "alt": [200, 156, 70], "pattern": "stripes", "size": 0.5},
    "stone": {"color": [206, 198, 182], "pattern": "stone"},
    "lime": {"color": [248, 240, 222], "pattern": "plaster"},
    "thatch": {"color": [186, 138, 78], "pattern": "thatch"},
    "door": {"color": [94, 126, 140], "pattern": "planks"},
    "brook": {"color": [96, 164, 186], "alt": [134, 194, 208], "pattern": "water"}
  },
  "script": "
-- A mill turns once a breeze; the dog has the sheep under control, more or less.
function bake()
  box(-8.5, -8.5, -1, 8.5, 8.5, -0.1, 'earth')
  ground(-8.5, -8.5, 8.5, 8.5, 0, 'meadow')
  ground(2.4, -8.5, 8.5, -1.2, 0.08, 'field')
  ground(-8.5, 5.6, 8.5, 7, 0.03, 'brook')
  ground(-3.2, -1, -1.8, 5.4, 0.04, 'path')
  box(-3.6, 5.1, 0.1, -1.4, 7.5, 0.35, 'wood')
  -- the mill
  lathe(-3.6, -4, 0, 1.4, {2.5, 2.4}, 'stone')
  lathe(-3.6, -4, 1.4, 5.4, {2.3, 2.05, 1.8, 1.65}, 'lime')
  lathe(-3.6, -4, 6.8, 1.9, {2, 1.7, 1.1, 0.15}, 'thatch')
  panel('y', -1.55, -4.1, -3.1, 0, 2, 'door')
  -- the farm yard
  box(-8, -1, 0, -5.4, 2.2, 1.9, 'lime')
  roof(-8.2, -1.2, -5.2, 2.4, 1.9, 1.5, 'thatch', {along = 'y'})
  panel('x', -5.4, 0, 1.1, 0, 1.5, 'door')
  for i = 0, 6 do
    for k = 0, 6 do
      foliage(2.9 + i * 0.85, -8 + k, 0.05, 0.6, 0.8 + 0.2 * rand(i, k), 'wheat', {seed = i * 7 + k})
    end
  end
  for i = 0, 7 do cyl(0.6 + i * 1.1, -0.6, 0, 0.9, 0.08, 'wood') end
  for z = 0.4, 0.8, 0.4 do tube({{0.6, -0.6, z}, {8.3, -0.6, z}}, 0.05, 'wood') end
  tree('oak', 7.3, 1.4, 0, 0.8, {leaves = {110, 160, 78}, seed = 4})
  tree('oak', -7.2, -7.2, 0, 0.8, {leaves = {122, 166, 82}, seed = 8})
  for i = 0, 17 do
    local x, y = -1 + 9 * rand(i, 31), 0.4 + 4.6 * rand(i, 32)
    ball(x, y, 0.16, 0.1, i % 3 == 0 and 'sail' or 'poppy')
  end
  part('bench', -5, 3.6, 0)
  run = ellipse_path(2.2, 2.7, 0, 2.9, 1.7)
end

-- A point of the sails' plane: u along an arm, v across it.
function at_arm(angle, u, v)
  local c, s = math.cos(angle), math.sin(angle)
  return {-3.6 + c * u - s * v, -1.55, 6 + s * u + c * v}
end

function sails(angle)
  for i = 0, 3 do
    local a = angle + i * 1.5708
    tube({at_arm(a, 0, 0), at_arm(a, 4.3, 0)}, 0.09, 'wood')
    local p, q, r, w = at_arm(a, 1, 0.1), at_arm(a, 4.2, 0.1), at_arm(a, 4.2, 1), at_arm(a, 1, 1)
    mesh({p, q, r, p, r, w, p, r, q, p, w, r}, 'sail')
  end
  ball(-3.6, -1.5, 6, 0.3, 'wood')
end

function sheep(x, y, yaw, hop)
  at(x, y, hop, yaw)
  ball(0, 0, 0.62, 0.42, 'wool')
  ball(-0.3, 0, 0.6, 0.36, 'wool')
  ball(0.48, 0, 0.74, 0.2, 'rope')
  for i = -1, 1, 2 do
    cyl(0.2, i * 0.2, 0, 0.4, 0.07, 'rope')
    cyl(-0.3, i * 0.2, 0, 0.4, 0.07, 'rope')
  end
  pop()
end

function draw(t)
  sails(cyc(1) / 2)
  for i = 0, 3 do
    local f = follow(run, 1, i * 0.13)
    sheep(f.x, f.y, f.yaw, 0.12 * math.abs(wave(4, i * 0.2)))
  end
  local d = follow(run, 1, -0.14)
  creature('dog', d.x, d.y, 0, d.yaw, {color = {150, 96, 62}, moving = true, n = 8})
  figure(-5, 3.9, 0.1, 1.2, {shirt = {92, 128, 160}, crouch = 0.4, arm_l = 0.4 * wave(1)})
  for i = 0, 2 do
    -- along the horizon; they grow out of nothing and go there again
    local u = (t + i * 0.35) % 1
    local x, z, size = -20 + 16 * u, i * 1.3, smooth(8 * math.min(u, 1 - u))
    for k = -1, 1 do
      local d = 0.8 * k * size
      ball(x + d, -24 - x - d, z - 0.2 * k * k, size * (1 - 0.3 * k * k), 'cloud', {fly = true})
    end
  end
end
"}
})JSON";

constexpr std::string_view NIGHT_TRAM = R"JSON({
"type": "zumlet",
"id": "night-tram",
"title": "Night Tram",
"author": "Keplow",
"loop_secs": 8,
"scene": {
  "camera": {"origin": [180, 172], "scale": 13},
  "paper": [36, 34, 66],
  "palette": {"lamp": [255, 222, 150], "wire": [58, 58, 86], "steel": [120, 124, 144], "star": [250, 244, 214],
              "red": [186, 66, 70], "cream": [240, 222, 182], "dark": [44, 42, 64], "snow": [226, 230, 244]},
  "materials": {
    "asphalt": {"color": [74, 76, 104], "pattern": "asphalt"},
    "pavers": {"color": [112, 108, 134], "pattern": "pavers"},
    "brick": {"color": [128, 80, 92], "pattern": "brick"},
    "plaster": {"color": [116, 112, 150], "pattern": "plaster"},
    "green": {"color": [82, 112, 120], "pattern": "plaster"},
    "slate": {"color": [62, 64, 96], "pattern": "shingle"},
    "lit": {"color": [255, 210, 122], "pattern": "glow"},
    "dim": {"color": [64, 70, 108], "pattern": "glass"},
    "door": {"color": [70, 50, 66], "pattern": "planks"}
  },
  "texts": {"cafe": "CAFE"},
  "script": "
-- The last tram goes round once more. Somebody is always waiting.
function front(x, w, floors, wall, seed)
  local h = 0.2 + floors * 2.2
  box(x, -8.4, 0.2, x + w, -5, h, wall)
  roof(x - 0.15, -8.5, x + w + 0.15, -4.85, h, 1.3, 'slate', {along = 'x'})
  for f = 1, floors do
    for i = 0, 2 do
      local a = x + 0.35 + i * (w - 0.4) / 3
      local look = rand(f + seed, i) > 0.45 and 'lit' or 'dim'
      if f > 1 then panel('y', -5, a, a + 0.8, f * 2.2 - 1.4, f * 2.2 - 0.2, look) end
    end
  end
  panel('y', -5, x + w - 1.2, x + w - 0.4, 0.2, 1.9, 'door')
  panel('y', -5, x + 0.4, x + w - 1.6, 0.6, 1.8, 'lit')
end

function bake()
  box(-8.8, -8.8, -0.6, 8.8, 8.8, 0, 'asphalt')
  box(-8.8, -8.8, 0, 8.8, -3, 0.2, 'pavers')
  box(-3.4, 0.6, 0, 3.4, 4.4, 0.2, 'pavers')
  front(-8.4, 4, 3, 'brick', 3)
  front(-4.3, 4.6, 2, 'green', 8)
  front(0.4, 3.8, 3, 'plaster', 5)
  front(4.3, 4, 2, 'brick', 11)
  sign('cafe', 'y', -4.9, -4, -1.4, 2.1, 2.8, {board = {60, 44, 66}, ink = {255, 222, 150}})
  route = path({{-5.6, -1.2, 0}, {5.6, -1.2, 0}, {6.8, -0.6, 0}, {7.2, 0.6, 0}, {7.2, 4.4, 0}, {6.8, 5.8, 0},
    {5.6, 6.4, 0}, {-5.6, 6.4, 0}, {-6.8, 5.8, 0}, {-7.2, 4.4, 0}, {-7.2, 0.6, 0}, {-6.8, -0.6, 0}}, {closed = true})
  for side = -0.4, 0.4, 0.8 do
    local w, h = 7.2 + side, 3.8 + side
    tube({{-5.6, 2.6 - h, 0.03}, {5.6, 2.6 - h, 0.03}, {w - 0.4, 2.6 - h + 0.6, 0.03}, {w, 2.6 - h + 1.8, 0.03},
      {w, 2.6 + h - 2, 0.03}, {w - 0.4, 2.6 + h - 0.6, 0.03}, {5.6, 2.6 + h, 0.03}, {-5.6, 2.6 + h, 0.03},
      {-w + 0.4, 2.6 + h - 0.6, 0.03}, {-w, 2.6 + h - 2, 0.03}, {-w, 2.6 - h + 1.8, 0.03},
      {-w + 0.4, 2.6 - h + 0.6, 0.03}, {-5.6, 2.6 - h, 0.03}}, 0.05, 'steel')
  end
  -- the stop
  for x = -2.6, 2.6, 5.2 do cyl(x, 1.4, 0.2, 2.4, 0.09, 'steel') end
  box(-3, 0.9, 2.6, 3, 2.4, 2.75, 'slate')
  part('bench', -1, 1.5, 0.2)
  for i = -1, 1 do
    part('lamp', i * 7.6, -3.4, 0.2)
    light(i * 5.2, -3.5, 0.25, 0.04, 'lamp', {pool = 2.4})
  end
  light(0, 2.4, 2.5, 0.14, 'lamp', {pool = 3})
  tree('bare', 2.6, 3.6, 0.2, 0.6, {seed = 6})
end

function car(index)
  local c = coupled(route, 1, 0, index, 3.1)
  at(c.x, c.y, 0.15, c.yaw)
  box(-1.4, -0.62, 0.1, 1.4, 0.62, 0.95, 'red')
  box(-1.4, -0.6, 0.95, 1.4, 0.6, 1.6, 'lit')
  for i = -1.4, 1.3, 0.9 do box(i, -0.64, 0.95, i + 0.12, 0.64, 1.6, 'cream') end
  box(-1.5, -0.66, 1.6, 1.5, 0.66, 1.8, 'cream')
  if index == 0 then
    light(1.5, 0, 0.5, 0.14, 'lamp')
    line({0, 0, 1.8}, {-0.5, 0, 2.6}, 'steel', {sag = 0})
  end
  pop()
end

function draw(t)
  car(0)
  car(1)
  local waiting = figure(0.9, 2.6, 0.2, 1.3, {shirt = {214, 150, 84}, legs = {60, 58, 86}, look = 0.5 * wave(1)})
  wear(waiting.head, 'beanie', {178, 70, 78})
  creature('dog', 1.8, 2.9, 0.2, 1.2, {color = {168, 132, 104}, n = 2})
  fx('steam', -2.4, -6.8, 5.9, {tint = {150, 150, 190}, count = 5})
  for i = 1, 90 do
    local x = -8.5 + 17 * rand(i, 41) + 0.3 * wave(1, rand(i, 44))
    local y = -8.5 + 17 * rand(i, 42)
    ball(x, y, 10 * (1 - (t + rand(i, 43)) % 1), 0.09, 'snow', {shade = 'solid', fly = true})
  end
end
"}
})JSON";

} // namespace

const std::array<std::string_view, 4> carts::ZUMLETS = {LANTERN_QUAY, RAIN_TERRACE, MEADOW_MILL, NIGHT_TRAM};
