#include "engine/script/parser.h"

#include "engine/script/builtins.h"
#include "engine/script/lexer.h"

#include <algorithm>
#include <bit>
#include <unordered_map>

namespace {

using Expression = ScriptExpression;
using Statement = ScriptStatement;
using Token = ScriptToken;

// Over blocks, functions, operands and the height of the trees built: everything that later walks a tree calls itself
// once for each level.
constexpr int MAX_DEPTH = 200;

// An expression of more parts costs further steps each time.
constexpr size_t PARTS_PER_STEP = 64;

constexpr std::string_view KEYWORDS[] = {
    "and", "break", "do", "else", "elseif", "end", "false", "for", "function", "if", "in",
    "local", "nil", "not", "or", "repeat", "return", "then", "true", "until", "while",
};

constexpr int UNARY_LIMIT = 12;

struct BinaryOperator {
    std::string_view text;
    Expression::Kind kind;
    int left;  // taken when above the limit
    int right; // the limit for the right operand
};

constexpr BinaryOperator OPERATORS[] = {
    {"or", Expression::Kind::Or, 1, 1},
    {"and", Expression::Kind::And, 2, 2},
    {"<", Expression::Kind::Less, 3, 3},
    {">", Expression::Kind::Greater, 3, 3},
    {"<=", Expression::Kind::LessEqual, 3, 3},
    {">=", Expression::Kind::GreaterEqual, 3, 3},
    {"~=", Expression::Kind::NotEqual, 3, 3},
    {"==", Expression::Kind::Equal, 3, 3},
    {"..", Expression::Kind::Join, 9, 8},
    {"+", Expression::Kind::Add, 10, 10},
    {"-", Expression::Kind::Subtract, 10, 10},
    {"*", Expression::Kind::Multiply, 11, 11},
    {"/", Expression::Kind::Divide, 11, 11},
    {"//", Expression::Kind::FloorDivide, 11, 11},
    {"%", Expression::Kind::Modulo, 11, 11},
    {"^", Expression::Kind::Power, 14, 13},
};

// --- What is known of a function when it is complete ---

size_t measure(Expression& expression, size_t level) {
    expression.level = static_cast<uint8_t>(level);
    size_t parts = 1;
    for (Expression& operand : expression.operands) parts += measure(operand, level + 1);
    return parts;
}

void measure(ScriptBlock& block, size_t level) {
    for (Statement& statement : block) {
        size_t parts = statement.count;
        for (Expression& expression : statement.expressions) parts += measure(expression, level + 1);
        statement.cost = static_cast<uint32_t>(1 + parts / PARTS_PER_STEP);
        for (ScriptBlock& inner : statement.blocks) measure(inner, level + 1);
    }
}

class Parser {
public:
    Parser(ScriptProgram& program, std::vector<Token> tokens) : program_(program), tokens_(std::move(tokens)) {
        program_.constants.resize(1); // nil
        // A script's `floor` is the very text that the table math has as a key.
        for (const ScriptValue& value : program_.global_values) {
            if (!value.is_table()) continue;
            for (const ScriptTableEntry& entry : value.table()->entries) text_constant(entry.key.value());
        }
    }

    Result<ScriptValue> parse_program() {
        functions_.emplace_back();
        ScriptBlock body = TRY(parse_block({}));
        if (token().kind != Token::Kind::End) return fail_here("unexpected {}", describe(token()));
        return finish_function("main", 0, std::move(body));
    }

private:
    // A local that is visible now, of the innermost function or of one around it.
    struct Local {
        std::string_view name;
        uint16_t slot;
        size_t function;  // how many functions are around it
        int32_t shadowed; // the visible local of the same name that it hides, or -1
    };
    struct Function {
        uint16_t slots_in_use = 0;
        uint16_t slots_needed = 1;
        int open_scopes = 0;
    };

    // --- Tokens ---

