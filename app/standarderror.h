#pragma once

/// For what the program has to say while there is no main window. Not std::cerr, which feeds `error`.
[[gnu::format(printf, 1, 2)]] void TellStandardError(const char* format, ...);
