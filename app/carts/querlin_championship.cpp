// Street cricket: a lane of houses with windows to break and neighbours on every balcony.
#include "app/carts/carts.h"

const std::string_view carts::QUERLIN_CHAMPIONSHIP = R"json({
  "id": "querlin-championship",
  "title": "Querlin Championship",
  "subtitle": "Street cricket until dinner is ready",
  "author": "Keplow",
  "genre": "Street cricket",
  "tags": ["cricket", "sport", "street"],
  "prompt": "Street cricket in a lane while the neighbours cheer from their balconies",
  "mode": "cricket",
  "music": "cricket",
  "time_of_day": "sunset",
  "decor": "none",
  "auto_scene": false,

  "rules": [
    "BAT: swing when the ball reaches you. A drives, B lofts.",
    "Left and right move you and turn your aim. After a hit, A runs.",
    "Loft it over a fielder and you are caught. Aim for the gaps!",
    "The first broken window pays 6 runs. The second is OUT.",
    "BOWL 6 balls: D-Pad and A set the spot, A on green bowls. Straight and green hits the stumps!"
  ],

  "intro": {
    "speaker": "Auntie Bina",
    "style": "bun",
    "emotion": "happy",
    "palette": {"shirt": "#b8437a", "legs": "#5a3550", "hair": "#8d8a92", "skin": "#b97f58"},
    "lines": [
      "There you are! The whole lane has come out to see you bat.",
      "Wait for the ball, then swing. A keeps it low, B sends it sky-high.",
      "Hit it between the houses. One window I forgive. Break two, and you are OUT!"
    ]
  },

  "arena": {"half_w": 18.5, "half_h": 14.5, "ground": "grass", "edge": "#282a36",
            "base": "#86a04a", "accent": "#cfb36c"},
  "player": {"x": 0, "y": 5, "lives": 4, "action": "swing",
             "palette": {"legs": "#f4eeda", "hair": "#2a221e", "skin": "#c48a62"},
             "outfit": {"hat": "helmet", "accent": "#24458c"}},

  "entities": [
    {"name": "Ball", "role": "ball", "look": "ball", "speed": 7.6, "at": [[0.6, -4.6]]},
    {"name": "Bowler", "role": "foe", "look": "figure", "count": 1, "move": "still", "at": [[0.8, -5.7]],
     "palette": {"shirt": "#4c88c0", "stripe": "#f2eace", "legs": "#383a48", "hair": "#2a221e", "skin": "#c0906a"},
     "outfit": {"hat": "cap", "accent": "#f2c14e"}},
    {"name": "Neighbour", "role": "npc", "look": "figure",
     "at": [[-9.8, -12.65, 2.74], [-4.4, -12.65, 2.74], [5.2, -12.65, 2.74], [10.4, -12.65, 2.74],
            [-16.15, -2.4, 2.74]],
     "say": "SHABASH! | MIND MY WINDOW! | ONE MORE, BETA! | DINNER IN TEN MINUTES!",
     "outfit": {"hair": "bun", "garment": "saree", "accent": "#f0b640"}},
    {"name": "Chai Uncle", "role": "npc", "look": "figure", "at": [[-13.9, -12.9]],
     "palette": {"shirt": "#f0e6d0", "legs": "#8a5a3c", "hair": "#d8d4cc", "skin": "#a8704c"},
     "outfit": {"hat": "turban", "hair": "beard", "garment": "apron", "accent": "#e0782c"}},
    {"name": "Fan", "role": "npc", "look": "figure", "size": 0.6,
     "at": [[-15.7, -9.6], [-0.6, -12.7], [1.4, -12.8], [18, -5], [18, -3.8], [18, 4]],
     "outfit": {"hat": "cap", "accent": "#f2c14e"}},
    {"name": "Moti", "role": "npc", "look": "dog", "color": "#c98a4a", "at": [[-9, 10.4]]},
    {"name": "Pigeon", "role": "npc", "look": "bird", "color": "#8d93a8",
     "at": [[7.2, -11.5], [7.9, -11.1], [-15.2, 1.2]]}
  ],

  "props": [
    {"kind": "wickets", "x": 0, "y": 5.7, "ink_color": "#fff6d8", "ink_strength": 0.9},
    {"kind": "wickets", "x": 0, "y": -5.3, "ink_color": "#fff6d8", "ink_strength": 0.9},

    {"kind": "house", "x": -9.8, "y": -14.8, "w": 4.8, "d": 3.2, "floors": 2, "roof": "flat", "facing": "south",
     "style": "querlin", "balcony": true, "color": "#e8a25c", "roof_color": "#a4553f"},
    {"kind": "house", "x": -4.4, "y": -14.8, "w": 4.8, "d": 3.2, "floors": 2, "roof": "gable", "facing": "south",
     "style": "querlin", "balcony": true, "door_offset": 0.75, "color": "#7fb0a6", "roof_color": "#b5563c"},
    {"kind": "house", "x": 5.2, "y": -14.8, "w": 4.8, "d": 3.2, "floors": 2, "roof": "flat", "facing": "south",
     "style": "querlin", "balcony": true, "door_offset": 0.17, "color": "#d98a8f", "roof_color": "#8c5a6a"},
    {"kind": "house", "x": 10.4, "y": -14.8, "w": 4.8, "d": 3.2, "floors": 2, "roof": "hip", "facing": "south",
     "style": "querlin", "balcony": true, "door_offset": 0.42, "color": "#ead9a8", "roof_color": "#5f7f86"},
    {"kind": "house", "x": -18.4, "y": -2.4, "w": 3.4, "d": 5, "floors": 2, "roof": "gable", "facing": "east",
     "style": "querlin", "balcony": true, "color": "#b99ac6", "roof_color": "#a4553f"},

    {"kind": "bunting", "x": 0.4, "y": -13.1, "w": 4.4, "h": 5.6, "color": "#e26e54"},
    {"kind": "laundry", "x": -19.3, "y": 1.2, "w": 2.4, "h": 2.6, "color": "#7896ba"},
    {"kind": "power_line", "x": -13, "y": -12.5, "x2": 14, "y2": -12.5, "h": 6.8},

    {"kind": "banyan", "x": -18.6, "y": -12.6, "h": 1.2},
    {"kind": "market_stall", "x": -14.6, "y": -13.7, "color": "#d8703a"},
    {"kind": "smoke", "x": -13.2, "y": -13.6, "z": 1.2},
    {"kind": "hanging_lantern", "x": -13, "y": -12.5, "h": 3.2},
    {"kind": "bench", "x": -17.2, "y": 2.4, "w": 0.6, "d": 1.6},
    {"kind": "bench", "x": -17.2, "y": 5.2, "w": 0.6, "d": 1.6},
    {"kind": "cart", "x": -17.4, "y": -7.4},
    {"kind": "well", "x": 15.4, "y": -13.6},
    {"kind": "palm", "x": 0.8, "y": -16.4, "h": 1.3},

    {"kind": "flower", "x": -11.7, "y": -12.7, "w": 1.4, "d": 0.6, "color": "#f0b83c"},
    {"kind": "flower", "x": -6.2, "y": -12.7, "w": 1.6, "d": 0.6, "color": "#e2607a"},
    {"kind": "flower", "x": 6.4, "y": -12.7, "w": 1.6, "d": 0.6, "color": "#f0b83c"},
    {"kind": "flower", "x": 12.1, "y": -12.7, "w": 1.4, "d": 0.6, "color": "#e2607a"},
    {"kind": "pot", "x": -8.4, "y": -12.5},
    {"kind": "pot", "x": 8.4, "y": -12.5},
    {"kind": "crates", "x": -16.6, "y": -13.4},
    {"kind": "barrel", "x": -12.8, "y": -14.1},

    {"kind": "flag", "x": 18.7, "y": -11, "h": 3, "color": "#e2a03c"},
    {"kind": "flag", "x": 18.7, "y": 12, "h": 3, "color": "#e2a03c"},
    {"kind": "fence", "x": 18.9, "y": 0, "w": 0.2, "d": 9},
    {"kind": "tree", "x": 20.3, "y": -9.2, "h": 1},
    {"kind": "bush", "x": 12, "y": 14.4, "w": 1.6},
    {"kind": "bush", "x": -3, "y": 14.6, "w": 1.4}
  ]
})json";
