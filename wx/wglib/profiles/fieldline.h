#pragma once

#include <array>
#include <memory>
#include <vector>

/// The components of a mode's field, in the order in which they are stored.
enum FieldComponent : int { kEx, kEy, kEz, kHx, kHy, kHz };
inline constexpr std::array kFieldComponents{kEx, kEy, kEz, kHx, kHy, kHz};

/// The bits of a set of components. Mode files hold them.
enum FieldFlag : int {
    kFlagEx = 4,
    kFlagHx = 8,
    kFlagEy = 16,
    kFlagHy = 32,
    kFlagEz = 64,
    kFlagHz = 128,
    kTransverseFields = kFlagEx | kFlagHx | kFlagEy | kFlagHy,
    kAllFields = kTransverseFields | kFlagEz | kFlagHz,
};

constexpr int FlagOf(FieldComponent component) {
    return std::array{kFlagEx, kFlagEy, kFlagEz, kFlagHx, kFlagHy, kFlagHz}[component];
}

/// What an engine keeps from one line of a mode to the next.
struct wgFieldLineWS {
    virtual ~wgFieldLineWS() = default;
};

/// The field of a lossless mode at the points of a line, as an engine's AmplitudeLine gives it. It goes with
/// exp(i(wt - beta z)), and each component is either real or imaginary. Another mode needs another wgFieldLine.
struct wgFieldLine {
    /// Zeros at the points 0 to `segments`.
    explicit wgFieldLine(int segments) { Clear(segments); }
    void Clear(int segments) {
        for (std::vector<double>& component : values) component.assign(segments > 0 ? segments + 1 : 1, 0.0);
    }

    std::array<std::vector<double>, 6> values;  ///< by FieldComponent
    std::array<bool, 6> imaginary{};            ///< the values are the component's imaginary part
    std::unique_ptr<wgFieldLineWS> workSpace;
};
