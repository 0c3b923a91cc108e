#pragma once

/// While the solver settings trace evaluations: writes to the message window and to "sdmfinder.txt" in the cache
/// folder.
[[gnu::format(printf, 1, 2)]] void ScanLog(const char* format, ...);
/// Otherwise, for a verbose solver: a sign of what the scanner is doing.
void ScanMark(const char* mark);
