/*
 * Gives the geometry tests tolerant comparisons, readable failure messages, a one-variable name
 * space and a way to run script statements on an object. Do clears the output, executes the
 * statements and returns what OnParseCommand gathered meanwhile, trimmed. The script holds a plain
 * reference, so the object must outlive it.
 */
#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <ostream>
#include <string>

#include "common/commands/ktcommand.h"
#include "common/containers/points.h"
#include "common/parameters/ktnamespace.h"

using Point = PointT<double>;
using Rect = RectT<double>;

inline void PrintTo(const Point& p, std::ostream* out) {
    *out << '(' << p.x << ", " << p.y << ')';
}
inline void PrintTo(const Rect& r, std::ostream* out) {
    *out << '(' << r.left << ", " << r.top << ", " << r.right << ", " << r.bottom << ')';
}

// The tolerance is inclusive and applies to the straight distance between the points. A NaN
// coordinate fails, since its comparison is false.
inline testing::AssertionResult Near(const Point& actual, const Point& expected, double tol = 1e-12) {
    if (std::hypot(actual.x - expected.x, actual.y - expected.y) <= tol) return testing::AssertionSuccess();
    return testing::AssertionFailure() << testing::PrintToString(actual) << " is not "
                                       << testing::PrintToString(expected);
}
// The failure message names the first corner that differs, upper left before lower right.
inline testing::AssertionResult Near(const Rect& actual, const Rect& expected, double tol = 1e-12) {
    const auto corner = Near(Point(actual.left, actual.top), Point(expected.left, expected.top), tol);
    return corner ? Near(Point(actual.right, actual.bottom), Point(expected.right, expected.bottom), tol) : corner;
}

/// A name space with the variable w.
struct Variables : ktNameSpace {
    explicit Variables(double value) {
        w->SetName("w");
        w->SetValue(value);
    }
    // This initializer runs before the constructor body, which already uses w.
    ktNamedVariable* w = new ktNamedVariable(this);
};

/// Runs statements on one object, called "it".
class Script : public KTCommandBase {
public:
    explicit Script(KTObject& object) : object_(object) {}

    /// What the statements printed.
    std::string Do(const char* statements) {
        output_.clear();
        Execute(statements);
        return std::string(Trimmed(output_));
    }

    KTObject* FindInApp(const char* name) override { return TextView(name) == "it" ? &object_ : nullptr; }
    bool IsKeyword(const char*) override { return false; }
    bool OnParseCommand(const char*, const char* output, int phase) override {
        // Text offered in other phases is ignored.
        if (phase == kAfterStatement) output_ += TextView(output);
        return true;
    }

private:
    KTObject& object_;
    std::string output_;
};
