// A cart on the lit 2-D engine.
#pragma once

struct CoreCart {};
