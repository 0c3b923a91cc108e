/*
 * Reads the steady clock, which changes of the system time do not disturb, once as the time
 * between calls and once as a running count.
 */
#include "common/files/timers.h"

#include <chrono>
#include <utility>

using namespace std::chrono;

int myTimer() {
    // Cutting to whole milliseconds before subtracting makes successive results add up to the
    // total, with no fractions lost.
    const auto now = floor<milliseconds>(steady_clock::now());
    static auto previous = now;
    return static_cast<int>((now - std::exchange(previous, now)).count());
}

unsigned ktTimer() {
    // The count wraps after 2^32 microseconds, about 71.6 minutes; an unsigned difference stays
    // right across one wrap.
    return static_cast<unsigned>(floor<microseconds>(steady_clock::now()).time_since_epoch().count());
}
