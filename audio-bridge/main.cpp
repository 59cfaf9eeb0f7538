#include "audio-bridge/bridge.h"

int main() { return bridge::run({}); }
