#include <cstdio>
#include <string_view>

int main(int argc, char** argv) {
    if (argc == 2 && std::string_view(argv[1]) == "--version") {
        std::puts("keplow " KEPLOW_VERSION);
        return 0;
    }
    std::fputs("keplow: nothing to play yet\n", stderr);
    return 1;
}
