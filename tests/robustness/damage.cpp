#include "robustness/damage.h"

#include <vector>

#include "common/text/ktstring.h"

namespace {

class Vandal {
public:
    Vandal(std::string text, std::mt19937& random) : text_(std::move(text)), random_(random) {}

    std::string Damage() {
        for (std::size_t i = 1 + Below(3); i > 0 && !text_.empty(); --i) DamageOnce();
        return std::move(text_);
    }
    std::string DamageBytes() {
        for (std::size_t i = 1 + Below(4); i > 0 && !text_.empty(); --i) {
            if (Below(6) == 0)
                Cut();
            else if (Below(3) == 0)
                OverwriteNumber();
            else
                ChangeByte();
        }
        return std::move(text_);
    }

private:
    /// From its first byte to the one behind its last.
    struct Stretch {
        std::size_t start;
        std::size_t end;
    };

    std::size_t Below(std::size_t limit) { return random_() % limit; }

    void DamageOnce() {
        switch (Below(12)) {
            case 0: return Cut();
            case 1: return ChangeByte();
            case 2: return Put(AnyLine(), "");
            case 3: return Double(AnyLine());
            case 4: return Swap(AnyLine(), AnyLine());
            case 5: return Put(AnyBlock(), "");
            case 6: return Double(AnyBlock());
            case 7: return Swap(AnyBlock(), AnyBlock());
            default: return ChangeNumber();
        }
    }

    void Cut() { text_.resize(Below(text_.size())); }
    void ChangeByte() { text_[Below(text_.size())] = static_cast<char>(random_()); }
    void OverwriteNumber() {
        const std::size_t at = Below(text_.size());
        const char byte = "\x00\xff\x7f\x01"[Below(4)];
        for (std::size_t i = at; i < std::min(at + 4, text_.size()); ++i) text_[i] = byte;
    }

    void ChangeNumber() {
        static const std::vector<const char*> kNumbers{"0",     "-1",  "1e308", "1e-320", "nan", "inf", "2147483647",
                                                       "1e999", "3.5", "-7",    "100000", "x",   "",    "99999999999"};
        const std::size_t start = text_.find_first_of("0123456789", Below(text_.size()));
        if (start == text_.npos) return;
        const std::size_t end = std::min(text_.find_first_not_of("0123456789.e+-", start), text_.size());
        Put({start, end}, kNumbers[Below(kNumbers.size())]);
    }

    Stretch AnyLine() {
        const std::size_t at = Below(text_.size());
        const std::size_t before = at == 0 ? text_.npos : text_.rfind('\n', at - 1);
        return {before == text_.npos ? 0 : before + 1, std::min(text_.find('\n', at), text_.size() - 1) + 1};
    }

    /// A line where no block follows.
    Stretch AnyBlock() {
        const std::size_t start = text_.find("begin <", Below(text_.size()));
        if (start == text_.npos) return AnyLine();
        int depth = 0;
        for (std::size_t line = start; line < text_.size();) {
            const std::size_t end = std::min(text_.find('\n', line), text_.size() - 1) + 1;
            const std::string_view words = Trimmed(std::string_view(text_).substr(line, end - line));
            depth += words.starts_with("begin <") - (words == "end");
            line = end;
            if (depth == 0) return {start, end};
        }
        return {start, text_.size()};
    }

    void Put(Stretch place, const std::string& replacement) {
        text_.replace(place.start, place.end - place.start, replacement);
    }
    std::string At(Stretch place) const { return text_.substr(place.start, place.end - place.start); }
    void Double(Stretch place) { text_.insert(place.end, At(place)); }
    void Swap(Stretch first, Stretch second) {
        if (first.start > second.start) std::swap(first, second);
        if (first.end > second.start) return;
        const std::string moved = At(first);
        const std::string other = At(second);
        Put(second, moved);
        Put(first, other);
    }

    std::string text_;
    std::mt19937& random_;
};

}  // namespace

std::string Damaged(std::string text, std::mt19937& random) {
    return Vandal(std::move(text), random).Damage();
}

std::string DamagedBytes(std::string bytes, std::mt19937& random) {
    return Vandal(std::move(bytes), random).DamageBytes();
}
