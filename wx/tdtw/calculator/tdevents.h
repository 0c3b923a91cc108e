#pragma once

/// A circuit has rebuilt its calculator's list of signals, or of instruments; the calculator passes both on.
inline constexpr int VQEVT_SIGNALS_CHANGED = 15000;
inline constexpr int VQEVT_INSTRUMENTS_CHANGED = 15001;
/// A statement has put an instrument into a list. A listener refuses it by setting `error`.
inline constexpr int VQEVT_INSTRUMENT_INSERTED = 15002;
/// A calculator has another section to define its z-step.
inline constexpr int TDEVT_ZSTEPREF_CHANGED = 15003;
/// A calculator begins or resumes a run; and has left it, finished, paused or with the reason pending in `error`.
inline constexpr int TDEVT_RUN_STARTED = 15004;
inline constexpr int TDEVT_RUN_ENDED = 15005;
