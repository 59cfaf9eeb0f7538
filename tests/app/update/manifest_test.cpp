/*
 * Feeds signed manifests to the parser and checks the values or the exact error that come back,
 * then checks how versions are ordered. One real signature tests the line format and that the
 * payload is verified byte by byte. For the field checks the payload is changed and signed again
 * with a key that accepts any text, so the signature holds and the fields decide. The tables name
 * the expected error, with an empty one for success.
 */
#include "tests/app/update/release.h"

#include <gtest/gtest.h>

namespace {

// The key of a real signature, and what it signed: with blanks at both ends.
constexpr ota::PublicKey KEY = {0x3D, 0x40, 0x17, 0xC3, 0xE8, 0x43, 0x89, 0x5A, 0x92, 0xB7, 0x0A,
                                0xA7, 0x4D, 0x1B, 0x7E, 0xBC, 0x9C, 0x98, 0x2C, 0xCF, 0x2E, 0xC4,
                                0x96, 0x8C, 0xC0, 0xCD, 0x55, 0xF1, 0x2A, 0xF4, 0x66, 0x0C};
const std::string PAYLOAD =
    R"(  {"app":"keplow","platform":"miyoo-mini","version":"0.2.0","tag":"v0.2.0","zip":"keplow-0.2.0.zip",)"
    R"("size":7340032,"sha256":"0123456789abcdef0123456789abcdef0123456789abcdef0123456789abcdef",)"
    R"("notes":"Faster trains","date":"2026-03-01"} )";
const std::string SIGNATURE = "88d60cf40cf0178849b86686a70bc8c74aefaf4dd00e619b1195844c1519e6b0"
                              "85bf97d8e0e2093887dfa928d6fe5b97fdadd5de3c7202d2175c136471f23805";

// The span covers the one key of the caller and is valid only during the call.
Result<UpdateManifest> parse(std::string_view text, const ota::PublicKey& key) {
    return ota::parse_manifest(text, std::span(&key, 1));
}
std::string error_of(const Result<UpdateManifest>& manifest) { return manifest ? "" : manifest.error(); }

// The first key fits no signature here, so success shows that the parser goes on to the next key.
std::string read(std::string_view text) {
    return error_of(ota::parse_manifest(text, std::array{ota::PublicKey{2}, KEY}));
}

// The payload with one piece exchanged, signed again.
Result<UpdateManifest> changed(std::string_view from, std::string_view to) {
    // Catches a piece that isn't in the payload, which would otherwise leave it unchanged and test
    // nothing.
    EXPECT_TRUE(PAYLOAD.contains(from)) << from;
    // Each occurrence is replaced, so the pieces are chosen with care: "0.2.0" with its quotes is
    // the version alone, while without them it is also in the tag and the zip name.
    const std::string payload = text::replace_all(PAYLOAD, from, to);
    return parse(signed_manifest(payload), ANY_TEXT_KEY);
}

} // namespace

TEST(Manifest, ReadsASignedRelease) {
    const std::string text = "keplow-update 1\n" + PAYLOAD + "\ned25519 " + SIGNATURE;
    const Result<UpdateManifest> manifest = parse(text, KEY);
    ASSERT_TRUE(manifest) << manifest.error();
    const UpdateManifest expected{
        .version = "0.2.0",
        .tag = "v0.2.0",
        .zip = "keplow-0.2.0.zip",
        .size = 7340032,
        .sha256 = {0x01, 0x23, 0x45, 0x67, 0x89, 0xAB, 0xCD, 0xEF, 0x01, 0x23, 0x45, 0x67, 0x89, 0xAB, 0xCD, 0xEF,
                   0x01, 0x23, 0x45, 0x67, 0x89, 0xAB, 0xCD, 0xEF, 0x01, 0x23, 0x45, 0x67, 0x89, 0xAB, 0xCD, 0xEF},
        .notes = "Faster trains",
        .date = "2026-03-01",
    };
    EXPECT_EQ(*manifest, expected);
    // The same text that was accepted above.
    EXPECT_EQ(error_of(ota::parse_manifest(text, {})), "manifest signature does not match"); // no keys, no updates
}

TEST(Manifest, ChecksItsLines) {
    const std::string head = "keplow-update 1\n", mark = "\ned25519 ";
    // It ends in the digits 05 without a line break, so the cases below can cut or exchange the
    // last digits of the signature.
    const std::string good = head + PAYLOAD + mark + SIGNATURE;
    // Blanks around the first and the signature line are ignored, and so are carriage returns
    // after the payload and lines behind the signature. The payload's own blanks count: one less
    // in front or one more at the end breaks the signature. A signature that isn't 128 hex digits
    // is reported as bad; one that is, but ends in 06 instead of 05, is reported as not matching.
    const std::pair<std::string, std::string> cases[] = {
        {good + "\n# a remark\n", ""},
        {" keplow-update 1\t\r\n" + PAYLOAD + "\r\r\n  ed25519   " + text::upper(SIGNATURE) + " \r\n", ""},
        {"", "not an update manifest"},
        {"keplow-update 2\n" + PAYLOAD, "not an update manifest"},
        {head, "manifest: no payload"},
        {head + PAYLOAD + "\n", "manifest: no signature"},
        {head + PAYLOAD + "\n\n", "manifest: bad signature line"},
        {head + PAYLOAD + "\nED25519 " + SIGNATURE, "manifest: bad signature line"},
        {good + "0", "manifest: bad signature"},
        {good.substr(0, good.size() - 1), "manifest: bad signature"},
        {good.substr(0, good.size() - 2) + "-5", "manifest: bad signature"},
        {good.substr(0, good.size() - 2) + "5x", "manifest: bad signature"},
        {good.substr(0, good.size() - 2) + "06", "manifest signature does not match"},
        {head + PAYLOAD.substr(1) + mark + SIGNATURE, "manifest signature does not match"},
        {head + PAYLOAD + " " + mark + SIGNATURE, "manifest signature does not match"},
        {head + text::replace_all(PAYLOAD, "0.2.0", "0.3.0") + mark + SIGNATURE, "manifest signature does not match"},
    };
    for (const auto& [text, error] : cases) EXPECT_EQ(read(text), error) << text;
}

