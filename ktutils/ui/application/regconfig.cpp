#include "ui/application/regconfig.h"

#include "ui/toolkit/wxtext.h"

wxRegConfig::wxRegConfig(const KTString& path, const wxLogNull&)
    : wxFileConfig({}, {}, ToWx(path), {}, wxCONFIG_USE_LOCAL_FILE) {
    SetExpandEnvVars(false);
    DisableAutoSave();  // the base class would report a failure in a box
}

wxRegConfig::~wxRegConfig() {
    wxRegConfig::Flush();
}

bool wxRegConfig::Flush(bool currentOnly) {
    const wxLogNull callerReportsFailure;
    return wxFileConfig::Flush(currentOnly);
}
