#pragma once

#include <cmath>
#include <cstdint>
#include <string_view>

/// The random choices of one step. They depend on the seed, the step's number and what there is to choose from, but not
/// on earlier steps; and a choice stays the same when other things to choose from come and go. So a walk can be
/// repeated without some of its steps.
class Choices {
public:
    Choices(std::uint64_t seed, std::uint64_t step) : state_(Mix(seed * 1'000'003 + step)) {}

    /// From 0 to 1.
    double Fraction() { return ToFraction(Next()); }
    /// From 0 to count - 1.
    int IndexOf(int count) { return static_cast<int>(Fraction() * count); }
    bool Chance(double probability) { return Fraction() < probability; }

    /// The item with the best lot for its name; null when there is none.
    template <class Items, class Name, class Weight>
    auto* Pick(Items& items, Name nameOf, Weight weightOf) {
        const std::uint64_t draw = Next();
        decltype(&*items.begin()) best = nullptr;
        double bestLot = 0;
        for (auto& item : items) {
            const double lot = -std::log(ToFraction(Mix(draw ^ Hash(nameOf(item)))) + 1e-18) / weightOf(item);
            if (!best || lot < bestLot) best = &item, bestLot = lot;
        }
        return best;
    }
    template <class Items>
    auto& Any(Items& items) {
        return items[IndexOf(static_cast<int>(std::size(items)))];
    }

private:
    static std::uint64_t Mix(std::uint64_t x) {
        x += 0x9e3779b97f4a7c15;
        x = (x ^ (x >> 30)) * 0xbf58476d1ce4e5b9;
        x = (x ^ (x >> 27)) * 0x94d049bb133111eb;
        return x ^ (x >> 31);
    }
    static std::uint64_t Hash(std::string_view text) {
        std::uint64_t hash = 14695981039346656037u;
        for (const unsigned char c : text) hash = (hash ^ c) * 1099511628211u;
        return Mix(hash);
    }
    static double ToFraction(std::uint64_t x) { return static_cast<double>(x >> 11) * 0x1p-53; }
    std::uint64_t Next() { return Mix(state_ += 0x632be59bd9b4e019); }

    std::uint64_t state_;
};
