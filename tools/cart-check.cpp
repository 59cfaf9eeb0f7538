// Tells an author what is wrong with carts: errors in full, and keys and words that nobody reads.
//   scripts/build release cart-check && build/release/cart-check CART.json...
#include "engine/base/file.h"
#include "tools/authors/cart_check.h"

#include <cstdio>

int main(int argc, char** argv) {
    if (argc < 2) {
        std::fputs("cart-check CART.json...\n", stderr);
        return 2;
    }
    constexpr int TWENTY_SECONDS = 600; // in frames
    size_t complaints = 0;
    for (int i = 1; i < argc; ++i) {
        const Result<std::string> text = file::read_text(argv[i]);
        const std::vector<std::string> found =
            text ? authors::check_cart(*text, TWENTY_SECONDS) : std::vector{text.error()};
        for (const std::string& complaint : found) std::printf("%s: %s\n", argv[i], complaint.c_str());
        complaints += found.size();
    }
    if (complaints == 0) std::puts("No complaints.");
    return complaints != 0;
}