    const Token& token() const { return tokens_[at_]; }
    const Token& take() { return tokens_[at_ + 1 < tokens_.size() ? at_++ : at_]; }

    bool sees(std::string_view word) const { return is(token(), word); }
    static bool is(const Token& token, std::string_view word) {
        if (token.kind != (text::is_letter(word[0]) ? Token::Kind::Name : Token::Kind::Symbol)) return false;
        return token.text[0] == word[0] && token.text == word;
    }
    bool accept(std::string_view word) {
        if (!sees(word)) return false;
        take();
        return true;
    }
    Result<> expect(std::string_view word) {
        if (accept(word)) return {};
        return fail_here("expected '{}' near {}", word, describe(token()));
    }
    static bool is_keyword(const Token& token) {
        return token.kind == Token::Kind::Name && std::ranges::binary_search(KEYWORDS, token.text);
    }
    bool sees_name() const { return token().kind == Token::Kind::Name && !is_keyword(token()); }
    Result<const Token*> expect_name() {
        if (!sees_name()) return fail_here("expected a name near {}", describe(token()));
        return &take();
    }

    static std::string describe(const Token& token) {
        switch (token.kind) {
        case Token::Kind::String: return "a string";
        case Token::Kind::End: return "the end";
        case Token::Kind::Number: return "'" + script::number_to_text(token.number) + "'";
        default: return "'" + token.text + "'";
        }
    }
    template <class... Args>
    static std::unexpected<std::string> fail_at(uint32_t line, text::Pattern<std::type_identity_t<Args>...> pattern,
                                                const Args&... args) {
        return fail("line {}: {}", line, text::format(pattern, args...));
    }
    template <class... Args>
    std::unexpected<std::string> fail_here(text::Pattern<std::type_identity_t<Args>...> pattern,
                                           const Args&... args) const {
        return fail_at(token().line, pattern, args...);
    }

    // --- Depth ---

    struct Nesting {
        int& depth;
        ~Nesting() { --depth; }
    };
    Result<> go_deeper() {
        if (depth_ == MAX_DEPTH) return fail_here("nested too deeply");
        ++depth_;
        return {};
    }

    // Takes the operands over.
    template <class... Operands>
    Result<Expression> tree(Expression::Kind kind, Operands&&... operands) {
        std::vector<Expression> list;
        list.reserve(sizeof...(operands));
        (list.push_back(std::move(operands)), ...);
        return tree_of(kind, std::move(list));
    }
    Result<Expression> tree_of(Expression::Kind kind, std::vector<Expression> operands) {
        int height = 0;
        for (const Expression& operand : operands) height = std::max<int>(height, operand.height);
        if (depth_ + height >= MAX_DEPTH) return fail_here("nested too deeply");
        return Expression{kind, static_cast<uint8_t>(height + 1), 0, 0, std::move(operands)};
    }

    // --- Constants ---

    static Expression slot(Expression::Kind kind, uint32_t slot) { return Expression{.kind = kind, .slot = slot}; }
    Expression constant(ScriptValue value) {
        program_.constants.push_back(std::move(value));
        return slot(Expression::Kind::Constant, static_cast<uint32_t>(program_.constants.size() - 1));
    }
    Expression nil() const { return slot(Expression::Kind::Constant, 0); }
    Expression number_constant(double value) {
        const auto [known, is_new] = numbers_.try_emplace(std::bit_cast<uint64_t>(value));
        if (is_new) known->second = constant(value).slot;
        return slot(Expression::Kind::Constant, known->second);
    }
    // One shared text for all places that have the same: tables then find their keys without comparing them.
    Expression text_constant(std::string_view text) {
        const auto known = texts_.find(text);
        if (known != texts_.end()) return slot(Expression::Kind::Constant, known->second);
        return text_constant(script::new_string(text));
    }
    Expression text_constant(ScriptValue value) {
        const std::string_view text = value.text();
        const Expression made = constant(std::move(value));
        texts_.emplace(text, made.slot);
        return made;
    }

