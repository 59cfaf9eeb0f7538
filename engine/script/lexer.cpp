#include "engine/script/lexer.h"

#include "engine/base/text.h"

#include <algorithm>

namespace {

// In the order in which they are tried: longer ones first.
constexpr std::string_view SYMBOLS[] = {
    "...", "..", "==", "~=", "<=", ">=", "//", "::", "+", "-", "*", "/", "%", "^",
    "#",   "<",  ">",  "=",  "(",  ")",  "{",  "}",  "[", "]", ";", ":", ",", ".",
};

bool starts_name(char c) { return text::is_letter(c) || c == '_'; }

class Lexer {
public:
    explicit Lexer(std::string_view source) : source_(source) {}

    Result<std::vector<ScriptToken>> run() {
        tokens_.reserve(source_.size() / 4);
        while (skip_blanks_and_comments()) TRY(read_token());
        add(ScriptToken::Kind::End);
        return std::move(tokens_);
    }

private:
    // NUL behind the end.
    char peek(size_t ahead = 0) const { return at_ + ahead < source_.size() ? source_[at_ + ahead] : '\0'; }
    bool sees(std::string_view text) const { return source_.substr(at_).starts_with(text); }

    ScriptToken& add(ScriptToken::Kind kind, std::string_view text = {}) {
        return tokens_.emplace_back(ScriptToken{kind, line_, 0, std::string(text)});
    }

    // Moves to a position and counts the lines on the way.
    void move_to(size_t position) {
        line_ += static_cast<uint32_t>(std::count(source_.begin() + static_cast<ptrdiff_t>(at_),
                                                  source_.begin() + static_cast<ptrdiff_t>(position), '\n'));
        at_ = position;
    }

    template <class Test>
    std::string_view take_while(Test test) {
        const size_t start = at_;
        while (at_ < source_.size() && test(source_[at_])) ++at_;
        return source_.substr(start, at_ - start);
    }

    // False at the end of the source.
    bool skip_blanks_and_comments() {
        for (;;) {
            const size_t token = source_.find_first_not_of("\t\f\r \n", at_);
            move_to(std::min(token, source_.size()));
            if (!sees("--")) return at_ < source_.size();
            const bool is_long = sees("--[[");
            const size_t end = is_long ? source_.find("]]", at_ + 4) : source_.find('\n', at_);
            move_to(end == source_.npos ? source_.size() : end + (is_long ? 2 : 0));
        }
    }

    Result<> read_token() {
        const char c = peek();
        if (starts_name(c)) {
            const auto continues = [](char next) { return starts_name(next) || text::is_digit(next); };
            add(ScriptToken::Kind::Name, take_while(continues));
            return {};
        }
        if (sees("0x") || sees("0X")) return read_hexadecimal();
        if (text::is_digit(c) || (c == '.' && text::is_digit(peek(1)))) return read_decimal();
        if (c == '"' || c == '\'') return read_quoted(c);
        if (sees("[[")) return read_long_string();
        return read_symbol();
    }

    Result<> read_hexadecimal() {
        at_ += 2;
        uint64_t value = 0;
        const auto is_hexadecimal = [](char c) {
            return text::is_digit(c) || (text::lower(c) >= 'a' && text::lower(c) <= 'f');
        };
        const std::string_view digits = take_while(is_hexadecimal);
        for (const char c : digits) {
            if (value >> 59) return fail("line {}: bad number", line_);
            value = value << 4 | static_cast<uint64_t>(text::is_digit(c) ? c - '0' : text::lower(c) - 'a' + 10);
        }
        if (digits.empty()) return fail("line {}: bad number", line_);
        add(ScriptToken::Kind::Number).number = static_cast<double>(value);
        return {};
    }

    Result<> read_decimal() {
        const size_t start = at_;
        while (text::is_digit(peek()) || (peek() == '.' && peek(1) != '.')) ++at_;
        if (text::lower(peek()) == 'e') {
            ++at_;
            if (peek() == '+' || peek() == '-') ++at_;
            take_while(text::is_digit);
        }
        const std::string_view written = source_.substr(start, at_ - start);
        const std::optional<double> value = text::read_f64(written);
        if (!value) return fail("line {}: bad number '{}'", line_, written);
        add(ScriptToken::Kind::Number).number = *value;
        return {};
    }

    Result<> read_quoted(char quote) {
        std::string text;
        for (++at_; peek() != quote; ++at_) {
            if (at_ >= source_.size() || peek() == '\n') return fail("line {}: unfinished string", line_);
            if (peek() != '\\') {
                text += peek();
                continue;
            }
            ++at_;
            if (at_ >= source_.size()) return fail("line {}: unfinished string", line_);
            constexpr std::string_view LETTERS = "0nrt", MEANINGS("\0\n\r\t", 4);
            const size_t escape = LETTERS.find(peek());
            text += escape == LETTERS.npos ? peek() : MEANINGS[escape];
            if (peek() == '\n') ++line_;
        }
        ++at_;
        add(ScriptToken::Kind::String, text);
        return {};
    }

    Result<> read_long_string() {
        const size_t start = at_ + 2;
        const size_t end = source_.find("]]", start);
        if (end == source_.npos) return fail("line {}: unfinished [[string", line_);
        move_to(end + 2);
        const std::string_view text = source_.substr(start, end - start);
        add(ScriptToken::Kind::String, text.substr(std::min(text.find_first_not_of('\n'), text.size())));
        return {};
    }

    Result<> read_symbol() {
        for (const std::string_view symbol : SYMBOLS) {
            if (symbol[0] != peek() || !sees(symbol)) continue;
            at_ += symbol.size();
            add(ScriptToken::Kind::Symbol, symbol);
            return {};
        }
        const size_t start = at_;
        text::next_char(source_, at_);
        return fail("line {}: unexpected character '{}'", line_, source_.substr(start, at_ - start));
    }

    std::string_view source_;
    size_t at_ = 0;
    uint32_t line_ = 1;
    std::vector<ScriptToken> tokens_;
};

} // namespace

namespace script {

Result<std::vector<ScriptToken>> tokenize(std::string_view source) { return Lexer(source).run(); }

} // namespace script
