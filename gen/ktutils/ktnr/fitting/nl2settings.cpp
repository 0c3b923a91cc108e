// The defaults of the settings, and their check.

#include <array>

#include "common/errors/kterror.h"
#include "ktnr/fitting/nl2state.h"

using namespace nl2;

namespace {

// Supplies the defaults of the solver's settings, checks what the caller made of them and reports
// the changes. PARCHK drives this: it installs the defaults if asked to, checks the sizes, then
// the ranges, and prints only when no fault was found. One table, indexed by slot, serves the
// defaults, the limits and the printed names. A second copy of the settings in v remembers the
// values last reported, so that a resumed solve lists only what has changed since.
constexpr int kDefaultScaleChoice = 1;

struct Setting {
    const char* name;
    double byDefault;
    double least;
    double most;
};

// The entries must stand in the order of the slots from kEPSLON to kFUZZ, since only the position
// ties them together: kRFCTOL is 32, so it reads element 32 - 19 = 13. Other slots would read
// outside the array.
const Setting& SettingAt(int slot) {
    static const std::array<Setting, kFUZZ - kEPSLON + 1> settings{{
        {"EPSLON..", 0.1, 0.001, 0.9},    {"PHMNFC..", -0.1, -0.99, -0.001},
        {"PHMXFC..", 0.1, 0.001, 10},     {"DECFAC..", 0.5, 0.01, 0.8},
        {"INCFAC..", 2, 1.2, 100},        {"RDFCMN..", 0.1, 0.01, 0.8},
        {"RDFCMX..", 4, 1.2, 100},        {"TUNER1..", 0.1, 0, 0.5},
        {"TUNER2..", 0.0001, 0, 0.5},     {"TUNER3..", 0.75, 0.001, 1},
        {"TUNER4..", 0.5, -1, 1},         {"TUNER5..", 0.75, kRoundoff, kBig},
        {"AFCTOL..", 1e-20, kTiny, kBig}, {"RFCTOL..", 1e-10, kRoundoff, 0.1},
        {"XCTOL...", RMDCON(4), 0, 1},    {"XFTOL...", 100 * kRoundoff, 0, 1},
        {"LMAX0...", 100, kTiny, kBig},   {"DLTFDJ..", RMDCON(4), kRoundoff, 1},
        {"D0INIT..", 1, 0, kBig},         {"DINIT...", 0, -10, kBig},
        {"JTINIT..", 1e-6, 0, kBig},      {"DLTFDC..", std::pow(kRoundoff, 1.0 / 3), kRoundoff, 1},
        {"DFAC....", 0.6, 0, 1},          {"RLIMIT..", RMDCON(5), 1e10, RMDCON(5)},
        {"COSMIN..", 1e-6, kRoundoff, 1}, {"DELTA0..", RMDCON(4), kRoundoff, 1},
        {"FUZZ....", 1.5, 1.01, 100},
    }};
    return settings[slot - kEPSLON];
}

// The copies of slots 19 to 45 fill v[51] to v[77]. kSavedStepFigures begins at 78, so another
// setting would run into it.
double& Checked(double* v, int slot) {
    return v[kCheckedSettings + slot - kEPSLON];
}

// Each check returns the code of its last fault, or 0.

int CheckStart(int* iv, int n, int nn, int p, double* v) {
    if (nn < n || n < p || p < 1) {
        if (IsPrinting(iv)) lprintf("///// BAD NN, N, OR P... NN =%5d N =%5d, P =%5d\n", nn, n, p);
        return kBadSizes;
    }
    // The defaults are recorded, not the caller's values, so that ReportChanges finds every
    // departure from them at the start.
    for (int slot = kEPSLON; slot <= kFUZZ; ++slot) Checked(v, slot) = SettingAt(slot).byDefault;
    iv[kCheckedScaleChoice] = kDefaultScaleChoice;
    iv[kCheckedN] = n;
    iv[kCheckedNN] = nn;
    iv[kCheckedP] = p;
    return 0;
}

// The sizes must be those of the start, because the layout of v depends on n and p.
int CheckResumption(const int* iv, int n, int nn, int p) {
    if (n != iv[kCheckedN] || nn != iv[kCheckedNN] || p != iv[kCheckedP]) {
        if (IsPrinting(iv))
            lprintf("///// (NN,N,P) CHANGED FROM (%5d,%5d,%3d,) TO (%5d,,%5d,%3d).\n", iv[kCheckedNN], iv[kCheckedN],
                    iv[kCheckedP], nn, n, p);
        return kSizesChanged;
    }
    // Codes 0 and 12 start a solve and do not get here. A fault code left by an earlier call is 16
    // or more and fails too, so the caller has to set a valid status before calling again.
    if (iv[kStatus] >= kNeedResiduals && iv[kStatus] <= kStopped && p >= 1) return 0;
    if (IsPrinting(iv)) lprintf("/////  IV[1] =%5d SHOULD BE BETWEEN 0 AND 12.\n", iv[kStatus]);
    return kBadStatus;
}

// Goes on after a fault, so that one call prints them all, though only the last is returned.
int CheckRanges(const int* iv, int p, const double* v) {
    int fault = 0;
    if (iv[kInitialS] < 0 || iv[kInitialS] > 2) {
        if (IsPrinting(iv)) lprintf("/////  INITS... IV[25] =%4d SHOULD BE BETWEEN 0 AND 2.\n", iv[kInitialS]);
        fault = kBadInitialS;
    }
    for (int slot = kEPSLON; slot <= kFUZZ; ++slot) {
        const Setting& setting = SettingAt(slot);
        // Testing for the good case makes a NaN fail, as it does in the JTOL loop below.
        if (v[slot] >= setting.least && v[slot] <= setting.most) continue;
        if (IsPrinting(iv))
            lprintf("/////  ,%s.. V(%2d) =%11.3e SHOULD, BE BETWEEN%11.3le AND%11.3e\n", setting.name, slot, v[slot],
                    setting.least, setting.most);
        // The index of the setting serves as the status: an RFCTOL of 0.5, above its limit of 0.1,
        // gives 32.
        fault = slot;
    }
    // At a start with a positive JTINIT the JTOL entries are still to be filled from it, so their
    // present contents do not matter. A resumed solve has them checked in any case.
    if (iv[kStatus] == kStart && v[kJTINIT] > 0) return fault;
    for (int slot = kJTOL; slot < kJTOL + p; ++slot) {
        if (v[slot] > 0) continue;
        if (IsPrinting(iv))
            lprintf("///// JTOL(%3d) = V(%3d) =%11.3e SHOULD BE POSITIVE.\n", slot - kJTOL + 1, slot, v[slot]);
        fault = slot;
    }
    return fault;
}

void ReportChanges(int* iv, double* v) {
    const bool starting = iv[kStatus] == kStart;
    // Prints the heading before the first change only, and nothing if there is none. It is skipped
    // with ownS, whose own heading is already out.
    auto head = [starting, due = true]() mutable {
        if (due) lprintf("%sVALUES....\n", starting ? "NONDEFAULT V" : "---CHANGED V");
        due = false;
    };
    const bool ownS = starting && iv[kInitialS] != 0;
    if (ownS) lprintf("NONDEFAULT VALUES....\n INITS..... IV[25] =%3d\n", iv[kInitialS]);
    if (iv[kScaleChoice] != iv[kCheckedScaleChoice]) {
        if (!ownS) head();
        lprintf("DTYPE..... IV[16] =%3d\n", iv[kCheckedScaleChoice] = iv[kScaleChoice]);
    }
    for (int slot = kEPSLON; slot <= kFUZZ; ++slot) {
        if (v[slot] == Checked(v, slot)) continue;
        if (!ownS) head();
        // The argument also stores the value as reported, so it is not listed again. Changes made
        // while this report is off stay pending until it is on.
        lprintf("%s V(%2d) =%15.7e\n", SettingAt(slot).name, slot, Checked(v, slot) = v[slot]);
    }
}

void ReportScaleBounds(int p, const double* v) {
    // With JTINIT or D0INIT not positive the caller supplies the array, so it is shown. D0 follows
    // JTOL: for p = 3 they are v[87] to v[89] and v[90] to v[92].
    if (v[kJTINIT] <= 0) {
        lprintf("[INITIAL] JTOL ARRAY...\n");
        for (int k = 0; k < p; ++k) lprintf(" %12.3e", v[kJTOL + k]);
        lprintf("\n");
    }
    if (v[kD0INIT] <= 0) {
        lprintf("\n[INITIAL] D0 ARRAY...\n");
        for (int k = 0; k < p; ++k) lprintf("%12.3e", v[kJTOL + p + k]);
    }
}

}  // namespace

