// Changes the values of a JSON text and leaves it well-formed: what random bytes hardly ever do.
#pragma once

#include "tests/fuzz/chooser.h"

#include <span>
#include <string>

std::string change_json(std::span<const std::string> samples, Chooser& random);
