// Carries the sound from standard input to the firmware's audio server.
#pragma once

#include <cstdint>

namespace bridge {

// The server's named pipes: one for samples, two for settling their format.
struct Server {
    const char* samples = "/tmp/audio_fifo_server";
    const char* requests = "/tmp/audio_fifo_ioctl_req";
    const char* responses = "/tmp/audio_fifo_ioctl_res";
};

// Copies until the input ends, a signal comes or the parent dies; gives the program's exit status. Writes a line of
// statistics every `report_period` microseconds.
int run(const Server& server, int64_t report_period = 5'000'000);

} // namespace bridge