    // --- Names ---

    Function& function() { return functions_.back(); }
    bool at_top_level() const { return functions_.size() == 1 && functions_.back().open_scopes == 0; }

    uint16_t declare_local(std::string_view name) {
        const uint16_t slot = function().slots_in_use++;
        function().slots_needed = std::max(function().slots_needed, function().slots_in_use);
        int32_t& visible = visible_.try_emplace(name, -1).first->second;
        locals_.push_back({name, slot, functions_.size(), visible});
        visible = static_cast<int32_t>(locals_.size() - 1);
        return slot;
    }
    void close_scope(size_t locals_before) {
        for (; locals_.size() > locals_before; locals_.pop_back()) {
            visible_[locals_.back().name] = locals_.back().shadowed;
            --function().slots_in_use;
        }
        --function().open_scopes;
    }

    Expression global(std::string_view name) {
        const auto known = program_.globals.find(name);
        if (known != program_.globals.end()) return slot(Expression::Kind::Global, known->second);
        script::define_global(program_, name, {});
        return slot(Expression::Kind::Global, static_cast<uint32_t>(program_.global_values.size() - 1));
    }

    // What a name means where it stands.
    Result<Expression> resolve(const Token& name) {
        const auto visible = visible_.find(name.text);
        if (visible == visible_.end() || visible->second < 0) return global(name.text);
        const Local& local = locals_[static_cast<size_t>(visible->second)];
        if (local.function == functions_.size()) return slot(Expression::Kind::Local, local.slot);
        return fail_at(name.line,
                       "'{}' is a local of the outer function; nested functions can't see it (make it a top-level "
                       "variable or pass it in)",
                       name.text);
    }

    // --- Blocks ---

    using Terminators = std::initializer_list<std::string_view>;
    bool at_block_end(Terminators terminators) const {
        return token().kind == Token::Kind::End ||
               std::ranges::any_of(terminators, [&](auto word) { return sees(word); });
    }

    Result<ScriptBlock> parse_block(Terminators terminators) {
        TRY(go_deeper());
        const Nesting nesting{depth_};
        ScriptBlock block;
        for (;;) {
            while (accept(";")) {}
            if (at_block_end(terminators)) return block;
            block.push_back(TRY(parse_statement()));
            const Statement::Kind kind = block.back().kind;
            if (kind != Statement::Kind::Return && kind != Statement::Kind::Break) continue;
            accept(";");
            if (at_block_end(terminators)) return block;
            return fail_here("'return' and 'break' must be the last statement in a block");
        }
    }

    // The names that `declare` and the block declare end with it.
    template <class Declare>
    Result<ScriptBlock> parse_scoped_block(Terminators terminators, Declare declare) {
        const size_t locals_before = locals_.size();
        ++function().open_scopes;
        declare();
        ScriptBlock block = TRY(parse_block(terminators));
        close_scope(locals_before);
        return block;
    }
    Result<ScriptBlock> parse_scoped_block(Terminators terminators) {
        return parse_scoped_block(terminators, [] {});
    }
    template <class Declare>
    Result<ScriptBlock> parse_do_block(Declare declare) {
        TRY(expect("do"));
        ScriptBlock block = TRY(parse_scoped_block({"end"}, declare));
        TRY(expect("end"));
        return block;
    }

    // --- Statements ---

    Result<Statement> parse_statement() {
        static constexpr struct {
            std::string_view keyword;
            Result<Statement> (Parser::*parse)();
        } STATEMENTS[] = {
            {"local", &Parser::parse_local},   {"function", &Parser::parse_function}, {"if", &Parser::parse_if},
            {"while", &Parser::parse_while},   {"repeat", &Parser::parse_repeat},     {"do", &Parser::parse_do},
            {"for", &Parser::parse_for},       {"return", &Parser::parse_return},     {"break", &Parser::parse_break},
            {"goto", &Parser::refuse_goto},    {"::", &Parser::refuse_goto},
        };
        const uint32_t line = token().line;
        const auto* found = std::ranges::find_if(STATEMENTS, [&](const auto& row) { return sees(row.keyword); });
        Statement statement = TRY(found != std::end(STATEMENTS) ? (this->*found->parse)() : parse_assignment_or_call());
        statement.line = line;
        return statement;
    }