void DFAULT(int* iv, double* v) {
    // With kStart instead of kStartWithDefaults, PARCHK will not call this again and overwrite
    // what the caller changes afterwards.
    iv[kStatus] = kStart;
    for (int slot : {kPrintCovariance, kPrintEvery, kPrintSettings, kPrintSolution, kPrintStatistics, kPrintStart})
        iv[slot] = 1;
    iv[kPrintSwitch] = IMDCON(1);
    iv[kCovarianceKind] = 1;
    iv[kScaleChoice] = kDefaultScaleChoice;
    iv[kEvaluationLimit] = 200;
    iv[kIterationLimit] = 150;
    iv[kInitialS] = 0;
    for (int slot = kEPSLON; slot <= kFUZZ; ++slot) v[slot] = SettingAt(slot).byDefault;
}

void PARCHK(int* iv, int n, int nn, int p, double* v) {
    if (iv[kStatus] == kStartWithDefaults) DFAULT(iv, v);
    // Read after DFAULT, which turns kStartWithDefaults into kStart.
    const bool starting = iv[kStatus] == kStart;
    int fault = starting ? CheckStart(iv, n, nn, p, v) : CheckResumption(iv, n, nn, p);
    // The ranges wait for valid sizes, since p bounds the loop over JTOL.
    if (fault == 0) fault = CheckRanges(iv, p, v);
    if (fault != 0) {
        iv[kStatus] = fault;
    } else if (IsPrinting(iv) && iv[kPrintSettings] != 0) {
        ReportChanges(iv, v);
        if (starting) ReportScaleBounds(p, v);
    }
}

void IVVSET(int* iv, double*) {
    iv[kPrintSwitch] = 1;
}

int IMDCON(int k) {
    return k >= 1 && k <= 4 ? k : 0;
}

// The factors 0.999 and 1.001 leave room for rounding when a root is squared again: RMDCON(5) is
// about 1.303e154, and its square, about 1.698e308, stays below kBig. An unknown k gives kTiny,
// like 1.
double RMDCON(int k) {
    switch (k) {
        case 2: return std::sqrt(1.001 * kTiny);
        case 3: return kRoundoff;
        case 4: return std::sqrt(0.999 * kRoundoff);
        case 5: return std::sqrt(0.999 * kBig);
        case 6: return kBig;
        default: return kTiny;
    }
}
