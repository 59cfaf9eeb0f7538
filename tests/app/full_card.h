// A card without room: as long as this lives, no file grows beyond so many bytes.
#pragma once

#include <csignal>

#include <sys/resource.h>

class FullCard {
public:
    explicit FullCard(rlim_t room = 0) {
        std::signal(SIGXFSZ, SIG_IGN); // it would end the tests
        ::getrlimit(RLIMIT_FSIZE, &usual_);
        const rlimit full{.rlim_cur = room, .rlim_max = usual_.rlim_max};
        ::setrlimit(RLIMIT_FSIZE, &full);
    }
    ~FullCard() { ::setrlimit(RLIMIT_FSIZE, &usual_); }
    FullCard(const FullCard&) = delete;

private:
    rlimit usual_{};
};