    static Statement set(Statement::Kind kind, uint32_t slot, Expression value) {
        Statement statement{.kind = kind, .slot = slot};
        statement.expressions.push_back(std::move(value));
        return statement;
    }

    static Statement set_variable(const Expression& variable, Expression value) {
        Statement statement = set(Statement::Kind::Set, variable.slot, std::move(value));
        statement.variable = variable.kind;
        constexpr std::pair<Expression::Kind, Statement::Kind> SHORT_CUTS[] = {
            {Expression::Kind::Add, Statement::Kind::SetSum},
            {Expression::Kind::Subtract, Statement::Kind::SetDifference},
            {Expression::Kind::Multiply, Statement::Kind::SetProduct},
        };
        for (const auto& [operation, short_cut] : SHORT_CUTS) {
            if (statement.expressions.front().kind != operation) continue;
            statement.kind = short_cut;
            statement.expressions = std::vector(std::move(statement.expressions.front().operands));
            break;
        }
        return statement;
    }

    // The targets are locals, globals and fields.
    Statement assignment(std::vector<Expression> targets, std::vector<Expression> values) {
        if (targets.size() > 1 || values.size() > 1) {
            Statement statement{.kind = Statement::Kind::Assign, .count = static_cast<uint32_t>(targets.size())};
            statement.expressions = std::move(targets);
            std::ranges::move(values, std::back_inserter(statement.expressions));
            return statement;
        }
        Expression& target = targets[0];
        Expression value = values.empty() ? nil() : std::move(values[0]);
        if (target.kind <= Expression::Kind::Global) return set_variable(target, std::move(value));
        const bool is_field = target.kind == Expression::Kind::Field;
        Statement statement =
            set(is_field ? Statement::Kind::SetField : Statement::Kind::SetIndex, 0, std::move(value));
        std::ranges::move(target.operands, std::back_inserter(statement.expressions));
        return statement;
    }
    Statement assignment(Expression target, Expression value) {
        return assignment(std::vector{std::move(target)}, std::vector{std::move(value)});
    }

    Result<Statement> parse_local() {
        take();
        if (accept("function")) return parse_local_function();
        std::vector<const Token*> names;
        do names.push_back(TRY(expect_name()));
        while (accept(","));
        std::vector<Expression> values;
        if (accept("=")) values = TRY(parse_expression_list());

        if (at_top_level()) { // functions see these names as well
            std::vector<Expression> targets;
            for (const Token* name : names) targets.push_back(global(name->text));
            return assignment(std::move(targets), std::move(values));
        }
        const uint32_t slot = function().slots_in_use;
        if (names.size() == 1 && values.size() <= 1) {
            declare_local(names[0]->text);
            return set_variable(Parser::slot(Expression::Kind::Local, slot),
                                values.empty() ? nil() : std::move(values[0]));
        }
        Statement statement{.kind = Statement::Kind::Local, .slot = slot};
        statement.count = static_cast<uint32_t>(names.size());
        statement.expressions = std::move(values);
        for (const Token* name : names) declare_local(name->text);
        return statement;
    }

    Result<Statement> parse_local_function() {
        const std::string& name = TRY(expect_name())->text;
        const Expression target = at_top_level() ? global(name) : slot(Expression::Kind::Local, declare_local(name));
        return assignment(target, TRY(parse_function_body(name, false)));
    }

