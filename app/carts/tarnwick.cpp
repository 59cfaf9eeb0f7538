// A survivor's run in three acts: the orchard island of Tarnwick, the lotus temple above it and the acropolis on top.
#include "app/carts/carts.h"

// In the order of play; the literals are joined because compilers limit the length of one.
const std::string_view carts::TARNWICK = R"JSON({
"title": "Tarnwick",
"id": "tarnwick",
"subtitle": "Relight the lamps above the clouds",
"genre": "Survivor run · 3 acts",
"author": "Keplow",
"tags": ["survivor", "action", "roguelike"],
"rules": [
  "Your hero attacks alone. You do the walking.",
  "A: the hero's own trick. It keeps you unhurt for a moment.",
  "Pick a card after each wave. Some pairs do more together.",
  "Stand by a supply crate until it opens.",
  "Spend coins at the camp fire: heroes, cards and card levels."
],
"custom_biome": "sky_orchard",
"wave_mode": "survivor",
"wave_size": 5,
"music": "adventure",
"weather": "clear",
"time_of_day": "day",
"arena": {"half_w": 18, "half_h": 18, "ground": "grass"},
"auto_scene": false,
"player": {"x": 3, "y": 1, "action": "shoot"},
"intro": {
  "speaker": "Odda",
  "style": "sunhat",
  "emotion": "grumpy",
  "palette": {"shirt": "#8a5a3c", "stripe": "#e6c27a", "legs": "#4a4038", "hair": "#d8d4cc", "skin": "#d6a482"},
  "lines": [
    "There you are! Something ate the sun, and every lamp in Tarnwick went out with it.",
    "Now the orchard bites. Keep walking, and your hands will do the rest.",
    "Three gates up stands the great lamp. Light it, and be home for supper."
  ]
},
"entities": [
  {"name": "Windfall", "role": "foe", "look": "slime", "color": "#b8483c", "move": "chase",
   "speed": 1.5, "size": 0.5, "hp": 1, "points": 10},
  {"name": "Tusker", "role": "foe", "look": "boar", "color": "#a8683c", "move": "charge",
   "speed": 1.9, "size": 0.62, "hp": 3, "points": 25},
  {"name": "Nibbler", "role": "foe", "look": "beetle", "color": "#5c8c3c", "move": "chase",
   "speed": 2.1, "size": 0.42, "hp": 1, "points": 10},
  {"name": "Puffcap", "role": "foe", "look": "mushroom", "color": "#c86c9c", "move": "hop",
   "speed": 2.2, "size": 0.5, "hp": 2, "points": 15},
  {"name": "Scrumper", "role": "foe", "look": "bird", "color": "#4c5478", "move": "flank",
   "speed": 2.2, "size": 0.45, "hp": 1, "points": 20}
],
)JSON"
                                          R"JSON("levels": [
{
"title": "The Lotus Temple",
"wave_size": 2,
"music": "mysterious",
"weather": {"kind": "petals", "amount": 0.4},
"time_of_day": "sunset",
"arena": {"half_w": 15, "half_h": 12, "ground": "grass", "base": "#94a850", "accent": "#e4c890", "edge": "#f4cfae"},
"auto_scene": false,
"decor": {"style": "garden", "count": 14},
"player": {"x": 0, "y": 2, "action": "shoot"},
"intro": {
  "speaker": "Odda",
  "style": "sunhat",
  "emotion": "thoughtful",
  "palette": {"shirt": "#8a5a3c", "stripe": "#e6c27a", "legs": "#4a4038", "hair": "#d8d4cc", "skin": "#d6a482"},
  "lines": [
    "The lotus temple. The monks left in a hurry; the snake did not.",
    "Mind the archers. What flies at you can be walked around."
  ]
},
"props": [
  {"kind": "wall", "x": -4, "y": -13, "z": 0, "w": 10, "d": 3.4, "h": 0.5, "supports": true, "color": "#d8c4a0"},
  {"kind": "wall", "x": -4, "y": -13.2, "z": 0.5, "w": 6, "d": 1.8, "h": 2.8, "supports": true, "color": "#f0dcb8"},
  {"kind": "pillar", "x": -8.4, "y": -11.8, "z": 0.5, "w": 0.6, "d": 0.6, "h": 2.8, "color": "#b8483c"},
  {"kind": "pillar", "x": -5.6, "y": -11.8, "z": 0.5, "w": 0.6, "d": 0.6, "h": 2.8, "color": "#b8483c"},
  {"kind": "pillar", "x": -2.4, "y": -11.8, "z": 0.5, "w": 0.6, "d": 0.6, "h": 2.8, "color": "#b8483c"},
  {"kind": "pillar", "x": 0.4, "y": -11.8, "z": 0.5, "w": 0.6, "d": 0.6, "h": 2.8, "color": "#b8483c"},
  {"kind": "wall", "x": -4, "y": -13, "z": 3.3, "w": 11, "d": 3.8, "h": 0.4, "supports": true, "color": "#2c8074"},
  {"kind": "wall", "x": -4, "y": -13, "z": 3.7, "w": 8.6, "d": 2.8, "h": 0.4, "supports": true, "color": "#3c988c"},
  {"kind": "wall", "x": -4, "y": -13, "z": 4.1, "w": 5, "d": 1.6, "h": 1.2, "supports": true, "color": "#f0dcb8"},
  {"kind": "wall", "x": -4, "y": -13, "z": 5.3, "w": 7, "d": 2.8, "h": 0.4, "supports": true, "color": "#2c8074"},
  {"kind": "wall", "x": -4, "y": -13, "z": 5.7, "w": 4.6, "d": 1.8, "h": 0.4, "supports": true, "color": "#3c988c"},
  {"kind": "wall", "x": -4, "y": -13, "z": 6.1, "w": 1.6, "d": 0.8, "h": 0.5, "supports": true, "color": "#e8b448"},
  {"kind": "chhatri", "x": 4, "y": -12.2},
  {"kind": "chhatri", "x": -15.6, "y": -5},
  {"kind": "chhatri", "x": -15.6, "y": 5},
  {"kind": "willow", "x": -15.8, "y": 0, "h": 1.1},
  {"kind": "willow", "x": -15.4, "y": -10.6, "h": 1.2},
  {"kind": "banyan", "x": 14.8, "y": -11.8, "h": 1.1},
  {"kind": "willow", "x": -15.4, "y": 10.4, "h": 1},
  {"kind": "pond", "x": -6, "y": 1, "w": 5, "d": 3.2},
  {"kind": "pond", "x": 7, "y": -3, "w": 4.4, "d": 3},
  {"kind": "flower", "x": -5.4, "y": 1.4, "color": "#f09ab4"},
  {"kind": "flower", "x": 7.4, "y": -3.4, "color": "#f4c0cc"},
  {"kind": "hanging_lantern", "x": -8.6, "y": -10.4},
  {"kind": "hanging_lantern", "x": 0.4, "y": -10.4},
  {"kind": "banner", "x": 7, "y": -11.6, "color": "#d8a03c"},
  {"kind": "flag", "x": -14.6, "y": 11.4, "color": "#d8a03c"},
  {"kind": "spawn_gap", "x": 14.6, "y": 3},
  {"kind": "spawn_gap", "x": 0, "y": 11.6},
  {"kind": "spawn_gap", "x": -14.6, "y": 2.6}
],
"entities": [
  {"name": "Croaker", "role": "foe", "look": "slime", "color": "#5c9c6c", "move": "hop",
   "speed": 2.0, "size": 0.5, "hp": 1, "points": 20},
  {"name": "Lampmoth", "role": "foe", "look": "bat", "color": "#c8a85c", "move": "flank",
   "speed": 2.0, "size": 0.42, "hp": 1, "points": 20},
  {"name": "Pincher", "role": "foe", "look": "crab", "color": "#c8603c", "move": "charge",
   "speed": 1.7, "size": 0.5, "hp": 1, "points": 30},
  {"name": "Reed Snake", "role": "foe", "look": "snake", "color": "#3c8c84", "move": "chase",
   "speed": 1.7, "size": 0.55, "hp": 1, "points": 25},
  {"name": "Temple Cat", "role": "foe", "look": "cat", "color": "#e0a458", "move": "flank",
   "speed": 2.1, "size": 0.45, "hp": 1, "points": 25},
  {"name": "Dozing Monk", "role": "foe", "look": "ghost", "color": "#c8d8e8", "move": "chase",
   "speed": 1.2, "size": 0.55, "hp": 4, "points": 30},
  {"name": "Cross Monk", "role": "foe", "look": "ghost", "color": "#f08c7c", "move": "shoot",
   "speed": 1.3, "size": 0.55, "hp": 1, "points": 40}
]
},
{
"title": "The Acropolis",
"wave_size": 2,
"music": "battle",
"weather": "clear",
"time_of_day": "night",
"arena": {"half_w": 15, "half_h": 12, "ground": "stone", "base": "#c8c4d0", "accent": "#a09cb4", "edge": "#1c2040"},
"auto_scene": false,
"decor": "none",
"player": {"x": 0, "y": 2, "action": "shoot"},
"intro": {
  "speaker": "Odda",
  "style": "sunhat",
  "emotion": "determined",
  "palette": {"shirt": "#8a5a3c", "stripe": "#e6c27a", "legs": "#4a4038", "hair": "#d8d4cc", "skin": "#d6a482"},
  "lines": [
    "The top step. That thing around the pillars is no sea mist.",
    "Chase it off and the lamp is yours. I brought matches."
  ]
},
"props": [
  {"kind": "pillar", "x": -5, "y": -12.6, "h": 4, "color": "#f4f0f8"},
  {"kind": "pillar", "x": -3, "y": -12.6, "h": 4, "color": "#f4f0f8"},
  {"kind": "pillar", "x": -1, "y": -12.6, "h": 4, "color": "#f4f0f8"},
  {"kind": "pillar", "x": 1, "y": -12.6, "h": 4, "color": "#f4f0f8"},
  {"kind": "pillar", "x": 3, "y": -12.6, "h": 4, "color": "#f4f0f8"},
  {"kind": "pillar", "x": 5, "y": -12.6, "h": 4, "color": "#f4f0f8"},
  {"kind": "wall", "x": 0, "y": -12.6, "z": 4, "w": 12, "d": 1.6, "h": 0.7, "supports": true, "color": "#e4dcec"},
  {"kind": "wall", "x": 0, "y": -12.6, "z": 4.7, "w": 8, "d": 1.6, "h": 0.6, "supports": true, "color": "#d8a860"},
  {"kind": "wall", "x": 0, "y": -12.6, "z": 5.3, "w": 4, "d": 1.6, "h": 0.6, "supports": true, "color": "#e4dcec"},
  {"kind": "pillar", "x": -8, "y": -11.4, "h": 4.2, "color": "#f0ecf4"},
  {"kind": "pillar", "x": -10.6, "y": -11.4, "h": 4.2, "color": "#f0ecf4"},
  {"kind": "pillar", "x": -13.2, "y": -11.4, "h": 2.4, "color": "#f0ecf4"},
  {"kind": "pillar", "x": 8, "y": -11.4, "h": 4.2, "color": "#f0ecf4"},
  {"kind": "pillar", "x": 10.6, "y": -11.4, "h": 3, "color": "#f0ecf4"},
  {"kind": "pillar", "x": 13.2, "y": -11.4, "h": 4.2, "color": "#f0ecf4"},
  {"kind": "pillar", "x": -14.6, "y": -8, "h": 4.2, "color": "#f0ecf4"},
  {"kind": "pillar", "x": -14.6, "y": -5, "h": 1.6, "color": "#f0ecf4"},
  {"kind": "pillar", "x": -14.6, "y": 4, "h": 4.2, "color": "#f0ecf4"},
  {"kind": "pillar", "x": -14.6, "y": 7, "h": 3.2, "color": "#f0ecf4"},
  {"kind": "rubble", "x": -14, "y": -6.4},
  {"kind": "rubble", "x": 11.6, "y": -10.6},
  {"kind": "fountain", "x": -14.6, "y": -0.6},
  {"kind": "lantern_post", "x": -5.8, "y": -10.4},
  {"kind": "lantern_post", "x": 5.8, "y": -10.4},
  {"kind": "banner", "x": -9.3, "y": -11.2, "color": "#4858b0"},
  {"kind": "banner", "x": 9.3, "y": -11.2, "color": "#4858b0"},
  {"kind": "spawn_gap", "x": 14.6, "y": 3},
  {"kind": "spawn_gap", "x": 0, "y": 11.6},
  {"kind": "spawn_gap", "x": -14.6, "y": 1.8}
],
"entities": [
  {"name": "Marble Guard", "role": "foe", "look": "figure", "color": "#d8d4cc", "move": "chase",
   "palette": {"shirt": "#e4e0ec", "stripe": "#c8c4d8", "legs": "#b8b4cc", "hair": "#d0a850", "skin": "#d8d4e4"},
   "outfit": {"hat": "helmet", "garment": "armor", "accent": "#d0a850"},
   "speed": 1.3, "size": 0.75, "hp": 3, "points": 35},
  {"name": "Hound", "role": "foe", "look": "dog", "color": "#7c6c98", "move": "flank",
   "speed": 1.9, "size": 0.5, "hp": 1, "points": 30},
  {"name": "Tidecoil", "role": "foe", "look": "snake", "color": "#3c78c8", "move": "charge",
   "speed": 1.6, "size": 0.58, "hp": 1, "points": 35},
  {"name": "Sea Bat", "role": "foe", "look": "bat", "color": "#58b0b8", "move": "chase",
   "speed": 1.8, "size": 0.42, "hp": 1, "points": 30},
  {"name": "Gloom", "role": "foe", "look": "orb", "color": "#7c4cb0", "move": "hop",
   "speed": 1.8, "size": 0.5, "hp": 1, "points": 35},
  {"name": "Scuttler", "role": "foe", "look": "crab", "color": "#c87ca0", "move": "charge",
   "speed": 1.5, "size": 0.5, "hp": 1, "points": 35},
  {"name": "Bolt Owl", "role": "foe", "look": "bird", "color": "#f0dca0", "move": "shoot",
   "speed": 1.3, "size": 0.5, "hp": 1, "points": 45}
]
}
]
})JSON";
