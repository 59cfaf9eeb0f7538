#include "engine/codec/json.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace {

// What a text reads as, written again, or the error.
std::string reread(std::string_view text) {
    const Result<JsonValue> value = json::parse(text);
    return value ? json::write(*value) : value.error();
}

std::string nested(size_t depth) { return std::string(depth, '[') + std::string(depth, ']'); }

} // namespace

TEST(Json, ReadsForgivingly) {
    const struct {
        std::string_view text, expected;
    } cases[] = {
        {R"(  {"b": [1, -2.50, true, false, null, "x"], "a": {}, "b": 2}  )",
         R"({"b":[1,-2.5,true,false,null,"x"],"a":{},"b":2})"},
        {R"(Here it is: {"a": [1, 2,],} thanks)", R"({"a":[1,2]})"},
        {"\xEF\xBB\xBF// {x, y} are steps\n// [A] jumps\n{\"a\": 1} // }", R"({"a":1})"},
        {"// note\n[1, // one\r\n 2 // two\n]\n// end", "[1,2]"},
        {"\xC2\xA0 7 \xE2\x80\xA8", "7"},
        {"[007, -.5, 5., 5.e3, 1E-2, 1e-400, -0]", "[7,-0.5,5,5000,0.01,0,0]"},
        {"\"raw\tcontrol\ncharacters \xC3\xA9\"", R"("raw\tcontrol\ncharacters é")"},
        {R"("\q\/\"\\\n\r\t\b\f\u0041\u00e9\u20AC\ud83d\ude00")", R"("q/\"\\\n\r\tAé€😀")"},
        {R"("\ud83d|\ude00|\ud83d\u0041")", "\"?|?|\xF0\x9F\x91\x81\""},
        {"[\n]", "[]"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(reread(text), expected) << text;
    EXPECT_EQ(json::parse("1e400")->number(), std::numeric_limits<double>::infinity());
    EXPECT_EQ(reread(nested(64)), nested(64));
}

TEST(Json, NamesTheFirstProblemAndItsPlace) {
    const struct {
        std::string_view text, error;
    } cases[] = {
        {"  ", "unexpected end of JSON at byte 0"},
        {"{\"a\": // gone", "unexpected end of JSON at byte 13"},
        {"/* x */", "unexpected character at byte 0"},
        {"[1,,2]", "unexpected character at byte 3"},
        {".5", "unexpected character at byte 0"},
        {"[True]", "unexpected character at byte 1"},
        {"[nul]", "bad literal at byte 1"},
        {"truex", "unexpected text after JSON at byte 4"},
        {"1.2.3", "bad number at byte 5"},
        {"[-]", "bad number at byte 2"},
        {"[1e]", "bad number at byte 3"},
        {"[1-2]", "bad number at byte 4"},
        {"[1,", "unterminated array at byte 3"},
        {"[1 2]", "expected , or ] at byte 3"},
        {"[1", "expected , or ] at byte 2"},
        {"{", "unterminated object at byte 1"},
        {"{a:1}", "expected a \"key\" at byte 1"},
        {"{\"a\" 1}", "expected : at byte 5"},
        {"{\"a\":1]", "expected , or } at byte 6"},
        {"\"abc", "unterminated string at byte 4"},
        {"\"a\\", "bad escape at byte 3"},
        {"\"\\u12\"", "bad \\u escape at byte 3"},
        {"\"\\u12x4\"", "bad \\u escape at byte 7"},
        {"\"\\u-123\"", "bad \\u escape at byte 7"},
        {"  {\"a\":1} trailing words }", "unexpected text after JSON at byte 8"},
        {"[1,2] and [3]", "unexpected text after JSON at byte 6"},
    };
    for (const auto& [text, error] : cases) EXPECT_EQ(reread(text), error) << text;
    EXPECT_EQ(reread(nested(65)), "JSON nested too deeply at byte 64");
}

TEST(Json, WritesWhatItCanReadAgain) {
    const double infinity = std::numeric_limits<double>::infinity();
    const JsonValue numbers =
        JsonArray{3.0, -0.0, 999999999999999, 1e15, 0.1, 1.5e-7, 1e21, -2.5F, infinity, std::nan("")};
    EXPECT_EQ(json::write(numbers),
              "[3,0,999999999999999,1000000000000000,0.1,0.00000015,1000000000000000000000,-2.5,null,null]");

    const JsonValue value = JsonObject{{"text", "\x01\b\x1F\x7F/é"}, {"list", JsonArray{JsonArray{1}, true}}};
    EXPECT_EQ(json::write(value), "{\"text\":\"\\u0001\\u0008\\u001f\x7F/é\",\"list\":[[1],true]}");
}

TEST(Json, LooksUpWithoutFailing) {
    JsonValue value = *json::parse(R"({"A":1,"a":2,"É":3,"list":[4]})");
    EXPECT_EQ(json::get(value, "a").number(), 1);
    EXPECT_TRUE(json::get(value, "é").is_null()); // only ASCII letters fold
    EXPECT_EQ(json::at(json::get(value, "LIST"), 0).number(), 4);
    EXPECT_TRUE(json::get(json::at(json::get(value, "list"), 1), "deeper").is_null());

    value.make_object().push_back({"new", "x"});
    EXPECT_EQ(json::get(value, "new").text(), "x");
    EXPECT_TRUE(value.make_array().empty());
}

TEST(Json, ReadsNumbersGivenAsText) {
    EXPECT_EQ(json::lenient_f64(2), 2.0);
    EXPECT_EQ(json::lenient_f64(" +2.5\t"), 2.5);
    EXPECT_EQ(json::lenient_f64("-Infinity"), -std::numeric_limits<double>::infinity());
    for (const JsonValue& none : {JsonValue("abc"), JsonValue("0x10"), JsonValue(""), JsonValue(true), JsonValue()}) {
        EXPECT_FALSE(json::lenient_f64(none)) << json::write(none);
    }
}
