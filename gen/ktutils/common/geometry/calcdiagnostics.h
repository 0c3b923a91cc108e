#pragma once

#include <functional>
#include <string>
#include <unordered_set>
#include <vector>

/// Collects what the user should hear about a calculation although it did not stop it.
class CalcDiagnostics {
public:
    enum Level { Silent, WarningsList, WarningsListAndDialog };

    /// Adds an entry, which ends in a line end, unless it is there already. A text without a line end continues the
    /// last entry. Pass ready texts through "%s".
    [[gnu::format(printf, 2, 3)]] void set(const char* format, ...);
    void reset();

    /// The entries in the order of their first occurrence, split at their line ends.
    std::vector<std::string> GetLines() const;

    /// Ends a calculation: empties the collection and hands its lines to `show`, if there are any and the level
    /// asks for the dialog. DisplayCalcDiagnostics passes the window in here.
    void Present(const std::function<void(const std::vector<std::string>& lines)>& show);

    /// One of Level; an int because it is published and kept in the settings.
    int level = WarningsListAndDialog;

private:
    std::vector<std::string> entries_;
    std::unordered_set<std::string> known_;
};

extern CalcDiagnostics calcDiagnostics;
