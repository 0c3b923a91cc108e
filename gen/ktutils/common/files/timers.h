#pragma once

/// Milliseconds since the previous call; 0 at the first.
int myTimer();
/// A steady clock in microseconds, cut to 32 bits.
unsigned ktTimer();
