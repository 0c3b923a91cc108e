#pragma once

class CLDevice;
class TDRunData;
class TDist;

/// Advances a prepared run to its end, to a failure (in `error`), or until a pause is requested; after that it may be
/// called again.
void RunMainLoop(CLDevice& device, TDist& settings, TDRunData& run);
