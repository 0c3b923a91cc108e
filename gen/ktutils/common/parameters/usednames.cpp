/*
 * Walks an expression once from left to right and collects the names that count as variables. Scan
 * gives each character either to ReadName, which takes a whole name, or to ReadPunctuation, which
 * tracks the bracket depth. Both share a stack of open sums and products, by which a later name is
 * recognised as an index. The results are views into the caller's text, so that text must outlive
 * them.
 */
#include "common/parameters/usednames.h"

#include <algorithm>
#include <unordered_set>

#include "common/expressions/ktfuncparser.h"
#include "common/parameters/ktnamedvariable.h"

namespace {

class NameScanner {
public:
    explicit NameScanner(std::string_view text) : text_(text) {}

    std::vector<std::string_view> Scan() {
        while (position_ < text_.size()) {
            if (IsAtName())
                ReadName();
            else
                ReadPunctuation(text_[position_++]);
        }
        return std::move(names_);
    }

private:
    /// A sum or product whose bracket is still open.
    struct Series {
        int depth;
        std::string_view index = {};
        bool inBody = false;
    };

    /// The letter of an exponent or of an imaginary number starts no name.
    bool IsAtName() const {
        const bool inNumber = position_ > 0 && std::string_view("0123456789.").find(text_[position_ - 1]) != text_.npos;
        return ktNamedVariable::IsStartCharacter(text_[position_]) && !inNumber;
    }

    bool IsNext(char c) const {
        const std::size_t next = text_.find_first_not_of(" \t\n", position_);
        return next != text_.npos && text_[next] == c;
    }

    void ReadName() {
        const std::size_t start = position_;
        while (position_ < text_.size() && ktNamedVariable::IsContinuationCharacter(text_[position_])) ++position_;
        const std::string_view name = text_.substr(start, position_ - start);
        const bool afterUnderscore = start > 0 && text_[start - 1] == '_';
        const std::string_view asConstant = afterUnderscore ? text_.substr(start - 1, name.size() + 1) : name;

        const KTFuncParserC& parser = KTFuncParserC::TheFuncParser;
        // The opening bracket is still unread, hence the depth plus one. In sum(i=1:n,i*x)+i the
        // first i becomes the index, n and x are used, and so is the last i, because the series
        // has closed by then.
        if ((name == "sum" || name == "prod") && IsNext('('))
            series_.push_back({depth_ + 1});
        else if (!series_.empty() && series_.back().index.empty())
            series_.back().index = name;
        else if (!parser.IsFunctionRegistered(name) && !parser.IsConstantRegistered(asConstant) && !IsIndex(name))
            Use(name);
    }

    void ReadPunctuation(char c) {
        // Judged before the depth changes, so that a closing bracket still sees the depth of its
        // own series. A comma within a nested call lies deeper and does not start the body.
        const bool directlyInSeries = !series_.empty() && series_.back().depth == depth_;
        if (directlyInSeries && c == ',') series_.back().inBody = true;
        if (directlyInSeries && c == ')') series_.pop_back();
        depth_ += (c == '(') - (c == ')');
    }

    bool IsIndex(std::string_view name) const {
        // Outer series count too: the bound of an inner sum may use the index of the outer one.
        return std::any_of(series_.rbegin(), series_.rend(),
                           [name](const Series& series) { return series.inBody && series.index == name; });
    }

    void Use(std::string_view name) {
        if (seen_.insert(name).second) names_.push_back(name);
    }

    std::string_view text_;
    std::size_t position_ = 0;
    int depth_ = 0;
    std::vector<Series> series_;
    std::unordered_set<std::string_view> seen_;
    std::vector<std::string_view> names_;
};

}  // namespace

std::vector<std::string_view> UsedNames(std::string_view expression) {
    return NameScanner(expression).Scan();
}