TEST(Manifest, ChecksItsFields) {
    const std::string other_app = "manifest is for another app or device";
    const std::string bad_digest = "manifest: bad sha256", bad_names = "manifest: bad names";
    const std::string bad_size = "manifest: bad size";
    // The cases sit at the limits: a version may have 119 characters but not 120, and a size may
    // be 209715200 (200 * 1024 * 1024) but not one more. A size may also be a string of digits.
    // Removing one digit leaves the checksum 63 digits long. Two cases break two fields at once
    // and so fix the order: a bad checksum or a bad name is reported before a bad size.
    const struct {
        std::string from, to, error;
    } cases[] = {
        {"version", "VERSION", ""},
        {"abcdef", "ABCDEF", ""},
        {"\"0.2.0\"", "\"1.2.0+build-7\"", ""},
        {"\"0.2.0\"", "\"" + std::string(119, '1') + "\"", ""},
        {"7340032", "\"1048576\"", ""},
        {"7340032", "209715200", ""},
        {"\"keplow\"", "\"Keplow\"", other_app},
        {"miyoo-mini", "miyoo", other_app},
        {"\"platform\"", "\"device\"", other_app},
        {"\"sha256\":\"01", "\"sha256\":\"0", bad_digest},
        {"\"sha256\":\"01", "\"sha256\":\"0g", bad_digest},
        {"7340032,\"sha256\"", "0,\"sha\"", bad_digest},
        {"\"0.2.0\"", "\"" + std::string(120, '1') + "\"", bad_names},
        {"\"v0.2.0\"", "\"v0.2 0\"", bad_names},
        {"\"v0.2.0\"", "\"../0.2.0\"", bad_names},
        {"\"v0.2.0\"", "\"v0/2.0\"", bad_names},
        {"\"v0.2.0\"", "\"v0.2.0\\u00e9\"", bad_names},
        {"\"v0.2.0\"", "2", bad_names},
        {"keplow-0.2.0.zip\",\"size\":7340032", "keplow.ZIP\",\"size\":0", bad_names},
        {"keplow-0.2.0.zip", ".keplow.zip", bad_names},
        {"7340032", "209715201", bad_size},
        {"7340032", "1e300", bad_size},
        {"7340032", "-5", bad_size},
        {"7340032", "0.9", bad_size},
        {"7340032", "\"nan\"", bad_size},
        {"\"size\"", "\"sise\"", bad_size},
    };
    for (const auto& [from, to, error] : cases) EXPECT_EQ(error_of(changed(from, to)), error) << to;
    // Fractions are cut off before the range check: 1.9 becomes 1 and passes, while 0.9 above
    // becomes 0 and is refused.
    EXPECT_EQ(changed("7340032", "1.9").value().size, 1u);
    // Notes of the wrong type are dropped, whereas a tag of the wrong type is an error.
    EXPECT_EQ(changed("\"Faster trains\"", "3").value().notes, "");
    // The missing colon makes the JSON invalid. The rest of the message is the JSON reader's and
    // is left open.
    EXPECT_TRUE(error_of(changed("\"app\":", "\"app\"")).starts_with("manifest: "));
    // Valid JSON without any fields fails at the app's name.
    EXPECT_EQ(error_of(parse(signed_manifest("[]"), ANY_TEXT_KEY)), other_app);
}

TEST(Manifest, OrdersVersions) {
    // Parts are compared as numbers, so 10 is above 5, and missing parts count as 0. A part that
    // is no plain number or is too large counts as 0 as well: "V9.1" has "V9" as its first part
    // and equals 0.1, because only a small v is skipped. A suffix puts a version below the same
    // one without it, but two suffixes are not compared with each other.
    const struct {
        std::string_view a, b;
        std::weak_ordering order;
    } cases[] = {
        {"1.2", " v1.2.0 ", std::weak_ordering::equivalent},
        {"0.1.10", "0.1.5", std::weak_ordering::greater},
        {"0.1.5", "0.2", std::weak_ordering::less},
        {"1.2.0-beta", "1.2.0", std::weak_ordering::less},
        {"1.2.0-beta", "1.2.0-rc", std::weak_ordering::equivalent},
        {"1.2.1-", "1.2.0", std::weak_ordering::greater},
        {"1.x", "1.0", std::weak_ordering::equivalent},
        {"1.+5", "1.0", std::weak_ordering::equivalent},
        {"1.99999999999999999999", "1.0", std::weak_ordering::equivalent},
        {"V9.1", "0.1", std::weak_ordering::equivalent},
        {"", "v", std::weak_ordering::equivalent},
    };
    for (const auto& [a, b, order] : cases) {
        EXPECT_TRUE(ota::compare_versions(a, b) == order) << a << " and " << b;
        // Swapping the versions has to reverse the order; 0 <=> order turns less into greater and
        // keeps equivalent.
        EXPECT_TRUE(ota::compare_versions(b, a) == 0 <=> order) << b << " and " << a;
    }
}
