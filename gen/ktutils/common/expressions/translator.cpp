// Each level of the grammar cuts its text at all of its operators that stand outside brackets and hands the pieces to
// the next level. So the recursion follows the brackets alone, and their depth is limited.

#include "common/expressions/translator.h"

#include <algorithm>
#include <array>

#include "common/errors/kterror.h"

namespace formula {
namespace {

using Text = std::string_view;
constexpr std::size_t kNone = Text::npos;

constexpr int kMaxNesting = 256;
constexpr int kMaxElements = 5000;  // not counting function calls

constexpr const char* kParseError = "parse error\n";
constexpr const char* kMissingBracket = "missing bracket\n";
constexpr const char* kMissingSquareBracket = "missing square bracket\n";
constexpr const char* kTooComplicated = "expression too complicated\n";

bool Fail(const char* message) {
    error.set("%s", message);
    return false;
}

/// Counts brackets along a text, in either direction.
struct Brackets {
    // Backwards, the counts fall below zero inside brackets, so only exactly zero means outside.
    void Count(char c) {
        round += (c == '(') - (c == ')');
        square += (c == '[') - (c == ']');
    }
    bool AreClosed() const { return round == 0 && square == 0; }

    int round = 0;
    int square = 0;
};

Brackets BracketsOf(Text text) {
    Brackets brackets;
    for (char c : text) brackets.Count(c);
    return brackets;
}

std::size_t FindOutsideBrackets(Text text, char wanted) {
    Brackets brackets;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == wanted && brackets.AreClosed()) return i;
        brackets.Count(text[i]);
    }
    return kNone;
}

/// Removes the front of the text through the separator at `position` and returns it without that; kNone takes all.
Text TakeFront(Text& text, std::size_t position) {
    const Text front = text.substr(0, position);
    // Without the test kNone + 1 would wrap to 0 and leave the whole text in place.
    text = position == kNone ? Text() : text.substr(position + 1);
    return front;
}

std::vector<Text> SplitArguments(Text text) {
    std::vector<Text> arguments;
    // The 0 only starts the loop; the last piece is taken with kNone. An empty text gives one
    // empty argument and "a," gives two, so f() later fails in Primary.
    for (std::size_t comma = 0; comma != kNone;) {
        comma = FindOutsideBrackets(text, ',');
        arguments.push_back(TakeFront(text, comma));
    }
    return arguments;
}

bool IsOneOf(Text text, std::size_t i, Text characters) {
    // An i of 0 - 1 wraps to a huge number and fails the size test, so callers may ask for the
    // place before the first character.
    return i < text.size() && characters.find(text[i]) != kNone;
}

/// True for the '-' of "2.5e-3", false for that of "x1e-3".
bool IsExponentSign(Text text, std::size_t i) {
    constexpr Text kMantissa = "0123456789.";
    if (i < 2 || !IsOneOf(text, i - 1, "eE") || !IsOneOf(text, i - 2, kMantissa)) return false;
    // The digits before the e must begin the text or follow an operator or bracket. In 2.5e-3
    // nothing stands before them; in x1e-3 the x does, so the minus subtracts 3 from x1e.
    const std::size_t before = text.find_last_not_of(kMantissa, i - 2);
    return before == kNone || IsOneOf(text, before, "(*+-/");
}

/// What a level of the grammar sees at a position: nothing, one of its operators, or a misplaced one.
struct Sighting {
    std::size_t length = 0;
    Element::Kind kind = Element::kToken;
    bool misplaced = false;
};
constexpr Sighting kMisplaced{.misplaced = true};

Sighting SeeEqual(Text text, std::size_t i) {
    return text.substr(i).starts_with("==") ? Sighting{2, Element::kEqual} : Sighting{};
}

Sighting SeeNotEqual(Text text, std::size_t i) {
    return text.substr(i).starts_with("!=") ? Sighting{2, Element::kNotEqual} : Sighting{};
}

Sighting SeeLess(Text text, std::size_t i) {
    if (text[i] != '<') return {};
    // The scan runs from the right and has already passed the = without noticing it, so < must
    // look ahead for it.
    return IsOneOf(text, i + 1, "=") ? Sighting{2, Element::kLessOrEqual} : Sighting{1, Element::kLess};
}