    Result<Statement> parse_function() {
        take();
        const Token& first = *TRY(expect_name());
        std::string name = first.text;
        Expression target = TRY(resolve(first));
        bool is_method = false;
        while (!is_method && (sees(".") || sees(":"))) {
            is_method = take().text == ":";
            const std::string& field = TRY(expect_name())->text;
            name += "." + field;
            target = TRY(tree(Expression::Kind::Field, target, text_constant(field)));
        }
        return assignment(std::move(target), TRY(parse_function_body(name, is_method)));
    }

    Result<Statement> parse_if() {
        Statement statement{.kind = Statement::Kind::If};
        do {
            take();
            statement.expressions.push_back(TRY(parse_expression()));
            TRY(expect("then"));
            statement.blocks.push_back(TRY(parse_scoped_block({"elseif", "else", "end"})));
        } while (sees("elseif"));
        statement.blocks.push_back(accept("else") ? TRY(parse_scoped_block({"end"})) : ScriptBlock());
        TRY(expect("end"));
        return statement;
    }

    Result<Statement> parse_while() {
        take();
        Statement statement = set(Statement::Kind::While, 0, TRY(parse_expression()));
        statement.blocks.push_back(TRY(parse_do_block([] {})));
        return statement;
    }

    Result<Statement> parse_repeat() {
        take();
        const size_t locals_before = locals_.size();
        ++function().open_scopes;
        ScriptBlock block = TRY(parse_block({"until"}));
        TRY(expect("until"));
        Statement statement = set(Statement::Kind::Repeat, 0, TRY(parse_expression())); // sees the block's locals
        statement.blocks.push_back(std::move(block));
        close_scope(locals_before);
        return statement;
    }

    Result<Statement> parse_do() {
        Statement statement;
        statement.blocks.push_back(TRY(parse_do_block([] {})));
        return statement;
    }

    Result<Statement> parse_for() {
        take();
        const std::string& name = TRY(expect_name())->text;
        if (!sees("=")) return parse_for_in(name);
        take();
        Statement statement = set(Statement::Kind::For, function().slots_in_use, TRY(parse_expression()));
        TRY(expect(","));
        statement.expressions.push_back(TRY(parse_expression()));
        if (accept(",")) statement.expressions.push_back(TRY(parse_expression()));
        statement.blocks.push_back(TRY(parse_do_block([&] { declare_local(name); })));
        return statement;
    }

    Result<Statement> parse_for_in(const std::string& key) {
        const std::string* value = accept(",") ? &TRY(expect_name())->text : nullptr;
        TRY(expect("in"));
        const bool is_pairs = sees("pairs");
        if (!is_pairs && !sees("ipairs")) return fail_here("'for ... in' works with pairs(t) or ipairs(t)");
        take();
        TRY(expect("("));
        Statement statement = set(is_pairs ? Statement::Kind::ForPairs : Statement::Kind::ForIpairs,
                                  function().slots_in_use, TRY(parse_expression()));
        TRY(expect(")"));
        statement.count = value ? 2 : 1;
        statement.blocks.push_back(TRY(parse_do_block([&] {
            declare_local(key);
            if (value) declare_local(*value);
        })));
        return statement;
    }

    Result<Statement> parse_return() {
        take();
        Statement statement{.kind = Statement::Kind::Return};
        if (at_block_end({";", "end", "else", "elseif", "until"})) return statement;
        statement.expressions.push_back(TRY(parse_expression()));
        if (sees(",")) return fail_here("only one return value is supported (return a table instead)");
        return statement;
    }

    Result<Statement> parse_break() {
        take();
        return Statement{.kind = Statement::Kind::Break};
    }

    Result<Statement> refuse_goto() { return fail_here("goto is not supported"); }

