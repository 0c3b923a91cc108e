#pragma once

#include <optional>
#include <span>
#include <string>

/// What the program was asked for at its start: Trelion [-pt PORT].
struct CommandLine {
    /// `arguments` are those behind the program's name. Nothing when they are not understood.
    static std::optional<CommandLine> Parse(std::span<const std::string> arguments);

    int port = 0;  ///< of the command server; 0 for none
};