Sighting SeeGreater(Text text, std::size_t i) {
    if (text[i] != '>') return {};
    return IsOneOf(text, i + 1, "=") ? Sighting{2, Element::kGreaterOrEqual} : Sighting{1, Element::kGreater};
}

Sighting SeeAdditive(Text text, std::size_t i) {
    if (text[i] != '+' && text[i] != '-') return {};
    constexpr Text kOperators = "*/+-";
    // Two operators may not touch, so a*-b and 2**-1 are errors and have to be written a*(-b) and
    // 2**(-1).
    if (i + 1 == text.size() || IsOneOf(text, i - 1, kOperators) || IsOneOf(text, i + 1, kOperators)) return kMisplaced;
    // A sign at the front is left in the text for Operand.
    if (i == 0 || IsExponentSign(text, i)) return {};
    return {1, text[i] == '+' ? Element::kAdd : Element::kSubtract};
}

Sighting SeeMultiplicative(Text text, std::size_t i) {
    if (text[i] != '*' && text[i] != '/') return {};
    if (i == 0 || i + 1 == text.size() || text[i - 1] == '/' || text[i + 1] == '/') return kMisplaced;
    const bool besideStar = text[i - 1] == '*' || text[i + 1] == '*';
    if (text[i] == '/') return besideStar ? kMisplaced : Sighting{1, Element::kDivide};
    // A star beside another belongs to a power, which is left for Powers to cut.
    return besideStar ? Sighting{} : Sighting{1, Element::kMultiply};
}

/// The left-associative levels, loosest first. A leading sign binds just before the last of them, a power after it.
constexpr std::array kLevels = {SeeEqual, SeeNotEqual, SeeLess, SeeGreater, SeeAdditive, SeeMultiplicative};
constexpr std::size_t kMultiplicativeLevel = kLevels.size() - 1;

// Descends from Whole through Chain, Operand and Powers to Primary, which returns to Whole for
// what stands in brackets. The elements of the operands are appended before their operator, which
// makes the order postfix. The first failure ends everything, and Translate then drops the
// elements gathered so far.
class Translator {
public:
    explicit Translator(int nesting) : nesting_(nesting) {}

    /// A text that stands on its own: the whole formula, or what stands in brackets or between commas.
    bool Whole(Text text) {
        const Brackets brackets = BracketsOf(text);
        // The levels below rely on this balance when they look for operators and opening brackets.
        if (!brackets.AreClosed()) return Fail(brackets.round != 0 ? kMissingBracket : kMissingSquareBracket);
        if (nesting_ > kMaxNesting) return Fail(kTooComplicated);
        ++nesting_;
        const bool translated = Chain(text, 0);
        --nesting_;
        return translated;
    }

    std::vector<Element> TakeElements() { return std::move(elements_); }

private:
    bool Emit(const Element& element) {
        elements_.push_back(element);
        if (element.kind != Element::kCall && ++counted_ > kMaxElements) return Fail(kTooComplicated);
        return true;
    }

    /// Operands joined by the operators of one level.
    bool Chain(Text text, std::size_t level) {
        struct Link {
            Element::Kind kind;
            Text operand;
        };
        std::vector<Link> links;
        Brackets brackets;
        // Cutting from the right collects the operands last first: a-b-c gives the links -c and -b
        // and leaves a. Read in reverse they emit a b - c -, which is (a-b)-c. A long chain takes
        // more turns of this loop, not deeper recursion.
        for (std::size_t i = text.size(); i-- > 0;) {
            brackets.Count(text[i]);
            if (!brackets.AreClosed()) continue;
            const Sighting seen = kLevels[level](text, i);
            if (seen.misplaced) return Fail(kParseError);
            if (seen.length == 0) continue;
            links.push_back({seen.kind, text.substr(i + seen.length)});
            text = text.substr(0, i);
        }
        return Operand(text, level + 1) && std::all_of(links.rbegin(), links.rend(), [&](const Link& link) {
                   return Operand(link.operand, level + 1) && Emit({link.kind});
               });
    }