    Result<Statement> parse_assignment_or_call() {
        Expression first = TRY(parse_suffixed_expression());
        if (!sees("=") && !sees(",")) {
            if (first.kind == Expression::Kind::Call || first.kind == Expression::Kind::MethodCall) {
                return set(Statement::Kind::Call, 0, std::move(first));
            }
            return fail_here("expected an assignment or a function call");
        }
        std::vector<Expression> targets;
        targets.push_back(TRY(as_target(std::move(first))));
        while (accept(",")) targets.push_back(TRY(as_target(TRY(parse_suffixed_expression()))));
        TRY(expect("="));
        return assignment(std::move(targets), TRY(parse_expression_list()));
    }

    Result<Expression> as_target(Expression expression) {
        using enum Expression::Kind;
        if (expression.kind >= Local && expression.kind <= Index) return expression;
        return fail_here("can't assign to that");
    }

    // --- Functions ---

    Result<Expression> parse_function_body(std::string_view name, bool is_method) {
        TRY(go_deeper());
        const Nesting nesting{depth_};
        const size_t locals_before = locals_.size();
        functions_.emplace_back().open_scopes = 1;
        if (is_method) declare_local("self");
        TRY(expect("("));
        if (!sees(")")) {
            do {
                if (sees("...")) return refuse_varargs();
                declare_local(TRY(expect_name())->text);
            } while (accept(","));
        }
        TRY(expect(")"));
        const uint16_t parameters = function().slots_in_use;
        ScriptBlock body = TRY(parse_scoped_block({"end"}));
        TRY(expect("end"));
        close_scope(locals_before);
        return constant(finish_function(name, parameters, std::move(body)));
    }

    ScriptValue finish_function(std::string_view name, uint16_t parameters, ScriptBlock body) {
        measure(body, 1);
        auto* made = new ScriptFunction;
        ScriptValue value(*made);
        made->name = name;
        made->body = std::move(body);
        made->parameter_count = parameters;
        made->slot_count = function().slots_needed;
        functions_.pop_back();
        return value;
    }

    std::unexpected<std::string> refuse_varargs() const { return fail_here("'...' (varargs) is not supported"); }

    // --- Expressions ---

    Result<std::vector<Expression>> parse_expression_list() {
        std::vector<Expression> list;
        do list.push_back(TRY(parse_expression()));
        while (accept(","));
        return list;
    }

    Result<Expression> parse_expression(int limit = 0) {
        TRY(go_deeper());
        const Nesting nesting{depth_};
        Expression left = TRY(parse_operand());
        for (;;) {
            const auto* found =
                std::ranges::find_if(OPERATORS, [&](const BinaryOperator& row) { return sees(row.text); });
            if (found == std::end(OPERATORS) || found->left <= limit) return left;
            take();
            Expression right = TRY(parse_expression(found->right));
            left = TRY(tree(found->kind, left, right));
        }
    }

    Result<Expression> parse_operand() {
        static constexpr std::pair<std::string_view, Expression::Kind> UNARY[] = {
            {"not", Expression::Kind::Not}, {"-", Expression::Kind::Negate}, {"#", Expression::Kind::Length}};
        for (const auto& [word, kind] : UNARY) {
            if (!accept(word)) continue;
            Expression operand = TRY(parse_expression(UNARY_LIMIT));
            if (kind == Expression::Kind::Negate && operand.kind == Expression::Kind::Constant) {
                const ScriptValue& value = program_.constants[operand.slot];
                if (value.is_number()) return number_constant(-value.number());
            }
            return tree(kind, operand);
        }
        if (token().kind == Token::Kind::Number) return number_constant(take().number);
        if (token().kind == Token::Kind::String) return text_constant(take().text);
        if (accept("nil")) return nil();
        if (accept("true")) return constant(true);
        if (accept("false")) return constant(false);
        if (accept("function")) return parse_function_body("function", false);
        if (sees("{")) return parse_table_constructor();
        if (sees("...")) return refuse_varargs();
        return parse_suffixed_expression();
    }

