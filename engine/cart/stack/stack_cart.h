// A cart on the sprite-stack engine.
#pragma once

struct StackCart {};
