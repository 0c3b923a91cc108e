#pragma once

#include <cstddef>

/// Makes a fatal fault of the processor say so before it ends the program, and resets the floating-point unit.
void ktInstallSignals();

// Floating-point exceptions never trap: the processor's flags collect them until ktCheckFPFault looks.

/// While true, floating-point faults are not recorded.
extern constinit bool disableFPErrorChecking;

/// Restores full precision and rounding to nearest; the flags stay as they are.
void setFPUcontrol();
/// Forgets the faults raised so far and calls setFPUcontrol.
void ktFPReset();
/// Records a division by zero or an overflow since the last check in `error`, unless one is pending; clears the flags.
void ktCheckFPFault();

/// Hides the floating-point faults of a scope, such as a call into a library that raises them at will. The scope
/// starts with clear flags; the earlier ones are back at its end.
class FPFlagsKeeper {
public:
    FPFlagsKeeper();
    ~FPFlagsKeeper();
    FPFlagsKeeper(const FPFlagsKeeper&) = delete;
    FPFlagsKeeper& operator=(const FPFlagsKeeper&) = delete;

private:
    int raised_;
};

int ktGetNumProcessors();
int ktGetNumLogicalProcessors();
/// Measures for one second.
double ktGetCPUSpeedMHz();

/// The bytes of memory that this process occupies.
double ktGetTotalMemoryAllocated();
/// In bytes.
double ktGetPhysicalMemoryInstalled();
/// In bytes.
double ktGetVirtualAddressSpaceLimit();
/// What that limit leaves. All that is mapped counts against it, whether or not it is in memory.
double ktGetFreeAddressSpace();

/// Reserves up to 3 GB of address space, less `keep` bytes, and returns the size reserved now or before.
std::size_t ktReserveLarge(std::size_t keep);
void ktReleaseLarge();
/// Zeroed memory straight from the operating system; null on failure.
void* ktAllocLarge(std::size_t bytes);
/// Ignores an address that did not come from ktAllocLarge.
void ktFreeLarge(void* block);
