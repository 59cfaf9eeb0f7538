// The operators that work on numbers. They have three roads, the quickest first: both operands are variables or
// constants; they can be seen at a glance; they must be evaluated.
#pragma once

#include "engine/script/run.h"

#include <algorithm>
#include <cmath>

namespace script {

// What the operators do with two numbers, and with two other values.

template <double (*operate)(double, double)>
struct Arithmetic {
    static Word numbers(double a, double b) { return number_word(operate(a, b)); }

    // A text that holds a number counts as one.
    static Word others(Run& run, const ScriptValue& left, const ScriptValue& right) {
        const std::optional<double> a = to_number(left), b = to_number(right);
        if (a && b) return numbers(*a, *b);
        return fail_run(run, "can't do arithmetic on a {} and a {}", type_name(left), type_name(right));
    }
};

inline double add(double a, double b) { return a + b; }
inline double subtract(double a, double b) { return a - b; }
inline double multiply(double a, double b) { return a * b; }
inline double divide(double a, double b) { return a / b; }
inline double floor_divide(double a, double b) { return std::floor(a / b); }
inline double modulo(double a, double b) { return a - b * std::floor(a / b); }
inline double power(double a, double b) { return std::pow(a, b); }

template <class Compare>
struct Order {
    static Word numbers(double a, double b) { return boolean_word(Compare()(a, b)); }

    static Word others(Run& run, const ScriptValue& left, const ScriptValue& right) {
        if (left.is_string() && right.is_string()) {
            charge_text(std::min(left.text().size(), right.text().size()));
            return boolean_word(Compare()(left.text(), right.text()));
        }
        return fail_run(run, "can't compare a {} with a {}", type_name(left), type_name(right));
    }
};

template <bool wanted>
struct Equality {
    static Word numbers(double a, double b) { return boolean_word((a == b) == wanted); }

    static Word others(Run&, const ScriptValue& left, const ScriptValue& right) {
        return boolean_word(values_equal(left, right) == wanted);
    }
};

template <class Operate>
[[gnu::noinline]] Word operate_on_others(Run& run, Word left_word, Word right_word) {
    const ScriptValue left = ScriptValue::from_word(left_word), right = ScriptValue::from_word(right_word);
    return right_word == ScriptValue::NO_VALUE ? right_word : Operate::others(run, left, right);
}

template <class Operate>
[[gnu::noinline]] Word operate_on_parts(Run& run, const Expression* operands) {
    const Word left = evaluate(run, operands[0]);
    if (left == ScriptValue::NO_VALUE) return left;
    const Word right = evaluate(run, operands[1]);
    if (!ScriptValue::is_number(left) || !ScriptValue::is_number(right))
        return operate_on_others<Operate>(run, left, right);
    return Operate::numbers(number_in(left), number_in(right));
}

template <class Operate>
[[gnu::noinline]] Word operate_at_a_glance(Run& run, const Expression* operands) {
    if (operands[0].kind <= Expression::Kind::Field && operands[1].kind <= Expression::Kind::Field) {
        const ScriptValue* left = glance(run, operands[0]);
        const ScriptValue* right = glance(run, operands[1]);
        if (left && right) {
            if (!left->is_number() || !right->is_number()) return Operate::others(run, *left, *right);
            return Operate::numbers(left->number(), right->number());
        }
    }
    return operate_on_parts<Operate>(run, operands);
}

// The quickest road: both operands are variables or constants, and numbers.
inline bool read_numbers(const Run& run, const Expression* operands, double& left, double& right) {
    if (!is_slot(operands[0]) || !is_slot(operands[1])) return false;
    const ScriptValue& first = slot_of(run, operands[0]);
    const ScriptValue& second = slot_of(run, operands[1]);
    left = first.number();
    right = second.number();
    return first.is_number() && second.is_number();
}

} // namespace script