    Result<Expression> parse_suffixed_expression() {
        Expression expression = TRY(parse_primary());
        for (;;) {
            if (accept(".")) {
                const std::string& name = TRY(expect_name())->text;
                expression = TRY(tree(Expression::Kind::Field, expression, text_constant(name)));
            } else if (accept("[")) {
                Expression key = TRY(parse_expression());
                TRY(expect("]"));
                const bool is_name = key.kind == Expression::Kind::Constant && program_.constants[key.slot].is_string();
                expression = TRY(tree(is_name ? Expression::Kind::Field : Expression::Kind::Index, expression, key));
            } else if (accept(":")) {
                const std::string& name = TRY(expect_name())->text;
                expression = TRY(parse_call(Expression::Kind::MethodCall, std::move(expression)));
                expression.slot = text_constant(name).slot;
            } else if (sees("(") || sees("{") || token().kind == Token::Kind::String) {
                expression = TRY(parse_call(Expression::Kind::Call, std::move(expression)));
            } else {
                return expression;
            }
        }
    }

    Result<Expression> parse_primary() {
        if (accept("(")) {
            Expression expression = TRY(parse_expression());
            TRY(expect(")"));
            return expression;
        }
        if (!sees_name()) return fail_here("unexpected {}", describe(token()));
        return resolve(take());
    }

    // The callee or the object, and the arguments behind it.
    Result<Expression> parse_call(Expression::Kind kind, Expression first) {
        std::vector<Expression> operands;
        operands.push_back(std::move(first));
        if (token().kind == Token::Kind::String) {
            operands.push_back(text_constant(take().text));
        } else if (sees("{")) {
            operands.push_back(TRY(parse_table_constructor()));
        } else {
            TRY(expect("("));
            if (!sees(")")) std::ranges::move(TRY(parse_expression_list()), std::back_inserter(operands));
            TRY(expect(")"));
        }
        return tree_of(kind, std::move(operands));
    }

    Result<Expression> parse_table_constructor() {
        TRY(expect("{"));
        std::vector<Expression> operands; // keys and values in turn
        int positional = 0;
        while (!accept("}")) {
            if (accept("[")) {
                operands.push_back(TRY(parse_expression()));
                TRY(expect("]"));
                TRY(expect("="));
            } else if (sees_name() && is(tokens_[at_ + 1], "=")) {
                operands.push_back(text_constant(take().text));
                take();
            } else {
                operands.push_back(number_constant(++positional));
            }
            operands.push_back(TRY(parse_expression()));
            if (!accept(",") && !accept(";") && !sees("}")) TRY(expect("}"));
        }
        return tree_of(Expression::Kind::Table, std::move(operands));
    }

    ScriptProgram& program_;
    const std::vector<Token> tokens_;
    size_t at_ = 0;
    int depth_ = 0;
    std::vector<Function> functions_; // the innermost last
    std::vector<Local> locals_;
    std::unordered_map<std::string_view, int32_t> visible_;  // the local that a name means now, or -1
    std::unordered_map<std::string_view, uint32_t> texts_;   // constants
    std::unordered_map<uint64_t, uint32_t> numbers_;         // by their bits
};

} // namespace

namespace script {

Result<ScriptProgram> compile(std::string_view source, std::span<const std::string_view> host_names) {
    if (source.size() > MAX_SOURCE_SIZE) return fail("script is too long (64 KB max)");
    ScriptProgram program;
    define_builtins(program);
    uint16_t index = BUILTIN_COUNT;
    for (const std::string_view name : host_names) define_global(program, name, ScriptValue::native(index++));
    // Every text in a script comes from its source or from the host, and all that handles them trusts in UTF-8.
    program.main = TRY(Parser(program, TRY(tokenize(text::to_utf8(source)))).parse_program());
    return program;
}

void define_global(ScriptProgram& program, std::string_view name, ScriptValue value) {
    program.globals.emplace(name, static_cast<uint32_t>(program.global_values.size()));
    program.global_values.push_back(std::move(value));
}

} // namespace script