    bool Operand(Text text, std::size_t level) {
        if (level == kLevels.size()) return Powers(text);
        // The sign covers the whole product: -a*b is -(a*b), and -2**2 is -4, as the power is
        // translated before the sign is emitted.
        if (level == kMultiplicativeLevel && IsOneOf(text, 0, "+-"))
            return Chain(text.substr(1), level) && Emit({text[0] == '+' ? Element::kPlusSign : Element::kMinusSign});
        return Chain(text, level);
    }

    /// Right-associative: all operands, then all calls.
    bool Powers(Text text) {
        std::size_t powers = 0;
        for (std::size_t star; (star = FindOutsideBrackets(text, '*')) != kNone; ++powers) {
            // Single stars were cut by the level before, so this one begins a run of at least two,
            // and a third is an error.
            if (star + 2 >= text.size() || text[star + 2] == '*') return Fail(kParseError);
            if (!Primary(text.substr(0, star))) return false;
            text.remove_prefix(star + 2);
        }
        if (!Primary(text)) return false;
        // For 2**3**2 the operands 2 3 2 are followed by two calls; the first takes 3 and 2, the
        // second 2 and 9, giving 512. The name views a literal, so it does not depend on the text.
        elements_.insert(elements_.end(), powers, {Element::kCall, "**", 2});
        return true;
    }

    bool Primary(Text text) {
        if (text.empty()) return Fail(kParseError);
        if (text.front() == '(')
            return text.back() == ')' ? Whole(text.substr(1, text.size() - 2)) : Fail(kMissingBracket);
        if (text.back() != ')' && text.back() != ']') return Emit({Element::kToken, text});

        // Brackets are balanced here, so there is an opening one.
        const bool indexed = text.back() == ']';
        text.remove_suffix(1);
        const Text name = TakeFront(text, text.find(indexed ? '[' : '('));
        if (indexed) return Whole(text) && Emit({Element::kVectorElement, name});
        // Totals can balance while brackets cross: a[b(c]d) leaves c]d here. SplitArguments needs
        // closed brackets to see the commas.
        if (!BracketsOf(text).AreClosed()) return Fail(kMissingBracket);
        // These three names are taken before Call, so a registered function of the same name is
        // not reached.
        if (name == "if") return Conditional(text);
        if (name == "sum") return Series(Element::kSum, text);
        if (name == "prod") return Series(Element::kProduct, text);
        return Call(name, text);
    }

    bool Call(Text name, Text argumentText) {
        const std::vector<Text> arguments = SplitArguments(argumentText);
        return std::ranges::all_of(arguments, [&](Text argument) { return Whole(argument); }) &&
               Emit({Element::kCall, name, static_cast<int>(arguments.size())});
    }

    bool Conditional(Text argumentText) {
        const std::vector<Text> parts = SplitArguments(argumentText);
        if (parts.size() < 3 || parts.front().empty() || parts.back().empty()) return Fail(kParseError);
        if (parts.size() > 3) return Fail("too many arguments to if function\n");
        // Each marker follows the part it names, so the elements show where the condition and each
        // branch end.
        return Whole(parts[0]) && Emit({Element::kAfterCondition}) &&    //
               Whole(parts[1]) && Emit({Element::kAfterFirstBranch}) &&  //
               Whole(parts[2]) && Emit({Element::kAfterSecondBranch});
    }

    /// The text is "index=lo:hi,body".
    bool Series(Element::Kind kind, Text text) {
        const Text index = TakeFront(text, text.find('='));
        const Text lo = TakeFront(text, FindOutsideBrackets(text, ':'));
        const Text hi = TakeFront(text, FindOutsideBrackets(text, ','));
        // A missing separator makes the piece before it take all, so i=1:3 without a body ends
        // here. From i=1:3,i*2 the pieces are i, 1, 3 and i*2.
        if (text.empty()) return Fail(kParseError);
        // Both Whole calls have put nesting_ back, so the body, when translated later from this
        // value, counts against the same depth limit.
        return Whole(lo) && Whole(hi) && Emit({.kind = kind, .name = index, .body = text, .nesting = nesting_});
    }

    std::vector<Element> elements_;
    int counted_ = 0;
    int nesting_;
};

}  // namespace

std::optional<std::vector<Element>> Translate(std::string_view text, int nesting) {
    Translator translator(nesting);
    if (!translator.Whole(text)) return std::nullopt;
    return translator.TakeElements();
}

}  // namespace formula
