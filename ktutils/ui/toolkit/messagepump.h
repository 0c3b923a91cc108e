#pragma once

/// How many calculations and statements on the stack are processing window messages meanwhile (see ktPeekMessage).
int ktGetMessagePumpDepth();
