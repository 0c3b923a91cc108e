/*
 * Gathers formatted messages during a calculation and hands them over as lines at its end.
 * entries_ keeps their order while known_ holds the same texts for finding repeats, so the two
 * must change together.
 */
#include "common/geometry/calcdiagnostics.h"

#include <cstdarg>
#include <sstream>

#include "common/errors/kterror.h"
#include "common/text/ktstring.h"

void CalcDiagnostics::set(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const KTString formatted = ktFormatV(format, arguments);
    va_end(arguments);

    const std::string& text = formatted.Str();
    if (text.empty()) return;
    if (level >= WarningsList) wlprintf("%s", text.c_str());

    if (text.ends_with('\n') || entries_.empty()) {
        if (known_.insert(text).second) entries_.push_back(text);
    } else {
        // The entry changes, so its key must too. After "Skipped\n" and then "at 5" the entry is
        // "Skipped\nat 5", and another "Skipped\n" counts as new.
        known_.erase(entries_.back());
        known_.insert(entries_.back() += text);
    }
}

void CalcDiagnostics::reset() {
    entries_.clear();
    known_.clear();
}

std::vector<std::string> CalcDiagnostics::GetLines() const {
    std::vector<std::string> lines;
    for (const std::string& entry : entries_) {
        std::istringstream stream(entry);
        for (std::string line; std::getline(stream, line);) lines.push_back(line);
    }
    return lines;
}

void CalcDiagnostics::Present(const std::function<void(const std::vector<std::string>&)>& show) {
    const std::vector<std::string> lines = GetLines();
    // Emptied before `show` runs, so messages set during the call are kept for the next time.
    reset();
    if (!lines.empty() && level >= WarningsListAndDialog) show(lines);
}
