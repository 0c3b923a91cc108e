#include "wx/tdtw/analysis/ssanalyser.h"

#include "common/commands/ktcommand.h"
#include "common/errors/kterror.h"
#include "wx/tdtw/calculator/tdrundata.h"
#include "wx/tdtw/calculator/tdsettings.h"

void SSAnalyser::SetRun(const SSist& settings, const TDRunData& run) {
    settings_ = &settings;
    run_ = &run;
}

void SSAnalyser::Reset() {
    frequencies.clear();
    amResponse.clear();
}

void SSAnalyser::Run() {
    const int signal = settings_ ? settings_->modulatedSignal : 0;
    if (signal < 1 || signal > std::ssize(run_->driveValues))
        error.set("SmallSig: modulationIdx=%d out of range\n", signal);
}

void SSAnalyser::OnPublish() {
    KTObject::OnPublish();
    PublishVar("fmresponse", fmresponse, "[MHz/mA or MHz/V] FM response", kReadOnly);
    PublishVar("amlresponse", amlresponse, "[mW/mA or mW/V] AM(lhs) response", kReadOnly);
    PublishVar("amrresponse", amrresponse, "[mW/mA or mW/V] AM(rhs) response", kReadOnly);
    PublishVar("linewidth", linewidth, "[MHz] linewidth", kReadOnly);
    PublishVar("settlefreq", settlefreq, "[kHz] settle-freqency", kReadOnly);
    PublishFunction("run", &SSAnalyser::Run, "run the small-signal analysis");
}
