#include <fpu_control.h>
#include <unistd.h>

#include <cfenv>
#include <csignal>
#include <string_view>

#include "common/errors/kterror.h"
#include "common/process/ktprocess.h"

constinit bool disableFPErrorChecking = false;

namespace {

constexpr int kFaultFlags = FE_DIVBYZERO | FE_OVERFLOW | FE_INVALID;

/// Clearing is much slower than testing, and seldom needed.
int TakeFaultFlags() {
    const int raised = std::fetestexcept(kFaultFlags);
    if (raised) std::feclearexcept(raised);
    return raised;
}

std::string_view FaultMessage(int signal, int cause) {
    if (signal != SIGFPE) return "An illegal instruction has occurrred!\n";
    return cause == FPE_INTDIV || cause == FPE_FLTDIV ? "Divide by zero\n" : "Math error!\n";
}

/// Runs once: the faulting instruction is then repeated under the default action, which ends the process.
void ReportFault(int signal, siginfo_t* info, void*) {
    const std::string_view message = FaultMessage(signal, info->si_code);
    [[maybe_unused]] const ssize_t written = write(STDERR_FILENO, message.data(), message.size());
}

bool InstallHandler(int signal) {
    struct sigaction action = {};
    action.sa_sigaction = ReportFault;
    action.sa_flags = SA_SIGINFO | SA_RESETHAND;
    return sigaction(signal, &action, nullptr) == 0;
}

/// Only the x87 unit, which computes long doubles, has a precision that can be lowered.
void RestoreFullPrecision() {
#ifdef _FPU_EXTENDED
    fpu_control_t word;
    _FPU_GETCW(word);
    if ((word & _FPU_EXTENDED) == _FPU_EXTENDED) return;
    word |= _FPU_EXTENDED;
    _FPU_SETCW(word);
#endif
}

}  // namespace

void ktInstallSignals() {
    if (!InstallHandler(SIGFPE)) warnfn("unable to set floating point exception handler\n");
    for (int signal : {SIGILL, SIGSEGV, SIGABRT})
        if (!InstallHandler(signal)) warnfn("unable to set general exception handler\n");
    ktFPReset();
}

void setFPUcontrol() {
    RestoreFullPrecision();
    if (std::fesetround(FE_TONEAREST) != 0)
        lprintf("Oops, still wrong ( %x instead of %x )\n", std::fegetround(), FE_TONEAREST);
}

void ktFPReset() {
    TakeFaultFlags();
    setFPUcontrol();
}

void ktCheckFPFault() {
    const int raised = TakeFaultFlags() & (FE_DIVBYZERO | FE_OVERFLOW);
    if (!raised || disableFPErrorChecking || error) return;
    error.set(raised & FE_DIVBYZERO ? "Divide by zero\n" : "Numeric overflow\n");
    error.code = kErrorArithmetic;
    wlprintf("%s", error.chars());
}

FPFlagsKeeper::FPFlagsKeeper() : raised_(TakeFaultFlags()) {}

FPFlagsKeeper::~FPFlagsKeeper() {
    TakeFaultFlags();
    if (raised_) std::feraiseexcept(raised_);
}
