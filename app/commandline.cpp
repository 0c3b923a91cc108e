#include "app/commandline.h"

#include <charconv>
#include <cstdint>

std::optional<CommandLine> CommandLine::Parse(std::span<const std::string> arguments) {
    if (arguments.empty()) return CommandLine{};
    if (arguments.size() != 2 || arguments[0] != "-pt") return std::nullopt;

    const std::string& digits = arguments[1];
    std::uint16_t port = 0;
    const auto [end, fault] = std::from_chars(digits.data(), digits.data() + digits.size(), port);
    if (fault != std::errc() || end != digits.data() + digits.size()) return std::nullopt;
    return CommandLine{port};
}
