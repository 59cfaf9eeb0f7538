// Small carts in which features meet: a few stages of any kinds, with rooms, rules, scripts and any engine.
#pragma once

#include "engine/codec/json.h"
#include "tests/fuzz/chooser.h"

JsonValue make_mixed_cart(Chooser& random);
